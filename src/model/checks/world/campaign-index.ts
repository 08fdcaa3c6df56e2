import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld, type WorldState } from '../../records/world/world-state.ts'

const byId = <T extends { readonly id: string }>(list: readonly T[]): ReadonlyMap<string, T> =>
  new Map(list.map((record) => [record.id, record]))

// One index for each store, so that TypeScript keeps their records apart.
const indexPurses = remembered((purses: CampaignTable['purses']) => byId(purses))
const indexMaps = remembered((maps: WorldState['maps']) => byId(maps))
const indexNpcs = remembered((npcs: WorldState['npcs']) => byId(npcs))
const indexLocations = remembered((market: ReturnType<typeof readMarket>) => byId(market.locations))

export const knownLocations = (table: CampaignTable) => indexLocations(readMarket(table.journal.market))

/** What the world's checks look up, by id. */
export function indexCampaign(table: CampaignTable) {
  const world = readWorld(table.journal.world)
  const { fleet, tradeEconomy } = table.journal
  return {
    table,
    world,
    market: readMarket(table.journal.market),
    locations: knownLocations(table),
    purses: indexPurses(table.purses),
    maps: indexMaps(world.maps),
    npcs: indexNpcs(world.npcs),
    vessels: fleet?.vessels ?? [],
    aboard: fleet?.aboard ?? [],
    exchanges: tradeEconomy?.exchanges ?? [],
  }
}

export type CampaignIndex = ReturnType<typeof indexCampaign>

/** One of the world's rules. `relaxed`: the table may lack records, so references to others are not followed. */
export type WorldRule = (campaign: CampaignIndex, relaxed: boolean) => void
