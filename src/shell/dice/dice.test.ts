/*
 * Checks the way of a recorded roll from plan to caption to screen, without any 3D dice. The plan,
 * percentile and caption cases call plain functions on made-up rolls. The screen cases run
 * `createDiceShow` with a fake roller that answers with chosen faces, under fake timers, because
 * the time a result stays is part of what they check.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { buildDicePlan, type DicePlan, rollCaption } from './dice-plan.ts'
import { createDiceShow, landedOnRecorded } from './dice-show.ts'
import { diceColorset } from './dice-themes.ts'
import { combinePercentile, splitPercentile } from './percentile.ts'
import type { RollEvent } from '#platform/roll-bus.ts'

/**
 * The total is the bare sum of the dice. A case that checks a caption with a modifier, or one in
 * which a single die counts, has to pass its own total.
 */
const rolled = (formula: string, dice: number[], rest: Partial<RollEvent> = {}): RollEvent => ({
  formula,
  dice,
  mode: 'normal',
  modifier: 0,
  total: dice.reduce((sum, value) => sum + value, 0),
  source: 'virtual',
  ...rest,
})

/**
 * Throws instead of returning undefined, so a case whose roll is refused by mistake fails with its
 * formula named.
 */
const planned = (roll: RollEvent): DicePlan => {
  const plan = buildDicePlan(roll)
  if (!plan) throw new Error(`${roll.formula} has no plan`)
  return plan
}

// A tens face of 100 counts as no tens and a units face of 10 as no units, so 5 is 100 and 5. Both
// together mean 100, not 0.
test('two percentile dice show every result from 1 to 100', () => {
  expect([100, 5, 10, 37].map(splitPercentile)).toEqual([
    { tens: 100, units: 10 },
    { tens: 100, units: 5 },
    { tens: 10, units: 10 },
    { tens: 30, units: 7 },
  ])
  for (let result = 1; result <= 100; result += 1) {
    const { tens, units } = splitPercentile(result)
    expect(combinePercentile(tens, units)).toBe(result)
  }
})

test.each([
  [rolled('1d100', [100]), '1d100+1d10@100,10'],
  [rolled('2d100', [37, 5]), '2d100+2d10@30,100,7,5'],
  [rolled('2d4+1', [2, 4]), '2d4@2,4'],
  [rolled('1d20+3', [7, 15], { mode: 'advantage' }), '2d20@7,15'],
])('%o is thrown as %s', (roll, notation) => expect(planned(roll).notation).toBe(notation))

// Each row breaks one condition of `buildDicePlan`. Twenty-one dice are one more than it allows.
test.each([
  ['typed in by hand', rolled('1d20', [7], { source: 'manual' })],
  ['without dice', rolled('1d20', [])],
  ['of dice that there are not', rolled('1d7', [3])],
  [
    'of too many dice',
    rolled(
      '21d6',
      Array.from({ length: 21 }, () => 1),
    ),
  ],
  ['of faces that no die has', rolled('1d6', [7])],
  ['of an unreadable formula', rolled('luck', [1])],
  ['with advantage on one die', rolled('1d20', [7], { mode: 'advantage' })],
  ['whose total is not its highest die', rolled('1d100', [7, 80], { mode: 'highest', total: 7 })],
])('a roll %s is not shown', (_, roll) => expect(buildDicePlan(roll)).toBeUndefined())

// All tens come before all units: 30, 100, 7, 5 pairs up as 37 and 5. With the units swapped it
// reads 35 and 7, and with only two faces there is one result for two dice.
test('what lies there counts in the order in which it was thrown', () => {
  const plan = planned(rolled('2d100', [37, 5]))
  expect(landedOnRecorded(plan, [30, 100, 7, 5])).toBe(true)
  expect(landedOnRecorded(plan, [30, 100, 5, 7])).toBe(false)
  expect(landedOnRecorded(plan, [30, 7])).toBe(false)
  expect(landedOnRecorded(planned(rolled('2d6', [1, 2])), [1])).toBe(false)
})

