/*
 * Checks how a lot from the treasure pool is shared out by dice, in turn or by the DM's own
 * choice. poolWith builds a campaign around one stack of arrows, rolled supplies prepared dice,
 * and outcome runs planLootResolution and flattens its first lot so that cases can compare plain
 * fields. The dice are looked up by character and round, so it makes no difference in which order
 * the planner asks for them. The manual cases call the planner directly, because they also send
 * requests that it must refuse.
 */
import { describe, expect, test } from 'vitest'
import type { Journal } from '../../../records/journal/journal.ts'
import { campaign, holding, purse } from '../../../testing/campaign.ts'
import { lootHash } from '../loot-hash.ts'
import { type PlanOptions, planLootResolution } from './plan-resolution.ts'
import type { ResolutionRequest } from './resolution-request.ts'

type Choice = 'need' | 'greed' | 'pass'

/** A lot of arrows, wanted by these; Al, Bo and Cy stand in this order. */
function poolWith(quantity: number, marks: Partial<Record<'al' | 'bo' | 'cy', Choice>>, lastPurseId?: string) {
  // Each mark becomes that character's claim. The purses below are listed as Cy, Al, Bo, so an
  // expected order of Al, Bo, Cy can't simply come from the order of the records.
  const claims = Object.entries(marks).map(([purseId, choice]) => ({
    holdingId: 'arrows',
    purseId,
    choice,
    at: 1,
    by: 'player' as const,
    commandId: purseId,
  }))
  // Without a last purse the spread adds nothing: there is no rotation yet, and the turn starts
  // with the first claimant.
  const lootClaims: Journal['lootClaims'] = { claims, ...(lastPurseId && { rotation: { lastPurseId } }) }
  return campaign({
    purses: [
      purse({ id: 'fund', name: 'Fund', kind: 'party' }),
      ...['Cy', 'Al', 'Bo'].map((name) => purse({ id: name.toLowerCase(), name })),
      purse({ id: 'mira', name: 'Mira', control: 'npc' }),
    ],
    holdings: [
      holding({ id: 'arrows', name: 'Arrow', purseId: 'fund', quantity, pool: { at: 1, source: 'dm' } }),
      holding({ id: 'rope', purseId: 'fund' }),
    ],
    journal: { lootClaims },
  })
}

/** What was rolled: for each character, one total a round. */
const rolled =
  (totals: Record<string, number[]>): PlanOptions['rollOf'] =>
  (_lot, purseId, round) =>
    totals[purseId]?.[round - 1]

/**
 * Asks for the whole stack, whereas the manual cases hand out 3 of 5.
 */
function outcome(table: ReturnType<typeof poolWith>, method: ResolutionRequest['method'], options: PlanOptions = {}) {
  const plan = planLootResolution(
    table,
    { method, lots: [{ holdingId: 'arrows', quantity: table.holdings[0]?.quantity ?? 0 }] },
    options,
  )
  const [lot] = plan.lots
  const awards = Object.fromEntries((lot?.awards ?? []).map(({ purseId, quantity }) => [purseId, quantity]))
  // Plan and lot both have a missing field: the plan's is a count, the lot's a list of rolls. The
  // lot is spread last and wins, so the count is kept as allMissing.
  return { ...plan, ...lot, awards, allMissing: plan.missing }
}

const allGreed = { al: 'greed', bo: 'greed', cy: 'greed' } as const
const twoNeed = { al: 'need', bo: 'need' } as const

describe('at random', () => {
  // Dice decide only what is left after an equal share. 5 arrows for two who need them make 2
  // each, and the fifth goes to Bo's 70; Cy's greed gets nothing. With 2 arrows for three, the
  // share is 0 and both are rolled for: Al's 90 takes one, then Bo and Cy, level at 50, roll again
  // for the other.
  test.each([
    ['whoever needs it comes first', 5, { ...twoNeed, cy: 'greed' }, { al: [9], bo: [70] }, { al: 2, bo: 3 }],
    ['those who tie for the first place both win', 2, allGreed, { al: [80], bo: [80], cy: [40] }, { al: 1, bo: 1 }],
    [
      'only those roll again who tie for the last',
      2,
      allGreed,
      { al: [90], bo: [50, 3], cy: [50, 4] },
      { al: 1, cy: 1 },
    ],
    ['what divides evenly needs no dice', 6, allGreed, {}, { al: 2, bo: 2, cy: 2 }],
  ] as const)('%s', (_, quantity, marks, totals, awards) => {
    // The table is const, so its lists are readonly; the clone and the cast make them fit what
    // rolled accepts.
    const plan = outcome(poolWith(quantity, marks), 'random', { rollOf: rolled(structuredClone(totals) as never) })
    expect(plan.awards).toEqual(awards)
    // needsRolls stays true when all the dice are in: it tells that the lot takes dice, not that
    // some are missing.
    expect(plan.needsRolls).toBe(Object.keys(totals).length > 0)
    // Also shows who was not asked again: a second roll asked of Al in the third case would be
    // missing, and nothing would be awarded.
    expect(plan.rolls).toEqual(Object.entries(totals).map(([purseId, d100]) => ({ purseId, d100 })))
  })

  test('nothing is decided while a roll is missing, and it says which', () => {
    // Both have 77 in the first round, so a second is due. Bo's 12 is there but Al's isn't, and
    // one gap is enough to hold the lot back.
    const plan = outcome(poolWith(1, twoNeed), 'random', { rollOf: rolled({ al: [77], bo: [77, 12] }) })
    expect([plan.awards, plan.missing, plan.allMissing]).toEqual([{}, [{ purseId: 'al', round: 2 }], 1])
  })

  test.each([
    ['a tie goes to whoever is behind', { al: 10, bo: 500 }, { al: 1 }, ['al']],
    ['and is rolled again between those who are level', { al: 10, bo: 10 }, { bo: 1 }, []],
  ])('with favour, %s', (_, totals, awards, favoured) => {
    // The second round would go to Bo, 2 against 1. So when Al wins the first case, it is because
    // 10 is less than 500, not because of dice.
    const rollOf = rolled({ al: [77, 1], bo: [77, 2] })
    const plan = outcome(poolWith(1, twoNeed), 'random', { rollOf, favour: new Map(Object.entries(totals)) })
    expect([plan.awards, plan.favoured]).toEqual([awards, favoured])
  })

  test('ties come to an end', () => {
    // A constant 50 ties in each round. Without the limit in rollForRemainder, it would call
    // itself without end.
    expect(() => outcome(poolWith(1, twoNeed), 'random', { rollOf: () => 50 })).toThrow('Too many tied rolls.')
  })
})

