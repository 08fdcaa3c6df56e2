/*
 * Shows one standing order with its wording, its next day and its last result, and gives the DM
 * the means to pause, resume or cap it. Each change is sent as a whole order along with the one it
 * replaces. `resumedOrder` supplies the version that would run again; it is what a paused record
 * shows, and what resuming or saving a cap sends.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import type { StandingOrder } from '#model/records/estates/manager-order.ts'
import { periodText } from '#model/base/text.ts'
import { awaitsShip } from '#model/rules/estates/days/manager-order.ts'
import { withRemedy } from '#model/rules/estates/remedies.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { resumedOrder } from '../managers.ts'
import { inDays } from '../on-the-road.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { WorkState } from '../operations/work-state.tsx'
import { OrderWords } from './order-words.tsx'
import { type OrderNames, spendsMoney } from './order-text.ts'

interface StandingOrderRecordProps {
  standing: StandingOrder
  /** The campaign's day. */
  day: number
  names: OrderNames
}

/** What an order says until its first day. */
export const notRunYet = 'Awaiting approved campaign downtime.'

/** What a manager does again and again, until the DM stops it. */
export function StandingOrderRecord({ standing, day, names }: StandingOrderRecordProps) {
  const isDm = useSeat().role === 'dm'
  // An order can't run before tomorrow, so the later of its own day and the next one is shown. On
  // day 12, a `nextDay` of 9 gives 13, one day off, while a `nextDay` of 20 stays at 20, eight
  // days off.
  const { order, active, nextDay, periodDays, receipt } = standing
  // One that was paused when its day came is made up for on the next.
  const runsOn = Math.max(nextDay, day + 1)
  // Shown while the order is paused, so the DM reads what resuming would send and not what was
  // stored at the pause.
  const resumed = resumedOrder(names.operations, standing)
  // The receipt decides the wording by comparison with fixed texts. `notRunYet` is stored with a
  // new order, so changing that text would make orders already stored with the old one read
  // “Again” before their first run. An order that awaits its ship names no day and only says how
  // often it runs. The cap can be changed only for orders that buy something.
  return (
    <article className="work-record letter" data-status={active ? 'active' : 'paused'}>
      <FantasyIcon ui="Orders" size={40} />
      <div className="work-record-body">
        <h5 className="work-name">
          <span className="work-word">{order.kind} standing order</span>
          <WorkState state={active ? 'active' : 'paused'} />
        </h5>
        <OrderWords of={active ? standing : resumed} names={names} />
        {active && receipt !== awaitsShip && (
          <strong className="letter-next">
            {receipt === notRunYet ? 'First runs' : 'Again'} {inDays(runsOn - day)}
          </strong>
        )}
        <p className="work-meta">
          {[
            `${active && receipt !== awaitsShip ? `On campaign day ${runsOn}, every` : 'Every'} ${periodText(periodDays)}`,
            answerText(standing),
          ]
            .filter(Boolean)
            .join(' · ')}
        </p>
        {isDm && (
          <div className="work-acts">
            <PropertyCommandForm
              title="Change standing order"
              label={active ? 'Pause order' : 'Resume order'}
              look="action"
              command={() => ({
                kind: 'estate-order',
                before: standing,
                order: active ? { ...standing, active: false } : resumed,
              })}
            />
            {spendsMoney(order) && (
              <SmallFold title="Change spending cap" isQuiet>
                <SpendingCapForm standing={standing} resumed={resumed} />
              </SmallFold>
            )}
          </div>
        )}
      </div>
    </article>
  )
}

/**
 * Changes the cap of one order. The draft is named after the order's id, so several of these forms
 * can be open without sharing an amount.
 */
function SpendingCapForm({ standing, resumed }: Record<'standing' | 'resumed', StandingOrder>) {
  const { id, budgetCopper } = standing
  const edit = useDraft({ form: `spending-cap/${id}`, subject: 'spending cap', stored: { budgetCopper } })
  // The draft is spread last, so the amount entered wins over the one in `resumed`. Because the
  // rest comes from `resumed`, saving a cap for a paused order also sets it going again, as the
  // button's label says.
  return (
    <PropertyCommandForm
      title="Spending cap of a standing order"
      look="line"
      variant="secondary"
      edit={edit}
      label={standing.active ? 'Save cap' : 'Resume with this cap'}
      command={() => ({
        kind: 'estate-order',
        before: standing,
        order: { ...resumed, ...edit.draft },
      })}
    >
      <CoinAmountField label="Order spending cap (copper)" {...edit.field('budgetCopper')} />
    </PropertyCommandForm>
  )
}

/** What came of it last. Of a paused one, that isn't how things stand. */
function answerText({ active, held, receipt }: StandingOrder): string {
  // While the order is active, its receipt is the current state and stands as it is.
  if (active) return receipt
  // A held order shows why it stopped, together with what can be done about it.
  if (held) return withRemedy(receipt)
  // A paused order that never ran has nothing to tell. The empty text is filtered out above, so no
  // separator is left at the end of the line.
  return receipt === notRunYet ? '' : `Last time: ${receipt}`
}