// Of two equal dice the first counts, since `indexOf` finds it first: 12 and 12 give `12 + (12)`.
test.each([
  [rolled('1d20+5', [14], { modifier: 5, total: 19, character: 'Mira' }), 'Mira: 19 (14 + 5)'],
  [
    rolled('1d20+3', [7, 15], { mode: 'advantage', modifier: 3, total: 18, character: 'Mira', label: 'Longbow' }),
    'Mira · Longbow: 18 ((7) + 15 + 3 · advantage)',
  ],
  [rolled('1d20-2', [7, 15], { mode: 'disadvantage', modifier: -2, total: 5 }), '5 (7 + (15) − 2 · disadvantage)'],
  [rolled('1d20', [12, 12], { mode: 'advantage', total: 12 }), '12 (12 + (12) · advantage)'],
  [rolled('1d100', [37, 82, 5], { mode: 'highest', total: 82 }), '82 ((37), 82, (5) · highest wins)'],
])('%o reads %s', (roll, caption) => expect(rollCaption(roll, planned(roll))).toBe(caption))

test('an unknown colour is ivory', () => expect(diceColorset('mauve').name).toBe('coinreckoner-ivory'))

describe('on the screen', () => {
  beforeEach(() => {
    vi.useFakeTimers()
    vi.spyOn(console, 'warn').mockImplementation(() => {})
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  const plan = planned(rolled('1d6', [3]))

  test('a newer roll takes the place of one that still rolls, and stays its full time', async () => {
    const throws: ((faces: number[]) => void)[] = []
    const roll = () => new Promise<number[]>((land) => throws.push(land))
    const show = createDiceShow(async () => ({ roll, clear: () => {} }))
    const older = show.show('older', plan, 'ivory')
    // Lets the roller load, so that the older roll has really been thrown and its landing is
    // `throws[0]`.
    await vi.advanceTimersByTimeAsync(0)
    const newer = show.show('newer', plan, 'ivory')
    await vi.advanceTimersByTimeAsync(0)
    // The older dice land after the newer roll has begun, and must not touch the caption.
    throws[0]?.([3])
    await older
    expect(show.current()).toEqual({ caption: 'newer', settled: false, mismatch: false })
    throws[1]?.([3])
    await newer
    // At 2000 of 2600 ms the next roll begins. Had the earlier timer not been cleared, it would
    // close `last` 600 ms later, within the 1000 ms waited below.
    await vi.advanceTimersByTimeAsync(2000)
    const last = show.show('last', plan, 'ivory')
    await vi.advanceTimersByTimeAsync(1000)
    expect(show.current()?.caption).toBe('last')
    throws[2]?.([3])
    await last
    await vi.advanceTimersByTimeAsync(2599)
    expect(show.current()?.settled).toBe(true)
    await vi.advanceTimersByTimeAsync(1)
    expect(show.current()).toBeUndefined()
  })

  test('dice that lie wrong disappear, and the result stays', async () => {
    const clear = vi.fn()
    // The plan records a 3, and this roller reports a 4.
    const show = createDiceShow(async () => ({ roll: async () => [4], clear }))
    await show.show('3 (3)', plan, 'ivory')
    expect(show.current()).toEqual({ caption: '3 (3)', settled: true, mismatch: true })
    expect(clear).toHaveBeenCalled()
  })

  test('without dice the result is told all the same', async () => {
    // A roller that fails to load is no mismatch: the caption settles and closes after the same
    // 2600 ms.
    const show = createDiceShow(() => Promise.reject(new Error('No graphics')))
    await show.show('3 (3)', plan, 'ivory')
    expect(show.current()).toEqual({ caption: '3 (3)', settled: true, mismatch: false })
    await vi.advanceTimersByTimeAsync(2600)
    expect(show.current()).toBeUndefined()
  })
})