describe('in turn', () => {
  const need = { al: 'greed', bo: 'need', cy: 'need' } as const
  // Al's greed is outranked, so the 3 arrows go round between Bo and Cy. After Bo it runs Cy, Bo,
  // Cy. After Al, who isn't among them, it starts with the next in order: Bo, Cy, Bo. With favour,
  // Bo starts at 0 against Cy's 150 and takes the first two, the second out of turn; this holds
  // while an arrow counts for at least 75 and less than 150 copper.
  test.each([
    ['it goes on after whoever came last', 'bo', undefined, { bo: 1, cy: 2 }, 'cy', []],
    ['also when that one wants nothing this time', 'al', undefined, { bo: 2, cy: 1 }, 'bo', []],
    ['with favour, whoever is behind has another turn', undefined, { cy: 150 }, { bo: 2, cy: 1 }, 'cy', ['bo']],
  ])('%s', (_, last, totals, awards, rotationAfter, favoured) => {
    const favour = totals && new Map(Object.entries(totals))
    expect(outcome(poolWith(3, need, last), 'round-robin', { favour })).toMatchObject({
      awards,
      rotationAfter,
      favoured,
    })
  })
})

describe('by choice', () => {
  const table = poolWith(5, { al: 'need', bo: 'pass' })
  // The quantity is given apart from the awards, so that a case can make the two disagree.
  const lot = (awards: Record<string, number>, quantity = 3, holdingId = 'arrows') => ({
    holdingId,
    quantity,
    awards: Object.entries(awards).map(([purseId, count]) => ({ purseId, quantity: count })),
  })
  const plan = (...lots: ReturnType<typeof lot>[]) => planLootResolution(table, { method: 'manual', lots })

  test('the rest stays in the pool, and a companion may receive something', () => {
    // Mira is named first but comes out last. Al's own claim is kept as the choice; Bo, who
    // passed, and Mira, who claimed nothing, are marked as the DM's.
    const { lots, npc, moved } = plan(lot({ mira: 1, al: 1, bo: 1 }))
    expect([lots[0]?.kept, npc, moved]).toEqual([2, true, 3])
    expect(lots[0]?.awards.map(({ purseId, choice }) => [purseId, choice])).toEqual([
      ['al', 'need'],
      ['bo', 'dm'],
      ['mira', 'dm'],
    ])
  })

  // Some requests break two rules, so the sentence also fixes which check comes first: the 51 lots
  // all name the same arrows, yet the limit is reported, and an empty list of awards doesn't add
  // up to 3 either.
  test.each([
    ['nothing', [], 'Choose at least one treasure-pool item to resolve.'],
    ['too much at once', Array(51).fill(lot({ al: 1 }, 1)), 'Resolve at most 50 items at once.'],
    ['one lot twice', [lot({ al: 3 }), lot({ al: 3 })], 'Each item can be resolved once per resolution.'],
    ['what isn’t in the pool', [lot({ al: 1 }, 1, 'rope')], 'Rope is no longer in the treasure pool.'],
    ['more than there is', [lot({ al: 6 }, 6)], 'Only 5 × Arrow are in the pool.'],
    ['to nobody', [lot({})], 'Choose who receives Arrow.'],
    ['to a fund', [lot({ fund: 3 })], 'party funds are not split recipients.'],
    ['to somebody who is gone', [lot({ dora: 3 })], 'A recipient no longer exists. Review the pool again.'],
    ['what doesn’t add up', [lot({ al: 1, bo: 1 })], "Arrow: the recipients' items must add up to 3."],
  ])('%s can’t be handed out', (_, lots, sentence) => expect(() => plan(...lots)).toThrow(sentence))
})

// A pass is on record as a claim, but doesn't count as one here.
test.each(['random', 'round-robin'] as const)('what nobody claims isn’t resolved by %s', (method) => {
  expect(() => outcome(poolWith(2, { al: 'pass' }), method)).toThrow('No claims on Arrow: resolve it yourself')
})

test('devices and the server agree on what a text comes to', () => {
  // Compares with fixed results, not one call with another, so a changed algorithm fails even if
  // it agrees with itself.
  expect([lootHash('abc'), lootHash('')]).toEqual(['1a47e90bb7090a75', '811c9dc55ad1e806'])
})
