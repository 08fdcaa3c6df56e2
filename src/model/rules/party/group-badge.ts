import type { CampaignTable } from '../../records/campaign-table.ts'
import {
  type GroupColour,
  groupLetters,
  mainGroupColour,
  mainGroupId,
  mainGroupLetter,
} from '../../records/party/party-group.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { activeGroups, partyGroups } from './party-groups.ts'

/** How a group shows itself on every screen. */
export interface GroupBadge {
  id: string
  name: string
  colour: GroupColour
  letter: string
  hidden: boolean
}

export function groupBadge(table: CampaignTable, groupId: string | undefined): GroupBadge {
  const group = partyGroups(table).find((candidate) => candidate.id === groupId)
  if (group) {
    const { id, name, colour, hidden = false } = group
    return { id, name, colour, letter: group.letter ?? automaticGroupLetter(table, id), hidden }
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
  const groups = activeGroups(table)
  const taken = new Set<string>([mainGroupLetter, ...groups.flatMap((group) => group.letter ?? [])])
  const free = groupLetters.filter((letter) => !taken.has(letter))
  const place = groups.filter((group) => !group.letter).findIndex((group) => group.id === groupId)
  return free[place] ?? '?'
}

/** The first letter that no group shows; none when all are in use. */
export function nextGroupLetter(table: CampaignTable, taken: readonly string[] = []) {
  const shown = activeGroups(table).map((group) => group.letter ?? automaticGroupLetter(table, group.id))
  const used = new Set<string>([mainGroupLetter, ...taken, ...shown])
  return groupLetters.find((letter) => !used.has(letter))
}
