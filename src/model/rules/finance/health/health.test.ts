/*
 * Checks the economy view from the outside, mostly by building a small ledger and comparing the
 * figures of the whole campaign. `viewOf` sets up the table and `told` reduces a row to what isn't
 * nought, so an expected result also says that no money turned up elsewhere. The last test runs
 * random commands over many sessions and holds the view against a count of its own, which knows
 * nothing of buckets or remembered tallies.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { deepFreeze } from '../../../base/frozen.ts'
import { Refusal } from '../../../base/refusal.ts'
import { applyCommand } from '../../../engine/apply-command.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { Journal } from '../../../records/journal/journal.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import { campaign, dm, holding, purse, quest } from '../../../testing/campaign.ts'
import { Chance } from '../../../testing/random/chance.ts'
import type { CommandMaker } from '../../../testing/random/command-maker.ts'
import { randomFinanceCommands } from '../../../testing/random/finance-commands.ts'
import { randomMoneyCommands } from '../../../testing/random/money-commands.ts'
import { randomCampaign } from '../../../testing/random/random-campaign.ts'
import { randomTreasureCommands } from '../../../testing/random/treasure-commands.ts'
import { deferredReportMark } from '../../journal/deferred-report.ts'
import type { Bucket } from './buckets.ts'
import { type EconomyView, economyView } from './economy-view.ts'
import type { FlowSummary } from './flow-summary.ts'
import { wealthComparison } from './wealth-by-level.ts'
import { unchecked } from '../../../testing/unchecked.ts'

/**
 * Without further fields this is 500 copper coming in to Ana, with no transaction type, as older
 * entries are.
 */
const line = (fields: Partial<LedgerLine>): LedgerLine => ({
  id: 'line',
  purseId: 'ana',
  shopId: null,
  summary: 'Something',
  copper: 500,
  at: 1,
  ...fields,
})

/**
 * Mira is an NPC, and so stands for people outside the party: money sent to her leaves it.
 */
const purses = [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'mira', name: 'Mira', control: 'npc' })]
/**
 * The name has a separator in it, so that finding it at the end of a summary is put to the test.
 * The id `rent` serves the lines that are known by their id.
 */
const rule = { id: 'rent', name: 'A house: rent', purseId: 'ana', kind: 'income', copper: 1, periodDays: 7 } as const
const rules = [{ ...rule, holdingId: '', active: true, carryDays: 0, arrears: 0 }]
/**
 * Links one line and one award. Nearly all tests here have this quest, which does nothing unless a
 * line has the id `reward` or the receipt `dragon`.
 */
const linked = quest({
  rewardLinks: [
    { kind: 'ledger', id: 'reward', note: '', at: 1 },
    { kind: 'encounter-award', id: 'dragon', note: '', at: 1 },
  ] as never,
})

/**
 * Parts given in `journal` replace the default ones whole: a `finance` of one's own would lose the
 * rule above.
 */
const viewOf = (ledger: LedgerLine[], journal: Partial<Journal> = {}) =>
  economyView(
    campaign({
      purses,
      ledger,
      journal: { finance: { day: 0, loans: [], downtime: [], rules }, quests: { quests: [linked] }, ...journal },
    }),
  )

/** What a row tells, without its noughts. */
function told({ faucets, sinks, transfers, unclassified }: FlowSummary): Partial<Record<Bucket, number>> {
  // Transfers show what was moved, and unclassified money its net sum. Sinks are positive here,
  // unlike the lines they come from.
  const all = { ...faucets, ...sinks, transfer: transfers.moved, unclassified: unclassified.net }
  return Object.fromEntries(Object.entries(all).filter(([, copper]) => copper !== 0))
}

const split = { id: 's', role: 'share' } as const
const payment = { transactionType: 'payment' } as const
const paid = { ...payment, copper: -500 }

