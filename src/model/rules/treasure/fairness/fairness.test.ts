/*
 * Checks which ledger lines count as loot, what they count, and how the totals compare between
 * characters. The small cases put a few hand-made lines into a campaign and read the outcome
 * through lootPeriodIndex, computeFairnessStanding or characterLootReceipts. The last test plays
 * random commands over many sessions instead, and holds the standing against `received`, a second
 * tally worked out from the written lines without the code under test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { Refusal } from '../../../base/refusal.ts'
import { applyCommand } from '../../../engine/apply-command.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import { campaign, dm, player, position, purse } from '../../../testing/campaign.ts'
import { Chance } from '../../../testing/random/chance.ts'
import type { CommandMaker } from '../../../testing/random/command-maker.ts'
import { randomCampaign } from '../../../testing/random/random-campaign.ts'
import { randomMoneyCommands } from '../../../testing/random/money-commands.ts'
import { randomTreasureCommands } from '../../../testing/random/treasure-commands.ts'
import { awardLoot } from '../../../testing/award-loot.ts'
import { playerView } from '../../../view/player-view.ts'
import { deferredReportMark } from '../../journal/deferred-report.ts'
import { favourTotals } from '../favour-totals.ts'
import { lootPeriodIndex } from './loot-periods.ts'
import { characterLootReceipts, computeFairnessStanding, furthestBehind, ownStart, roundFraction } from './standing.ts'
import { unchecked } from '../../../testing/unchecked.ts'

/**
 * Sees everything through `dm` alone; without purses, no row is marked as `mine`.
 */
const asDm = { dm: true, purseIds: [] }
/**
 * Split summaries below name this purse as Hoard. No source line or event tells who paid those
 * splits, so the payer is looked up by that name.
 */
const fund = purse({ id: 'fund', name: 'Hoard', kind: 'party' })

/**
 * Ids must differ, because the index keeps only the first line it meets under an id.
 */
let lineNumber = 0
/**
 * Without further fields this is not loot: it has no award, loot or split, and its summary has no
 * known beginning. A case therefore counts only through what it adds.
 */
const line = (fields: Partial<LedgerLine>): LedgerLine => ({
  id: `line-${(lineNumber += 1)}`,
  purseId: 'ana',
  shopId: null,
  summary: 'Something',
  copper: 0,
  at: 1,
  ...fields,
})

/**
 * Has neither quantity nor unitCopper: the quantity then counts as 1, and the missing value makes
 * the item unvalued rather than worth 0.
 */
const award = { receiptId: 'r', role: 'item' } as const
/**
 * Worth 3 × 5000 = 15,000 copper, the total that the pool case expects.
 */
const given = { id: 'r', holdingId: 'h', role: 'award', quantity: 3, unitCopper: 5000 } as const
const split = { id: 's', role: 'share' } as const

