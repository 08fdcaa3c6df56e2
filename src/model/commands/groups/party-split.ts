/*
 * Splits characters off into one or more new groups in a single command. A first pass checks every
 * group and member and collects who leaves; the groups are then built with their letters and
 * places, the members' placements stored and the groups added to the draft. Two events tell of it,
 * one for the party and one with places and members for the DM.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { id, trimmed } from '../../records/fields.ts'
import {
  groupColours,
  mainGroupColour,
  mainGroupId,
  mainGroupSchema,
  mostGroups,
  type PartyGroup,
} from '../../records/party/party-group.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { characterPlacement, isAlone } from '../../rules/party/character-placement.ts'
import { nextGroupLetter } from '../../rules/party/group-badge.ts'
import { groupLeftBy } from '../../rules/party/group-members.ts'
import { activeGroups, currentGroupId, groupPlace, partyGroups } from '../../rules/party/party-groups.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import { defineCommand } from '../define-command.ts'
import {
  assertLocation,
  assertNobodyLeaves,
  assertNoPendingDowntime,
  checkGroupableCharacter,
  layoutTerms,
  onlyDm,
  placeText,
} from './group-checks.ts'
import { makeRoomForGroups } from './make-room.ts'

const tooManyGroups = `The party can be split into at most ${mostGroups} groups.`

/** Some of the party go their own way, in one group or several. Whoever was somewhere alone can go with them. */
export const partySplit = defineCommand({
  kind: 'party-split',
  onlyDm,
  schema: z.strictObject({
    /** The groups as the DM saw them. */
    before: z.string().max(500_000),
    groups: z
      .array(
        z.strictObject({
          id,
          name: trimmed(1, 60),
          colour: z.enum(groupColours),
          locationId: id.nullable(),
          memberIds: z.array(id).min(1).max(500),
          hidden: z.boolean().optional(),
        }),
      )
      .min(1)
      .max(mostGroups - 1),
    /** What the others are called from now on. */
    main: mainGroupSchema.optional(),
  }),
  describe: () => 'Split the party',
  terms: layoutTerms,
  run(context, { groups, main }) {
    const { before, draft, now } = context
    assertNoPendingDowntime(before)
    // The main group takes one of the places, hence less than and not equal. If the limit were 6,
    // then 3 active groups and 2 new ones would pass, but 3 new ones wouldn't.
    must(activeGroups(before).length + groups.length < mostGroups, tooManyGroups)

    const ids = new Set([mainGroupId, ...partyGroups(before).map((group) => group.id)])
    const leaving = new Map<string, Purse>()
    for (const group of groups) {
      must(!ids.has(group.id), 'Each group needs a new, unique ID.')
      // Adding each id as it is checked also catches two new groups with the same id in one
      // command.
      ids.add(group.id)
      assertLocation(before, group.locationId)
      for (const purseId of group.memberIds) {
        must(!leaving.has(purseId), 'A character can be in only one group.')
        const purse = findById(before.purses, purseId)
        // Someone who is alone somewhere skips the check for groupable characters and the one for
        // journeys, since no travelling group is left behind.
        const alone = purse && isAlone(before, purse) ? purse : undefined
        leaving.set(purseId, alone ?? checkGroupableCharacter(before, purseId))
        must(
          alone || !journeyUnderWay(before, currentGroupId(before, purseId)),
          'Stop or finish the journey under way before splitting off its travellers.',
        )
      }
    }
    assertNobodyLeaves(context, [...leaving.keys()])

    const world = (draft.journal.world ??= emptyWorld())
    const known = readWorld(before.journal.world).mainGroup
    // A main group given with the command wins over the one already known, and the default is used
    // if there is neither.
    world.mainGroup = main ?? known ?? { name: 'Main group', colour: mainGroupColour }
    // The state before the command doesn't know the new groups, so the letters given out here are
    // passed along. Without them, two new groups could get the same letter.
    const letters: string[] = []
    const added = groups.map(({ id: groupId, name, colour, locationId, memberIds, hidden }): PartyGroup => {
      const letter = nextGroupLetter(before, letters) ?? refuse(tooManyGroups)
      letters.push(letter)
      // Without a place of its own, a group stays where the one is that it leaves: also out on the road.
      const { position } = groupPlace(before, groupLeftBy(before, memberIds))
      const rest = { ...(locationId === null && position && { position }), ...(hidden && { hidden }) }
      return { id: groupId, name, colour, letter, status: 'active', locationId, ...rest, createdAt: now }
    })
    const nameOf = (purseId: string) => leaving.get(purseId)?.name
    for (const [purseId, purse] of leaving) {
      const groupId = groups.find(({ memberIds }) => memberIds.includes(purseId))?.id
      // Whoever was alone is back in the party from here on. The character's own location is
      // cleared, as the place is now the group's.
      storePlacement(context, { ...characterPlacement(before, purse), inParty: true, locationId: null, groupId })
    }
    // This may replace world.groups with a list made from before, so it has to run before the new
    // groups are added.
    makeRoomForGroups(context, added.length)
    world.groups = [...(world.groups ?? []), ...added]

    const names = [world.mainGroup, ...activeGroups(before), ...added].map(({ name }) => name)
    context.writeEvent({
      forParty: true,
      summary: `The party split into ${countOf(names.length, 'group')}: ${names.join(', ')}.`,
    })
    // One entry for each new group, in the form name at place (members), with the members in the
    // order of the command.
    const whereabouts = groups.map(
      ({ name, locationId, memberIds }) =>
        `${name} at ${placeText(before, locationId)} (${memberIds.map(nameOf).join(', ')})`,
    )
    context.writeEvent({ dmOnly: true, summary: whereabouts.join('; ') })
  },
})
