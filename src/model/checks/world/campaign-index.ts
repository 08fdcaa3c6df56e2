import { recordsById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'

export const knownLocations = (table: CampaignTable) => recordsById(readMarket(table.journal.market).locations)

/** What the world's checks look up, by id. */
export function indexCampaign(table: CampaignTable) {
  const world = readWorld(table.journal.world)
  const { fleet, tradeEconomy } = table.journal
  return {
    table,
    world,
    market: readMarket(table.journal.market),
    locations: knownLocations(table),
    purses: recordsById(table.purses),
    maps: recordsById(world.maps),
    npcs: recordsById(world.npcs),
    vessels: fleet?.vessels ?? [],
    aboard: fleet?.aboard ?? [],
    exchanges: tradeEconomy?.exchanges ?? [],
  }
}

export type CampaignIndex = ReturnType<typeof indexCampaign>

/** One of the world's rules. `relaxed`: the table may lack records, so references to others are not followed. */
export type WorldRule = (campaign: CampaignIndex, relaxed: boolean) => void
