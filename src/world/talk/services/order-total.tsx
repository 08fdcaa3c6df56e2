/*
 * Shows what an order costs, when it is charged and what comes of it. Prices come from the quote,
 * which holds either terms or a string; a string leaves the sum without a price and becomes the
 * closing note itself. The label beside the sum and the closing note choose separately by kind of
 * time and by review, so a new case has to be added to both. Lesson fees don't wait for a quote:
 * they are worked out from the offer and the campaign's settings.
 */
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { parseDowntimeActivities } from '#model/records/finance/downtime-activities.ts'
import { lessonFeeCopper } from '#model/rules/services/service-offers.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { columnsFor, GreatWorth, Worth } from '#ui/money/worth.tsx'
import { isStabling } from './order-draft.ts'
import type { OrderFormProps } from './order-form.tsx'
import { unitsSuffix } from './order-lines.ts'

/** What the order comes to, before it is agreed to. */
export function OrderTotal({ order, payer, npc }: OrderFormProps) {
  const { offer, quote } = order
  const terms = typeof quote === 'string' ? undefined : quote.terms
  // Without terms there are no lines to list, and the sum below is a dash.
  const lines = terms?.lines ?? []
  // Training reads "nothing" even when the terms have a price, because each session is charged on
  // its own later.
  const isTraining = offer.time.kind === 'training'
  return (
    <section
      className="sheet order-total"
      data-tone="paper"
      aria-label="Total"
      style={columnsFor(terms?.priceCopper ?? 0)}
    >
      <dl>
        {lines.map(({ label, copper }) => (
          <FactRow key={label} label={label}>
            <Worth copper={copper} ruled />
          </FactRow>
        ))}
      </dl>
      <p className="total summed order-sum">
        <span>{sumLabel(order)}</span>
        {isTraining ? 'nothing' : terms ? <GreatWorth copper={terms.priceCopper} className="great--mid" /> : '—'}
      </p>
      <p className="small">
        <span className="hint">{payer.name} carries</span> {formatCopper(coinsToCopper(payer.coins))}
      </p>
      <p className="say">{closingNote(order, payer.name, npc)}</p>
    </section>
  )
}

type Order = OrderFormProps['order']

function isReviewed({ offer, quote }: Order): boolean {
  // The terms decide once there are any; the offer's own setting only fills in while the quote is
  // a string.
  return (typeof quote === 'string' ? offer : quote.terms).review === 'dm'
}

function sumLabel(order: Order): string {
  const { offer } = order
  if (offer.time.kind === 'coach') return 'Charged on departure'
  // Coaches and training are settled before review is considered, as their charges fall due at
  // departure and by session. For training, "Pay now" stands beside "nothing".
  if (offer.time.kind === 'training' || !isReviewed(order)) return 'Pay now'
  return offer.target ? 'Charged when answered' : 'Charged when approved'
}

function closingNote(order: Order, payer: string, npc: string): string {
  const { provider, offer, quote } = order
  // The string is shown word for word, and below this line the terms can be relied on.
  if (typeof quote === 'string') return quote
  const { priceCopper, workDays } = quote.terms
  const time = offer.time.kind
  // Used only for stabling and inns, and only once review has been ruled out, since it says that
  // the money is taken at booking.
  const paidAhead = `Booked and paid up front: ${priceCopper} cp, one ledger line.`
  const isInn = provider.kind === 'inn'
  // Coaches and training return before the test for review, because the general words about
  // approval would leave out how their fares and fees are charged.
  if (time === 'coach')
    return 'Nothing moves now. This sends a journey request. When the DM approves departure, the fare is charged once, and the party moves only over approved downtime.'
  if (time === 'training')
    return `Booking records the agreement only. Each logged session reserves hours for ${payer} and ${npc}; the DM's approval counts the hours and charges that session's fee once. Fees are whole copper, rounded up.`
  // Nothing is paid ahead while the DM still has to agree.
  if (isReviewed(order)) {
    return offer.target
      ? `Nothing moves now. The DM answers as ${npc}; approval charges ${formatCopper(priceCopper)} once and sends you the answer.`
      : 'Nothing moves now. If the DM approves, coins and any item you bring leave together, once.'
  }
  if (isStabling(provider, offer))
    return `${paidAhead} The animals stay in your inventory; leaving early refunds nothing automatically.`
  if (isInn) return `${paidAhead} Leaving early refunds nothing automatically.`
  // For a delivery the work days are the days it is under way.
  if (time === 'delivery')
    return `Paid once on sending. It arrives after ${countOf(workDays, 'approved downtime day')}; session hours don't move it. Cancelling refunds nothing, as with property letters.`
  // Both endings are paid at once; they differ in whether work is still to be done over downtime.
  return time === 'downtime-days'
    ? 'Paid once, now. Work advances only when the DM approves downtime, never by session hours or real time.'
    : 'Charged and recorded at once.'
}

/** What will be made, and where it is fetched. */
export function Making({ order: { offer, draft, quote }, payer }: OrderFormProps) {
  const { output } = offer
  // Only a service that yields a holding has something to collect, and the work days and the place
  // to collect it are known only from the terms.
  if (output.kind !== 'holding' || typeof quote === 'string') return null
  const { workDays, shopName, placeName } = quote.terms
  return (
    <Facts
      title="What you get"
      facts={[
        ['Item', `${output.name}${unitsSuffix(draft.units)} (one holding)`],
        ['Value', `${formatCopper(output.unitCopper)} each`],
        ['Work', countOf(workDays, 'approved downtime day')],
        ['Collect at', `${shopName}, ${placeName}, with ${payer.name}`],
      ]}
    />
  )
}

/** What lessons will cost, session by session. */
export function LessonFees({ order: { offer, draft }, table }: OrderFormProps) {
  // The length of a training day is a setting of the campaign, so the same session can cost a
  // different fee elsewhere.
  const { trainingHoursPerDay: hours } = parseDowntimeActivities(table.journal.downtimeActivities).settings
  const { priceCopper } = offer
  // Takes minutes, hence 240 and 360 for the sessions of 4 and 6 hours. The last row doesn't use
  // it but multiplies whole days: 10 days at 200 copper come to 2000.
  const fee = (minutes: number) => formatCopper(lessonFeeCopper(minutes, priceCopper, hours))
  return (
    <Facts
      title="How you pay"
      facts={[
        ['Rate', `${formatCopper(priceCopper)} a training day (${countOf(hours, 'hour')})`],
        ['A 4-hour session', fee(240)],
        ['A 6-hour session', fee(360)],
        ['When', 'Each session, when the DM approves it'],
        [`${countOf(draft.units, 'day')}, if all are taken`, formatCopper(priceCopper * draft.units)],
      ]}
    />
  )
}

/**
 * The labels also serve as keys, so no two facts in a list may share one.
 */
function Facts({ title, facts }: { title: string; facts: readonly (readonly [label: string, value: string])[] }) {
  return (
    <section>
      <h4 className="caps">{title}</h4>
      <dl className="lines">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt className="hint">{label}</dt>
            <dd className="text-right">{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