describe('a line counts', () => {
  test.each([
    ['an item', { award: { ...award, quantity: 2, unitCopper: 7 } }, 14, 0, 'Item at its value when awarded'],
    ['an item worth nothing', { award: { ...award, unitCopper: 0 } }, 0, 0, 'Item at its value when awarded'],
    ['an item of unknown value', { award: { ...award, quantity: 2 } }, 0, 2, 'No value was recorded'],
    ['coins', { award: { receiptId: 'r', role: 'coins' }, copper: 9 }, 9, 0, 'All coins to one purse'],
    ['something from the pool', { loot: { ...given, choice: 'dm' } }, 15_000, 0, "DM's choice · value when claimed"],
    ['a share of an encounter', { split, copper: 5, transactionType: 'adjustment' }, 5, 0, 'Split evenly'],
    ['a share of a fund', { split, copper: 5, summary: 'Split share from Hoard' }, 5, 0, 'Even share'],
    ['one that nobody knows any more', { split, copper: 5, summary: 'Split share from Old chest' }, 5, 0, 'Even share'],
    [
      'an older item',
      { summary: 'Encounter loot: 0 × Gem (Goblins)' },
      0,
      1,
      'Older award: no value was recorded (counts as 0 cp)',
    ],
    ['older coins', { summary: 'Encounter loot: Goblins', copper: 4 }, 4, 0, 'All coins to one purse'],
  ] as const)('as %s', (_, fields, total, unvalued, detail) => {
    // The two fund splits differ in how they are recognised: Hoard is found among the purses and
    // is a fund, while no purse is called Old chest, and a payer that is gone is taken for a fund.
    const table = campaign({ purses: [fund, purse()], ledger: [line(fields)] })
    expect(lootPeriodIndex(table).receipts).toMatchObject([{ unvalued, detail }])
    expect(computeFairnessStanding(table, asDm).sum).toBe(total)
  })

  test('under the name by which it was given', () => {
    // Only the last brackets go, so "(red)" stays part of the name while "(Greed)" is dropped.
    const ledger = [
      line({ at: 1, loot: given, summary: 'Treasure pool: Potion (red) × 3 (Greed)' }),
      line({ at: 2, split, copper: 5, summary: 'Split leftover from Hoard (rotate rule)' }),
    ]
    const table = awardLoot(campaign({ purses: [fund, purse()], ledger }), { name: 'Gem', unitCopper: 1 })
    expect(lootPeriodIndex(table).receipts.map(({ label }) => label)).toEqual([
      'Treasure pool · Potion (red) × 3',
      'Coin split from Hoard',
      'Encounter award · 1 × Gem (Goblins)',
    ])
  })

  test.each([
    [{ transactionType: 'purchase' }, 'Purchases are not counted'],
    [{ split, summary: 'Split share from Ana' }, "A split of a character's own coins is not counted"],
    [{ transactionType: 'transfer', summary: 'Wages for the cook' }, 'Wages and downtime are not counted'],
    [{ transactionType: 'transfer', summary: 'Returned to the party: Rope' }, 'Returned to the party;'],
    [{ summary: 'Gave Ben a coin' }, 'Give between characters is not loot'],
    [{ transactionType: 'void' }, 'Reversal of a line that does not count'],
    [{}, 'Not loot (DM adjustment or other record)'],
  ] as const)('not, with its reason: %j', (fields, reason) => {
    // The copper is above 0 on purpose: a split of 0 would be refused for its amount before
    // anybody asked who paid it.
    const table = campaign({ purses: [fund, purse()], ledger: [line({ copper: 3, ...fields })] })
    const { groups, others } = characterLootReceipts(table, asDm, 'ana')
    expect([groups, others?.[0]?.reason]).toEqual([[], expect.stringContaining(reason)])
  })
})

