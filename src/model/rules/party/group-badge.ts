/*
 * Turns a group id into the name, colour and letter shown for it, with fallbacks so that some
 * badge always comes back. A listed group is tried first, then a standpoint apart from the groups,
 * and whatever is left gets the main group's badge. Letters nobody chose are worked out anew from
 * the active groups on each call, so they can shift as groups come and go.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import {
  type GroupColour,
  groupLetters,
  mainGroupColour,
  mainGroupId,
  mainGroupLetter,
} from '../../records/party/party-group.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { activeGroups, groupPlace, isApart, partyGroups, standpointShipId } from './party-groups.ts'

/** How a group shows itself on every screen. */
export interface GroupBadge {
  id: string
  name: string
  colour: GroupColour
  letter: string
  hidden: boolean
}

/** Whoever is somewhere alone goes by that place. */
export function groupBadge(table: CampaignTable, groupId: string | undefined): GroupBadge {
  const group = partyGroups(table).find((candidate) => candidate.id === groupId)
  if (group) {
    const { id, name, colour, hidden = false } = group
    return { id, name, colour, letter: group.letter ?? automaticGroupLetter(table, id), hidden }
  }
  if (isApart(groupId)) {
    const [shipId, { locationId }] = [standpointShipId(groupId), groupPlace(table, groupId)]
    // A ship's name wins over the location's, and "Away" stands in when neither is found.
    const place = shipId === undefined ? undefined : findById(table.holdings, shipId)?.name
    const name = place ?? findById(readMarket(table.journal.market).locations, locationId ?? '')?.name ?? 'Away'
    return { id: groupId, name, colour: mainGroupColour, letter: '·', hidden: false }
  }
  const main = readWorld(table.journal.world).mainGroup
  return {
    id: mainGroupId,
    name: main?.name ?? 'The party',
    colour: main?.colour ?? mainGroupColour,
    letter: mainGroupLetter,
    hidden: false,
  }
}

/** The letter of a group that nobody gave one: the free ones go round in order. */
function automaticGroupLetter(table: CampaignTable, groupId: string): string {
  // Chosen letters are set aside first, then the groups without one take the free letters by
  // position: the second such group gets the second free letter. An id that isn't among them, or
  // too few free letters, gives "?".
  const groups = activeGroups(table)
  const taken = new Set<string>([mainGroupLetter, ...groups.flatMap((group) => group.letter ?? [])])
  const free = groupLetters.filter((letter) => !taken.has(letter))
  const place = groups.filter((group) => !group.letter).findIndex((group) => group.id === groupId)
  return free[place] ?? '?'
}

/** The first letter that no group shows; none when all are in use. */
export function nextGroupLetter(table: CampaignTable, taken: readonly string[] = []) {
  // Automatic letters count as used, too. Storing an earlier one for a new group would push the
  // others along to different letters.
  const shown = activeGroups(table).map((group) => group.letter ?? automaticGroupLetter(table, group.id))
  const used = new Set<string>([mainGroupLetter, ...taken, ...shown])
  return groupLetters.find((letter) => !used.has(letter))
}
