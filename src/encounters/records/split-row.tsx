/*
 * Draws one split as a fold: its head has the title and the total, and each ledger line inside
 * becomes a part with its account's name and amount. Names are looked up in the live purses, while
 * the `ledger` handed in serves to tell whether a line may still be reversed. A line whose purse
 * isn't found still shows, as `removedPurse`, but the DM can't undo it from here.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { mayReverse } from '#model/rules/ledger/reversal-fault.ts'
import type { SplitGroup } from '#model/view/recap/split-groups.ts'
import { ActivityAmount } from '#shell/history/activity-line.tsx'
import { UndoLine } from '#shell/history/undo-line.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { ActivityFold, ActivityPart } from './activity-fold.tsx'

interface SplitRowProps {
  split: SplitGroup
  /** What was taken back since stands there. */
  ledger: readonly LedgerLine[]
  /**
   * Goes on to the fold unread, through `anchor`, as `defaultOpen` does.
   */
  id: string | undefined
  defaultOpen: boolean
  seat: ViewerIdentity
}

/** A split of coins with the line of every account that it touched. */
export function SplitRow({ split, ledger, seat, ...anchor }: SplitRowProps) {
  const { source, title, at, detail, copper, lines } = split
  // Without a value from the ledger the list is empty, and each line shows as a removed purse.
  const purses = useLedgerValue((table) => table.purses) ?? []
  // The DM has no own lines, whatever purses the seat names.
  const isOwn = (purseId: string) => seat.role === 'player' && seat.purseIds.includes(purseId)
  const isFound = source === 'encounter'
  return (
    <ActivityFold
      {...anchor}
      icon={isFound ? 'Encounters' : 'Split coins'}
      title={title}
      at={at}
      detail={['split', detail].filter(Boolean).join(' · ')}
      total={isFound ? <ActivityAmount copper={copper} /> : <Worth copper={copper} ruled />}
    >
      {lines.map((line) => {
        const account = findById(purses, line.purseId)?.name
        return (
          <ActivityPart
            key={line.id}
            who={account ?? removedPurse}
            isOwn={isOwn(line.purseId)}
            amount={<ActivityAmount copper={line.copper} />}
          >
            {line.split?.role === 'remainder' && 'Leftover · '}
            {line.summary}
            {line.split?.keptShare ? ` (kept its own ${formatCopper(line.split.keptShare)} share)` : ''}
            {account && seat.role === 'dm' && mayReverse(ledger, line) && (
              <>
                {' '}
                · <UndoLine line={line} account={account} />
              </>
            )}
          </ActivityPart>
        )
      })}
    </ActivityFold>
  )
}
