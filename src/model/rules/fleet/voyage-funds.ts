/*
 * Works out what a voyage still costs and which money will run out on the way: its budget, the
 * payer's purse or the captain's allowance. Costs are given per day but time runs in minutes, so
 * sums are kept as copper times minutes and divided by the minutes of a day only at the end. What
 * doesn't make a whole copper is carried on as a remainder. All of it is a forecast and changes
 * neither table nor voyage.
 */
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EstateStaff } from '../../records/estates/estate-staff.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { isOpenVoyage, type Voyage } from '../../records/fleet/voyage.ts'
import { assertWithinBudget } from '../estates/days/estate-day.ts'
import { minutesOfDay } from '../finance/campaign-minute.ts'
import { berthFee } from './berth-fee.ts'

type Way = Pick<Voyage, 'durationMinutes' | 'elapsedMinutes' | 'spentCopper' | 'travelExpenseRemainder'>
type Trip = Way & Pick<Voyage, 'propertyId' | 'destinationFacilityId' | 'payerId'>

/** The budget with which a voyage comes to its end: what was spent, and what the rest of the way costs. */
export function wholeTravelCost({ sailingCopper }: Pick<Vessel, 'sailingCopper'>, way: Way): number {
  const { durationMinutes, elapsedMinutes, spentCopper, travelExpenseRemainder } = way
  // At 100 copper a day with 2,160 minutes left, this is 216,000, which makes 150 copper. A
  // remainder of 1 on top makes it 151, as a started copper counts in full.
  const left = sailingCopper * (durationMinutes - elapsedMinutes) + travelExpenseRemainder
  return spentCopper + Math.ceil(left / minutesOfDay)
}

/** What a voyage will run out of on its way, as things stand. */
export function voyageShortages(
  table: CampaignTable,
  vessel: Vessel,
  voyage: Trip & Pick<Voyage, 'budgetCopper' | 'captainId'>,
): string[] {
  const { budgetCopper, payerId, captainId } = voyage
  const cost = wholeTravelCost(vessel, voyage)
  // One purse may pay for several ships at a time.
  const others = readFleet(table.journal.fleet).voyages.filter(
    (other) => other.payerId === payerId && other.propertyId !== voyage.propertyId && isOpenVoyage(other),
  )
  // Added up over all open voyages of the same payer, since each may be affordable alone and all
  // together not.
  const due = [voyage, ...others].reduce((sum, trip) => sum + dueUntilPort(table, trip), 0)
  const goals = others.length > 0 ? ` for ${others.length + 1} voyages` : ''
  const payer = findById(table.purses, payerId)
  // With no payer found, the purse counts as just enough, so no sentence is written about nobody.
  const held = payer ? coinsToCopper(payer.coins) : due
  const captain = findById(readPropertyOperations(table.journal.propertyOperations).staff, captainId ?? '')
  const allowance = captain && lackingAuthority(vessel, voyage, captain, parseFinance(table.journal.finance).day)
  // Each entry is a sentence or false, and several may apply at once. The allowance is compared
  // with undefined because 0 is a real answer: a captain who may spend nothing.
  const shortages = [
    budgetCopper < cost &&
      `The way costs ${formatCopper(cost)}. With a budget of ${formatCopper(budgetCopper)} the ship stops at sea.`,
    held < due &&
      `${payer?.name} holds only ${formatCopper(held)} of the ${formatCopper(due)} that are still to be paid${goals}.`,
    allowance !== undefined &&
      `${captain?.name} may spend only ${formatCopper(allowance)} of the ship’s money before the contract’s next period. The ship stops at sea until then.`,
  ]
  return shortages.filter((sentence) => typeof sentence === 'string')
}

/** What a ship takes of its payer until it lies in port, with the rest of the day on which it comes in. */
function dueUntilPort(table: CampaignTable, voyage: Trip): number {
  const { vessels, facilities } = readFleet(table.journal.fleet)
  const ship = findById(table.holdings, voyage.propertyId)
  const vessel = vessels.find(({ propertyId }) => propertyId === voyage.propertyId)
  // A voyage whose ship or holding is gone adds nothing to the sum.
  if (!vessel || !ship) return 0
  const { sailingCopper, dockedCopper, expenseRemainder, arrearsCopper } = vessel
  const atSea = voyage.durationMinutes - voyage.elapsedMinutes
  // The rest of the day of arrival: 2,000 minutes at sea leave 880 in port. The outer remainder
  // turns a full day into 0 when the ship comes in exactly at a day's end, as after 2,880 minutes.
  const inPort = (minutesOfDay - (atSea % minutesOfDay)) % minutesOfDay
  const berth = findById(facilities, voyage.destinationFacilityId ?? '')
  const fee = berthFee(berth, { mode: 'docked', ship, findProperty: (id) => findById(table.holdings, id) })
  const running = sailingCopper * atSea + (dockedCopper + fee) * inPort + expenseRemainder
  // Rounded down, where the budget above is rounded up. Arrears are whole copper already and are
  // added afterwards.
  return Math.floor(running / minutesOfDay) + arrearsCopper
}

/** What a captain may spend in the period in which that doesn't last for the way; nothing where it always does. */
function lackingAuthority(
  { sailingCopper }: Vessel,
  { durationMinutes, elapsedMinutes, travelExpenseRemainder }: Way,
  captain: EstateStaff,
  today: number,
): number | undefined {
  // A copy, because the days played through below write to the contract.
  const contract = { ...captain }
  let [left, remainder, allowance] = [durationMinutes - elapsedMinutes, travelExpenseRemainder, 0]
  for (let day = today + 1; left > 0; day += 1) {
    const { budgetStartDay } = contract
    // Asks for 0 copper: what matters is the contract afterwards, where a changed start day shows
    // that a new budget period has begun.
    assertWithinBudget(contract, day, 0, '')
    // Noted only as a period begins, so the answer is what the captain could spend in that whole
    // period, not what is left on the day it runs out.
    if (day === today + 1 || contract.budgetStartDay !== budgetStartDay)
      allowance = contract.budgetCopper - contract.budgetSpentCopper
    const sailed = Math.min(minutesOfDay, left)
    const cost = sailingCopper * sailed + remainder
    // Tested rounded up but booked rounded down: 144,720 at 1,440 minutes a day is 100.5, so 101
    // must be free, 100 are booked and 720 go over to the next day.
    if (contract.budgetSpentCopper + Math.ceil(cost / minutesOfDay) > contract.budgetCopper) return allowance
    contract.budgetSpentCopper += Math.floor(cost / minutesOfDay)
    remainder = cost % minutesOfDay
    left -= sailed
  }
  return undefined
}