// Each row gives the bucket and what sets the line apart from the default one. Several rows guard
// the order of the checks: a trade with −500 is a purchase though its type is `sale`, a linked
// payment that went out stays a deduction, and the same id `o-payment` means travel with a coach
// fare but services with a bed.
test.each([
  ['sales', { trade: { receiptId: 'r', leg: 'owner' } }],
  ['purchases', { trade: { receiptId: 'r', leg: 'owner' }, transactionType: 'sale', copper: -500 }],
  ['encounter', { award: { receiptId: 'r', role: 'coins' } }],
  ['encounter', { split, transactionType: 'adjustment' }],
  ['encounter', { transactionType: 'adjustment', summary: 'Encounter loot: Goblins' }],
  ['quests', { award: { receiptId: 'dragon', role: 'coins' } }],
  ['quests', { id: 'reward', ...payment }],
  ['deductions', { id: 'reward', ...paid }],
  ['loans', { transactionType: 'loan' }],
  ['grants', { transactionType: 'adjustment' }],
  ['deductions', { transactionType: 'adjustment', copper: -500 }],
  ['purchases', { summary: 'Bought 1 rope from Mira', copper: -500 }],
  ['unclassified', { summary: 'Rope' }],
  ['income', { ...payment, id: 'ten-days-rent', summary: 'Finance: Ten days: renamed since' }],
  ['income', { ...payment, summary: 'Finance: Ten days: A house: rent' }],
  ['unclassified', { ...paid, summary: 'Finance: Ten days: A horse' }],
  ['repayments', { ...paid, summary: 'Finance: Boat: manual repayment' }],
  ['loans', { ...payment, summary: 'Finance: Boat: loan received' }],
  ['travel', { ...paid, id: 'd:journey:food', summary: 'Finance: The pass: food' }],
  ['travel', { ...paid, id: 'o-payment', summary: 'Finance: The pass: coach fare' }],
  ['services', { ...paid, id: 'o-payment', summary: 'Finance: A bed' }],
  ['services', { ...paid, summary: 'Payment approved: Toll' }],
  ['services', { ...paid, summary: 'Commission Sword' }],
  ['upkeep', { ...paid, summary: 'Finance: Property work: Roof' }],
  ['upkeep', { ...paid, summary: 'Finance: A tavern: upkeep: arrears' }],
  ['purchases', { ...paid, summary: 'Finance: Property materials: Oak' }],
  ['grants', payment],
  ['deductions', paid],
] satisfies [Bucket, Partial<LedgerLine>][])('money is %s: %j', (bucket, fields) => {
  // Repeats the default of `line` for rows that give no copper.
  const { copper = 500 } = fields as Partial<LedgerLine>
  // What went out is negative on the line and positive in the view: −500 is expected as 500.
  const isSink = ['purchases', 'deductions', 'repayments', 'travel', 'services', 'upkeep'].includes(bucket)
  expect(told(viewOf([line(fields)]).campaign)).toEqual({ [bucket]: isSink ? -copper : copper })
})

describe('money that changes hands', () => {
  // Ana's −500 and Ben's +500 belong together because `g` and `g-received` lead to the same group.
  // Each side can be changed, to bring in an outsider or another wording.
  const sides = (own: Partial<LedgerLine>, other: Partial<LedgerLine>) => [
    line({ id: 'g', transactionType: 'transfer', copper: -500, ...own }),
    line({ id: 'g-received', transactionType: 'transfer', purseId: 'ben', ...other }),
  ]
  // Where Mira is one side, just the party's own line counts. In "does both" the party has −300
  // and +100: 200 went to Mira, and the 100 that Ben got stayed within. Cutting off the first side
  // leaves 500 that came from nowhere known, so it is unclassified and not income.
  test.each([
    ['stays in the party', sides({}, {}), { transfer: 500 }],
    ['leaves it', sides({}, { purseId: 'mira' }), { 'to-others': 500 }],
    ['comes from somebody else', sides({ copper: 500 }, { purseId: 'mira', copper: -500 }), { 'from-others': 500 }],
    [
      'is lent by somebody else',
      sides({ copper: 500, summary: 'Finance: Boat: loan received' }, { purseId: 'mira' }),
      { loans: 500 },
    ],
    ['pays a debt', sides({ summary: 'Finance: Boat: manual repayment' }, { purseId: 'mira' }), { repayments: 500 }],
    ['has lost its other side', sides({}, {}).slice(1), { unclassified: 500 }],
    [
      'does both',
      [
        ...sides({ id: 'g-ana', copper: -300 }, { id: 'g-ben', copper: 100 }),
        line({ id: 'g-mira', purseId: 'mira', copper: 200, transactionType: 'transfer' }),
      ],
      { 'to-others': 200, transfer: 100 },
    ],
    ['goes back to the fund', sides({ id: 'r-coins-out' }, { id: 'r-coins-in' }), { transfer: 500 }],
  ])('%s', (_, ledger, flows) => expect(told(viewOf(ledger).campaign)).toEqual(flows))
})

