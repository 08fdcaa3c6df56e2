import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { WorldState } from '../../records/world/world-state.ts'
import { type CampaignIndex, indexCampaign, type WorldRule } from './campaign-index.ts'
import { assertCharacterPositions } from './character-positions.ts'
import { validateConnectedMaps } from './connected-maps.ts'
import { assertDistinct } from './distinct.ts'
import { assertEncounterScene } from './encounter-scene.ts'
import { validateJourneys } from './journeys.ts'
import { assertMaps } from './maps.ts'
import { assertNonPartyPurses, assertNpcs } from './npcs.ts'
import { validateTabletop } from './tabletop.ts'
import { assertTrades } from './trades.ts'
import { assertPartyGroups } from './validate-party-groups.ts'

/** The world's rules in their fixed order: of several that are broken, the first one's sentence reaches the user. */
const rules: readonly WorldRule[] = [
  validateTabletop,
  assertCharacterPositions,
  ({ world }) => assertDistinctIds(world),
  validateConnectedMaps,
  assertEncounterScene,
  assertMaps,
  assertPartyPosition,
  assertPartyGroups,
  validateJourneys,
  assertNpcs,
  assertNonPartyPurses,
  assertTrades,
  assertBlackMarketPremiums,
]

/**
 * Refuses a campaign whose maps, people and places don't fit together. `relaxed`: the table is a projection that may
 * lack records, so references to others are not followed. `groupsLater`: a batch isn't over, which may put them right.
 */
export function validateWorld(
  table: CampaignTable,
  { relaxed = false, groupsLater = false }: { relaxed?: boolean; groupsLater?: boolean } = {},
): void {
  const campaign = indexCampaign(table)
  for (const check of rules) if (check !== assertPartyGroups || !groupsLater) check(campaign, relaxed)
}

const assertDistinctIds = remembered((world: WorldState) => {
  const lists = {
    map: world.maps,
    NPC: world.npcs,
    trade: world.trades,
    conversation: world.conversations,
    'NPC barter attempt': world.npcBarter?.attempts ?? [],
    'time receipt': world.timeHistory,
  }
  for (const [label, list] of Object.entries(lists)) {
    assertDistinct(
      list.map((record) => record.id),
      label,
    )
  }
})

/** The party is at a place or out on a map, never both. */
function assertPartyPosition({ world: { partyPosition }, market, maps }: CampaignIndex, relaxed: boolean): void {
  if (!partyPosition) return
  const onMap = partyPosition.mapId !== undefined && maps.has(partyPosition.mapId)
  must(
    market.currentLocationId === null && (relaxed || onMap),
    'Free party placement requires an existing map and no linked party location.',
  )
}

function assertBlackMarketPremiums({ table }: CampaignIndex): void {
  for (const { blackMarketPremium: premium } of table.shops) {
    must(
      premium === undefined || (Number.isFinite(premium) && premium >= 1.01 && premium <= 100),
      'Black-market premium must be greater than ordinary prices.',
    )
  }
}
