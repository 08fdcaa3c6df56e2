import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { type GroupPlace, groupPlace } from './party-groups.ts'

/** Brings a group to a place, or somewhere out on a map, as the DM does. */
export function groupMoveCommand(table: CampaignTable, groupId: string, { locationId, position }: GroupPlace) {
  const now = groupPlace(table, groupId)
  const group = groupId === mainGroupId ? {} : { groupId }
  if (position)
    return {
      kind: 'party-map-position' as const,
      before: now.position ?? null,
      beforeLocationId: now.locationId,
      position,
      ...group,
    }
  return {
    kind: 'party-location' as const,
    before: now.locationId,
    locationId,
    ...(now.position && { beforePosition: canonicalJson(now.position) }),
    ...group,
  }
}
