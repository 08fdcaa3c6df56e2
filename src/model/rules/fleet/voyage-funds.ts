import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EstateStaff } from '../../records/estates/estate-staff.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import { minutesOfDay } from '../finance/campaign-minute.ts'

type Way = Pick<Voyage, 'durationMinutes' | 'elapsedMinutes' | 'spentCopper' | 'travelExpenseRemainder'>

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
  voyage: Way & Pick<Voyage, 'budgetCopper' | 'payerId' | 'captainId'>,
): string[] {
  const { budgetCopper, spentCopper, payerId, captainId } = voyage
  const cost = wholeTravelCost(vessel, voyage)
  const due = cost - spentCopper + vessel.arrearsCopper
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
      `${payer?.name} holds only ${formatCopper(held)} of the ${formatCopper(due)} that are still to be paid.`,
    authority < daily &&
      `${captain?.name} may spend only ${formatCopper(authority)} more of the ship’s money for now: see the contract.`,
  ]
  return shortages.filter((sentence) => typeof sentence === 'string')
}

/** In the period in which a day lies. */
function mayStillSpend(captain: EstateStaff, day: number): number {
  const { budgetCopper, budgetSpentCopper, budgetStartDay, budgetPeriodDays } = captain
  return day - budgetStartDay < budgetPeriodDays ? budgetCopper - budgetSpentCopper : budgetCopper
}
