/*
 * Checks the session recap from end to end: commands or handwritten records make a campaign,
 * linesFor builds the recap for one reader, and the sentences are compared word for word. The
 * tests start from shared fixtures, and those that depend on time fake the clock and restore it
 * when they finish. Amounts are in copper: 10 make 1 sp, 100 make 1 gp.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { emptyCoins } from '../../base/money/coins.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import { readJournal } from '../../records/journal/journal.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { daysNews } from '../../rules/answers/days-news.ts'
import { campaign, dm, holding, player, position, purse, shop } from '../../testing/campaign.ts'
import { playerView } from '../player-view.ts'
import type { RecapViewer } from './recap-source.ts'
import { recapText } from './recap-text.ts'
import { buildRecapSafely, buildSessionRecap } from './session-recap.ts'
import { splitGroups } from './split-groups.ts'
import { harbour } from '../../testing/ship.ts'
import { atSea as gullAtSea } from '../../testing/ship-at-sea.ts'
import { unchecked } from '../../testing/unchecked.ts'

const session = { id: 'evening', name: 'The harbour', startedAt: 100 }

/**
 * The defaults add Ana's purse and her rope. Mira is an NPC, so her purse does not count for the
 * party draft.
 */
const before = campaign({
  purses: [
    purse(),
    purse({ id: 'ben', name: 'Ben' }),
    purse({ id: 'mira', name: 'Mira', control: 'npc' }),
    purse({ id: 'fund', name: 'Party fund', kind: 'party' }),
  ],
  holdings: [
    holding({ id: 'crate', name: 'Crate', purseId: 'fund', quantity: 2, category: 'general' }),
    holding({ quantity: 3, category: 'general' }),
  ],
  shops: [shop({ name: 'Harbour Stores' })],
  journal: { sessions: [session] },
})

/** Ana and Ben are aboard together, which ends no company. */
const atSea = {
  fleet: {
    ...emptyFleet(),
    aboard: ['ana', 'ben'].map((purseId) => ({ purseId, propertyId: 'gull', returnInParty: true })),
  },
  world: {
    ...emptyWorld(),
    characterPositions: ['ana', 'ben'].map((purseId) => position({ purseId, inParty: false })),
  },
}

/**
 * Runs the commands in order as the DM, each on the table that the last one left. Ids come from
 * the position, c0, c1 and so on, so one object can be passed twice; a command's own id overrides
 * them.
 */
const play = (table: CampaignTable, ...commands: object[]) =>
  commands.reduce<CampaignTable>(
    (now, command, index) => applyCommand(now, dm, unchecked({ id: `c${index}`, ...command })),
    table,
  )

const tellEvent = (...summaries: string[]) => ({
  ...before,
  journal: {
    ...before.journal,
    events: summaries.map((summary, index) => ({ id: `e${index}`, at: 200, kind: 'session' as const, summary })),
  },
})

/**
 * The last argument is the ledger as it stands later. A test passes a newer one to bring in
 * corrections that the table itself does not hold.
 */
const linesFor = (table: CampaignTable, viewer: RecapViewer, of: PlaySession = session, since = table.ledger) =>
  buildSessionRecap(table, of, viewer, since).sections.flatMap(({ lines }) => lines)

/**
 * 1001 cp among two gives 500 each, and the odd 1 cp goes to the fund.
 */
const split = {
  kind: 'coin-split' as const,
  sourceId: 'fund',
  copper: 1001,
  recipientIds: ['ana', 'ben'],
  remainder: { rule: 'party-fund' },
  expect: { share: 500, remainderTo: 'fund' },
}
const buys = { kind: 'buy' as const, purseId: 'ana', stockId: 'lantern', quantity: 1 }
const sells = { kind: 'sell' as const, holdingId: 'rope', shopId: 'shop', quantity: 1 }

