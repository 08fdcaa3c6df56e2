/*
 * Tests the treasure pool from claim to resolution by running commands through `applyCommand` on a
 * small campaign, and checks lots, ledger, news and notes afterwards. The helpers build on one
 * another: `pooled` is the common starting table, `marking` makes claims and `handing` makes
 * resolutions that fit a given table. A long random run at the end checks rules that have to hold
 * after any accepted command.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '../../base/frozen.ts'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readLootClaims } from '../../records/treasure/loot-claims.ts'
import { campaign, dm, holding, player, purse } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomCampaign } from '../../testing/random/random-campaign.ts'
import { randomItemCommands } from '../../testing/random/item-commands.ts'
import { randomMoneyCommands } from '../../testing/random/money-commands.ts'
import { randomTreasureCommands } from '../../testing/random/treasure-commands.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { playerView } from '../../view/player-view.ts'
import { encounterLootToPool } from '../../rules/treasure/encounter-pool.ts'
import { lotClaimSummary, poolLots } from '../../rules/treasure/pool-lots.ts'
import { type RequestedLot, resolutionExpect } from '../../rules/treasure/resolution/resolution-request.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Partly used on purpose: 3 of 7 tells the wand in use from a full one once the lot is split.
 */
const uses = { current: 3, max: 7, whenEmpty: 'keep' } as const
/**
 * Ana and Ben can claim. Mira is a companion, so the claim summaries below count two characters
 * and not three.
 */
const start = campaign({
  purses: [
    purse({ id: 'fund', name: 'Fund', kind: 'party' }),
    purse(),
    purse({ id: 'ben', name: 'Ben' }),
    purse({ id: 'mira', name: 'Mira', control: 'npc' }),
  ],
  holdings: [holding({ id: 'wand', name: 'Wand', purseId: 'fund', quantity: 2, uses })],
})
/**
 * The id follows the number of events, so it changes as the history grows, but two commands run on
 * the same table share one. `unchecked` lets the tests send fields that the types would reject.
 */
const run = (table: CampaignTable, kind: string, fields: object, actor: typeof dm | ReturnType<typeof player> = dm) =>
  applyCommand(table, actor, unchecked({ kind, id: `c${table.journal.events.length}`, ...fields }), { source: 'local' })
const pooled = run(start, 'loot-pool-set', { holdingId: 'wand', pooled: true })
/**
 * `before` is the choice the sender believes to be in force, with null for none yet. A mismatch is
 * refused as a change made elsewhere.
 */
const marking = (choice: string, before: string | null = null, purseId = 'ana') => ({
  holdingId: 'wand',
  purseId,
  choice,
  before,
})
/**
 * `expect` is worked out from the table passed in, so that has to be the very table on which the
 * command runs. Awards of 1 to Ben and 1 to Ana make one lot with a quantity of 2.
 */
const handing = (table: CampaignTable, awards: Record<string, number>) => {
  const given = Object.entries(awards).map(([purseId, quantity]) => ({ purseId, quantity }))
  const quantity = given.reduce((sum, award) => sum + award.quantity, 0)
  const lots: RequestedLot[] = [{ holdingId: 'wand', quantity, awards: given }]
  return { method: 'manual', lots, expect: resolutionExpect(table, { method: 'manual', lots }) } as const
}

describe('a claim', () => {
  const claimed = run(pooled, 'loot-claim', marking('need'), player('ana'))

  test('is the character’s until it is changed, and ends when the DM takes the item back', () => {
    const changed = run(claimed, 'loot-claim', marking('greed', 'need'))
    expect(lotClaimSummary(changed, 'wand')).toBe('1 Greed, 1 not yet')
    expect(changed.journal.events.slice(-2).map(({ summary }) => summary)).toEqual([
      'Ana marked Need on Wand',
      'Ana changed Need → Greed on Wand (marked by the DM)',
    ])
    // Marking the same choice again must leave the very same journal object, so not even an event
    // is added.
    expect(run(changed, 'loot-claim', marking('greed', 'greed')).journal).toBe(changed.journal)
    // Out of the pool and in again: the old claims must not come back with the wand.
    const back = run(run(changed, 'loot-pool-set', { holdingId: 'wand', pooled: false }), 'loot-pool-set', {
      holdingId: 'wand',
      pooled: true,
    })
    expect(lotClaimSummary(back, 'wand')).toBe('2 not yet')
  })

  // All three run on the table where Ana's Need already stands. The second still says that nothing
  // was marked before, which is why it counts as outdated.
  test.each([
    ['for somebody else’s character', marking('need', null, 'ben'), 'You can only claim for your own characters.'],
    ['that has changed meanwhile', marking('need'), 'This claim changed on another device. Review it again.'],
    ['on what is gone', { ...marking('need'), holdingId: 'rope' }, 'The DM resolved this item'],
  ])('%s is refused', (_, command, sentence) =>
    expect(() => run(claimed, 'loot-claim', command, player('ana'))).toThrow(sentence),
  )
  test('isn’t for companions', () =>
    expect(() => run(pooled, 'loot-claim', marking('need', null, 'mira'))).toThrow(
      'Only party player characters claim',
    ))
})

