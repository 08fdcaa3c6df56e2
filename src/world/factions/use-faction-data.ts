import { compareNames } from '#model/base/compare-names.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Faction, FactionTier } from '#model/records/factions/faction.ts'
import { emptyMarket, type MarketState, readMarket } from '#model/records/places/market-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { factionPricePercent, factionShops } from '#model/rules/factions/faction-prices.ts'
import { partyFactionTier, renownCharacters } from '#model/rules/factions/party-standing.ts'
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

/** A faction, and how it stands with the party. */
export interface FactionView {
  faction: Faction
  tier: FactionTier
  /** Players aren't told it. */
  renown?: number
  /** What the shops that it controls charge the party more, in percent. */
  prices: readonly { name: string; percent: number }[]
  /** How many favors the DM has to decide on. */
  waiting: number
}

const factionViews = remembered((table: CampaignTable): readonly FactionView[] => {
  const views = (table.journal.factions ?? [])
    .filter(({ deleted }) => !deleted)
    .map((faction): FactionView => {
      const standing = partyFactionTier(table, faction)
      const prices = byName(factionShops(table, faction)).map(({ id, name }) => ({
        name,
        percent: factionPricePercent(faction, id, standing.tier.id),
      }))
      // In a player's copy they are the player's own, and nothing there waits for the player.
      const asked = faction.party ? [] : (faction.favorRequests ?? [])
      const waiting = asked.filter(({ status }) => status === 'pending').length
      return { faction, ...standing, prices, waiting }
    })
  return views.toSorted((a, b) => compareNames(a.faction.name, b.faction.name))
})
const noViews: readonly FactionView[] = []

/** All factions that there are, by name. */
export function useFactionViews(): readonly FactionView[] {
  return useLedgerValue(factionViews) ?? noViews
}

/** What somebody is called who may have left the campaign. */
export const nameOrDeparted = (purses: readonly Purse[], id: string): string =>
  findById(purses, id)?.name ?? 'A departed character'
