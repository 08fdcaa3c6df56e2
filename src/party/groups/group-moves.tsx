/*
 * Shows requests to move a group, in one form for the DM and another for players. The DM gets the
 * shared review list, narrowed to rows of kind 'group'. Players get the latest requests of their
 * own characters, and can take back those still pending. Either list disappears, heading included,
 * when it has nothing to show.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { placePath } from '#model/rules/party/group-summaries.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useReviews } from '#shell/review/use-reviews.ts'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GroupBadge } from './group-marks.tsx'
import { useGroupAction } from './use-group-action.ts'

/** Where players asked to go: the DM decides, they read what came of it. */
export function GroupMoves({ table }: { table: CampaignTable }) {
  const { role } = useSeat()
  // Two components rather than one, so that the hooks of each run only for the role that needs
  // them.
  return role === 'dm' ? <WaitingMoves table={table} /> : <OwnMoves table={table} />
}

function WaitingMoves({ table }: { table: CampaignTable }) {
  const reviews = useReviews(table, ({ kind }) => kind === 'group')
  // useReviews has to run before this return, since hooks can't be skipped from one drawing to the
  // next.
  if (reviews.rows.length === 0) return null
  return (
    <section aria-label="Group move requests" className="mt-4">
      <h3 className="caps">Group moves</h3>
      <ReviewList {...reviews} />
    </section>
  )
}

/**
 * Counted from the end of the list, whatever the status: of seven requests a player sees the third
 * to the seventh.
 */
const mostShown = 5

/** Takes back what a player asked for. */
export function WithdrawMove({ requestId }: { requestId: string }) {
  const { command } = useLedgerActions()
  // Called once for each button, so that a withdrawal has its error line beside the request it
  // belongs to.
  const { isBusy, error, run } = useGroupAction()
  const withdraw = () => command({ kind: 'party-group-request-withdraw', requestId })
  return (
    <>
      <Button variant="ghost" disabled={isBusy} onClick={() => void run(withdraw, 'Request withdrawn.')}>
        Withdraw
      </Button>
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}

function OwnMoves({ table }: { table: CampaignTable }) {
  const { purseIds } = useSeat()
  // A seat can hold several characters, and the requests of them all are listed together. A
  // journal without a world or without requests counts as an empty list.
  const requests = (table.journal.world?.groupRequests ?? []).filter(({ purseId }) => purseIds.includes(purseId))
  if (requests.length === 0) return null
  return (
    <section aria-label="Group move requests" className="mt-4">
      <h3 className="caps">Group moves</h3>
      <ul>
        {requests.slice(-mostShown).map(({ id, groupId, locationId, status, reason }) => {
          // A pending status is put into words and others are shown as stored. The reason is added
          // only if it has text.
          const group = groupBadge(table, groupId)
          return (
            <li key={id} className="list-line group-row">
              <GroupBadge {...group} />
              <span className="name">
                Move {group.name} to {placePath(table, locationId) || 'a place'}
                <span className="small hint block">
                  {status === 'pending' ? 'waiting for the DM' : status}
                  {reason?.text && ` · “${reason.text}”`}
                </span>
              </span>
              {status === 'pending' && <WithdrawMove requestId={id} />}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
