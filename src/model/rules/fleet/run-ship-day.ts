import { derivedId } from '../../base/derived-id.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { attempt, refuse } from '../../base/refusal.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { EstateStaff } from '../../records/estates/estate-staff.ts'
import { checkFinanceAmount } from '../../records/finance/finance-fields.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { isUnderWay, type Voyage } from '../../records/fleet/voyage.ts'
import type { Holding } from '../../records/items/holding.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { assertWithinBudget, type EstateDay } from '../estates/days/estate-day.ts'
import { payFromAccount } from '../estates/pay-from-account.ts'
import { remedied } from '../estates/remedies.ts'
import { minutesOfDay } from '../finance/campaign-minute.ts'
import { berthFee } from './berth-fee.ts'
import { moveShip } from './move-ship.ts'
import { isSingleProperty, notOneProperty } from './ship-records.ts'
import { voyageReadiness } from './voyage-readiness.ts'

/** A voyage under way, and who answers for it. */
interface Trip {
  voyage: Voyage
  captain: EstateStaff | undefined
}

/** What a ship does in some time. Costs run by the minute: they are in 1,440ths of a copper. */
interface Stretch {
  cost: number
  /** The minutes by which its voyage goes on. */
  sailed?: number
  /** Why it doesn't. */
  held?: string
}

/**
 * Ships cost money all the time, and whole days take them along on their voyages. Gives back the campaign with everybody
 * where the ships brought them.
 */
export function runShipDay(today: EstateDay): CampaignTable {
  let { table } = today
  for (const vessel of today.draft.journal.fleet?.vessels ?? []) {
    const outcome = attempt(() => runShip({ ...today, table }, vessel))
    // Of a whole fleet, the DM has to know which one to look after.
    if (typeof outcome === 'string') refuse(`${today.goods.find(vessel.propertyId)?.name ?? 'A ship'}: ${outcome}`)
    table = outcome
  }
  return table
}

function runShip(today: EstateDay, vessel: Vessel): CampaignTable {
  const { table, draft, operations, evening, day } = today
  const ship = propertyOf(today, vessel.propertyId)
  const voyage = draft.journal.fleet?.voyages.find((one) => one.propertyId === ship.id && isUnderWay(one))
  const payerId = voyage?.payerId ?? ship.purseId
  const payer = draft.purses.find(({ id }) => id === payerId) ?? refuse('Ship expense payer is missing.')
  const balance = coinsToCopper(payer.coins)
  const captain = voyage && operations.staff.find(({ id }) => id === voyage.captainId)
  if (captain) assertWithinBudget(captain, day, 0, '')

  // Hours of an evening move no ship.
  const trip = voyage && !evening ? { voyage, captain } : undefined
  const stretch = trip
    ? planStretch(today, vessel, trip, balance)
    : { cost: dayCopper(today, vessel) * (evening?.minutes ?? minutesOfDay) }
  const paid = payFor(today, vessel, { ship, payerId, balance, cost: stretch.cost })
  if (trip) moveOn(vessel, trip, stretch)
  // What an hour at anchor costs is told with the money that is paid for it.
  if (!evening || vessel.arrearsCopper > 0) report(today, vessel, { ship, voyage, paid })
  return voyage?.status === 'arrived' ? comeToPort(today, vessel, voyage) : table
}

/** The same as `shipHolding`, which would look through thousands of goods for every ship and day. */
function propertyOf({ goods }: EstateDay, propertyId: string): Holding {
  const property = goods.find(propertyId)
  return property && isSingleProperty(property) ? property : refuse(notOneProperty)
}

/** How far a voyage goes on in a day, if it does. */
function planStretch(today: EstateDay, vessel: Vessel, { voyage, captain }: Trip, balance: number): Stretch {
  const { sailingCopper, dockedCopper, arrearsCopper, expenseRemainder } = vessel
  const held = voyageReadiness(today, vessel, voyage)
  if (held) return { cost: dayCopper(today, vessel) * minutesOfDay, held }

  const sailed = Math.min(minutesOfDay, voyage.durationMinutes - voyage.elapsedMinutes)
  const berthed = { ...vessel, mode: 'docked', facilityId: voyage.destinationFacilityId } as const
  const cost = sailingCopper * sailed + dayCopper(today, berthed) * (minutesOfDay - sailed)
  const due = Math.floor((cost + expenseRemainder) / minutesOfDay) + arrearsCopper
  const spending = Math.ceil(travelCost(vessel, voyage, sailed) / minutesOfDay)
  const isCovered =
    due <= balance &&
    voyage.spentCopper + spending <= voyage.budgetCopper &&
    (!captain || captain.budgetSpentCopper + spending <= captain.budgetCopper)
  return isCovered
    ? { cost, sailed }
    : {
        cost: dockedCopper * minutesOfDay,
        held: remedied('Insufficient voyage funds, budget or captain spending authority.'),
      }
}

