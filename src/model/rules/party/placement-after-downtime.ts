import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { groupToReturnTo } from './group-members.ts'

/** Where somebody comes back to when the time away ends: to the group it left, or to the one that took that group in. */
export function placementAfterDowntime(
  table: CampaignTable,
  { downtime, ...position }: CharacterPosition,
): CharacterPosition {
  if (!downtime) return position
  const { returnInParty, returnLocationId, returnGroupId } = downtime
  return {
    ...position,
    inParty: returnInParty,
    locationId: returnLocationId,
    groupId: groupToReturnTo(table, returnGroupId),
  }
}
