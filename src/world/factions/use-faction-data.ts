import { useLedgerValue } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { emptyMarket, type MarketState, readMarket } from '#model/records/places/market-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { factionShops } from '#model/rules/factions/faction-prices.ts'
import { renownCharacters } from '#model/rules/factions/party-standing.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'

interface FactionData {
  factions: readonly Faction[]
  market: MarketState
  shops: readonly Shop[]
  purses: readonly Purse[]
  /** The players' characters. */
  characters: readonly Purse[]
  /** Those of them by whom factions judge the party. */
  party: readonly Purse[]
}

const nothing: FactionData = { factions: [], market: emptyMarket(), shops: [], purses: [], characters: [], party: [] }

/** Once for each campaign as it is, not for each faction on the screen. */
const factionData = remembered((table: CampaignTable): FactionData => {
  const judged = new Set(renownCharacters(table))
  const purses = byName(table.purses)
  const characters = purses.filter((purse) => isPlayerCharacter(table, purse))
  return {
    factions: table.journal.factions ?? nothing.factions,
    market: readMarket(table.journal.market),
    shops: byName(table.shops),
    purses,
    characters,
    party: characters.filter((purse) => judged.has(purse)),
  }
})

/** The factions, with whom they know and what they could control. */
export function useFactionData(): FactionData {
  return useLedgerValue(factionData) ?? nothing
}

/** The shops whose prices the faction moves. */
export function useFactionShops(faction: Faction): readonly Shop[] {
  return useLedgerValue((table) => byName(factionShops(table, faction))) ?? nothing.shops
}

/** What somebody is called who may have left the campaign. */
export function characterNameOr(purses: readonly Purse[], id: string, fallback = 'A departed character'): string {
  return findById(purses, id)?.name ?? fallback
}