// The DM reads the whole 1001 cp, Ana her own 500, and a player without a purse the bare label,
// since an own share of 0 drops the amount. In the party draft the odd 1 cp is not told, as it
// stays in the fund it came from.
test('each reader learns of a split what is theirs to know', () => {
  const table = play(before, split)
  expect(linesFor(table, { kind: 'dm' })).toEqual(['Coin split from Party fund: 10 gp, 1 cp among 2.'])
  expect(linesFor(table, { kind: 'player', purseIds: ['ana'] })).toEqual([
    'Coin split from Party fund: your share 5 gp.',
  ])
  expect(linesFor(table, { kind: 'player', purseIds: [] })).toEqual(['Coin split from Party fund.'])
  const told = ['Coin split from Party fund: 5 gp to Ana, 5 gp to Ben.']
  expect(linesFor(table, { kind: 'party' })).toEqual(told)
  expect(linesFor({ ...table, journal: { ...table.journal, ...atSea } }, { kind: 'party' })).toEqual(told)
})

// Mira's side of the split does not count for the party draft, so the label names nobody. Ana's
// recap takes the name from the summary of her share, as nameOf would give "a character". The fund
// is not the source here, so its 1 cp is told.
test('whose coins an NPC shared out, only those know who got some', () => {
  const table = play(before, { ...split, sourceId: 'mira', expect: { share: 500, remainderTo: 'fund' } })
  expect(linesFor(table, { kind: 'party' })).toEqual(['Coin split: 5 gp to Ana, 5 gp to Ben, 1 cp to Party fund.'])
  expect(linesFor(playerView(table, player('ana')), { kind: 'player', purseIds: ['ana'] })).toEqual([
    'Coin split from Mira: your share 5 gp.',
  ])
})

// The group holds a sale line besides its split lines, so the label is the group's title without
// the number of shares. All four lines are marked as used.
test('what was sold to be shared is one entry, and no sale besides', () => {
  const table = play(before, {
    kind: 'sale-split' as const,
    fundId: 'fund',
    shopId: 'shop',
    lots: [{ holdingId: 'crate', quantity: 2 }],
    recipientIds: ['ana', 'ben'],
    remainder: { rule: 'party-fund' },
    expect: { proceeds: 100, share: 50, remainderTo: null },
  })
  const groups = splitGroups(table.ledger, table.journal.events, table.purses, { dm: true, ownPurseIds: [] })
  expect(groups).toMatchObject([
    {
      title: 'Sold 2 Crate to Harbour Stores and split from Party fund · 2 shares',
      detail: 'leftover rule: party fund',
      copper: 100,
      lines: [{ id: 'c0-sale-0' }, { id: 'c0-source' }, { id: 'c0-share-0' }, { id: 'c0-share-1' }],
    },
  ])
  expect(linesFor(table, { kind: 'dm' })).toEqual([
    'Sold 2 Crate to Harbour Stores and split from Party fund: 1 gp among 2.',
  ])
})

// A lantern costs 5 gp, so two purchases make 10 gp. Ana's purse does count for the party draft,
// so the purse filter alone would not leave her shopping out.
test('the dealings of one character are summed by shop, and left out of the draft for everybody', () => {
  const table = play(before, buys, buys, sells)
  const lines = ['Harbour Stores: bought 2 times for 10 gp; sold 1 time for 5 sp.']
  expect(linesFor(table, { kind: 'player', purseIds: ['ana'] })).toEqual(lines)
  expect(linesFor(table, { kind: 'player', purseIds: ['ben'] })).toEqual([])
  expect(linesFor(table, { kind: 'party' })).toEqual([])
})

// Ids run a, b, c but times run 300, 200, 400, so an order by id would put the mill first. With no
// shop id the names come from the summaries, and three bales on one line are one purchase.
test('an evening is told from its beginning, whatever the ids of its lines', () => {
  const bought = { purseId: 'ana', shopId: null, copper: -5, transactionType: 'purchase' as const }
  const trade = { receiptId: 'c', leg: 'owner' as const }
  const ledger = [
    { ...bought, id: 'a', at: 300, summary: 'Bought bread from the mill' },
    { ...bought, id: 'b', at: 200, summary: 'Bought ale from the inn' },
    { ...bought, id: 'c', at: 400, summary: 'Fair: bought 3 bale of hay', trade },
  ]
  expect(linesFor({ ...before, ledger }, { kind: 'dm' })).toEqual([
    'the inn: bought 1 time for 5 cp.',
    'the mill: bought 1 time for 5 cp.',
    'Fair: bought 1 time for 5 cp.',
  ])
})

