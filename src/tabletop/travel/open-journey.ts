import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { currentGroupId } from '#model/rules/party/party-groups.ts'
import { openJourneyOf } from '#model/rules/travel/journeys.ts'
import type { Seat } from '#storage/device/seat.ts'

interface OpenJourney {
  groupId: string
  /** Who asks for it: `dm`, or one of the seat's characters. */
  requester: string | undefined
  /** What the group plans or makes already. */
  journey: Journey | undefined
  isEditable: boolean
}

/** What somebody can plan for a group; without one, for the first of their own. */
export function openJourneyFor(table: CampaignTable, seat: Seat, chosen?: string): OpenJourney {
  const groups = actorGroupIds(table, seat)
  const groupId = groups.find((id) => id === chosen) ?? groups[0] ?? 'main'
  const requester = seat.role === 'dm' ? 'dm' : ownCharacter(table, seat, groupId)
  const journey = openJourneyOf(table, groupId)
  const isOwn = seat.role === 'dm' || (journey !== undefined && seat.purseIds.includes(journey.requestedBy))
  const isOpen = journey?.status === 'proposed' || (seat.role === 'dm' && journey?.status === 'planned')
  return { groupId, requester, journey, isEditable: isOwn && isOpen }
}

/** One who travels with the group, or else any. */
function ownCharacter(table: CampaignTable, { purseIds }: Seat, groupId: string): string | undefined {
  const characters = purseIds.filter((id) => findById(table.purses, id)?.kind === 'character')
  return characters.find((id) => currentGroupId(table, id) === groupId) ?? characters[0]
}
