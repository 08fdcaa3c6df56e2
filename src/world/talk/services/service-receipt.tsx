/*
 * Draws the paper receipt of a service order: title, status, a list of facts and a closing note.
 * ServiceReceipt asks one helper for each part, and those helpers derive their text from the
 * order's recorded terms, not from the provider as it is now. Title, facts and note each go down a
 * chain of checks in which the first match wins, so a new sort of service has to find its place in
 * all three chains.
 */
import { campaignTimeLabel } from '#model/base/campaign-time-text.ts'
import { formatCopper, formatTenths } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { SpokenWords, type Words } from '../words.tsx'
import { unitsSuffix, wasRequested } from './order-lines.ts'
import './services.css'

interface ServiceReceiptProps {
  order: ServiceOrder
  /** The name of who paid. */
  payer: string
}

/** What was agreed and paid; it can't be changed. */
export function ServiceReceipt({ order, payer }: ServiceReceiptProps) {
  return (
    <section className="slip service-receipt" data-tone="paper" aria-label={`Receipt: ${order.terms.offer.name}`}>
      <header>
        <h3 className="subheading">{receiptTitle(order)}</h3>
        <span className="service-struck">{receiptStatus(order)}</span>
      </header>
      <dl>
        {receiptFacts(order, payer).map(([label, value]) => (
          <FactRow key={label} label={label}>
            <SpokenWords words={value} />
          </FactRow>
        ))}
      </dl>
      <p className="say">{receiptNote(order)}</p>
    </section>
  )
}

/**
 * An inn is recognised by its kind, the others by the part of the terms that they fill in. The
 * plain offer name is what remains for orders without such a part, with the item's name added if
 * there is one.
 */
function receiptTitle({ terms }: ServiceOrder): string {
  const { kind, shopName, stabling, route, letter, lessons, item, offer } = terms
  if (kind === 'inn') return `Stay · ${shopName}`
  if (stabling) return `Stabling · ${shopName}`
  if (route) return `Coach · ${route.placeName}`
  if (letter) return `Letter to ${letter.recipientName}`
  if (lessons) return `Lessons · ${lessons.topic}`
  return item ? `${offer.name} · ${item.name}` : offer.name
}

/**
 * Turns the status into a word that fits the service. An active letter is in transit and active
 * lessons are agreed; other orders that aren't completed show their status as it is. Once
 * completed, a departure or an answer says more than the payment, so those are checked first.
 */
function receiptStatus(order: ServiceOrder): string {
  const { status, reveal, terms } = order
  if (status === 'active' && terms.letter) return 'In transit'
  if (status === 'active' && terms.lessons) return 'Agreed'
  if (status !== 'completed') return status
  if (terms.route) return 'Departed'
  if (reveal) return 'Answered'
  // A completed order that first went to the DM reads "Approved", one settled at once reads
  // "Paid".
  return wasRequested(order) ? 'Approved' : 'Paid'
}

/**
 * The label is also the React key of its row, so no label may occur twice on one receipt. That is
 * why lessons can have "Paid" beside the general "Paid by".
 */
type Fact = [label: string, value: Words]

function receiptFacts(order: ServiceOrder, payer: string): Fact[] {
  const { terms, paidDay, paidMinute } = order
  const { components, priceCopper, shopName, placeName } = terms
  // Only components that are used up are listed. For the party's own the name of the holding is
  // preferred, with the component's label where that name is empty: "Black pearl (yours)", but
  // "Pearl (supplied)".
  const consumed = components
    .filter((component) => component.consumed)
    .map(({ supplied, holdingName, label }) =>
      supplied === 'party' ? `${holdingName || label} (yours)` : `${label} (supplied)`,
    )
  // What the service was comes first, then who paid, what it used up, where and when. An order
  // without a paid day has no "When" row, and so no casting note either.
  return [
    ...kindFacts(order),
    ['Paid by', [`${payer} · `, { strong: formatCopper(priceCopper) }]],
    ...(consumed.length > 0 ? [['Consumed', consumed.join(', ')] satisfies Fact] : []),
    ['Where', `${shopName}, ${placeName}`],
    ...(paidDay === undefined
      ? []
      : [['When', campaignTimeLabel(paidDay, paidMinute) + castingNote(order)] satisfies Fact]),
  ]
}

/**
 * The rows that depend on the service. Each branch returns, so an order is described as one thing
 * only.
 */