describe('the average', () => {
  // An amount of 0 leaves no receipt at all, yet the character keeps a row with a total of 0.
  const coins = (purseId: string, copper: number) => line({ purseId, copper, award: { receiptId: 'r', role: 'coins' } })
  const purses = ['Ana', 'Ben', 'Cleo'].map((name) => purse({ id: name.toLowerCase(), name }))

  test('is told to the fraction, and whoever is behind comes first', () => {
    // The sum is 301 for three, so a gap's numerator is total × 3 - 301: -1 for 100 and 2 for 101.
    // Ben's line is written first to show that equal totals are ordered by name.
    const ledger = [coins('ben', 100), coins('ana', 100), coins('cleo', 101)]
    const { rows, sum } = computeFairnessStanding(campaign({ purses, ledger }), asDm)
    expect([sum, rows.map(({ name, gap }) => [name, gap?.num])]).toEqual([
      301,
      [
        ['Ana', -1],
        ['Ben', -1],
        ['Cleo', 2],
      ],
    ])
    // Halves go away from zero, so 5/2 gives 3 and -5/2 gives -3. For -1/3 the size is floor((2 +
    // 3) / 6) = 0, which is returned without a sign.
    expect(
      [
        [5, 2],
        [-5, 2],
        [7, 3],
        [-1, 3],
      ].map(([num = 0, den = 1]) => roundFraction({ num, den })),
    ).toEqual([3, -3, 2, 0])
  })

  // 900 between three is an average of 300, which both at 0 are behind by. 1500 makes it 500, and
  // only Ben is below.
  test.each([
    [[0, 0, 900], { names: 'Ana and Ben', isOne: false, copper: 300 }],
    [[600, 0, 900], { names: 'Ben', isOne: true, copper: 500 }],
    // One coin left over puts nobody behind.
    [[100, 100, 101], undefined],
  ])('names all who are furthest behind: %j', (received, told) => {
    const ledger = purses.map(({ id }, index) => coins(id, received[index] ?? 0))
    expect(furthestBehind(computeFairnessStanding(campaign({ purses, ledger }), asDm))).toEqual(told)
  })

  test('is the party’s: who is away sees only their own', () => {
    const world = { ...campaign().journal.world, characterPositions: [position({ purseId: 'cleo', inParty: false })] }
    const table = campaign({ purses, ledger: [coins('ben', 5), coins('cleo', 9)], journal: { world: world as never } })
    const seen = (purseId: string) => {
      const view = playerView(table, player(purseId), { directory: true })
      // The standing is worked out from the player's own view, as a player would get it, not from
      // the full table.
      const { rows, others, sum } = computeFairnessStanding(view, { dm: false, purseIds: [purseId] })
      return {
        sum,
        rows: rows.map(({ purseId: id, total }) => [id, total]),
        others: others.map(({ purseId: id }) => id),
      }
    }
    // Nobody is compared for a viewer who is away, so the sum falls back to the viewer's own rows.
    expect(seen('cleo')).toEqual({ sum: 9, rows: [], others: ['cleo'] })
    // Cleo's 9 is neither in the sum nor shown apart, since a player sees only their own purses
    // there.
    expect(seen('ana')).toEqual({
      sum: 5,
      rows: [
        ['ana', 0],
        ['ben', 5],
      ],
      others: [],
    })
  })
})

describe('archives', () => {
  // The end matters: without `endedAt` the session would be running and would need no archive.
  const session = { id: 's1', name: 'One', startedAt: 1, endedAt: 5 }
  const report = { id: 's1', name: 'One', at: 5 }
  test.each([
    ['is missing', [], 'not-seated'],
    ['is broken', [{ ...report, snapshot: '{"purses":' }], 'unreadable'],
    ['is still online', [{ ...report, snapshot: `${deferredReportMark}s1` }], 'online'],
  ])('one that %s leaves its session out', (_, reports, unavailable) => {
    const table = campaign({ journal: { sessions: [session], reports } })
    expect(lootPeriodIndex(table).periods).toMatchObject([{ key: 's1', number: 1, unavailable }])
    const ana = { dm: false, purseIds: ['ana'] }
    // Whoever wasn't there yet has totals from the next one on.
    const start = unavailable === 'not-seated' ? 2 : null
    // The only session is missing for Ana, so her totals begin with 1 + 1 = 2. An archive that is
    // there but can't be read doesn't move the start, and the DM never has one.
    expect([ana, asDm].map((viewer) => ownStart(computeFairnessStanding(table, viewer), viewer))).toEqual([start, null])
    // The index merely marks an archive that is still online; favourTotals refuses to go on
    // without it.
    if (unavailable === 'online')
      expect(() => favourTotals(table, 'campaign')).toThrow('An archived session was not read')
  })
})

