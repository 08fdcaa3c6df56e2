/*
 * Refuses a split party whose groups, members or requests don't fit together. Names, letters and
 * colours are checked first, then where each group is, then who belongs to it, and last the
 * requests and journeys; the first broken rule throws, so this order decides which sentence
 * appears. Merged groups stay in the list: they still count for distinct ids and as groups to
 * return to, but not for the limit, letters or colours.
 */
import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { allDistinct } from '../../records/fields.ts'
import { mainGroupColour, mainGroupId, mainGroupLetter, mostGroups } from '../../records/party/party-group.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import { type CampaignIndex, indexCampaign } from './campaign-index.ts'

/**
 * Builds its own index and runs the full check, for callers that hold just a table.
 */
export const validatePartyGroups = (table: CampaignTable): void => assertPartyGroups(indexCampaign(table), false)

/** The rules of a split party. `relaxed`: the table may lack records, so references to others are not followed. */
export function assertPartyGroups(campaign: CampaignIndex, relaxed: boolean): void {
  const groups = campaign.world.groups ?? []
  const active = groups.filter((group) => group.status === 'active')
  assertNames(campaign, groups, active)
  for (const group of groups) assertWhereabouts(campaign, group, relaxed)
  assertMembers(campaign, groups, active, relaxed)
  assertRequests(campaign, groups, relaxed)
}

function assertNames({ world }: CampaignIndex, groups: readonly PartyGroup[], active: readonly PartyGroup[]): void {
  // The main group has no record in the list, so its id is added here; a group called `main` would
  // clash with it.
  must(allDistinct([mainGroupId, ...groups.map((group) => group.id)]), 'Duplicate party group IDs.')
  // The main group counts towards the limit too, hence `<`: with a limit of 6, five active groups
  // pass and a sixth is refused.
  must(active.length < mostGroups, `The party can be split into at most ${mostGroups} groups.`)
  // A group without a letter contributes nothing, so several may go without.
  must(
    allDistinct([mainGroupLetter, ...active.flatMap((group) => group.letter ?? [])]),
    'Each group needs its own letter.',
  )
  must(active.length > 0 || !world.mainGroup, "The main group's label belongs to a split party.")
  // A colour chosen for the main group replaces its default, which then becomes free for another
  // group.
  must(
    allDistinct([world.mainGroup?.colour ?? mainGroupColour, ...active.map((group) => group.colour)]),
    'Give each group its own color.',
  )
}

function assertWhereabouts({ locations, maps }: CampaignIndex, group: PartyGroup, relaxed: boolean): void {
  const { status, mergedInto, locationId, position } = group
  // Returning here spares a merged group the rules about places, which apply to active ones.
  if (status === 'merged') return must(mergedInto !== undefined, 'A merged group must record where it merged.')
  must(locationId === null || !position, 'A group is either at a place or on the road.')
  if (relaxed) return
  must(locationId === null || locations.has(locationId), "A group's location is missing.")
  must(
    !position || (position.mapId !== undefined && maps.has(position.mapId)),
    "A group's free position requires an existing map.",
  )
}

/** Who travels in a group, and who comes back to it from downtime or from a ship. */
function assertMembers(
  { world, aboard }: CampaignIndex,
  groups: readonly PartyGroup[],
  active: readonly PartyGroup[],
  relaxed: boolean,
): void {
  // Includes merged groups, unlike `travelling`: somebody may be due back in a group that has
  // merged since, but can't be travelling in it.
  const known = new Set(groups.map((group) => group.id))
  const travelling = new Set(active.map((group) => group.id))
  // Collects the groups that have somebody or expect somebody. Undefined gets in for characters
  // without a group and does no harm, as no group has that id.
  const joined = new Set<string | undefined>()
  for (const { groupId, inParty, downtime } of world.characterPositions) {
    must(
      groupId === undefined || (inParty && !downtime && travelling.has(groupId)),
      "A character's group must be an active group of the party.",
    )
    const returnGroupId = downtime?.returnGroupId
    must(
      relaxed || returnGroupId === undefined || known.has(returnGroupId),
      "A character's downtime return group is missing.",
    )
    joined.add(groupId)
    // A character on downtime keeps a group from counting as empty, provided they return to the
    // party.
    if (downtime?.returnInParty) joined.add(returnGroupId)
  }
  // The test for empty groups has to wait until those aboard have been added, and a partial table
  // may lack them.
  if (relaxed) return
  for (const { returnInParty, returnGroupId } of aboard) if (returnInParty) joined.add(returnGroupId)
  must(
    active.every((group) => joined.has(group.id)),
    "A group can't be left empty. Merge it, or move a character into it first.",
  )
  must(
    aboard.every(({ returnGroupId }) => returnGroupId === undefined || known.has(returnGroupId)),
    "An aboard character's return group is missing.",
  )
}

function assertRequests({ world }: CampaignIndex, groups: readonly PartyGroup[], relaxed: boolean): void {
  const requests = world.groupRequests ?? []
  must(allDistinct(requests.map((request) => request.id)), 'Duplicate group request IDs.')
  const waiting = requests.filter((request) => request.status === 'pending')
  // Requests that are no longer pending don't count, so a group may ask again after an answer.
  must(allDistinct(waiting.map((request) => request.groupId)), 'A group can have one move request waiting.')
  if (relaxed) return
  const known = new Set(groups.map((group) => group.id))
  must(
    (world.journeys ?? []).every(({ groupId }) => groupId === undefined || known.has(groupId)),
    "A journey's group is missing.",
  )
}
