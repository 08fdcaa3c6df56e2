/*
 * Shows the letters and standing orders of one property and lets new ones be written. A single
 * draft feeds two forms: the letter, and for the DM also the standing order, so an order entered
 * in one appears in the other. The chosen manager is kept beside the draft and shared in the same
 * way. Before anything is sent, the order is checked for reasons why the manager would refuse it,
 * and the first one found is shown under the spending cap.
 */
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, periodText } from '#model/base/text.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { dutyFor, type ManagerOrder } from '#model/records/estates/manager-order.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { staffMinimumMet } from '#model/rules/estates/operating-readiness.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { useFirstChoice } from '#ui/controls/use-first-choice.ts'
import { PagedList } from '#ui/lists/paged-list.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { managersOf } from '../managers.ts'
import { byArrival } from '../on-the-road.tsx'
import type { PropertyPart } from '../operations/property-part.ts'
import { PurseField } from '../operations/purse-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { LetterRecord } from './letter-record.tsx'
import { ManagerOrderFields } from './manager-order-fields.tsx'
import { OrderWords } from './order-words.tsx'
import { notRunYet, StandingOrderRecord } from './standing-order-record.tsx'
import './letters.css'

/** What the owner of a property and its manager write to each other, and what the manager does without being asked. */
export function PropertyLetters({ holding, state }: Omit<PropertyPart, 'site'>) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const shown = useLedgerValue(({ purses, stock, journal }) => ({
    purses,
    stock,
    economy: readTradeEconomy(journal.tradeEconomy),
    finance: parseFinance(journal.finance),
  }))
  // Only the purses that this seat may choose from, whereas `purses` above is used to name the
  // sender of any letter.
  const senders = useLedgerValue((table) => pursesToChoose(table, seat)) ?? []
  const managers = managersOf(state, holding.id)
  // Starts with the first manager; without one there is no id, and both forms are disabled.
  const [managerId, setManager] = useFirstChoice(managers[0]?.id)
  const written = useDraft({
    form: `letter/${holding.id}`,
    subject: 'letter to a manager',
    // A blank draft asks for a report, which needs no further choice and buys nothing. The cast
    // widens the order to the whole union, as the draft may later hold any other kind.
    blank: () => ({ order: { kind: 'report' } as ManagerOrder, budgetCopper: 0, periodDays: 30, chosenSender: '' }),
  })
  // What was sent would stand there to be paid for again.
  const edit = { ...written, settle: written.discard }
  const { order, budgetCopper, periodDays, chosenSender } = edit.draft
  // Stays below the hooks, which have to run on each render. `shown` is needed as a whole from
  // here on.
  if (!shown) return null

  // What remains after taking out `purses` and `finance` is `stock` and `economy`. With the
  // property state as `operations`, that makes up the names an order's text needs. A further key
  // added to the ledger value above would end up in there too.
  const { purses, finance, ...names } = shown
  const { day, rules } = finance
  const orderNames = { operations: state, ...names }
  const { id: propertyId } = holding
  const letters = state.letters.filter((letter) => letter.propertyId === propertyId)
  const standingOrders = state.standingOrders.filter((standing) => standing.propertyId === propertyId)
  // The draft's choice comes first, with the property's own purse as a further preference. It is
  // empty if no sender can be settled on.
  const senderId = chosenOrOnly(senders, chosenSender, holding.purseId)?.id ?? ''
  const { feeCopper, deliveryDays } = state.postal
  // Made once and placed in both forms. Either copy changes the same draft.
  const orderFields = (
    <ManagerOrderFields holding={holding} state={state} value={order} set={(next) => edit.change({ order: next })} />
  )
  const site = state.sites.find((each) => each.propertyId === propertyId)
  // A property without a site isn't held to be understaffed, as there is nothing to measure the
  // staff against.
  const isUnderstaffed = site !== undefined && !staffMinimumMet(state, rules, site, 'automation')
  // Missing staff comes first because it stops every order, whatever its kind. Only when that is
  // in order are the manager's contract and the limits looked at.
  const inVain =
    managerId && isUnderstaffed
      ? 'Every order is refused until the staff for automation is hired and paid. Staff & managers says whom it takes.'
      : inVainBecause(findById(managers, managerId), order, budgetCopper)
  // A function rather than an element, because the two forms word the label differently. The hint
  // is tied to this field, so it shows in both.
  const budgetField = (label: string) => (
    <>
      <CoinAmountField label={label} {...edit.field('budgetCopper')} />
      {inVain && <p className="small hint work-wide">{inVain}</p>}
    </>
  )
  // The letter's preview is left out for a plain message, whose words already stand in the text
  // field. A letter can be cancelled by the DM or by a seat that holds the sender's purse. In the
  // standing order, `before: null` says that none existed yet, and `nextDay` is tomorrow: on day
  // 12 with an interval of 30 it first runs on day 13 and then every 30 days. The interval isn't
  // part of a letter's command, which is carried out without one.
  return (
    <>
      <div className="work-records">
        <p className="work-meta">
          Send from a city post office. Postage {formatCopper(feeCopper)} · delivery after{' '}
          {countOf(deliveryDays, 'campaign day')}. Orders execute only after approved downtime and recheck ownership,
          delegated duties, wages, resources and spending caps.
        </p>
        <PagedList label="Letters" className="work-records" items={byArrival(letters)}>
          {(letter) => (
            <LetterRecord
              letter={letter}
              day={day}
              sender={findById(purses, letter.senderId)?.name ?? 'Campaign sender'}
              names={orderNames}
              isCancellable={isDm || seat.purseIds.includes(letter.senderId)}
            />
          )}
        </PagedList>
      </div>
      <div className="letter-slip">
        <PropertyCommandForm
          title="Send a property letter"
          label="Pay postage & send"
          edit={edit}
          disabled={managers.length === 0}
          command={() => ({ kind: 'estate-letter', propertyId, senderId, managerId, budgetCopper, order })}
        >
          <PurseField
            label="Send as"
            value={senderId}
            purses={senders}
            onChange={(chosenSender) => edit.change({ chosenSender })}
          />
          <SearchSelectField
            label="Property manager"
            value={managerId}
            options={managers.length > 0 ? managers : [{ value: '', label: 'Hire and authorize a manager first' }]}
            onChange={setManager}
          />
          {orderFields}
          {budgetField('Maximum order spend (copper)')}
          {managerId && order.kind !== 'message' && (
            <div className="work-quote">
              <OrderWords of={{ managerId, order, budgetCopper }} names={orderNames} />
            </div>
          )}
        </PropertyCommandForm>
      </div>
      <div className="work-records">
        {standingOrders.map((standing) => (
          <StandingOrderRecord key={standing.id} standing={standing} day={day} names={orderNames} />
        ))}
        {isDm && (
          <PropertyCommandForm
            title="Authorize a standing manager order"
            look="columns"
            variant="secondary"
            edit={edit}
            disabled={managers.length === 0}
            command={() => ({
              kind: 'estate-order',
              before: null,
              order: {
                id: randomId(),
                propertyId,
                managerId,
                order,
                budgetCopper,
                periodDays,
                nextDay: day + 1,
                active: true,
                receipt: notRunYet,
              },
            })}
          >
            <SearchSelectField label="Delegated manager" value={managerId} options={managers} onChange={setManager} />
            {orderFields}
            {budgetField('Order spending cap (copper)')}
            <NumberField label="Repeat interval (campaign days)" min={1} max={3650} {...edit.field('periodDays')} />
            <p className="small hint work-wide">
              First runs on day {day + 1}, then every {periodText(periodDays)}.
            </p>
          </PropertyCommandForm>
        )}
      </div>
    </>
  )
}

