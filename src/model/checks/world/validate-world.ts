import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { WorldState } from '../../records/world/world-state.ts'
import { type CampaignIndex, indexCampaign, type WorldRule } from './campaign-index.ts'
import { checkCharacterPositions } from './character-positions.ts'
import { assertDistinct } from './distinct.ts'
import { checkEncounterScene } from './encounter-scene.ts'
import { checkMaps } from './maps.ts'
import { checkNonPartyPurses, checkNpcs } from './npcs.ts'
import { checkPartyPosition } from './party-position.ts'
import { checkTrades } from './trades.ts'
import { checkPartyGroups } from './validate-party-groups.ts'

/**
 * The world's rules in their fixed order: of several that are broken, the first one's sentence reaches the user.
 * The rules of the tabletop stand before all others, those of the connections between maps after the distinct ids.
 */
const rules: readonly WorldRule[] = [
  checkCharacterPositions,
  checkDistinctIds,
  checkEncounterScene,
  checkMaps,
  checkPartyPosition,
  checkPartyGroups,
  checkNpcs,
  checkNonPartyPurses,
  checkTrades,
  checkBlackMarketPremiums,
]

/**
 * Refuses a campaign whose maps, people and places don't fit together. `relaxed`: the table is a projection that may
 * lack records, so references to others are not followed.
 */
export function validateWorld(table: CampaignTable, { relaxed = false }: { relaxed?: boolean } = {}): void {
  const campaign = indexCampaign(table)
  for (const check of rules) check(campaign, relaxed)
}

const assertDistinctIds = remembered((world: WorldState) => {
  const lists = {
    map: world.maps,
    NPC: world.npcs,
    trade: world.trades,
    conversation: world.conversations,
    'time receipt': world.timeHistory,
  }
  for (const [label, list] of Object.entries(lists)) {
    assertDistinct(
      list.map((record) => record.id),
      label,
    )
  }
})

function checkDistinctIds({ world }: CampaignIndex): void {
  assertDistinctIds(world)
}

function checkBlackMarketPremiums({ table }: CampaignIndex): void {
  for (const { blackMarketPremium: premium } of table.shops) {
    must(
      premium === undefined || (Number.isFinite(premium) && premium >= 1.01 && premium <= 100),
      'Black-market premium must be greater than ordinary prices.',
    )
  }
}
