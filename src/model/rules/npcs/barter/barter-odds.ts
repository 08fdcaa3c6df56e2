/*
 * Works out how likely an NPC is to be talked into a deal and how good an offer looks.
 * `persuasionModifier` reads bonus and advantage from a character's sheet, `barterDc` turns the
 * offer's ratio into a difficulty, and `barterChance` combines them into a chance that
 * `chanceLabel` words. `offerBand` and `offerPosition` judge the ratio alone. Ratios and chances
 * are in thousandths, so a ratio of 1000 is an even trade, while the rules' levels are in percent.
 */
import { findById } from '../../../base/index-of-id.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { NpcBarterRules } from '../../../records/npcs/npc-barter-rules.ts'
import { characterSheetView, importedSheetOf } from '../../characters/character-sheet-view.ts'
import { sheetRollFormula } from '../../dice/sheet-roll-formula.ts'
import type { BarterStance } from './barter-lines.ts'

/** What an NPC's stance adds to the difficulty. */
export const stanceDcOffsets: Record<BarterStance, number> = { generous: -2, fair: 0, shrewd: 2 }

export type Advantage = 'normal' | 'advantage' | 'disadvantage'
export type OfferBand = 'too-low' | 'low' | 'close' | 'fair' | 'generous'

interface Persuasion {
  bonus: number
  /** Null without a sheet that tells it. */
  cha: number | null
  advantage: Advantage
  /**
   * False when the bonus of 0 only means that there was no sheet to read.
   */
  sheet: boolean
}

/** How well a character persuades. Who is very winning, or very rude, rolls twice. */
export function persuasionModifier(table: CampaignTable, purseId: string): Persuasion {
  const purse = findById(table.purses, purseId)
  const imported = importedSheetOf(table, purseId)
  if (!purse || (!purse.sheet && !imported)) return { bonus: 0, cha: null, advantage: 'normal', sheet: false }
  const sheet = characterSheetView(purse, [], imported)
  const { formula } = sheetRollFormula(sheet, 'skill', 'Persuasion')
  // Takes the bonus out of a formula like '1d20 + 5', giving '+5'. A bare '1d20', or a formula of
  // another shape, counts as 0.
  const [, sign = '0'] = /^1d20([+-]\d+)?$/.exec(formula.replaceAll(/\s/g, '')) ?? []
  const cha = Math.floor(sheet.scores.cha)
  const advantage = cha >= 16 ? 'advantage' : cha <= 8 ? 'disadvantage' : 'normal'
  // A charisma that isn't a number fails both comparisons above, so the roll stays normal, and it
  // is told as null.
  return { bonus: Number(sign), cha: Number.isFinite(cha) ? cha : null, advantage, sheet: true }
}

const between = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** How hard it is to persuade somebody of a deal; `ratio` is received for given, in thousandths. */
export function barterDc(ratio: number, stanceOffset: number, repeats: number, repeatDc: number): number {
  // An even trade gives 10 and a ratio of 600 gives 20. Beyond 1400 a better offer no longer
  // helps, as the base has reached 0.
  const base = Math.round((35_000 - 25 * Math.min(ratio, 1400)) / 1000)
  return between(base + stanceOffset + repeats * repeatDc, 5, 25)
}

/** The chance of success, in thousandths. */
export function barterChance(dc: number, bonus: number, advantage: Advantage): number {
  // Counts the faces of a d20 that succeed. Difficulty 14 with a bonus of 3 leaves 10 of 20, so
  // 500; advantage makes that 750 and disadvantage 250. The limits allow both 0 and certainty.
  const once = between(21 - (dc - bonus), 0, 20) / 20
  const chance = advantage === 'normal' ? once : advantage === 'advantage' ? 1 - (1 - once) ** 2 : once ** 2
  return Math.round(chance * 1000)
}

/**
 * Must run from high to low, because the first level that the chance reaches gives the label.
 */
const chanceLabels: readonly (readonly [least: number, label: string])[] = [
  [950, 'Almost certain'],
  [750, 'Very likely'],
  [550, 'Likely'],
  [450, 'About even'],
  [250, 'Unlikely'],
  [50, 'Very unlikely'],
]

export function chanceLabel(chance: number): string {
  return chanceLabels.find(([least]) => chance >= least)?.[1] ?? 'Almost impossible'
}

type Levels = Pick<NpcBarterRules, 'acceptPercent' | 'refusePercent'>

export function offerBand(ratio: number, { acceptPercent, refusePercent }: Levels): OfferBand {
  // Tested first, so an accept level of 100 percent or less leaves no room for 'fair'. The refuse
  // level matters only below 850.
  if (ratio >= acceptPercent * 10) return 'generous'
  if (ratio >= 1000) return 'fair'
  if (ratio >= 850) return 'close'
  return ratio >= refusePercent * 10 ? 'low' : 'too-low'
}

/** Where an offer stands on a scale from 0 to 100, on which each band has its own room. */
export function offerPosition(ratio: number, { acceptPercent, refusePercent }: Levels): number {
  const [refuse, accept] = [refusePercent * 10, acceptPercent * 10]
  // Pairs of ratio and position. With levels of 120 and 60 percent the ratios are 300, 600, 850,
  // 1000, 1200 and 1500. A refuse level of 90 percent moves the third one to 901, to keep it above
  // the second.
  const points = [
    [300, 0],
    [refuse, 20],
    [Math.max(refuse + 1, 850), 50],
    [1000, 66],
    [accept, 80],
    [accept + 300, 100],
  ] as const
  if (ratio <= 300) return 0
  // The first point at or above the ratio ends the stretch it lies on. Past the last point this is
  // -1, both lookups find nothing, and the position is 100.
  const next = points.findIndex(([from]) => from >= ratio)
  const [before, after] = [points[next - 1], points[next]]
  if (!before || !after) return 100
  const [[low, from], [high, to]] = [before, after]
  // A straight line between the two points: with those levels, 725 is halfway from 600 to 850, so
  // halfway from 20 to 50, which is 35.
  return Math.round(from + ((ratio - low) / Math.max(1, high - low)) * (to - from))
}
