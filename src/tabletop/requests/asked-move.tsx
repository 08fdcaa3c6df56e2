import { useMemo } from 'react'
import { useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { decidedOutcome, waitingReviews } from '#model/rules/review/review-queue.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useDenyReasons } from '#shell/review/use-deny-reasons.ts'
import { useReviewRows } from '#shell/review/use-review-rows.ts'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import './requests.css'

interface AskedMoveProps {
  requestId: string
  onClose: () => void
}

const keyOf = ({ key }: ReviewRequest) => key

/** A move that a player asks for, decided at the map. */
export function AskedMove(props: AskedMoveProps) {
  const table = useTable()
  return table && <Card {...props} table={table} />
}

function Card({ requestId, onClose, table }: AskedMoveProps & { table: CampaignTable }) {
  const queue = waitingReviews(table)
  const asked = useMemo(() => queue.filter(({ kind, id }) => kind === 'move' && id === requestId), [queue, requestId])
  const { rows, mark } = useReviewRows(asked, keyOf, (row) => decidedOutcome(table, row))
  const savedReasons = useDenyReasons()
  return (
    <ThemedDialog open onOpenChange={onClose} title="Token move" returnFocus=".map-viewport">
      <div className="map-ask">
        <ReviewList
          rows={rows}
          savedReasons={savedReasons}
          mark={(key, decision) => {
            mark(key, decision)
            onClose()
          }}
        />
      </div>
    </ThemedDialog>
  )
}