describe('a resolution', () => {
  // Maps each purse to its quantity and the uses left. This works while a purse holds a single
  // lot, as a second one would overwrite the first.
  const wandsOf = (table: CampaignTable) =>
    Object.fromEntries(table.holdings.map((one) => [one.purseId, [one.quantity, one.uses?.current]]))

  // Ben is listed first in the first case, yet Ana gets the wand with 3 uses left, so the order of
  // the awards doesn't decide it.
  test.each([
    ['all go, and the first gets the one in use', { ben: 1, ana: 1 }, { ana: [1, 3], ben: [1, 7] }],
    ['one goes, and the one in use stays', { ben: 1 }, { fund: [1, 3], ben: [1, 7] }],
  ])('%s', (_, awards, wands) => {
    const after = run(pooled, 'loot-resolve', handing(pooled, awards))
    expect(wandsOf(after)).toEqual(wands)
    // One award line for each recipient, and no others in the ledger.
    expect(after.ledger.map(({ loot }) => loot?.role)).toEqual(Object.keys(awards).map(() => 'award'))
  })

  test('is told to whoever was away until the session ended', () => {
    const evening = run(pooled, 'session', { name: 'Evening', end: false })
    const claimed = run(run(evening, 'loot-claim', marking('need')), 'loot-claim', marking('need', null, 'ben'))
    const begun = run(claimed, 'loot-resolve', handing(claimed, { ana: 1 }))
    // The other one can still be Ben's.
    expect(toldAnswers(playerView(begun, player('ben')), ['ben'])).toEqual([])
    // Built anew from `begun`, because the first resolution has changed the table that `expect`
    // describes.
    const resolved = run(begun, 'loot-resolve', handing(begun, { ana: 1 }))
    const after = run(resolved, 'session', { name: 'Evening', end: true })
    const toldTo = (purseId: string) => toldAnswers(playerView(after, player(purseId)), [purseId])
    // Ana is told once for each of the two resolutions. Ben's single news comes from the second,
    // which took the last wand.
    expect(toldTo('ana')).toMatchObject(Array(2).fill({ text: 'Ana got from the treasure pool: Wand × 1' }))
    expect(toldTo('ben')).toMatchObject([{ text: 'Others got what Ben claimed in the treasure pool: Wand' }])
  })

  test('tells the party, but not of the DM’s companions', () => {
    expect(run(pooled, 'loot-resolve', handing(pooled, { ana: 2 })).notes).toMatchObject([
      { to: 'party', text: 'The DM resolved 1 treasure-pool item: Wand to Ana × 2.' },
    ])
    // The list must match in length too, so with Mira among the recipients the DM's note is the
    // only one and the party gets none.
    expect(run(pooled, 'loot-resolve', handing(pooled, { ana: 1, mira: 1 })).notes).toMatchObject([
      { to: 'dm', purseId: 'mira' },
    ])
  })

  // Each command starts from a resolution that is valid for this table, so that the one thing
  // named in the title is what gets it refused.
  test.each([
    ['by a player', handing(pooled, { ana: 1 }), player('ana'), 'Only the DM'],
    [
      'with favour for a choice',
      { ...handing(pooled, { ana: 1 }), favour: { basis: 'campaign' } },
      dm,
      'Favour whoever',
    ],
    ['with dice for a choice', { ...handing(pooled, { ana: 1 }), rolls: 'server' }, dm, 'Only random resolutions'],
  ] as const)('%s is refused', (_, command, actor, sentence) =>
    expect(() => run(pooled, 'loot-resolve', command, actor)).toThrow(sentence),
  )
})

test('an encounter’s treasure goes to the pool under the names that players know', () => {
  const loot = { name: 'Orb of Doom', quantity: 1, unitCopper: 9000, notes: '', purseId: '' }
  // The first line is meant for the pool and has a name for players. The second has no `pool` mark
  // and must stay behind.
  const lines = [
    { ...loot, pool: true, unidentified: { name: 'Old orb' } },
    { ...loot, name: 'Gem' },
  ]
  const award = { receiptId: 'r', encounterId: 'e', encounterName: 'Goblins', at: 1 }
  const sent = encounterLootToPool(start, lines, award)
  if (!sent) throw new Error('Nothing went to the pool.')
  // Everything except the holdings may reach players, so neither the real name nor the value may
  // turn up in it.
  const { holdings, ...told } = sent
  expect(holdings).toMatchObject([
    { id: 'r-pool-0', purseId: 'fund', name: 'Orb of Doom', pool: { source: 'encounter' } },
  ])
  expect(JSON.stringify(told)).not.toMatch(/Doom|9000/)
  expect(told.note.text).toBe('Old orb from Goblins is in the treasure pool. Mark Need, Greed or Pass on Party → Pool.')
  expect(encounterLootToPool(start, lines.slice(1), award)).toBeNull()
})

