import { readMoney } from '#model/base/money/read-money.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readLootClaims } from '#model/records/treasure/loot-claims.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { returnableItems } from '#model/rules/treasure/loot-return.ts'

/** What the DM chose of a character's things and coins. */
export interface ReturnChoices {
  /** How many of each ticked item. */
  counts: Readonly<Record<string, number>>
  coins: string
  fundId: string
  isPooled: boolean
}

export type ReturnPlan = ReturnType<typeof planReturn>

/** What the choices come to, in the campaign as it is at one moment. */
export function planReturn(table: CampaignTable, purseId: string, choices: ReturnChoices) {
  const items = returnableItems(table, purseId).flatMap((holding) => {
    const count = choices.counts[holding.id]
    return count === undefined ? [] : [{ holding, quantity: Math.min(count, holding.quantity) }]
  })
  const funds = partyFunds(table)
  const { claims } = readLootClaims(table.journal.lootClaims)
  return {
    items,
    copper: readMoney(choices.coins, 'gp').copper,
    fund: funds.find(({ id }) => id === choices.fundId) ?? funds[0],
    // Coins alone go to the fund: nothing of them lies in its pool.
    isPooled: choices.isPooled && items.length > 0,
    claims: claims.filter((claim) => claim.purseId === purseId).length,
  }
}
