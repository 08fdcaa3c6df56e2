/*
 * Opens a dialog over the map for a single move request, using the shared review list narrowed to
 * that request.
 */
import { useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useReviews } from '#shell/review/use-reviews.ts'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import './requests.css'

interface AskedMoveProps {
  requestId: string
  onClose: () => void
}

/** A move that a player asks for, decided at the map. */
export function AskedMove(props: AskedMoveProps) {
  // `Card` is separate because `useReviews` needs a table, and a hook can't be called
  // conditionally once the table arrives.
  const table = useTable()
  return table && <Card {...props} table={table} />
}

function Card({ requestId, onClose, table }: AskedMoveProps & { table: CampaignTable }) {
  const reviews = useReviews(table, ({ kind, id }) => kind === 'move' && id === requestId)
  return (
    <ThemedDialog open onOpenChange={onClose} title="Token move" returnFocus=".map-viewport">
      <div className="map-ask">
        <ReviewList
          {...reviews}
          mark={(key, decision) => {
            // The decision is marked before closing, since `onClose` may take this component away.
            reviews.mark(key, decision)
            onClose()
          }}
        />
      </div>
    </ThemedDialog>
  )
}
