import { useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isStanding } from '#model/rules/ledger/voided-line.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { defaultRemainderRule, usualRecipients } from '#model/rules/splits/plan-coin-split.ts'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { LinkedActionProps } from '../actions/party-actions.ts'
import { SamplePeople } from '../sample-people.tsx'
import { SplitOutcome } from './split-outcome.tsx'
import { useCoinSplit } from './use-coin-split.ts'

interface ReceivedCoinsProps extends Pick<LinkedActionProps, 'onStart' | 'onDone'> {
  /** The ledger's lines of what has come in by now, the last one at the end. */
  lineIds: readonly string[]
}

/** What the party has just received can be shared at once, as it usually is. */
export function ReceivedCoins({ lineIds, ...rest }: ReceivedCoinsProps) {
  const table = useTable()
  if (!table) return null
  const lines = lineIds
    .flatMap((id) => findById(table.ledger, id) ?? [])
    .filter((line) => isStanding(table.ledger, line))
  const purseId = lines.at(-1)?.purseId
  const funds = partyFunds(table)
  // What somebody earns for themselves is theirs.
  const isShared = funds.length === 0 || funds.some(({ id }) => id === purseId)
  if (purseId === undefined || !isShared) return null
  const copper = lines.reduce((sum, line) => sum + (line.purseId === purseId ? line.copper : 0), 0)
  return (
    <>
      {/* They may be played under their names, and the offer leaves them out. */}
      <SamplePeople />
      {usualRecipients(table, 'dm').length > 1 && (
        <ShareOffer {...rest} table={table} purseId={purseId} copper={copper} />
      )}
    </>
  )
}

interface ShareOfferProps extends Omit<ReceivedCoinsProps, 'lineIds'> {
  table: CampaignTable
  purseId: string
  copper: number
}

function ShareOffer({ table, purseId, copper, onStart, onDone }: ShareOfferProps) {
  const recipientIds = usualRecipients(table, 'dm')
  const choices = { sourceId: purseId, copper, recipientIds, rule: defaultRemainderRule(table) }
  const { plan, problem, isBusy, error, send } = useCoinSplit(table, choices)
  return (
    <section className="slip grid gap-2" data-tone="paper" aria-label="Split what came in">
      <h3 className="font-semibold">
        {findById(table.purses, purseId)?.name} received {formatCopper(copper)}. Split it?
      </h3>
      {plan ? <SplitOutcome plan={plan} table={table} /> : <p>{problem}</p>}
      <ErrorLine>{error}</ErrorLine>
      {/* At the left: the button that brought them in was at the right, and a thumb may still be there. */}
      <div className="actions">
        <Button disabled={isBusy || !plan} onClick={() => void send().then((isSplit) => isSplit && onDone())}>
          {isBusy ? 'Splitting…' : 'Split coins'}
        </Button>
        <Button variant="ghost" disabled={isBusy} onClick={() => onStart('split', { purseId, copper })}>
          Other amount or people
        </Button>
      </div>
    </section>
  )
}