test('what was undone wasn’t bought', () => {
  const bought = play(before, { ...buys, id: 'slip' }, buys)
  const slip = bought.ledger.find(({ id }) => id === 'slip')
  const undo = {
    kind: 'ledger-void' as const,
    target: { kind: 'ledger', id: 'slip' },
    before: canonicalJson(slip),
    reason: 'A slip',
  }
  const undone = play(bought, undo)
  // Two purchases were made and one holds. The last check reads the ledger from before the undoing
  // and learns of it only from the later one.
  const told = ['Harbour Stores: bought 1 time for 5 gp.']
  expect(linesFor(undone, { kind: 'dm' })).toEqual(told)
  // The records of an evening that had ended by then stay as they are.
  expect(linesFor(bought, { kind: 'dm' }, session, undone.ledger)).toEqual(told)
})

// The shop is taken off the line before any section sees it. Without a transaction type the line
// is then not told at all, while a typed purchase is summed under "a merchant".
test('a shop that only some know stays unnamed in the draft for everybody', () => {
  const line = { id: 'l', purseId: 'fund', shopId: 'shop', at: 200, hiddenShop: true as const }
  const ledger = [{ ...line, summary: 'Bought 1 Lantern from Harbour Stores', copper: -500 }]
  expect(linesFor({ ...before, ledger }, { kind: 'party' })).toEqual([])
  const typed = ledger.map((entry) => ({ ...entry, transactionType: 'purchase' as const }))
  expect(linesFor({ ...before, ledger: typed }, { kind: 'party' })).toEqual(['a merchant: bought 1 time for 5 gp.'])
})

// The last brackets hold the encounter, so "2 × Gem (fine) (Wolves (copy))" gives the item "2 ×
// Gem (fine)" and the title "Wolves (copy)". Lines a and b share a receipt and make one sentence.
// Lines c and d have no award: copper of 0 marks an item, anything else coins, and both are joined
// by their title, Bandits.
test('loot of an encounter is told by encounter, also where older versions wrote it', () => {
  const line = { purseId: 'ana', shopId: null, at: 200, copper: 0 }
  const award = { receiptId: 'r', role: 'item' as const }
  const ledger = [
    { ...line, id: 'a', summary: 'Encounter loot: 2 × Gem (fine) (Wolves (copy))', award },
    {
      ...line,
      id: 'b',
      summary: 'Encounter loot: Wolves (copy)',
      copper: 50,
      award: { ...award, role: 'coins' as const },
    },
    { ...line, id: 'c', summary: 'Encounter loot: Bandits', copper: 30 },
    { ...line, id: 'd', summary: 'Encounter loot: Sword (Bandits)', purseId: 'ben' },
  ]
  expect(linesFor({ ...before, ledger }, { kind: 'player', purseIds: ['ana'] })).toEqual([
    'Encounter loot: Wolves (copy): 2 × Gem (fine) to Ana, 5 sp to Ana.',
    'Encounter loot: Bandits: 3 sp to Ana.',
  ])
  expect(linesFor({ ...before, ledger }, { kind: 'dm' })[1]).toBe('Encounter loot: Bandits: 3 sp to Ana, Sword to Ben.')
})

// Coins under one label are summed by purse: 500 + 100 makes 6 gp for the fund, and Ana's 20 cp
// stay apart as 2 sp.
test('coins that the DM adds by hand are loot, too', () => {
  const post = (purseId: string, copper: number) => ({ kind: 'post', purseId, copper, summary: 'Found coins' })
  const table = play(before, post('fund', 500), post('ana', 20), post('fund', 100))
  expect(linesFor(table, { kind: 'dm' })).toEqual(['Found coins: 6 gp to Party fund, 2 sp to Ana.'])
  // What one character got alone may be a secret, and the draft for everybody is shared with one press.
  for (const viewer of [{ kind: 'party' }, { kind: 'player', purseIds: ['ben'] }] as const)
    expect(linesFor(table, viewer)).toEqual(['Found coins: 6 gp to Party fund.'])
})