function kindFacts({ terms, sessions = [], reveal }: ServiceOrder): Fact[] {
  const { kind, npcName, shopName, priceCopper, workDays, units } = terms
  const { stabling, route, letter, lessons, item, inn } = terms
  const names = terms.beneficiaries.map(({ name }) => name).join(', ')
  if (stabling) {
    const { animals, nights, feed } = stabling
    return [
      ['Animals', animals.map(({ name, quantity }) => name + unitsSuffix(quantity)).join(', ')],
      ['Nights', `${nights}${feed ? ', feed included' : ''}`],
    ]
  }
  if (route) {
    return [
      ['To', `${route.placeName} · ${formatTenths(route.deciMiles)} mi`],
      ['Passengers', `${route.passengers}`],
    ]
  }
  if (letter) {
    return [
      ['To', `${letter.recipientName}, ${letter.placeName}`],
      ['Distance', `${formatTenths(letter.deciMiles)} mi · ${formatCopper(priceCopper)}`],
      ['Arrives', `After ${countOf(workDays, 'approved downtime day')}`],
    ]
  }
  if (lessons) {
    // Lessons are paid session by session, so the amount is the sum of the fees so far. Two
    // sessions of 200 copper add up to 400, "in 2 ledger lines"; before the first session the row
    // is left out.
    const paid = sessions.reduce((sum, { feeCopper }) => sum + feeCopper, 0)
    return [
      ['Pupil', lessons.pupilName],
      ['Teacher', `${npcName}, ${shopName}`],
      ['Rate', `${formatCopper(lessons.dayCopper)} a training day, charged per approved session`],
      ['Up to', countOf(lessons.maxDays, 'training day')],
      ...(sessions.length > 0
        ? [['Paid', `${formatCopper(paid)} in ${countOf(sessions.length, 'ledger line')}`] satisfies Fact]
        : []),
    ]
  }
  if (item) {
    // Without an answer, or with one that gives no new name, rename falls back to the item's own
    // name and the row stays plain.
    const { rename = item.name } = reveal ?? {}
    return [['Item', rename === item.name ? item.name : `${item.name}, now “${rename}”`]]
  }
  if (kind === 'temple') return [['Cast on', names]]
  // What is left without inn terms is ordinary work, where a row for the amount is worth showing
  // from two upwards.
  if (!inn) return units > 1 ? [['Ordered', `${units}`]] : []
  // For an inn the units are nights, not rooms or guests.
  return [
    ['Guests', names],
    ['Room', `${inn.tierName} · ${countOf(units, 'night')}`],
    ['Meals', inn.meals > 0 ? `${inn.meals} a day` : 'None'],
  ]
}

/**
 * Applies to instant services with a casting time. Ten minutes read "10-minute", 60 read "1-hour",
 * and 90 would read "1.5-hour"; zero or no time gives no note.
 */
function castingNote({ terms: { offer } }: ServiceOrder): string {
  const minutes = offer.time.kind === 'instant' ? (offer.time.castingMinutes ?? 0) : 0
  if (minutes === 0) return ''
  return ` (${minutes >= 60 ? `${minutes / 60}-hour` : `${minutes}-minute`} casting noted, clock unchanged)`
}

/**
 * Says what the order does not do by itself, so that nobody waits for the game to act on it. The
 * chain begins with the specific terms and ends with the kind.
 */
function receiptNote({ terms, reveal }: ServiceOrder): string {
  const { kind, npcName, stabling, route, letter, lessons, item, beneficiaries } = terms
  if (stabling)
    return "Recorded only. Leaving early refunds nothing automatically. On a journey, the journey's own mount upkeep line still applies."
  if (route)
    return "The trip is the party's journey: it follows the journey's rules for progress, arrival and stopping."
  if (letter)
    return `The letter is a record. Nothing happens on its own when it arrives; the DM answers as ${letter.recipientName}.`
  if (lessons)
    return `Recorded only. Finishing the lessons doesn't add a proficiency; the DM decides what ${lessons.pupilName} learns.`
  if (item)
    return `Recorded. The answer is in your thread with ${npcName}${reveal?.appendToNotes ? " and in the item's notes" : ''}.`
  if (kind === 'temple') {
    const names = beneficiaries.map(({ name }) => name).join(', ')
    // The names come from the order's beneficiaries, the same people as in the "Cast on" row.
    return `Recorded only. The DM updates ${names}'s sheet: hit points, conditions, death.`
  }
  return kind === 'inn'
    ? "Recorded only. Buying a room doesn't grant a rest or change hit points. Ask the DM for a long rest."
    : 'Recorded with its terms. Work advances only with DM-approved downtime.'
}
