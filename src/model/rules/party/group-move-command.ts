import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { journeyUnderWay } from '../travel/journeys.ts'
import { type GroupPlace, groupPlace } from './party-groups.ts'

/** Brings a group to a place, or to none in particular. Where its journey has led it, that is the journey's end. */
export function groupPlaceCommand(table: CampaignTable, groupId: string, locationId: string | null) {
  const { locationId: before, position } = groupPlace(table, groupId)
  const { id: journeyId, status, destinationLocationId } = journeyUnderWay(table, groupId) ?? {}
  const arrives = status === 'arrived' && locationId !== null && locationId === (destinationLocationId ?? locationId)
  return {
    kind: 'party-location' as const,
    before,
    locationId,
    ...(position && { beforePosition: canonicalJson(position) }),
    ...(arrives && { journeyId }),
    ...(groupId !== mainGroupId && { groupId }),
  }
}

/** The same for somewhere out on a map, too. */
export function groupMoveCommand(table: CampaignTable, groupId: string, { locationId, position }: GroupPlace) {
  if (!position) return groupPlaceCommand(table, groupId, locationId)
  const now = groupPlace(table, groupId)
  return {
    kind: 'party-map-position' as const,
    before: now.position ?? null,
    beforeLocationId: now.locationId,
    position,
    ...(groupId !== mainGroupId && { groupId }),
  }
}
