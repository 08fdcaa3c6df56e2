/*
 * Refuses character positions that contradict the campaign's purses, places or NPCs. Distinctness
 * is settled first, on the list alone, and then each position is looked up in the index. The check
 * takes no `relaxed` flag, so a missing purse or place is refused in a partial table too.
 */
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import type { CampaignIndex } from './campaign-index.ts'
import { assertDistinct } from './distinct.ts'

const assertOnePlaceEach = remembered((positions: readonly CharacterPosition[]) =>
  assertDistinct(
    positions.map((position) => position.purseId),
    'character placement',
  ),
)

export function assertCharacterPositions(campaign: CampaignIndex): void {
  assertOnePlaceEach(campaign.world.characterPositions)
  for (const position of campaign.world.characterPositions) {
    const purse = campaign.purses.get(position.purseId)
    must(
      purse?.kind === 'character' && isKnown(position.locationId, campaign) && isSoundDowntime(position, campaign),
      'Character placement or downtime references are invalid.',
    )
    // For an NPC exactly one of `nonParty` and `inParty` must hold: a purse with `nonParty: true`
    // and a position with `inParty: true` compare true with true and are refused.
    must(
      !campaign.npcs.has(position.purseId) || (purse.nonParty === true) !== position.inParty,
      'NPC party membership is inconsistent.',
    )
  }
}

function isSoundDowntime({ downtime, inParty }: CharacterPosition, campaign: CampaignIndex): boolean {
  if (!downtime) return true
  // The end must lie strictly after the start: 10 to 20 passes, 10 to 10 doesn't.
  return !inParty && downtime.finishMinute > downtime.startedMinute && isKnown(downtime.returnLocationId, campaign)
}

function isKnown(locationId: string | null, { locations }: CampaignIndex): boolean {
  return locationId === null || locations.has(locationId)
}