// The commands come from different actors, so play, which acts as the DM, can't run them. Gift and
// purchase touch the fund and are told to everybody. The loan of 400 cp and the 50 cp paid back
// are missing from the party draft.
test('a tavern that the party bought is told by its name, and a loan as what it is', () => {
  const inn = { id: 'inn', kind: 'property' as const, name: 'The Drowned Bell', copper: 300, quantity: 1, notes: '' }
  const table = [
    [player('ana'), { kind: 'loan', id: 'bench', purseId: 'ana', copper: 400, note: 'For the inn' }],
    [dm, { kind: 'decision', loanId: 'bench', status: 'approved' }],
    [player('ana'), { kind: 'give', fromId: 'ana', toId: 'fund', copper: 300, holdingId: null, quantity: 0 }],
    [player('ben', 'fund'), { kind: 'listing', listingId: 'inn', purseId: 'fund', quantity: 1 }],
    [player('ana'), { kind: 'bank-repay', loanId: 'debt-bench', copper: 50 }],
  ].reduce(
    (now, [actor, command], index) => {
      return applyCommand(now, actor as Actor, unchecked({ id: `c${index}`, ...command }))
    },
    campaign({ ...before, listings: [inn] }),
  )
  const shared = ['Ana gave Party fund 3 gp.', 'Party fund bought The Drowned Bell for 3 gp.']
  expect(linesFor(table, { kind: 'party' })).toEqual(shared)
  expect(linesFor(playerView(table, player('ana', 'fund')), { kind: 'player', purseIds: ['ana', 'fund'] })).toEqual([
    ...shared,
    'Ana borrowed 4 gp.',
    'Ana paid back 5 sp.',
  ])
})

test('coins that were found and then shared out are told once', () => {
  vi.useFakeTimers({ now: 1000 })
  onTestFinished(() => void vi.useRealTimers())
  // Arguments are evaluated before told runs play, so the clock moves between calls of told and
  // not between the commands of one call.
  const post = (copper: number, summary = 'Found coins') => {
    vi.advanceTimersByTime(1000)
    return { kind: 'post', purseId: 'fund', copper, summary }
  }
  const shared = 'Coin split from Party fund: 10 gp, 1 cp among 2.'
  // What a split shares out is taken off the found coins of its source purse: 1001 − 1001 leaves
  // nothing to tell, and 1051 − 1001 leaves 50 cp, told as 5 sp.
  const told = (...commands: object[]) => linesFor(play(before, ...commands), { kind: 'dm' })
  expect(told(post(1001), split)).toEqual([shared])
  expect(told(post(1051), split)).toEqual([shared, 'Found coins: 5 sp to Party fund.'])
  // An encounter’s name says where its coins came from, and so does what the DM wrote.
  expect(told(post(1001, 'The mayor’s reward.'), split)).toEqual([
    shared,
    'The mayor’s reward: 10 gp, 1 cp to Party fund.',
  ])
  // A split with a sale line is not one of coins alone, so it takes nothing off, and the 80 cp
  // found are told in full.
  const sold = { lots: [{ holdingId: 'crate', quantity: 2 }], recipientIds: ['ana', 'ben'], expect: { proceeds: 100 } }
  const sale = { kind: 'sale-split', fundId: 'fund', shopId: 'shop', remainder: { rule: 'party-fund' }, ...sold }
  expect(told(post(80), { ...sale, expect: { proceeds: 100, share: 50, remainderTo: null } })).toContain(
    'Found coins: 8 sp to Party fund.',
  )
})

