import { coinsToCopper } from '../../../base/money/coins.ts'
import { remembered } from '../../../base/remembered.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { toldValue } from '../../items/told-holding.ts'
import { isNpcCharacter } from '../../party/character-placement.ts'
import { isExchangeTreasury } from '../../party/party-funds.ts'

/**
 * The purses whose money is the party's: its funds and its players' characters, wherever they are, and those that were
 * removed this evening. Without them, what they gave the others would be income.
 */
export const partyScope = remembered((table: CampaignTable): ReadonlySet<string> => {
  const own = table.purses.filter(
    (purse) => !purse.nonParty && !isExchangeTreasury(table, purse.id) && !isNpcCharacter(table, purse),
  )
  const left = table.journal.events.flatMap(({ purseId, leftParty }) => (leftParty && purseId ? purseId : []))
  return new Set([...own.map(({ id }) => id), ...left])
})

/** What the party owns, in copper. */
export interface NetWorth {
  coins: number
  items: number
  /** Coins and items. */
  total: number
  /** How many items players were told no value of; they count nothing. */
  unvalued: number
  /** Houses and ships, which the total leaves out. */
  property: number
}

export const partyNetWorth = remembered((table: CampaignTable): NetWorth => {
  const scope = partyScope(table)
  const worth = { coins: 0, items: 0, total: 0, unvalued: 0, property: 0 }
  for (const { id, coins } of table.purses) if (scope.has(id)) worth.coins += coinsToCopper(coins)
  for (const holding of table.holdings) {
    const { purseId, kind, quantity, unitCopper } = holding
    if (!scope.has(purseId)) continue
    const shown = toldValue(holding)
    if (kind === 'property') worth.property += quantity * unitCopper
    else if (shown === undefined) worth.unvalued += quantity
    else worth.items += quantity * shown
  }
  worth.total = worth.coins + worth.items
  return worth
})
