import { formatCount } from '../../base/money/money-text.ts'
import { readNumber } from '../../base/money/read-number.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import type { ImportedSheet } from '../../records/characters/imported-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { isNpcCharacter } from '../party/character-placement.ts'
import { importedSheetOf, isBlankSheet } from './character-sheet-view.ts'

/** The experience with which each level begins, from level 1 on. */
const xpThresholds = [
  0, 300, 900, 2700, 6500, 14_000, 23_000, 34_000, 48_000, 64_000, 85_000, 100_000, 120_000, 140_000, 165_000, 195_000,
  225_000, 265_000, 305_000, 355_000,
] as const

export const highestLevel = xpThresholds.length
export const maxLegacyExperience = 100_000_000

function levelForXp(xp: number): number {
  return Math.max(1, xpThresholds.findLastIndex((threshold) => threshold <= xp) + 1)
}

/** The experience with which the next level begins; null when there is none. */
function nextLevelXp(level: number): number | null {
  return xpThresholds[Math.max(1, Math.floor(level))] ?? null
}

/** The proficiency bonus of a level. */
export const usualProficiency = (level: number) => 2 + Math.floor((level - 1) / 4)

type Progress = Pick<CharacterSheet, 'level' | 'xp' | 'milestoneLevel'>

/** The level that a character may rise to, if any. */
export function readyLevel({ level, xp = 0, milestoneLevel = 0 }: Progress): number | null {
  const earned = Math.max(levelForXp(xp), milestoneLevel)
  return earned > level ? Math.min(highestLevel, earned) : null
}

/** Whoever plays before their sheet is here earns something meanwhile: it comes on top of what the sheet brings. */
export function withEarned(sheet: CharacterSheet, earned: CharacterSheet | undefined): CharacterSheet {
  if (!earned || !isBlankSheet(earned)) return sheet
  const next = { ...sheet }
  if (earned.xp !== undefined && earned.xp !== sheet.xp)
    next.xp = Math.min(maxLegacyExperience, (sheet.xp ?? 0) + earned.xp)
  if (earned.milestoneLevel !== undefined && earned.milestoneLevel !== sheet.milestoneLevel) {
    const gained = Math.max(0, earned.milestoneLevel - earned.level)
    next.milestoneLevel = Math.min(highestLevel, Math.max(sheet.level, sheet.milestoneLevel ?? 0) + gained)
  }
  return next
}

/** "2,700 XP · level 5 at 6,500". */
export function xpProgressText({ level, xp, milestoneLevel }: Progress): string {
  const next = nextLevelXp(level)
  const parts = [
    xp !== undefined && `${formatCount(xp)} XP`,
    xp !== undefined && next !== null && `level ${level + 1} at ${formatCount(next)}`,
    milestoneLevel !== undefined && `Milestones reach level ${milestoneLevel}`,
  ]
  return parts.filter(Boolean).join(' · ')
}

/** Experience out of an imported sheet's text: "6.500", "6500 XP", "6,500 / 14,000". */
export function parseLegacyExperience(sheet: Pick<ImportedSheet, 'experience'> | undefined): number | null {
  const [, text = ''] = /^([^/]*?)\s*(?:xp|experience points)?\s*(?:\/.*)?$/i.exec(sheet?.experience ?? '') ?? []
  const { number } = readNumber(text)
  return number === undefined ? null : Math.min(maxLegacyExperience, number)
}

/** An award that the DM puts right is told like the award. */
export function earnedText(was?: Progress, now?: Progress): string | undefined {
  if (was?.xp !== undefined && was.xp !== now?.xp)
    return `has ${formatCount(now?.xp ?? 0)} XP, until now ${formatCount(was.xp)}`
  if (was?.milestoneLevel !== undefined && was.milestoneLevel !== now?.milestoneLevel)
    return `has earned level ${now?.milestoneLevel ?? now?.level}, until now ${was.milestoneLevel}`
  return undefined
}

export function characterXp(table: CampaignTable, purse: Purse): number {
  return purse.sheet?.xp ?? parseLegacyExperience(importedSheetOf(table, purse.id)) ?? 0
}

/** How the party levels: by milestones where one of them was marked and nobody counts experience. */
export function campaignXpMode(table: CampaignTable): 'xp' | 'milestone' {
  const party = table.purses.filter(
    (purse) => purse.kind === 'character' && !purse.nonParty && !isNpcCharacter(table, purse),
  )
  const countsXp = ({ id, sheet }: Purse) =>
    sheet?.xp !== undefined || parseLegacyExperience(importedSheetOf(table, id)) !== null
  return party.some(({ sheet }) => sheet?.milestoneLevel !== undefined) && !party.some(countsXp) ? 'milestone' : 'xp'
}
