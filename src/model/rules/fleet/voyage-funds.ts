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
import { minutesOfDay } from '../finance/campaign-minute.ts'
import { berthFee } from './berth-fee.ts'

type Way = Pick<Voyage, 'durationMinutes' | 'elapsedMinutes' | 'spentCopper' | 'travelExpenseRemainder'>
type Trip = Way & Pick<Voyage, 'propertyId' | 'destinationFacilityId' | 'payerId'>

/** The budget with which a voyage comes to its end: what was spent, and what the rest of the way costs. */
export function wholeTravelCost({ sailingCopper }: Pick<Vessel, 'sailingCopper'>, way: Way): number {
  const { durationMinutes, elapsedMinutes, spentCopper, travelExpenseRemainder } = way
  const left = sailingCopper * (durationMinutes - elapsedMinutes) + travelExpenseRemainder
  return spentCopper + Math.ceil(left / minutesOfDay)
}

/** What a voyage will run out of on its way, as things stand. */
export function voyageShortages(
  table: CampaignTable,
  vessel: Vessel,
  voyage: Trip & Pick<Voyage, 'budgetCopper' | 'captainId'>,
): string[] {
  const { budgetCopper, spentCopper, payerId, captainId } = voyage
  const cost = wholeTravelCost(vessel, voyage)
  // One purse may pay for several ships at a time.
  const others = readFleet(table.journal.fleet).voyages.filter(
    (other) => other.payerId === payerId && other.propertyId !== voyage.propertyId && isOpenVoyage(other),
  )
  const due = [voyage, ...others].reduce((sum, trip) => sum + dueUntilPort(table, trip), 0)
  const goals = others.length > 0 ? ` for ${others.length + 1} voyages` : ''
  const payer = findById(table.purses, payerId)
  const held = payer ? coinsToCopper(payer.coins) : due
  const captain = findById(readPropertyOperations(table.journal.propertyOperations).staff, captainId ?? '')
  // A longer voyage goes on when the captain's next period begins.
  const daily = Math.min(vessel.sailingCopper, cost - spentCopper)
  const authority = captain ? mayStillSpend(captain, parseFinance(table.journal.finance).day + 1) : daily
  const shortages = [
    budgetCopper < cost &&
      `The way costs ${formatCopper(cost)}. With a budget of ${formatCopper(budgetCopper)} the ship stops at sea.`,
    held < due &&
      `${payer?.name} holds only ${formatCopper(held)} of the ${formatCopper(due)} that are still to be paid${goals}.`,
    authority < daily &&
      `${captain?.name} may spend only ${formatCopper(authority)} more of the ship’s money for now: see the contract.`,
  ]
  return shortages.filter((sentence) => typeof sentence === 'string')
}

/** What a ship takes of its payer until it lies in port, with the rest of the day on which it comes in. */
function dueUntilPort(table: CampaignTable, voyage: Trip): number {
  const { vessels, facilities } = readFleet(table.journal.fleet)
  const ship = findById(table.holdings, voyage.propertyId)
  const vessel = vessels.find(({ propertyId }) => propertyId === voyage.propertyId)
  if (!vessel || !ship) return 0
  const { sailingCopper, dockedCopper, expenseRemainder, arrearsCopper } = vessel
  const atSea = voyage.durationMinutes - voyage.elapsedMinutes
  const inPort = (minutesOfDay - (atSea % minutesOfDay)) % minutesOfDay
  const berth = findById(facilities, voyage.destinationFacilityId ?? '')
  const fee = berthFee(berth, { mode: 'docked', ship, findProperty: (id) => findById(table.holdings, id) })
  const running = sailingCopper * atSea + (dockedCopper + fee) * inPort + expenseRemainder
  return Math.floor(running / minutesOfDay) + arrearsCopper
}

/** In the period in which a day lies. */
function mayStillSpend(captain: EstateStaff, day: number): number {
  const { budgetCopper, budgetSpentCopper, budgetStartDay, budgetPeriodDays } = captain
  return day - budgetStartDay < budgetPeriodDays ? budgetCopper - budgetSpentCopper : budgetCopper
}
