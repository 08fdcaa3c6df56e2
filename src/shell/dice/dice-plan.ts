import { parseDiceFormula } from '#model/rules/dice/roll-formula.ts'
import { splitPercentile } from './percentile.ts'
import type { RollEvent } from '#platform/roll-bus.ts'

/** The dice that can lie on the table; rolls of any other kind are not shown. */
const diceSidesFor3d: readonly number[] = [4, 6, 8, 10, 12, 20, 100]

const mostDice = 20

interface PlannedResult {
  sides: number
  value: number
  /** Of two dice thrown with advantage, only one counts. */
  kept: boolean
}

/** How a recorded roll is thrown again, so that it lands on what was recorded. */
export interface DicePlan {
  /** Text for the roller: dice, then the faces they shall show. */
  notation: string
  thrown: { type: `d${number}`; face: number }[]
  results: PlannedResult[]
  modifier: number
  total: number
}

/** Gives nothing for a roll that the dice could not show faithfully. */
export function buildDicePlan(roll: RollEvent): DicePlan | undefined {
  const { dice, mode, modifier, total } = roll
  if (roll.source === 'manual' || mode === 'manual' || dice.length === 0 || dice.length > mostDice) return undefined
  const sides = sidesOf(roll.formula)
  if (!diceSidesFor3d.includes(sides)) return undefined
  if (!dice.every((value) => Number.isInteger(value) && value >= 1 && value <= sides)) return undefined
  if ((mode === 'advantage' || mode === 'disadvantage') && (dice.length !== 2 || sides !== 20)) return undefined
  if (mode === 'highest' && total !== Math.max(...dice)) return undefined

  const kept = keptDie(roll)
  const results = dice.map((value, index) => ({ sides, value, kept: kept === undefined || kept === index }))
  return { ...throwOf(sides, dice), results, modifier, total }
}

function sidesOf(formula: string): number {
  try {
    return parseDiceFormula(formula).sides
  } catch {
    return 0
  }
}

/** The place of the only die that counts; nothing when all do. */
function keptDie({ dice, mode }: RollEvent): number | undefined {
  if (mode === 'advantage' || mode === 'highest') return dice.indexOf(Math.max(...dice))
  return mode === 'disadvantage' ? dice.indexOf(Math.min(...dice)) : undefined
}

function throwOf(sides: number, dice: readonly number[]): Pick<DicePlan, 'notation' | 'thrown'> {
  const faces = (thrown: DicePlan['thrown']) => thrown.map(({ face }) => face).join(',')
  if (sides !== 100) {
    const thrown = dice.map((face) => ({ type: `d${sides}` as const, face }))
    return { notation: `${dice.length}d${sides}@${faces(thrown)}`, thrown }
  }
  const pairs = dice.map(splitPercentile)
  const thrown = [
    ...pairs.map(({ tens }) => ({ type: 'd100' as const, face: tens })),
    ...pairs.map(({ units }) => ({ type: 'd10' as const, face: units })),
  ]
  return { notation: `${dice.length}d100+${dice.length}d10@${faces(thrown)}`, thrown }
}

/** The result in words, such as "Mira · Stealth: 18 ((7) + 15 + 3 · advantage)"; dice that don't count in parentheses. */
export function rollCaption(roll: RollEvent, plan: DicePlan | undefined): string {
  const who = [roll.character, roll.label].filter(Boolean).join(' · ')
  return `${who && `${who}: `}${plan ? sumText(roll, plan) : roll.total}`
}

function sumText({ mode }: RollEvent, { results, modifier, total }: DicePlan): string {
  const dice = results.map(({ value, kept }) => (kept ? `${value}` : `(${value})`))
  const sum =
    mode === 'highest'
      ? `${dice.join(', ')} · highest wins`
      : dice.join(' + ') + signed(modifier) + (mode === 'normal' ? '' : ` · ${mode}`)
  return `${total} (${sum})`
}

function signed(modifier: number): string {
  if (modifier === 0) return ''
  return modifier > 0 ? ` + ${modifier}` : ` − ${-modifier}`
}