// Ben has nothing, is set to 8 gp and then to 5, so 800 − 300 leaves 5 gp to tell. Mira's gift is
// told as the DM's, without her name. The party draft says nothing, as Ben's purse is no fund.
test('what the DM gives by hand is told to whoever got it', () => {
  const coins = (gp: number) => ({ ...emptyCoins(), gp })
  const setTo = (gp: number, known: number) => ({
    kind: 'set-coins',
    purseId: 'ben',
    before: coins(known),
    coins: coins(gp),
  })
  const gift = { kind: 'give', fromId: 'mira', toId: 'ben', copper: 100, holdingId: null, quantity: 0 }
  const poor = {
    ...before,
    purses: before.purses.map((each) => ({ ...each, coins: coins(each.id === 'ben' ? 0 : 20) })),
  }
  const table = play(poor, setTo(8, 0), setTo(5, 8), gift)
  const told = ['Given by the DM: 5 gp to Ben.', 'The DM gave Ben 1 gp.']
  expect(linesFor(table, { kind: 'dm' })).toEqual(told)
  expect(linesFor(playerView(table, player('ben')), { kind: 'player', purseIds: ['ben'] })).toEqual(told)
  expect(linesFor(playerView(table, player('ana')), { kind: 'player', purseIds: ['ana'] })).toEqual([])
  expect(linesFor(table, { kind: 'party' })).toEqual([])
})

// Ben's recap holds the fund's business although only his own purse is listed, because a fund
// counts for everybody. The draft drops the note of an approved request but keeps the text of a
// bill that the DM posted. Ana's fine is in the DM's recap alone.
test('what goes into and out of the party’s fund is told to everybody, and other bills to whoever paid', () => {
  const take = { kind: 'give', fromId: 'fund', toId: 'ben', copper: 100, holdingId: null, quantity: 0 }
  const asked = { purseId: 'fund', copper: 50, note: 'A bribe' }
  const table = [
    [player('ben', 'fund'), take],
    [player('ben', 'fund'), { ...asked, id: 'r', kind: 'payment-request' }],
    [dm, { kind: 'payment-decision', requestId: 'r', status: 'approved' }],
    [dm, { kind: 'post', purseId: 'fund', copper: -30, summary: 'The inn.' }],
    [dm, { kind: 'post', purseId: 'ana', copper: -7, summary: 'A fine' }],
  ].reduce((now, [actor, command], index) => {
    return applyCommand(now, actor as Actor, unchecked({ id: `c${index}`, ...command }))
  }, before)
  const took = 'Ben took 1 gp from Party fund.'
  const [bribe, inn, fine] = [
    'Party fund paid 5 sp: A bribe.',
    'Party fund paid 3 sp: The inn.',
    'Ana paid 7 cp: A fine.',
  ]
  expect(linesFor(table, { kind: 'dm' })).toEqual([took, bribe, inn, fine])
  expect(linesFor(table, { kind: 'player', purseIds: ['ben'] })).toEqual([took, bribe, inn])
  expect(linesFor(table, { kind: 'party' })).toEqual([took, 'Party fund paid 5 sp.', inn])
})

// Three lines of 20 cp make 6 sp, but only the two with the role of share count as people. No
// event gives the number here, so it is taken from the lines.
test('what was left over of an encounter’s coins is nobody more', () => {
  const line = { shopId: null, at: 200, copper: 20, summary: 'Encounter loot share: Wolves' }
  const part = (purseId: string, role: 'share' | 'remainder') => ({
    ...line,
    id: purseId + role,
    purseId,
    split: { id: 'split', role },
  })
  const ledger = [part('ana', 'share'), part('ben', 'share'), part('ana', 'remainder')]
  expect(linesFor({ ...before, ledger }, { kind: 'dm' })).toEqual([
    'Encounter loot: Wolves, coins split: 6 sp among 2.',
  ])
})

// Shares of the route are dropped, while a group's prefix such as "Scouts:" stays. The last row
// ends with a full stop already, which is removed and added again so that it isn't doubled.
test.each([
  ['Departed: Old road · 12.5% of the route', 'Set out: Old road.'],
  ['Scouts: Travelled: Old road · 100% of the route · arrived', 'Scouts: Arrived: Old road.'],
  ['Party location: Dale (journey arrived)', 'The party moved in at Dale.'],
  ['Party location: Dale', 'The party went to Dale.'],
  ['The party regrouped at Dale.', 'The party regrouped at Dale.'],
  ['Voyage approved by the DM', 'A ship set sail.'],
  ['The Gull arrived at nowhere; aboard characters and cargo retained.', 'The Gull arrived at its destination.'],
  ['Applied approved downtime finances once', 'Downtime approved and applied.'],
  ['Lesson approved: Ana learns to swim.', 'Lesson approved: Ana learns to swim.'],
])('“%s” reads “%s”', (summary, line) => expect(linesFor(tellEvent(summary), { kind: 'dm' })).toEqual([line]))