/** What a voyage has to answer for: the time at sea, and what was left of a copper before. */
function travelCost({ sailingCopper }: Vessel, { travelExpenseRemainder }: Voyage, sailed: number): number {
  return sailingCopper * sailed + travelExpenseRemainder
}

/** What a ship costs in a day as it lies, with the fee for somebody else's berth. */
function dayCopper(today: EstateDay, { propertyId, mode, facilityId, ...rates }: Vessel): number {
  if (mode === 'sailing') return rates.sailingCopper
  const facility = today.draft.journal.fleet?.facilities.find(({ id }) => id === facilityId)
  const findProperty = (id: string) => propertyOf(today, id)
  const fee = berthFee(facility, { mode, ship: findProperty(propertyId), findProperty })
  return (mode === 'docked' ? rates.dockedCopper : rates.storedCopper) + fee
}

interface Bill {
  ship: Holding
  payerId: string
  balance: number
  cost: number
}

/** Takes what is due from whoever pays for a ship, as far as they can. */
function payFor(today: EstateDay, vessel: Vessel, { ship, payerId, balance, cost }: Bill): number {
  const { evening, day } = today
  const running = cost + vessel.expenseRemainder
  const owed = Math.floor(running / minutesOfDay) + vessel.arrearsCopper
  const paid = Math.min(owed, balance)
  vessel.expenseRemainder = running % minutesOfDay
  vessel.arrearsCopper = checkFinanceAmount(owed - paid)
  const unpaid = vessel.arrearsCopper > 0 ? `; ${vessel.arrearsCopper} cp unpaid` : ''
  payFromAccount(today, {
    id: derivedId(`${evening?.receiptId ?? 'ship-day'}-${day}`, `-${ship.id}`),
    purseId: payerId,
    copper: paid,
    summary: `${ship.name}: maintenance, storage and provisions${unpaid}`,
  })
  return paid
}

/** What is held up is tried again on the next day. */
function moveOn(vessel: Vessel, { voyage, captain }: Trip, { sailed, held = '' }: Stretch): void {
  if (sailed === undefined) {
    Object.assign(voyage, { status: 'blocked', message: held } satisfies Partial<Voyage>)
    return
  }
  const cost = travelCost(vessel, voyage, sailed)
  const spent = Math.floor(cost / minutesOfDay)
  voyage.spentCopper += spent
  voyage.travelExpenseRemainder = cost % minutesOfDay
  if (captain) captain.budgetSpentCopper += spent
  voyage.elapsedMinutes += sailed
  const inDays = (minutes: number) => Math.round((minutes / minutesOfDay) * 10) / 10
  const [done, all] = [inDays(voyage.elapsedMinutes), inDays(voyage.durationMinutes)]
  const progress =
    voyage.elapsedMinutes < voyage.durationMinutes
      ? ({ status: 'active', message: `${done}/${countOf(all, 'downtime day')} travelled.` } as const)
      : ({ status: 'arrived', message: 'Arrived through approved downtime.' } as const)
  Object.assign(voyage, progress)
}

/** Whoever is met from now on is met in port. */
function comeToPort({ table, goods, notices }: EstateDay, vessel: Vessel, voyage: Voyage): CampaignTable {
  const { propertyId, destinationId: locationId, destinationFacilityId: facilityId } = voyage
  const draft = createDraft(table) as TableDraft
  moveShip({ table, draft, goods }, vessel, { locationId, facilityId })
  const known = draft.journal.fleet?.vessels.find((one) => one.propertyId === propertyId)
  if (known) Object.assign(known, { mode: vessel.mode, facilityId })
  const place = findById(readMarket(table.journal.market).locations, locationId)?.name
  const summary = `${goods.find(propertyId)?.name} arrived at ${place}; aboard characters and cargo retained.`
  notices.push({ propertyId, summary })
  return finishDraft(draft) as CampaignTable
}

interface Outcome {
  ship: Holding
  voyage: Voyage | undefined
  paid: number
}

/**
 * A season has one line for each thing that holds a ship up, and one for all other days: of every single day, nobody
 * could read it.
 */
function report({ notices, shipReports }: EstateDay, { arrearsCopper }: Vessel, outcome: Outcome): void {
  const { ship, voyage, paid } = outcome
  const held = voyage?.status === 'blocked' ? voyage.message : ''
  const key = `${ship.id} ${held}`
  const known = shipReports.get(key) ?? {
    notice: { propertyId: ship.id, summary: '', isProgress: true },
    paid: 0,
    news: '',
  }
  if (!shipReports.has(key)) notices.push(known.notice)
  shipReports.set(key, known)
  known.paid += paid
  known.news = voyage?.message || known.news
  const told = [
    known.paid > 0 && `${formatCopper(known.paid)} paid`,
    arrearsCopper > 0 && `${formatCopper(arrearsCopper)} unpaid`,
    known.news.replace(/\.$/, ''),
  ].filter(Boolean)
  known.notice.summary = `${ship.name}: ${told.join('; ') || 'no maintenance due'}.`
  if (held || arrearsCopper > 0) known.notice.isHeld = true
  else delete known.notice.isHeld
}
