import { randomId } from '#contract/cryptography.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import {
  type GroupColour,
  groupColours,
  groupLetters,
  mainGroupId,
  mostGroups,
} from '#model/records/party/party-group.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { characterPlacement, isAlone, isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupLeftBy, groupMembers } from '#model/rules/party/group-members.ts'
import { groupSummaries, placePath } from '#model/rules/party/group-summaries.ts'
import { currentGroupId, groupPlace, isPartySplit } from '#model/rules/party/party-groups.ts'

/** A group that is about to split off. */
export interface PlannedGroup {
  key: string
  name: string
  colour: GroupColour
  /** Empty: it stays where the group is that it leaves. */
  locationId: string
  /** Until the DM decides, it is as hidden as the group that it leaves. */
  hidden?: boolean
}

export interface SplitDraft {
  /** The main group, while the party isn't split yet. */
  main: { name: string; colour: GroupColour }
  planned: readonly PlannedGroup[]
  /** The planned groups that were chosen for characters; the others stay where they are. */
  chosen: Readonly<Record<string, string>>
}

/** One group of the dialog, whether it exists yet or not. */
export interface DraftGroup {
  id: string
  letter: string
  colour: GroupColour
  name: string
  locationId: string | null
  /** The group at whose place it stays unless it moves: itself, or the one that it leaves. */
  from: string
  /** It splits off with this. */
  planned?: Required<PlannedGroup>
  members: readonly Purse[]
}

function unusedColours(taken: readonly GroupColour[]): GroupColour[] {
  return groupColours.filter((colour) => !taken.includes(colour))
}

export function plannedGroup(taken: readonly GroupColour[]): PlannedGroup {
  return { key: randomId(), name: '', colour: unusedColours(taken)[0] ?? 'blue', locationId: '' }
}

export function firstDraft(table: CampaignTable): SplitDraft {
  const { name, colour } = readWorld(table.journal.world).mainGroup ?? { name: 'Main group', colour: 'green' }
  const taken = isPartySplit(table) ? groupSummaries(table, { role: 'dm' }).map((group) => group.colour) : [colour]
  return { main: { name, colour }, planned: [plannedGroup(taken)], chosen: {} }
}

/** Those who are with the party and on land, and whoever is somewhere alone: only they can change groups. */
export function groupableCharacters(table: CampaignTable): Purse[] {
  return table.purses.filter((purse) => {
    if (purse.kind !== 'character') return false
    const { inParty, shipId } = characterPlacement(table, purse)
    return (inParty && shipId === undefined) || isAlone(table, purse)
  })
}

/** What players see of a character that the DM runs. */
export function companionTag(table: CampaignTable, purse: Purse, label: string): string | undefined {
  if (!isNpcCharacter(table, purse)) return undefined
  return characterPlacement(table, purse).visible ? label : 'Hidden · DM only'
}

/** The group that somebody is in; empty for whoever is alone. */
export function currentGroup(table: CampaignTable, purse: Purse): string {
  if (isAlone(table, purse)) return ''
  return currentGroupId(table, purse.id)
}

/** All groups as they would be, in the order of their letters. */
export function draftGroups(table: CampaignTable, { main, planned, chosen }: SplitDraft): DraftGroup[] {
  const existing = isPartySplit(table)
    ? groupSummaries(table, { role: 'dm' })
    : [
        {
          id: mainGroupId,
          letter: 'A',
          colour: main.colour,
          name: main.name.trim() || 'Main group',
          locationId: groupPlace(table, mainGroupId).locationId,
        },
      ]
  const leaving = groupableCharacters(table).filter((purse) => planned.some(({ key }) => key === chosen[purse.id]))
  const used = new Set(['A', ...existing.map(({ letter }) => letter)])
  const nextLetter = () => {
    const letter = groupLetters.find((candidate) => !used.has(candidate)) ?? '?'
    used.add(letter)
    return letter
  }
  return [
    ...existing.map(({ id, letter, colour, name, locationId }) => ({
      id,
      letter,
      colour,
      name,
      locationId,
      from: id,
      // Also those aboard a ship, who can't leave it.
      members: groupMembers(table, id).filter((purse) => !leaving.includes(purse)),
    })),
    ...planned.map((group) => {
      const letter = nextLetter()
      const { key: id, colour } = group
      const name = group.name.trim() || `Group ${letter}`
      const members = leaving.filter((purse) => chosen[purse.id] === id)
      const from = groupLeftBy(
        table,
        members.map((purse) => purse.id),
      )
      const locationId = group.locationId || groupPlace(table, from).locationId
      const planned = { ...group, hidden: group.hidden ?? groupBadge(table, from).hidden }
      return { id, letter, colour, name, locationId, from, planned, members }
    }),
  ]
}