/** Limits and contracts begin with nothing allowed, and postage is paid before the manager can say so. */
function inVainBecause(manager: EstateStaff | undefined, order: ManagerOrder, budgetCopper: number) {
  // Without a manager there is nobody to speak of, and the forms are disabled anyway.
  if (!manager) return undefined
  // Each kind of order needs one duty. It is checked before any money, since a higher limit
  // wouldn't help a manager who may not do the work at all.
  const duty = dutyFor[order.kind]
  const way = 'The DM can change that under Staff & managers.'
  if (!manager.duties.includes(duty))
    return `${manager.name} can’t do this: the contract lacks the duty “${duty}”. ${way}`
  // The same condition as `spendsMoney` in the order text. A new kind of order that buys something
  // has to be added in both places.
  const isPurchase = order.kind === 'supply' || (order.kind === 'market' && order.direction === 'buy')
  // Reports, sales and the like pass here, as neither the order's cap nor the contract's can keep
  // them from being done for want of money to buy with.
  if (!isPurchase) return undefined
  // The smaller number only serves to find a zero, since one limit is per unit and the other for
  // the whole order. A price limit of 20 with a cap of 0 gives 0 and the hint; 20 with a cap of
  // 500 gives 20 and goes on to the contract's cap. Supplies have no price limit, so the cap
  // counts alone.
  const limit = order.kind === 'market' ? Math.min(order.limitCopper, budgetCopper) : budgetCopper
  if (limit === 0) return 'With a limit of 0 cp, the manager can’t buy anything.'
  // Comes last, because this cap belongs to the contract and, unlike the limits above, can't be
  // raised in the form itself.
  return manager.budgetCopper === 0
    ? `${manager.name} can’t buy anything: the contract’s cap is 0 cp. ${way}`
    : undefined
}
