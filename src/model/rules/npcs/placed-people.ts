import { compareNames } from '../../base/compare-names.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationLabel } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { characterLocationId } from '../party/character-location.ts'

/** The world's people by name, each with where they are by now: there may be a guard at every gate. */
export function placedPeople(table: CampaignTable) {
  const market = readMarket(table.journal.market)
  return readWorld(table.journal.world)
    .npcs.map(({ id, name, visible }) => {
      // Only the purse tells that they don't travel with the party.
      const purse = findById(table.purses, id) ?? { id }
      return { id, name, visible, place: locationLabel(market, characterLocationId(table, purse)) }
    })
    .toSorted((a, b) => compareNames(a.name, b.name))
}