test('what was taken back lowers what it belonged to; alone, nobody knows', () => {
  // Both count as sales, 500 and −500, which leaves nought, and `told` drops it. The reversal
  // alone finds no bucket to take over.
  const sale = line({ transactionType: 'sale' })
  const back = line({ id: 'back', transactionType: 'void', reversalOf: 'line', copper: -500 })
  expect(told(viewOf([sale, back]).campaign)).toEqual({})
  expect(viewOf([back]).unclassified).toMatchObject([{ reason: 'A reversal of an entry that is not loaded' }])
})

test('what loads later joins its other half', () => {
  // The half that loads late is older than the sale at 9, which was counted by then. So the
  // remembered tally can't go on, and all lines have to be counted anew for the halves to meet.
  const sent = line({ id: 'g', transactionType: 'transfer', copper: -500, at: 5 })
  const later = [
    { ...sent, id: 'g-received', purseId: 'ben', copper: 500 },
    line({ id: 'sale', transactionType: 'sale', at: 9 }),
  ]
  const known = campaign({ purses, ledger: later })
  expect(told(economyView(known).campaign)).toEqual({ sales: 500, unclassified: 500 })
  // The journal is the same object as before, so the past and its present tally are found again;
  // with another one this would test nothing.
  const whole = deepFreeze({ ...known, ledger: [sent, ...known.ledger] })
  expect(told(economyView(whole).campaign)).toEqual({ sales: 500, transfer: 500 })
})

test('the party owns what its players know of, and houses are told apart', () => {
  // The ring counts with the 50 that the players know of, not with 9000, and the three orbs have
  // no known value at all. The mill is shown as property and left out of the total: 20,000 + 250 =
  // 20,250. Mira's holding isn't the party's.
  const items = [
    holding({ quantity: 2 }),
    holding({ id: 'orb', quantity: 3, unitCopper: 9000, unidentified: { name: 'Orb' } }),
    holding({ id: 'ring', unitCopper: 9000, unidentified: { name: 'Ring', value: 50 } }),
    holding({ id: 'mill', kind: 'property' as const, unitCopper: 70_000 }),
    holding({ id: 'hers', purseId: 'mira' }),
  ]
  expect(economyView(campaign({ purses, holdings: items })).now).toEqual({
    coins: 20_000,
    items: 250,
    total: 20_250,
    unvalued: 3,
    property: 70_000,
  })
})

test('a level stands for what characters begin with there, or for the DM’s own target', () => {
  // The purse without a level counts as level 1, as the second figure shows: (3 + 5 + 12 + 1) ×
  // 100 × 100 = 210,000.
  const level = (id: string, value: number) => purse({ id, name: id, sheet: { level: value } as never })
  const table = campaign({ purses: [level('a', 3), level('b', 5), level('c', 12), purse({ id: 'd' })] })
  expect(wealthComparison(table).guideCopper).toBe(701_250)
  expect(wealthComparison(table, (value) => value * 100 * 100).guideCopper).toBe(210_000)
})

test('an evening that doesn’t read leaves a gap, never a wrong sum', () => {
  // They run from 0 to 5, 10 to 15 and 20 to 25. The third already has its number as its name, and
  // its label must not say it twice.
  const sessions = ['one', 'two', 'three'].map((id, index) => {
    return { id, name: id === 'three' ? 'Session 3' : id, startedAt: index * 10, endedAt: index * 10 + 5 }
  })
  const report = (id: string, at: number, snapshot: string) => ({ id, name: id, at, snapshot })
  const archived = JSON.stringify(campaign({ purses, ledger: [line({ id: 'a', transactionType: 'sale', at: 2 })] }))
  // One for each outcome: an archive that reads, one whose JSON breaks off, and one that is marked
  // as deferred.
  const reports = [
    report('one', 5, archived),
    report('two', 15, '{"purses":'),
    report('three', 25, `${deferredReportMark}x`),
  ]
  // Line `a` is in the first archive as well and must count there alone; `b` at 30 comes after all
  // three sessions.
  const ledger = [line({ id: 'a', transactionType: 'sale', at: 2 }), line({ id: 'b', transactionType: 'sale', at: 30 })]
  const view = viewOf(ledger, { sessions, reports })
  expect(view.sessions.map(({ label, net, unavailable }) => [label, net, unavailable])).toEqual([
    ['Session 1 · one', 500, undefined],
    ['Session 2 · two', 0, 'unreadable'],
    ['Session 3', 0, 'online'],
    ['Since the last session', 500, undefined],
  ])
  // 500 from the archive and 500 since then. Counting `a` twice would give 1500.
  expect([view.notLoaded, view.unreadable, view.campaign.net]).toEqual([1, 1, 1000])
  // An unread session has no worth, which is not the same as a worth of 0. As none is running,
  // "Now" comes last.
  expect(view.trend.map(({ label, worth }) => [label, worth?.total])).toEqual([
    ['S1', 20_000],
    ['S2', undefined],
    ['S3', undefined],
    ['Now', 20_000],
  ])
})

