/*
 * Adds up three separate sums in copper over one campaign table: coins in purses, worth of
 * holdings by quantity, and loans with their interest. Debt isn't taken off the others, and an
 * empty list gives 0.
 */
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'

/** Of everybody in the campaign, at the values that the DM knows. */
export function campaignTotals({ purses, holdings, journal }: CampaignTable) {
  const sum = (amounts: readonly number[]) => amounts.reduce((total, copper) => total + copper, 0)
  return {
    coins: sum(purses.map((purse) => coinsToCopper(purse.coins))),
    value: sum(holdings.map(({ quantity, unitCopper }) => quantity * unitCopper)),
    debt: sum(parseFinance(journal.finance).loans.map(({ principal, interest }) => principal + interest)),
  }
}