const unitsOf = ({ holdings }: CampaignTable) => holdings.reduce((sum, { quantity }) => sum + quantity, 0)
const unitsInPool = (table: CampaignTable) =>
  new Map(table.holdings.flatMap(({ id, pool, quantity }) => (pool ? [[id, quantity]] : [])))

test.each([1, 2, 3])('whatever anybody does, only the DM empties the pool (seed %i)', (seed) => {
  const chance = new Chance(seed * 5003)
  const options = { source: 'local', random: () => 1 + chance.below(100) } as const
  // The treasure commands are in the list twice and so get twice the turns.
  const makers = [...randomTreasureCommands, ...randomMoneyCommands, ...randomItemCommands, ...randomTreasureCommands]
  const found = Array.from({ length: 60 }, (_, index) =>
    holding({ id: `found-${index}`, name: `Gem ${index}`, purseId: 'fund', quantity: 1 + chance.below(9) }),
  )
  const { holdings, ...others } = randomCampaign()
  // Frozen, so a command that writes to this table instead of its own draft throws a TypeError,
  // which the catch below passes on.
  let table: CampaignTable = deepFreeze({ ...others, holdings: [...holdings, ...found] })
  let resolved = 0
  for (let round = 0; round < 3000; round += 1) {
    // One round in three goes to a player who acts for the fund as well as for Ana. Even that must
    // not let them take from the pool.
    const actor = chance.below(3) ? dm : player('ana', 'fund')
    try {
      const command = { kind: '', ...makers[round % makers.length]?.(table, chance), id: `r${round}` }
      const after = applyCommand(table, actor, unchecked(command), options)
      const { kind } = command
      const left = unitsInPool(after)
      // A lot counts as emptied as soon as it has fewer units than before, and a lot that is gone
      // counts as 0. Going from 5 to 3 is caught, going from 3 to 5 is not.
      const isEmptied = Array.from(unitsInPool(table)).some(([id, units]) => (left.get(id) ?? 0) < units)
      if (isEmptied) {
        expect(['loot-resolve', 'loot-pool-set', 'item-use', 'sell', 'sale-split'], kind).toContain(kind)
        expect(actor).toBe(dm)
      }
      const claimed = readLootClaims(after.journal.lootClaims).claims
      // No claim may outlast its lot's stay in the pool, whichever command ended it.
      expect(claimed.every(({ holdingId }) => left.has(holdingId))).toBe(true)
      if (kind === 'loot-resolve') {
        resolved += 1
        // A resolution moves units between purses and must neither create nor lose any.
        expect(unitsOf(after)).toBe(unitsOf(table))
        // Sent again, or built on what was claimed before, it moves nothing.
        expect(() => applyCommand(after, dm, unchecked(command), options)).toThrow(Refusal)
        // Finds a lot the command names by looking for its id in the JSON. The quotes matter:
        // without them `found-1` would also match inside `found-12`.
        const [lot] = poolLots(table).filter(({ id }) => JSON.stringify(command).includes(`"${id}"`))
        const mark = { id: 'late', kind: 'loot-claim' as const, holdingId: lot?.id, purseId: 'cleo' }
        const before = readLootClaims(table.journal.lootClaims).claims.find(
          ({ holdingId, purseId }) => holdingId === lot?.id && purseId === 'cleo',
        )?.choice
        // Has to differ from Cleo's present choice, since repeating it would change nothing and
        // the resolution would still fit.
        const choice = before === 'need' ? 'greed' : 'need'
        // Applied to the table from before the resolution, so the changed claim is the one
        // difference that the same command then meets.
        const changed = applyCommand(table, dm, unchecked({ ...mark, choice, before: before ?? null }))
        expect(() => applyCommand(changed, dm, unchecked(command), options)).toThrow('Claims changed. Nothing moved.')
      }
      table = after
    } catch (error) {
      // Refusals are expected from random commands and leave the table as it was. Failed
      // expectations are thrown inside this `try` too and must get out, or the test could never
      // fail there.
      if (!(error instanceof Refusal)) throw error
    }
  }
  // Guards against a run that passes because hardly any resolution was accepted.
  expect(resolved).toBeGreaterThan(30)
})
