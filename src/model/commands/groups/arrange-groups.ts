/*
 * Two commands for the DM: one changes what a group is called, its colour and whether its place is
 * hidden, the other moves one character between groups. Both send `before`, the layout their
 * sender saw, and compare just the part they touch with the present layout, so other changes don't
 * make them stale. After its checks `run` writes through draftWorld, draftGroup or storePlacement.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, trimmed } from '../../records/fields.ts'
import { groupColours, mainGroupId, type PartyGroup } from '../../records/party/party-group.ts'
import { characterPlacement, storedPlacement } from '../../rules/party/character-placement.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { groupMembers, partyLayoutFingerprint } from '../../rules/party/group-members.ts'
import { currentGroupId } from '../../rules/party/party-groups.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import { defineCommand } from '../define-command.ts'
import { readSeen } from '../terms.ts'
import { draftGroup, draftWorld } from './draft-group.ts'
import {
  assertGroup,
  assertNobodyLeaves,
  assertNoPendingDowntime,
  assertSplit,
  checkGroupableCharacter,
  groupsChanged,
  isAboard,
  onlyDm,
} from './group-checks.ts'

/** What a group is called, and whether the others know where it is. */
export const partyGroupEdit = defineCommand({
  kind: 'party-group-edit',
  onlyDm,
  batchable: true,
  schema: z.strictObject({
    before: z.string().max(500_000),
    groupId: id,
    name: trimmed(1, 60),
    colour: z.enum(groupColours),
    hidden: z.boolean(),
  }),
  describe: () => 'Change a group of the party',
  // It may travel meanwhile, and so may the others.
  terms: (table, { before, groupId }) => ({
    [groupsChanged]: [namedIn(partyLayoutFingerprint(table), groupId), namedIn(before, groupId)],
  }),
  // A colour that another group has isn't refused in this method, which lets two groups exchange
  // colours within one batch.
  run(context, { groupId, name, colour, hidden }) {
    assertSplit(context.before)
    assertGroup(context.before, groupId)
    // The main group keeps its name and colour in `mainGroup`, apart from the list of groups that
    // split off.
    if (groupId === mainGroupId) {
      must(!hidden, "The main group's place can't be hidden.")
      draftWorld(context).mainGroup = { name, colour }
    } else {
      const group = draftGroup(context, groupId)
      // Whoever split off by going to another map is called by it: "Ana — Crypt" would tell where the hidden group is.
      const namesake =
        hidden && name === group.name
          ? groupMembers(context.before, groupId).find((purse) => name.startsWith(`${purse.name} — `))
          : undefined
      // If "ben — Crypt" is sent unchanged with `hidden` and ben is a member, "ben" is stored. A
      // name that the DM changes in the same command is kept as typed.
      Object.assign(group, { name: namesake?.name ?? name, colour } satisfies Partial<PartyGroup>)
      // The flag is written as true or removed, never as false.
      if (hidden) group.hidden = true
      else delete group.hidden
    }
    // This is the name as sent, which may still tell the hidden place, so the event is for the DM
    // alone.
    context.writeEvent({ dmOnly: true, summary: `Group updated: ${name}` })
  },
})

/**
 * No place is listed here, so a group that travelled still compares as equal.
 */
const named = { name: z.string(), colour: z.string(), hidden: z.boolean().optional() }

/** What a group was called in a layout, and whether the others knew where it was. */
const namedIn = (layout: string, groupId: string) =>
  groupId === mainGroupId
    ? readSeen(layout, 'main', z.object(named).nullable())
    : readSeen(layout, 'groups', z.array(z.object({ id, ...named })))?.find((group) => group.id === groupId)

/** Puts one character into another group. */
export const partyGroupAssign = defineCommand({
  kind: 'party-group-assign',
  onlyDm,
  batchable: true,
  schema: z.strictObject({ before: z.string().max(500_000), purseId: id, groupId: id }),
  describe: () => 'Move a character to another group',
  // Others may be put elsewhere at the same moment.
  terms(table, { before, purseId }) {
    const seen = readSeen(before, 'members', z.array(z.tuple([id, id])))
    const { inParty, groupId } = storedPlacement(table, purseId) ?? {}
    // The present group stands first, the one seen second. If ben was seen in scouts and is now in
    // guards, the two differ; a move of cleo changes neither.
    return { [groupsChanged]: [inParty ? groupId : undefined, seen?.find(([member]) => member === purseId)?.[1]] }
  },
  run(context, { purseId, groupId }) {
    const { before } = context
    assertNoPendingDowntime(before)
    assertSplit(before)
    assertGroup(before, groupId)
    const purse = checkGroupableCharacter(before, purseId)
    const current = currentGroupId(before, purseId)
    const { name } = groupBadge(before, groupId)
    must(current !== groupId, `${purse.name} is already in ${name}.`)
    // Leaving a travelling group is refused as well as joining one, so both ends are checked.
    const both = [current, groupId]
    must(
      !both.some((candidate) => journeyUnderWay(before, candidate)),
      'A group on a journey keeps its travellers. Stop or finish the journey first.',
    )
    must(
      !both.some((candidate) => isAboard(before, candidate)),
      'A group aboard a ship keeps its passengers. Land the group first.',
    )
    // The last member can't leave, unless a batch is collecting emptied groups to judge later.
    assertNobodyLeaves(context, [purseId])
    const placement = characterPlacement(before, purse)
    // Everything else in the placement is carried over; the group alone changes.
    storePlacement(context, { ...placement, groupId })
    // A character that isn't visible joins without the players being told.
    context.writeEvent({
      summary: `${purse.name} joined ${name}.`,
      purseId,
      ...(!placement.visible && { dmOnly: true }),
    })
  },
})
