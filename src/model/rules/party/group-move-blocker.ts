/*
 * Tests a wish to change groups against one obstacle after another and returns the first that
 * applies, as a sentence to show. The character's own state comes first, then downtime pending at
 * the table, then the groups concerned, and last the limits that matter only for a split.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mainGroupId, mostGroups } from '../../records/party/party-group.ts'
import { daysAwaitDm, hasPendingDowntime } from '../finance/pending-downtime.ts'
import { journeyUnderWay } from '../travel/journeys.ts'
import type { GroupChange } from '../world/zone-travel.ts'
import { characterPlacement } from './character-placement.ts'
import { groupBadge } from './group-badge.ts'
import { groupMembers, groupShipId } from './group-members.ts'
import { activeGroups, currentGroupId } from './party-groups.ts'

/** Why a character can't leave its group for another one, or for one of its own; nothing if it can. */
export function groupMoveBlocker(table: CampaignTable, purseId: string, change: GroupChange): string | undefined {
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character') return 'This character is unavailable.'
  const { name } = purse
  const { inParty, downtime, shipId } = characterPlacement(table, purse)
  if (!inParty) return `${name} isn't with the party. Ask your DM.`
  if (downtime) return `${name} is on downtime.`
  const own = currentGroupId(table, purseId)
  // The character's own ship has to be tested as well, because groupShipId gives nothing for the
  // main group or for a group whose members aren't all aboard the same ship.
  if (shipId !== undefined || groupShipId(table, own) !== undefined) return `${name} is aboard a ship. Land first.`
  if (hasPendingDowntime(table)) return daysAwaitDm
  // Joining needs both ends free to move, while a split concerns only the group being left.
  for (const groupId of change.kind === 'join' ? [own, change.group] : [own]) {
    const group = groupBadge(table, groupId)
    if (journeyUnderWay(table, groupId)) return `${group.name} is on a journey.`
    if (groupShipId(table, groupId) !== undefined) return `${group.name} is aboard a ship. Land first.`
  }
  if (change.kind === 'join') return undefined
  if (groupMembers(table, own).length === 1) return own === mainGroupId ? 'Ask your DM to move the party.' : undefined
  // The new group must still fit: were mostGroups 4, two active groups would pass and three would
  // be refused.
  return activeGroups(table).length < mostGroups - 1 ? undefined : "The party can't split further — ask the DM."
}