/** What all lines that were ever written come to, told by what each command wrote. */
function received(lines: ReadonlyMap<string, LedgerLine>): Map<string, number> {
  const totals = new Map<string, number>()
  // Gathered before any amount is added, because shares are recognised by the id they have in
  // common with the fund's source line, wherever that line stands.
  const funds = new Set(
    [...lines.values()].flatMap(({ split: own, purseId }) =>
      own?.role === 'source' && purseId === 'fund' ? own.id : [],
    ),
  )
  // Knows pool awards and shares of fund splits only. A command maker that hands out encounter
  // awards would need its own case here, or the totals would no longer agree.
  const valueOf = ({ loot, split: part, copper }: LedgerLine) => {
    if (loot?.role === 'award') return loot.quantity * loot.unitCopper
    return part && part.role !== 'source' && funds.has(part.id) ? copper : 0
  }
  for (const one of lines.values()) {
    // Looked up among all lines ever seen, so a reversal finds its line even if that has left the
    // current ledger.
    const reversed = lines.get(one.reversalOf ?? '')
    totals.set(one.purseId, (totals.get(one.purseId) ?? 0) + (reversed ? -valueOf(reversed) : valueOf(one)))
  }
  return totals
}

// The clock stands still unless a test advances it. Vitest runs the returned function after each
// test, which brings the real timers back.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000 })
  return () => vi.useRealTimers()
})

test.each([1, 2, 3])('over many evenings, no line counts twice and none is forgotten (seed %i)', (seed) => {
  const chance = new Chance(seed * 6007)
  const evening: CommandMaker = () => ({ kind: 'session' as const, name: 'An evening', end: chance.below(3) === 0 })
  // Treasure commands are listed twice so that they get twice as many turns in the rotation.
  const makers = [...randomMoneyCommands, ...randomTreasureCommands, ...randomTreasureCommands]
  let table = randomCampaign()
  const lines = new Map<string, LedgerLine>()
  for (let round = 0; round < 1500; round += 1) {
    vi.advanceTimersByTime(1000)
    // Every 60th round is a session command, 25 in 1500 rounds, which gives the periods that are
    // expected below.
    const maker = round % 60 === 59 ? evening : makers[round % makers.length]
    try {
      const command = { ...maker?.(table, chance), id: `r${round}` }
      table = applyCommand(table, dm, unchecked(command), { source: 'local', random: () => 1 + chance.below(100) })
    } catch (error) {
      // A refused command is normal here and leaves the table as it was; any other error fails the
      // test.
      if (!(error instanceof Refusal)) throw error
    }
    // Collected after every round, since a line may be gone from the ledger by the end. A later
    // state of the same line replaces the earlier one.
    for (const one of table.ledger) lines.set(one.id, one)
  }
  const { receipts, periods } = lootPeriodIndex(table)
  expect(periods.length).toBeGreaterThan(5)
  expect(new Set(receipts.map(({ lineId }) => lineId)).size).toBe(receipts.length)

  const totals = received(lines)
  const { rows } = computeFairnessStanding(table, asDm)
  // Without this, a run in which nobody received loot would pass and prove nothing.
  expect(rows.some(({ total }) => total > 0)).toBe(true)
  for (const { purseId, total } of rows) {
    // Each period is computed on its own; a character who has no row in one adds 0 there.
    const inPeriods = periods.map(
      ({ key }) =>
        [...computeFairnessStanding(table, asDm, key).rows].find((row) => row.purseId === purseId)?.total ?? 0,
    )
    // The whole campaign and the sum of its periods must both match the separate tally, so a
    // receipt that fell into no period, or into two, would show.
    expect([total, inPeriods.reduce((sum, part) => sum + part, 0)]).toEqual([totals.get(purseId), totals.get(purseId)])
  }
  // A player who travels along reads the same totals out of a copy that lacks the others’ ledgers, also a second time.
  const copy = playerView(table, player('ana'), { directory: true })
  // The clone has a ledger array of its own, so the index remembered for the first copy can't
  // answer for it.
  const again = playerView(structuredClone(copy), player('ana'), { directory: true, tabletopProjected: true })
  // Leaves out `mine`, which rightly differs between the DM and Ana.
  const told = ({ purseId, total, coins }: (typeof rows)[number]) => [purseId, total, coins]
  for (const view of [copy, again])
    expect(computeFairnessStanding(view, { dm: false, purseIds: ['ana'] }).rows.map(told)).toEqual(rows.map(told))
})
