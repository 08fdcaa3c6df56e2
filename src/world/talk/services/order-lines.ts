/*
 * Turns service orders, paid rumours and staff contracts into the lines of a conversation. Orders
 * are picked by payer, NPC and status, then told afresh from how they stand now, so the telling
 * changes as an order moves on. Ids that match none of the picked orders are looked up as a rumour
 * and as a contract. Notes on decisions mix stock sentences with the DM's own words; the stock
 * part is recognised by its exact wording and cut off, so a change to those sentences has to be
 * matched here.
 */
import { derivedId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import type { ConversationLine, Report } from '../lines.ts'
import type { Words } from '../words.tsx'

/** An order that went through the DM's review. */
export function wasRequested({ history }: Pick<ServiceOrder, 'history'>): boolean {
  // Looks through the whole history, because the current status forgets it: an order that was
  // requested and is now completed still counts.
  return history.some(({ status }) => status === 'requested')
}

/** What is fetched, or the service itself: "Spell scroll". */
export function orderedName({ terms: { offer } }: Pick<ServiceOrder, 'terms'>): string {
  return offer.output.kind === 'holding' ? offer.output.name : offer.name
}

/**
 * Begins with a space so that it can follow a name directly: 3 gives " × 3", while 1 adds nothing.
 */
export function unitsSuffix(units: number): string {
  return units > 1 ? ` × ${units}` : ''
}

/** All that was said and done about one order, told from how it stands now. */
export function serviceOrderLines(order: ServiceOrder, payer: string, npc: string): ConversationLine[] {
  const { id, status, terms, message, reveal } = order
  // Keys join the order's id with the name of the part, so a part may occur only once within an
  // order's lines.
  const note = (part: string, text: Words): ConversationLine => ({ key: `${id}-${part}`, kind: 'note', text })
  const says = (part: string, text: string): ConversationLine => ({ key: `${id}-${part}`, kind: 'npc', text })
  // An empty string where the customer brings nothing; the sentences below rely on that to leave
  // the phrase out.
  const brought = terms.components
    .filter(({ supplied }) => supplied === 'party')
    .map(({ holdingName, label }) => holdingName || label)
    .join(', ')
  const isAsked = wasRequested(order)
  // An order paid without review has no request to tell, so its lines begin with the outcome.
  const asked = isAsked ? [note('ask', requestWords(order, payer, npc, brought))] : []
  const staysHere = brought && ` and ${brought} stays with ${payer}`
  switch (status) {
    case 'requested': {
      const item = terms.item ? `, and ${terms.item.name} stays with ${payer}` : ''
      const decides = terms.item ? 'answers' : 'approves'
      const queued = `Sent to the DM's queue. Nothing has been charged${staysHere}${item} until the DM ${decides}.`
      return [...asked, note('queued', queued)]
    }
    case 'denied': {
      // The ending "Nothing was charged." is dropped because the last line says it again. It is
      // cut only at the very end, so the same words further up survive. If no words remain, the
      // reason isn't told.
      const words = withoutBeginning(message.replace(/ ?Nothing was charged\.$/, ''), order)
      return [
        ...asked,
        says('sorry', 'I am sorry. It cannot be done.'),
        ...(words ? [note('reason', `The DM decided: ${words}`)] : []),
        note('nothing', `Request denied. Nothing was charged${staysHere}.`),
      ]
    }
    case 'cancelled': {
      // A request counts as unpaid only if its history holds no step besides requested and
      // cancelled. One that went from requested to active and then to cancelled may have cost
      // something, so the order's own message is told instead.
      const isUnpaid = order.history.every((step) => step.status === 'requested' || step.status === 'cancelled')
      return [...asked, note('withdrawn', isUnpaid ? 'Request withdrawn. Nothing was charged.' : message)]
    }
    case 'ready':
      return [...asked, note('ready', `Your ${orderedName(order)} is ready to collect here.`)]
    case 'claimed': {
      const collected = [
        `Collected into ${payer}'s inventory: `,
        { strong: orderedName(order) },
        `${unitsSuffix(terms.units)}.`,
      ]
      return [...asked, note('claimed', collected)]
    }
    default: {
      // Takes in the statuses without a case of their own, such as active and completed. Only an
      // order that was asked for has a decision of the DM to quote, and a revealed answer takes
      // the place of the stock reply.
      const words = isAsked ? dmWords(order) : ''
      return [
        ...asked,
        ...(words ? [note('dm', `The DM decided: ${words}`)] : []),
        ...(reveal ? [note('answered', `The DM answered ${payer}'s request.`)] : []),
        says('done', reveal?.text ?? doneWords(order)),
        { key: `${id}-receipt`, kind: 'service-receipt', order, payer },
      ]
    }
  }
}

function requestWords({ terms }: ServiceOrder, payer: string, npc: string, brought: string): Words {
  const { item, offer, kind, beneficiaries, priceCopper } = terms
  // Only a temple's request names whom the service is for, and just the first of them; with no
  // beneficiary the phrase is left out.
  const patient = kind === 'temple' ? beneficiaries[0] : undefined
  return [
    item ? `${payer} asks ${npc} to identify ` : `${payer} asks for `,
    { strong: item?.name ?? offer.name },
    ...(patient ? [' on ', { strong: patient.name }] : []),
    ` · ${formatCopper(priceCopper)}${brought && ` · ${payer}'s ${brought}`}.`,
  ]
}

function doneWords({ terms: { letter, stabling, route, lessons, kind } }: ServiceOrder): string {
  // The first match wins. What the terms contain is asked before the kind of provider, and the
  // last reply serves whatever remains.
  if (letter) return 'Rider leaves at noon.'
  if (stabling) return "Stalls are ready. I'll see them fed."
  if (route) return 'Safe travels.'
  if (lessons) return 'Come by after the bells. Bring your own tools.'
  if (kind === 'temple') return 'It is done.'
  return kind === 'inn' ? "Room's at the top of the stairs." : "I'll get to work."
}

/** What the DM added to the sentences that decisions write by themselves. */
function dmWords(order: ServiceOrder): string {
  // Takes the newest decision: if an order became active and was completed later, the note of the
  // completion is read. Without any such step the words are empty.
  const decided = order.history.findLast(({ status }) => ['completed', 'denied', 'active'].includes(status))
  return withoutBeginning(decided?.note ?? '', order)
}

/**
 * Each pattern is tied to the start of the note, and the optional part takes in a stock sentence
 * that may follow. "Approved and paid. In transit: it arrives after 3 approved downtime days. Ride
 * fast." leaves "Ride fast."
 */
const ownBeginnings = [
  /^Approved and paid\.(?: Recorded only; the DM updates character sheets\.| Work advances only with DM-approved downtime\.| In transit: it arrives after \d+ approved downtime days?\.)?/,
  /^Agreed by the DM\.(?: Each session is charged once, when the DM approves it\.)?/,
  /^Lessons completed: [\d.]+ training days?\. Recorded only; the DM decides what was learned\./,
  /^Departed\. The fare was charged once when the DM approved departure\./,
  /^The DM denied the journey\./,
]

function withoutBeginning(note: string, { terms: { npcName, letter } }: ServiceOrder): string {
  const beginning = ownBeginnings.map((pattern) => pattern.exec(note)?.[0]).find(Boolean)
  if (beginning) return note.slice(beginning.length).trim()
  // The rest names somebody, whose name may be anything.
  const [thread, name] = letter
    ? ['In your thread with ', letter.recipientName]
    : ['The answer is in your thread with ', npcName]
  // The name is searched for as plain text, since a pattern would misread dots or brackets in it.
  const [before, after] = splitAt(note, `${thread}${name}.`)
  // The sentence is cut only where one of these openings, and nothing else, stands before it.
  // "Answered and paid. The answer is in your thread with Mara. Come soon." leaves "Come soon."
  // for an NPC named Mara; any other note is kept whole.
  const isOwn = /^(?:Answered and paid|Delivered by the DM|Delivered campaign day \d+)\. $/.test(before)
  return (isOwn ? after : note).trim()
}

function splitAt(text: string, part: string): [before: string, after: string] {
  // Splits at the first occurrence. Without one, the first half is empty, which the caller's test
  // rejects.
  const index = text.indexOf(part)
  return index < 0 ? ['', text] : [text.slice(0, index), text.slice(index + part.length)]
}

/** The orders that are told: those of this conversation, those that wait, and what was answered today. */
export function serviceReports(table: CampaignTable, npc: Npc, character: Purse, mine: readonly string[]): Report[] {
  // The campaign's day, not the date on the clock.
  const today = parseFinance(table.journal.finance).day
  // Payer and NPC must match in every case. Beyond the orders of this conversation, an answer
  // completed on day 12 is told throughout day 12 and no longer on day 13, while requested and
  // ready orders stay until their status changes.
  const orders = readServices(table.journal.services).orders.filter(
    ({ id, purseId, terms, status, reveal, completedDay }) =>
      purseId === character.id &&
      terms.npcId === npc.id &&
      (mine.includes(id) ||
        status === 'requested' ||
        status === 'ready' ||
        (reveal !== undefined && status === 'completed' && completedDay === today)),
  )
  // Picked orders come first. Each remaining id still gets a report, which has no lines if neither
  // a rumour nor a contract is found.
  return [
    ...orders.map((order) => ({ id: order.id, lines: serviceOrderLines(order, character.name, npc.name) })),
    ...mine
      .filter((id) => !findById(orders, id))
      .map((id) => ({ id, lines: [...rumourLines(table, npc, character, id), ...hireLines(table, id)] })),
  ]
}

/** What was paid to hear: it stays among the messages between the two. */
function rumourLines(table: CampaignTable, npc: Npc, character: Purse, id: string): ConversationLine[] {
  const thread = readWorld(table.journal.world).conversations.find(
    ({ npcId, purseId }) => npcId === npc.id && purseId === character.id,
  )
  // The message and its payment are found by ids derived from the same id with different suffixes,
  // so they must have been stored under ids derived in the same way.
  const text = findById(thread?.messages ?? [], derivedId(id, '-rumour'))?.text
  if (text === undefined) return []
  const payment = findById(table.ledger, derivedId(id, '-payment'))
  // What is paid stands in the ledger as a negative amount, so the sign is turned: −50 is told as
  // 50 copper paid. Without an entry the rumour is told with no mention of payment.
  const paid = payment ? `Paid ${formatCopper(-payment.copper)}. ` : ''
  return [
    { key: `${id}-told`, kind: 'npc', text },
    {
      key: `${id}-saved`,
      kind: 'rumour',
      text,
      told: `${paid}The rumour is saved in your private thread with ${npc.name}.`,
      purseId: character.id,
    },
  ]
}

/** What became of a contract that was talked about here. */
function hireLines(table: CampaignTable, id: string): ConversationLine[] {
  const contract = findById(readPropertyOperations(table.journal.propertyOperations).staff, id)
  if (!contract) return []
  const { name, role, status, propertyId } = contract
  // A property that isn't among the holdings is called "a property".
  const where = `, ${role} at ${findById(table.holdings, propertyId)?.name ?? 'a property'}. `
  // Any status other than proposed and denied is told as approved.
  const [told, next] =
    status === 'proposed'
      ? [
          'proposed',
          "It waits in the DM's Review Inbox; nothing is paid until wages fall due under the property's staff rules.",
        ]
      : status === 'denied'
        ? ['denied', 'Nothing was paid.']
        : ['approved', "Wages fall due under the property's staff rules."]
  // A denied contract ends with the note: the NPC promises to send somebody only while the
  // contract may still go ahead or already does.
  return [
    { key: `${id}-told`, kind: 'note', text: [`Staff contract ${told}: `, { strong: name }, where + next] },
    ...(status === 'denied'
      ? []
      : [{ key: `${id}-answer`, kind: 'npc', text: "I'll send them along once it's settled." } as const]),
  ]
}