export const mayAddGroup = (groups: readonly DraftGroup[]) => groups.length < mostGroups

/** What stands in the way of the split, in the order of the form. */
export function splitProblems(table: CampaignTable, draft: SplitDraft, groups: readonly DraftGroup[]): string[] {
  const isSplit = isPartySplit(table)
  const stored = groupSummaries(table, { role: 'dm' })
  return [
    ...groups.flatMap(({ planned, letter, members }) => [
      ...(planned && !planned.name.trim() ? [`Name group ${letter}.`] : []),
      ...(planned && members.length === 0 ? [`Choose at least one character for group ${letter}.`] : []),
    ]),
    ...(new Set(groups.map(({ colour }) => colour)).size < groups.length ? ['Give each group its own color.'] : []),
    ...(!isSplit && !draft.main.name.trim() ? ['Name group A.'] : []),
    ...groups.flatMap(({ id, planned, members }) => {
      // One that everybody had left before loses nobody.
      if (planned || members.length > 0 || groupMembers(table, id).length === 0) return []
      return `Keep at least one character in ${stored.find((group) => group.id === id)?.name ?? 'the main group'}.`
    }),
  ]
}

/** The command that does it. */
export function splitCommand(table: CampaignTable, { main }: SplitDraft, groups: readonly DraftGroup[]) {
  return {
    kind: 'party-split' as const,
    ...(!isPartySplit(table) && { main: { name: main.name.trim(), colour: main.colour } }),
    groups: groups.flatMap(({ planned, locationId, members }) => {
      if (!planned) return []
      const { key, name, colour, hidden } = planned
      const memberIds = members.map(({ id }) => id)
      return { id: `group-${key}`, name: name.trim(), colour, locationId, memberIds, ...(hidden && { hidden }) }
    }),
  }
}

export interface SplitReceipt {
  id: string
  at: string
  lines: readonly { name: string; letter: string; colour: GroupColour; where: string; who: string }[]
}

/** What was done, as the dialog says it afterwards. */
export function splitReceipt(table: CampaignTable, groups: readonly DraftGroup[]): SplitReceipt['lines'] {
  return groups.map((group) => {
    const { name, letter, colour, locationId, from, members } = group
    const visible = members.filter((purse) => characterPlacement(table, purse).visible)
    const hidden = members.length - visible.length
    const path = placePath(table, locationId) || 'no particular place'
    const road = locationId === null && groupPlace(table, from).position?.description
    return {
      name,
      letter,
      colour,
      where: moves(table, group) ? `moved to ${path}` : road ? `stays: ${road}` : `stays at ${path}`,
      who: visible.map((purse) => purse.name).join(', ') + (hidden > 0 ? ` (+${hidden} hidden, DM only)` : ''),
    }
  })
}

/** Whether anybody goes to another place at once to split off with a group. */
export function moves(table: CampaignTable, { planned, locationId, members }: DraftGroup): boolean {
  return planned !== undefined && members.some((purse) => locationId !== characterLocationId(table, purse))
}

/** Where a group is, unless the DM moves it. */
export function homeOf(table: CampaignTable, groupId: string): string {
  const { locationId, position } = groupPlace(table, groupId)
  return placePath(table, locationId) || position?.description || 'no particular place'
}