test('a ship that landed is told with its place', () => {
  const days = { kind: 'downtime-plan', id: 'days', name: 'The crossing', days: 30 }
  const landed = play(gullAtSea(), days, { kind: 'downtime-apply', downtimeId: 'days', endSession: false })
  const evening = { id: 'evening', name: 'The sea', startedAt: 0 }
  expect(linesFor(landed, { kind: 'dm' }, evening)).toContain('Gull arrived at Mill.')
})

// Period a was applied as the first session ended and is not counted here; b lies before the
// evening and c within it. The night runs past midnight, so 2 + 1 = 3 days pass during the
// session. Rent comes from b alone: twice 300 cp for the DM, once for Ana, and none in the party
// draft, as neither purse is a fund.
test('the days before an evening are counted, with what they brought', () => {
  const days = (id: string, appliedAt: number, length: number) => ({
    id,
    name: id,
    days: length,
    fromDay: 0,
    status: 'applied' as const,
    quote: { loans: [], rules: [], lines: [], balances: [] },
    at: appliedAt,
    appliedAt,
    brought: {
      ledger: ['ana', 'ben'].map((purseId) => ({ id, purseId, shopId: null, summary: 'Rent', copper: -300, at: 50 })),
      events: [],
    },
  })
  const hours = { fromDay: 58, fromMinute: 1200, hours: 8, rest: 'none' as const, purseIds: [], allowDowntime: false }
  const night = { id: 'night', sessionId: session.id, ...hours, note: '', at: 150 }
  const told = campaign({
    ...before,
    journal: {
      world: { ...emptyWorld(), timeHistory: [night] },
      sessions: [{ id: 'first', name: 'First', startedAt: 10, endedAt: 20 }, session],
      finance: { day: 60, loans: [], rules: [], downtime: [days('a', 20, 7), days('b', 50, 30), days('c', 200, 2)] },
    },
  })
  const [passed, during] = ['30 days passed before the session.', '3 days passed during the session.']
  expect(linesFor(told, { kind: 'dm' })).toEqual([passed, during, 'Downtime finances: paid 6 gp.'])
  expect(linesFor(told, { kind: 'player', purseIds: ['ana'] })).toEqual([
    passed,
    during,
    'Downtime finances: paid 3 gp.',
  ])
  expect(linesFor(told, { kind: 'party' })).toEqual([passed, during])
})

const singleDays = (count: number) => Array.from({ length: count }, () => 1)

