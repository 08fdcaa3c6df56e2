/*
 * Merges two or more groups that are at the same place into one survivor and sets where it stands.
 * Pending downtime, journeys, ships and groups on the road are checked for all of them before the
 * first one is merged. Members and the end of a group are left to joinGroups, which the commands
 * for moving tokens share.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { waitsOnTheRoad } from '../../rules/party/merge-groups.ts'
import { groupPlace } from '../../rules/party/party-groups.ts'
import { allOverlap } from '../../rules/party/reach.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { draftWorld } from './draft-group.ts'
import { assertGroup, assertNoPendingDowntime, isAboard, layoutTerms, onlyDm, placeText } from './group-checks.ts'
import { joinGroups } from './join-groups.ts'
import { setGroupLocation } from './set-group-location.ts'

/** Groups that met go on as one; once all have, the party is whole again. */
export const partyMerge = defineCommand({
  kind: 'party-merge',
  onlyDm,
  schema: z.strictObject({
    before: z.string().max(500_000),
    groupIds: z.array(id).min(2).max(6),
    intoLocationId: id.nullable(),
  }),
  describe: () => 'Merge groups of the party',
  terms: layoutTerms,
  run(context, { groupIds, intoLocationId }) {
    const { before } = context
    assertNoPendingDowntime(before)
    // The schema counts repeated ids, so the same group named twice passes its minimum of two;
    // without the repeats, one is left and refused.
    const merging = [...new Set(groupIds)]
    must(merging.length > 1, 'Choose at least two groups to merge.')
    for (const groupId of merging) assertGroup(before, groupId)
    for (const groupId of merging) assertMayMeet(context, groupId, merging)

    const places = merging.map((groupId) => groupPlace(before, groupId).locationId)
    must(
      allOverlap(before, places),
      'Merge needs every group at the same place. Move a group or plan a journey for it first.',
    )
    // Null is accepted if one of the groups has no location.
    must(places.includes(intoLocationId), "Choose one of the groups' places for the merged group.")

    // The main group can't end, so it survives wherever it takes part. Otherwise the first one
    // named does: guards and scouts, in this order, go on as guards.
    const survivor = merging.includes(mainGroupId) ? mainGroupId : (merging[0] ?? mainGroupId)
    for (const groupId of merging) if (groupId !== survivor) mergeGroup(context, groupId, survivor)
    // Who stands just somewhere on a map stays there.
    if (groupPlace(before, survivor).locationId !== intoLocationId) setGroupLocation(context, survivor, intoLocationId)

    // This asks the draft, because in before the groups just merged are still active. If none is
    // left, the whole party is together again.
    if (draftWorld(context).groups?.some(({ status }) => status === 'active')) {
      const names = merging.map((groupId) => groupBadge(before, groupId).name)
      context.writeEvent({ forParty: true, summary: `Groups merged: ${names.join(' + ')}.` })
    } else {
      context.writeEvent({ forParty: true, summary: `The party regrouped at ${placeText(before, intoLocationId)}.` })
    }
  },
})

function assertMayMeet({ before }: CommandContext, groupId: string, merging: readonly string[]): void {
  const { name } = groupBadge(before, groupId)
  must(!journeyUnderWay(before, groupId), `Merge waits: ${name} is on a journey.`)
  must(
    !isAboard(before, groupId),
    `Merge waits: ${name} is aboard a ship. Land the group where the others are, then merge.`,
  )
  must(
    !waitsOnTheRoad(before, groupId, merging),
    `Merge waits: ${name} is on the road. Move the group to a place first.`,
  )
}

/** What a group still plans is for the DM to decide first. */
function mergeGroup(context: CommandContext, groupId: string, survivor: string): void {
  // Called for the groups that end, not for the survivor, whose own plans may stay. The check has
  // to come before joinGroups, which ends the group's journeys.
  const { before } = context
  const { journeys = [] } = readWorld(before.journal.world)
  const isPlanned = journeys.some(
    (journey) => journey.groupId === groupId && (journey.status === 'proposed' || journey.status === 'planned'),
  )
  const { name } = groupBadge(before, groupId)
  must(!isPlanned, `${name} has a journey planned. Withdraw or deny it before merging.`)
  joinGroups(context, groupId, survivor)
}
