/*
 * Carries out a character's move to a place where its group isn't: it joins the group that is
 * there, forms a new one, or takes its whole group along. The blocker is checked before the first
 * write, then one of these ways is taken and a single map event tells of it. Decisions read
 * context.before and changes go to the draft, so names and places looked up late are still those
 * from before the move.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import {
  groupColours,
  mainGroupColour,
  mainGroupId,
  mostGroups,
  type PartyGroup,
} from '../../records/party/party-group.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { daysAwaitDm, hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import type { GridSquare } from '../../rules/maps/measure.ts'
import { placeOnMap } from '../../rules/maps/place-on-map.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { groupBadge, nextGroupLetter } from '../../rules/party/group-badge.ts'
import { groupMembers, groupShipId, isLedWithout } from '../../rules/party/group-members.ts'
import { activeGroups, currentGroupId, type GroupPlace, groupPlace } from '../../rules/party/party-groups.ts'
import { placeKeyName } from '../../rules/world/place-keys.ts'
import type { GroupChange } from '../../rules/world/zone-travel.ts'
import type { CommandContext } from '../command-context.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import { writeMapEvent } from '../tabletop/open-map.ts'
import { draftWorld } from './draft-group.ts'
import { joinGroups } from './join-groups.ts'
import { makeRoomForGroups } from './make-room.ts'
import { setGroupLocation, setGroupPosition } from './set-group-location.ts'

interface TokenMove {
  purse: Purse
  change: GroupChange
  /** Where the token went. */
  map: MapRecord
  at: GridSquare
}

/** Whoever goes to another place leaves the group for the one that is there, or for a new one. The last one takes it along. */
export function applyGroupJoinOrSplit(context: CommandContext, move: TokenMove): void {
  const { before } = context
  const { purse, change, map, at } = move
  const blocker = groupMoveBlocker(before, purse.id, change)
  if (blocker !== undefined) refuse(blocker)
  const own = currentGroupId(before, purse.id)
  // Last means that nobody else is left to lead the group, not that it is empty without this one:
  // with ben and the companion rex in a group, ben is the last.
  const isLast = !isLedWithout(before, own, purse.id)
  let summary = `${purse.name} split off: ${map.name}.`
  if (change.kind === 'join') {
    joinGroup(context, { purse, own, isLast, other: change.group })
    const { name } = groupBadge(before, change.group)
    summary = `${purse.name} rejoined ${name} in ${placeKeyName(before, change.to)}.`
  } else if (isLast && own !== mainGroupId) {
    // Only the group's place changes; its members stay in it and so go along.
    placeGroup(context, own, placeOnMap(before, map, at))
    summary = `${groupBadge(before, own).name} went to ${map.name}.`
  } else {
    // The last one of the main group gets here too if companions stay behind to be that group. A
    // main group of one was refused above.
    splitOff(context, move, groupBadge(before, own).hidden)
  }
  writeMapEvent(context, map, summary, purse.id)
}

/**
 * The character leaves own and meets other. Which of the two groups goes on is decided in
 * joinGroup.
 */
interface Joining {
  purse: Purse
  own: string
  isLast: boolean
  other: string
}

function joinGroup(context: CommandContext, { purse, own, isLast, other }: Joining): void {
  const { before } = context
  // The main group can't be hidden: as long as a companion is left to be it, a hidden one stays so.
  const staysHidden = own === mainGroupId && groupBadge(before, other).hidden && groupMembers(before, own).length > 1
  // Somebody stays behind, so both groups go on and just this character changes over.
  if (!isLast || staysHidden) return storePlacement(context, { ...characterPlacement(before, purse), groupId: other })
  if (own !== mainGroupId) return joinGroups(context, own, other)
  // The main group never ends: the other one goes on as it, where it is.
  joinGroups(context, other, own)
  // Joining moves the members but not the place. The other group has ended in the draft by now,
  // but its place can still be read from before.
  placeGroup(context, own, groupPlace(before, other))
}

/** Whoever leaves a hidden group goes on in secret, and by a name that doesn't tell where. */
function splitOff(context: CommandContext, move: TokenMove, hidden: boolean): void {
  const { before, run, now } = context
  const { purse, map, at } = move
  // Room has to be made before the new group is added: makeRoomForGroups may replace world.groups
  // with a list filtered from before, which would lose the addition.
  makeRoomForGroups(context, 1)
  const world = draftWorld(context)
  // This record is there while the party is split: the first split adds it, and endGroup deletes
  // it with the last active group.
  world.mainGroup ??= { name: 'Main group', colour: mainGroupColour }
  // Only active groups hold on to a colour, so one that belonged to a merged group can be given
  // out again. When all are taken, the new group is blue.
  const taken = [world.mainGroup, ...activeGroups(before)].map(({ colour }) => colour)
  const group: PartyGroup = {
    id: derivedId(`split-${run.command.id}`),
    name: cutText(hidden ? purse.name : `${purse.name} — ${map.name}`, 60),
    colour: groupColours.find((colour) => !taken.includes(colour)) ?? 'blue',
    letter: nextGroupLetter(before),
    status: 'active',
    createdAt: now,
    ...(hidden && { hidden }),
    ...placeOnMap(before, map, at),
  }
  world.groups = [...(world.groups ?? []), group]
  storePlacement(context, { ...characterPlacement(before, purse), groupId: group.id })
}

function placeGroup(context: CommandContext, groupId: string, { locationId, position }: GroupPlace): void {
  // A position wins over a location, which counts only if there is no position.
  if (position) setGroupPosition(context, groupId, position)
  else setGroupLocation(context, groupId, locationId)
}

/** Why a character can't leave its group for another one, or for one of its own; nothing if it can. */
function groupMoveBlocker(table: CampaignTable, purseId: string, change: GroupChange): string | undefined {
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character') return 'This character is unavailable.'
  const { name } = purse
  const { inParty, downtime, shipId } = characterPlacement(table, purse)
  if (!inParty) return `${name} isn't with the party. Ask your DM.`
  if (downtime) return `${name} is on downtime.`
  const own = currentGroupId(table, purseId)
  if (shipId !== undefined || groupShipId(table, own) !== undefined) return `${name} is aboard a ship. Land first.`
  if (hasPendingDowntime(table)) return daysAwaitDm
  // Either group may be the one that ends in a join, so both must be off the road and off ships. A
  // split concerns only the group that is left.
  for (const groupId of change.kind === 'join' ? [own, change.group] : [own]) {
    const group = groupBadge(table, groupId)
    if (journeyUnderWay(table, groupId)) return `${group.name} is on a journey.`
    if (groupShipId(table, groupId) !== undefined) return `${group.name} is aboard a ship. Land first.`
  }
  if (change.kind === 'join') return undefined
  // Someone alone takes the group along, which needs no new one and so passes whatever the limit.
  // The main group can't be taken along like that.
  if (groupMembers(table, own).length === 1) return own === mainGroupId ? 'Ask your DM to move the party.' : undefined
  // The main group counts towards mostGroups but isn't among the active ones. If the limit were 6,
  // a split would pass with 4 active groups and fail with 5.
  return activeGroups(table).length < mostGroups - 1 ? undefined : "The party can't split further — ask the DM."
}