// Starts every test at the same time of a fake clock. Vitest calls the returned function after the
// test, which brings the real clock back.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000 })
  return () => vi.useRealTimers()
})

/**
 * Transfers are left out, for what moves within the party adds nothing to it; unclassified money
 * did change what it has.
 */
const balanceOf = ({ net, unclassified }: FlowSummary) => net + unclassified.net

test.each([1, 2, 3, 4])('over many evenings, every copper of the party is counted once (seed %i)', (seed) => {
  // The seed fixes the course of the commands, so that a failing run can be repeated.
  const chance = new Chance(seed * 7451)
  const evening: CommandMaker = () => ({ kind: 'session' as const, name: 'An evening', end: chance.below(3) === 0 })
  const makers = [...randomMoneyCommands, ...randomTreasureCommands, ...randomFinanceCommands]
  let table: CampaignTable = randomCampaign()
  // These must be the ids of the party's purses in the random campaign; a line of any other purse
  // is not expected in the figures.
  const party = new Set(['fund', 'ana', 'ben', 'cleo'])
  // The campaign may begin with coins that no line explains, so the end is compared with this.
  const coins = economyView(table).now.coins
  // The count to compare with: copper by the session that was running when a line appeared, or
  // `between`.
  const moved = new Map<string, number>()
  const lines = new Set<string>()
  let view: EconomyView | undefined
  for (let round = 0; round < 1500; round += 1) {
    // Gives each round a time of its own, so that the lines of one round can be told from those
    // before a session's start or end.
    vi.advanceTimersByTime(1000)
    // Every 60th round, 25 times in all, asks for a session to begin or end; the others take the
    // makers in turn.
    const maker = round % 60 === 59 ? evening : makers[round % makers.length]
    // Read before the command, which may itself start or end a session.
    const running = table.journal.sessions.find(({ endedAt }) => endedAt === undefined)?.id ?? 'between'
    try {
      const command = { ...maker?.(table, chance), id: `r${round}` }
      table = applyCommand(table, dm, unchecked(command), { source: 'local', random: () => 1 + chance.below(100) })
    } catch (error) {
      // Random commands often don't fit the table. A refused one leaves `table` as it was, because
      // the assignment is never reached; any other error fails the test.
      if (!(error instanceof Refusal)) throw error
    }
    for (const { id, purseId, copper } of table.ledger) {
      // The whole ledger is gone through each round, so a line counts when it is first seen, with
      // the copper it had then.
      if (lines.has(id)) continue
      lines.add(id)
      if (party.has(purseId)) moved.set(running, (moved.get(running) ?? 0) + copper)
    }
    // Whatever was remembered on the way must not make the next figures others.
    if (round % 97 === 0) view = economyView(table)
  }
  view = economyView(table)
  // Makes sure that the comparison below has sessions to look at; with none, the loop would pass
  // without checking anything.
  expect(view.sessions.filter(({ kind }) => kind === 'session').length).toBeGreaterThan(5)
  // The label is on both sides just so that a failure names the session.
  for (const row of view.sessions)
    if (row.kind === 'session') expect([row.label, balanceOf(row)]).toEqual([row.label, moved.get(row.key) ?? 0])
  // Includes what moved between sessions, whose rows aren't compared one by one above.
  const total = [...moved.values()].reduce((sum, copper) => sum + copper, 0)
  const weeks = view.weeks.reduce((sum, row) => sum + balanceOf(row), 0)
  // Three ways to the same sum: by periods, by weeks, and by the coins that the purses gained.
  expect([balanceOf(view.campaign), weeks, view.now.coins - coins]).toEqual([total, total, total])
  // The copy consists of new objects, so nothing remembered is found for it and all is counted
  // from the start. That must give the same view as the one that grew step by step.
  expect(economyView(structuredClone(table))).toEqual(view)
})