// Each list adds up to 66 days, so the same news must come out however the time is cut up.
test.each([
  ['all at once', [66]],
  ['one by one', singleDays(66)],
  ['in any steps', [1, 3, 10, 30, 10, ...singleDays(12)]],
])('days before an evening bring players and its record the same news when they pass %s', (_, steps) => {
  vi.useFakeTimers({ now: 1000 })
  onTestFinished(() => void vi.useRealTimers())
  let count = 0
  const run = (table: CampaignTable, command: object) => {
    vi.advanceTimersByTime(1000)
    return applyCommand(table, dm, unchecked({ id: `c${(count += 1)}`, ...command }))
  }
  const pass = (table: CampaignTable, days: number) => {
    const downtimeId = `days-${(count += 1)}`
    const planned = run(table, { kind: 'downtime-plan', id: downtimeId, name: 'Rest', days })
    return run(planned, { kind: 'downtime-apply', downtimeId, endSession: false })
  }
  const room = { id: 'room', name: 'A room', purseId: 'ana', kind: 'expense', copper: 5, periodDays: 1 }
  const port = harbour({ vessel: { dockedCopper: 5 } })
  // 500 basis points are 5 %, so 1000 cp cost 50 a week. In 66 days 9 full weeks pass, which makes
  // 450 cp of simple interest and 1450 owed.
  const terms = {
    name: 'A debt',
    purseId: 'ana',
    lenderId: '',
    rateBps: 500,
    periodDays: 7,
    compound: false,
    payment: 0,
  }
  const indebted = run(port, { kind: 'finance-loan', terms, principal: 1000 })
  const start = run(indebted, { kind: 'finance-rule', rule: { ...room, holdingId: '', active: true } })
  const rested = steps.reduce(pass, start)
  const copy = playerView(rested, player('ana'))
  const missed = new Set(copy.journal.finance?.downtime.map(({ id }) => id))
  const [news, ...others] = daysNews(copy, missed)
  expect([news?.fromDay, news?.days, others]).toEqual([0, 66, []])
  // Room and berth cost 5 cp a day each, so 66 days make 330 cp, or 3 gp, 3 sp. Sorting keeps the
  // order of the lines out of the check.
  const lines = ['A debt: 4 gp, 5 sp interest; 14 gp, 5 sp owed.', 'A room: −3 gp, 3 sp', 'Gull: 3 gp, 3 sp paid.']
  expect(news?.lines.toSorted()).toEqual(lines)

  // What passes in the evening takes nothing away from what passed before.
  const begun = run(rested, { kind: 'session', name: 'One', end: false })
  // Seven more days add 70 cp to the 660 from before, which makes 7 gp, 3 sp. Interest is owed but
  // not paid, so it is no part of this.
  const played = singleDays(7).reduce(pass, begun)
  const [evening = session] = played.journal.sessions
  expect(buildSessionRecap(played, evening, { kind: 'dm' }).sections.flatMap(({ lines }) => lines)).toEqual(
    expect.arrayContaining(['66 days passed before the session.', 'Downtime finances: paid 7 gp, 3 sp.']),
  )
  // At least 1 + 7 + 9 = 17 periods have been applied by now, yet fewer than 8 may still carry
  // what they brought.
  const later = singleDays(9).reduce(pass, run(played, { kind: 'session', name: 'One', end: true }))
  expect(later.journal.finance?.downtime.filter(({ brought }) => brought).length).toBeLessThan(8)
})

// The clock stands still, so one session ends and the next begins at the moment the days are
// applied. Events of that moment belong to both, which is why both tell of the approval, but the 5
// days count only for the session that begins.
test('days that pass as one evening ends and the next begins belong to the next', () => {
  vi.useFakeTimers({ now: 1000 })
  onTestFinished(() => void vi.useRealTimers())
  const days = { kind: 'downtime-plan', id: 'days', name: 'Rest', days: 5 }
  const next = { kind: 'session', id: 'next', name: 'Next', end: false, downtimeId: 'days' }
  const played = play(before, days, next)
  const [ended = session, begun] = played.journal.sessions
  const approved = 'Downtime approved and applied.'
  expect(linesFor(played, { kind: 'dm' }, ended)).toEqual([approved])
  expect(linesFor(played, { kind: 'dm' }, begun)).toEqual(['5 days passed before the session.', approved])
})

test('an evening without news says so, and one with too much is cut', () => {
  const recap = (table: CampaignTable) => recapText(buildSessionRecap(table, session, { kind: 'dm' }))
  expect(recap(before)).toBe('The harbour\n\nNothing recorded.')
  expect(recap(tellEvent('Voyage active'))).toBe('The harbour\n\nTravel\n- A ship set sail.')
  // Each of the 900 lines takes 19 characters with its line break, 17,100 in all, so the text is
  // cut to exactly the limit.
  expect(recap(tellEvent(...Array.from({ length: 900 }, () => 'Voyage active')))).toHaveLength(12_000)
})

test('a player’s recap starts from the player’s view, and a campaign that can’t be shown gives a sentence', () => {
  const viewFor = (table: CampaignTable) => playerView(table, player('ben'))
  const { source = before } = buildRecapSafely(play(before, split, buys), false, viewFor) as { source?: CampaignTable }
  expect(linesFor(source, { kind: 'player', purseIds: ['ben'] })).toEqual([
    'Coin split from Party fund: your share 5 gp.',
  ])
  // A view that throws must come back as a sentence for the reader and not as an exception.
  expect(buildRecapSafely(before, false, () => readJournal('unreadable') as never)).toEqual({
    error: 'The recap could not be built.',
  })
})
