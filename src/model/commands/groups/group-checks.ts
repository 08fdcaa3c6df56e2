/*
 * Checks and refusal texts shared by the commands that arrange groups. The assert functions throw
 * when their rule is broken and otherwise return nothing, while checkGroupableCharacter also hands
 * back the character. assertNobodyLeaves and assertGroupHasMembers share one rule: the first
 * refuses a command that empties a group, or notes the group for a batch, and the second judges
 * such a group by the table it is given.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { id } from '../../records/fields.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { groupMembers, groupShipId, partyLayoutFingerprint } from '../../rules/party/group-members.ts'
import { isPartySplit, partyGroupIds } from '../../rules/party/party-groups.ts'
import { journeyPlaceName } from '../../rules/travel/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { readSeen, type Terms } from '../terms.ts'

export const onlyDm = "Only the DM can split, merge or edit the party's groups."

/**
 * Serves as the key of a comparison in Terms and is also the sentence that a stale command is
 * refused with.
 */
export const groupsChanged = "The party's groups changed. Refresh before saving; your draft is retained."

/** The DM arranges the groups as that screen showed them, wherever they went meanwhile. */
export const layoutTerms = (table: CampaignTable, { before }: { before: string }): Terms => ({
  [groupsChanged]: [whoGoesWhere(partyLayoutFingerprint(table)), whoGoesWhere(before)],
})

/**
 * Keeps who is in which group and each group's status. Names, colours and places drop out, so
 * renaming or moving a group doesn't make a split or merge stale.
 */
const whoGoesWhere = (layout: string) => [
  readSeen(layout, 'groups', z.array(z.object({ id, status: z.string() }))),
  readSeen(layout, 'members', z.array(z.tuple([id, id]))),
]

export function assertNoPendingDowntime(table: CampaignTable): void {
  must(!hasPendingDowntime(table), 'Approve or cancel pending downtime before splitting, moving or merging groups.')
}

export function assertSplit(table: CampaignTable): void {
  must(isPartySplit(table), "The party isn't split.")
}

export function assertGroup(table: CampaignTable, groupId: string): void {
  must(partyGroupIds(table).includes(groupId), 'This group no longer exists. Refresh before saving.')
}

export const noSuchLocation = 'Choose an existing location.'

/**
 * Null passes, as it stands for no particular place.
 */
export function assertLocation({ journal }: CampaignTable, locationId: string | null): void {
  must(locationId === null || findById(readMarket(journal.market).locations, locationId), noSuchLocation)
}

/** The character, if it can be put into a group now. */
export function checkGroupableCharacter(table: CampaignTable, purseId: string): Purse {
  const purse = findById(table.purses, purseId)
  // One refusal covers both an unknown id and a purse that isn't a character.
  if (purse?.kind !== 'character') return refuse('Choose an existing character.')
  const { inParty, downtime, shipId } = characterPlacement(table, purse)
  must(inParty, `${purse.name} isn't in the party. Bring them back from their placement first.`)
  must(!downtime, `${purse.name} is on downtime and can't join a group until it ends.`)
  must(shipId === undefined, `${purse.name} is aboard a ship. Disembark first.`)
  return purse
}

/** Refuses to take these characters from a group whose last ones they are; a batch is judged by how it ends. */
export function assertNobodyLeaves({ before, options }: CommandContext, leaving: readonly string[]): void {
  // Membership is read from `before`. With scouts = [ben, cleo], taking ben passes; with scouts =
  // [ben], it empties the group.
  for (const groupId of partyGroupIds(before)) {
    const members = groupMembers(before, groupId)
    // `every` is true for an empty list, so without the length test a group that was already empty
    // would block every move.
    if (members.length === 0 || !members.every(({ id }) => leaving.includes(id))) continue
    // In a batch ben may leave scouts empty and cleo fill it a moment later, so the group is noted
    // here instead of refused.
    if (options.emptiedGroups) options.emptiedGroups.add(groupId)
    else refuse(emptyGroupText(before, groupId))
  }
}

/** What a batch owes to each group that it emptied on its way. */
export function assertGroupHasMembers(table: CampaignTable, groupId: string): void {
  // A group that no longer counts among the party's groups owes no members.
  const isOver = !partyGroupIds(table).includes(groupId)
  must(isOver || groupMembers(table, groupId).length > 0, emptyGroupText(table, groupId))
}

function emptyGroupText(table: CampaignTable, groupId: string): string {
  const { name } = groupBadge(table, groupId)
  // The advice to merge is given for a split-off group only.
  return groupId === mainGroupId
    ? `Keep at least one character in ${name}.`
    : `${name} would be empty. Merge it instead.`
}

export const isAboard = (table: CampaignTable, groupId: string) => groupShipId(table, groupId) !== undefined

/** A place as the campaign's history names it. */
export const placeText = (table: CampaignTable, locationId: string | null) =>
  journeyPlaceName(table, locationId) || 'no particular place'
