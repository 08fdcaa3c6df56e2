/*
 * Drives the season commands from plan to cancellation or approval on a small market, and checks
 * the proposal, the record that is kept and the sentences of refusal. `market` builds a campaign
 * at epoch 4, `plan` leaves a proposal in its journal under fixed rolls, and `approve` settles the
 * proposal it finds there. Each step hands its table to the next, so a test can chain them and
 * still compare with an earlier one. Downtime that brings its own season is followed in the same
 * way.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../../engine/apply-command.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { RealmConditions } from '../../../records/realm.ts'
import type { Commodity } from '../../../records/trade/commodity.ts'
import { emptyTradeEconomy } from '../../../records/trade/trade-economy.ts'
import type { TradeEconomySettings } from '../../../records/trade/trade-economy-settings.ts'
import type { ExchangeOffer } from '../../../records/trade/trade-exchange.ts'
import type { TradeReceipt } from '../../../records/trade/trade-receipt.ts'
import { bringsSeason } from '../../../rules/trade/season/season-due.ts'
import { readPastSeason } from '../../../rules/trade/season/read-past-season.ts'
import { tradeEconomyFingerprint } from '../../../rules/trade/trade-fingerprints.ts'
import { campaign, dm, player, purse } from '../../../testing/campaign.ts'
import type { CommandInput } from '../../../engine/vocabulary.ts'

/**
 * A base price of 100 copper lets the expected asks be read as percentages of it.
 */
const wheat: Commodity = {
  id: 'wheat',
  name: 'Wheat',
  unit: 'sack',
  description: '',
  category: 'scribe',
  baseCopper: 100,
  weight: 50,
  active: true,
}

/**
 * Its stock of 80 and ask of 90 differ from what a season without events proposes, 100 for both,
 * so a case that gets them back shows that they were left alone.
 */
const offer: ExchangeOffer = {
  commodityId: 'wheat',
  stock: 80,
  targetStock: 100,
  capacity: 150,
  supply: 100,
  demand: 100,
  askCopper: 90,
  bidCopper: 50,
  lockPrice: false,
  lockStock: false,
  lockIndices: false,
}

/**
 * Its epoch is the one that `market` is in, which makes the purchase count for the season being
 * planned. With epoch 3 it leaves supply and demand at 100.
 */
const bought: TradeReceipt = {
  id: 'r',
  at: 5,
  epoch: 4,
  exchangeId: 'port',
  commodityId: 'wheat',
  name: 'Wheat',
  unit: 'sack',
  purseId: 'ana',
  direction: 'buy',
  quantity: 50,
  copper: 1,
  origin: 'shop',
}

/**
 * What a case names here is laid over the defaults in `market`, so each case states just what sets
 * it apart.
 */
interface Market {
  settings?: Partial<TradeEconomySettings>
  goods?: Partial<Commodity>
  quote?: Partial<ExchangeOffer>
  receipts?: TradeReceipt[]
  realm?: Partial<RealmConditions>
}

/** One exchange with one good that no season of the year touches, in the fifth trade season. */
function market({ settings, goods, quote, receipts = [], realm }: Market = {}): CampaignTable {
  const port = { id: 'port', name: 'Port', locationId: null, purseId: 'till', open: true, visible: true, notes: '' }
  return campaign({
    purses: [purse(), purse({ id: 'till', control: 'npc', nonParty: true })],
    realm: { inflation: 1, scarcity: 1, gpDollars: 250, season: 1, shortage: 0, war: 0, plague: 0, roads: 1, ...realm },
    journal: {
      tradeEconomy: {
        ...emptyTradeEconomy(),
        settings: {
          ...emptyTradeEconomy().settings,
          enabled: true,
          mode: 'automatic',
          hardshipTypes: [],
          ...settings,
        },
        epoch: 4,
        commodities: [{ ...wheat, ...goods }],
        exchanges: [{ ...port, offers: [{ ...offer, ...quote }] }],
        receipts,
      },
    },
  })
}

/** Rolls by their keys; what isn't named is in the middle, where it moves next to nothing. */
const rolling = (rolls: Record<string, number> = {}) => ({
  source: 'local' as const,
  // The economy stands at epoch 4, and rolls for the season after it carry the prefix `5:`, which
  // is cut off here: `5:port:wheat:supply` looks up `port:wheat:supply`. A key of another epoch
  // keeps its prefix, finds nothing and gets 50.
  random: (key: string) => rolls[key.replace(/^5:/, '')] ?? 50,
})

/**
 * The fingerprint is taken from the very table that is planned on, so the command is up to date
 * unless `fields`, which come last, say otherwise.
 */
function plan(table: CampaignTable, rolls?: Record<string, number>, fields: object = {}): CampaignTable {
  const command = {
    id: 'plan',
    kind: 'trade-season-plan',
    before: tradeEconomyFingerprint(table),
    ...fields,
  } satisfies CommandInput
  return applyCommand(table, dm, command, rolling(rolls))
}

const proposalOf = ({ journal }: CampaignTable) => journal.nextSeason?.pending
/**
 * Passes no dice, as the rolls were made with the proposal. Where no proposal is pending it sends
 * the id `none`, which matches nothing and is refused.
 */
const approve = (table: CampaignTable, fields: object = {}) =>
  applyCommand(table, dm, {
    id: 'yes',
    kind: 'trade-season-approve',
    previewId: proposalOf(table)?.id ?? 'none',
    reason: 'The leaves fall',
    ...fields,
  })

// The expected asks fit the base price times the square root of demand over supply: 120 over 80
// gives 122, 112 over 87 gives 113, and 100 over 200 gives 71. The expected stock fits the target
// scaled by supply, up to the capacity: 80% of 100 is 80, while 200% stops at 150. A minimum
// multiplier of 2 lifts an ask of 100 to 200.
describe('a season’s proposal', () => {
  const [supply, demand] = ['port:wheat:supply', 'port:wheat:demand']
  test.each<[string, Market, Record<string, number>, Partial<ExchangeOffer>]>([
    [
      'moves with its rolls',
      {},
      { [supply]: 1, [demand]: 100 },
      { supply: 80, demand: 120, stock: 80, askCopper: 122 },
    ],
    [
      'makes dear what was bought',
      { receipts: [bought] },
      {},
      { supply: 87, demand: 112, askCopper: 113, bidCopper: 67 },
    ],
    [
      'forgets earlier seasons',
      { receipts: [{ ...bought, epoch: 3 }] },
      {},
      { supply: 100, demand: 100, askCopper: 100 },
    ],
    ['keeps locked prices', { quote: { lockPrice: true } }, {}, { stock: 100, askCopper: 90, bidCopper: 50 }],
    ['keeps locked stock', { quote: { lockStock: true } }, {}, { stock: 80, askCopper: 100 }],
    [
      'keeps locked indices',
      { quote: { lockIndices: true, supply: 200 } },
      {},
      { supply: 200, stock: 150, askCopper: 71 },
    ],
    ['leaves inactive goods alone', { goods: { active: false } }, {}, offer],
    ['stays within the limits', { settings: { minMultiplier: 2 } }, {}, { askCopper: 200, bidCopper: 120 }],
    ['has only its season by hand', { settings: { mode: 'classic' } }, {}, offer],
  ])('%s', (_, given, rolls, expected) => {
    const pending = proposalOf(plan(market(given), rolls))
    expect(pending?.exchanges[0]?.offers[0]).toMatchObject(expected)
    // Five rolls are expected even where goods are locked or inactive: supply and demand for the
    // one offer, and three for hardship. The one case that sets `mode`, to `classic`, expects
    // none.
    expect(pending).toMatchObject({ season: 2, fromEpoch: 4, draws: { length: given.settings?.mode ? 0 : 5 } })
  })

  // In the default market a hardship roll of 20 strikes and 21 does not, while season 4 with a war
  // under way lets 35 through. The type roll of 51 takes the second of two listed types, so their
  // order matters. The severity roll of 37 becomes 0.74, which is 0.02 a point, and a war that is
  // already at 1 is not lowered to it.
  const hit = { hardship: 20, 'hardship-type': 51, 'hardship-severity': 37 }
  test.each<[Market, Record<string, number>, object, string]>([
    [{ settings: { hardshipTypes: ['roads', 'shortage'] } }, hit, { shortage: 0.74 }, 'shortage: 0.74'],
    [{ settings: { hardshipTypes: ['shortage', 'roads'] } }, hit, { roads: 1 }, 'roads: 1'],
    [{ settings: { hardshipTypes: ['war'] } }, { ...hit, hardship: 21 }, { war: 0 }, 'No new hardship'],
    // Winter and a war that goes on make it likelier.
    [
      { settings: { hardshipTypes: ['war'] }, realm: { season: 4, war: 1 } },
      { ...hit, hardship: 35 },
      { war: 1 },
      'war: 1',
    ],
    [{}, hit, { shortage: 0 }, 'No new hardship'],
  ])('brings hardship by its rolls (%j, %j)', (given, rolls, realm, told) => {
    const pending = proposalOf(plan(market(given), rolls))
    expect(pending).toMatchObject({ realm, hardship: expect.stringContaining(told) as string })
  })

  test('is the same when it is cancelled and prepared again, but for its id', () => {
    let count = 0
    // Each call gives a higher number, so rolling a second time would show up as different draws.
    const everNew = { source: 'local' as const, random: () => (count += 1) }
    const prepare = (table: CampaignTable, id: string) =>
      applyCommand(table, dm, { id, kind: 'trade-season-plan', before: tradeEconomyFingerprint(table) }, everNew)
    const first = prepare(market(), 'a')
    const cancelled = applyCommand(first, dm, { id: 'no', kind: 'trade-season-cancel', previewId: 'a' })
    expect(proposalOf(cancelled)).toBeUndefined()
    // The comparison includes the proposal's `before`, so it also shows that rolls left over from
    // a cancelled plan don't change the economy's fingerprint.
    expect(proposalOf(prepare(cancelled, 'b'))).toEqual({ ...proposalOf(first), id: 'b' })
  })
})

test('an approved season is applied, and kept whole with its rolls', () => {
  const before = market()
  // The realm is in season 1 and 2 would be next, so 0 is plainly the DM's choice, and one that a
  // check for truthiness would lose.
  const planned = plan(before, { 'port:wheat:demand': 100 }, { season: 0 })
  const pending = proposalOf(planned)
  // Closing the exchanges makes them differ from the proposal, so that what was applied can be
  // told from what was quoted.
  const exchanges = pending?.exchanges.map((exchange) => ({ ...exchange, open: false }))
  const after = approve(planned, { exchanges })
  const { tradeEconomy, nextSeason, pastSeasons = [] } = after.journal
  expect([after.realm.season, tradeEconomy?.epoch, tradeEconomy?.exchanges, nextSeason]).toEqual([
    0,
    5,
    exchanges,
    undefined,
  ])
  const [past] = pastSeasons
  // The record bears epoch 4, the one that ended, although the economy has moved on to 5.
  expect(past).toMatchObject({ id: 'plan', epoch: 4, season: 0, day: 0, source: 'manual', reason: 'The leaves fall' })
  // The fingerprint is taken out here, so the comparison below says nothing about whether the
  // record keeps it.
  const { before: _, ...quote } = pending ?? {}
  expect(past && readPastSeason(past)).toMatchObject({
    quote,
    appliedExchanges: exchanges,
    baseline: { exchanges: before.journal.tradeEconomy?.exchanges, realm: before.realm },
    realm: pending?.realm,
  })
  // A quoted word in place of the first `100` spoils the snapshot, and reading it has to answer
  // undefined instead of throwing.
  expect(past && readPastSeason({ ...past, snapshot: past.snapshot.replace('100', '"many"') })).toBeUndefined()
})

test('a season that was turned by hand, without any roll, can be read again', () => {
  // Classic mode proposes the offers as they stand and rolls nothing, so an empty list of draws
  // has to survive being written and read.
  const [past] = approve(plan(market({ settings: { mode: 'classic' } }))).journal.pastSeasons ?? []
  expect(past && readPastSeason(past)).toMatchObject({
    quote: { mode: 'classic', draws: [], exchanges: [{ offers: [offer] }] },
  })
})

test('an evening’s archive holds no seasons', () => {
  // One season is approved and another left pending, so both journal fields hold something when
  // the evening ends. Otherwise their absence from the archive would prove nothing.
  const planned = plan(approve(plan(market())))
  const evening = { id: 'evening', kind: 'session' as const, name: 'An evening' }
  const playing = applyCommand(planned, dm, { ...evening, end: false })
  const { journal } = applyCommand(playing, dm, { ...evening, id: 'end', end: true })
  // Finding the economy in the snapshot shows that trade is archived at all, which gives the next
  // check its meaning.
  expect(journal.reports?.[0]?.snapshot).toContain('"tradeEconomy"')
  expect(journal.reports?.[0]?.snapshot).not.toMatch(/pastSeasons|nextSeason/)
  expect(journal).toMatchObject({ pastSeasons: planned.journal.pastSeasons, nextSeason: planned.journal.nextSeason })
})

test('prepared days bring the season that was reviewed, and the next ones none of their own', () => {
  const days = {
    id: 'days',
    kind: 'downtime-plan',
    name: 'A long rain',
    days: 9,
    advanceSeason: true,
  } satisfies CommandInput
  // The season's rolls are made here, with the plan. Applying the days below passes no dice and
  // has to use the quote as it was reviewed.
  const planned = applyCommand(market(), dm, days, rolling({ 'port:wheat:demand': 100 }))
  // Pending downtime and a pending manual season exclude each other, whichever came first; the
  // last line of this test tries it the other way round.
  expect(() => plan(planned)).toThrow('Cancel pending downtime before preparing a separate manual season.')
  const quote = planned.journal.finance?.downtime[0]?.quote.tradeSeason
  const after = applyCommand(planned, dm, { id: 'go', kind: 'downtime-apply', downtimeId: 'days', endSession: false })
  expect(after.journal.tradeEconomy).toMatchObject({ epoch: 5, exchanges: quote?.exchanges })
  // The nine days end on day 9, and the record takes its id from the downtime instead of from a
  // season command.
  expect(after.journal.pastSeasons).toMatchObject([
    { id: 'days', day: 9, source: 'downtime', reason: 'Approved downtime: A long rain' },
  ])
  // Applying a season deletes `advanceSeason` from the downtime prompt, so the wish that held for
  // these days does not carry over to later ones.
  expect([planned, after].map((table) => bringsSeason(table, 1))).toEqual([true, false])
  expect(() => applyCommand(plan(market()), dm, days, rolling())).toThrow('Cancel the manual seasonal preview before')
})

describe('a season is refused', () => {
  // Adds a receipt and leaves stock and prices as they were: that alone changes the fingerprint,
  // so the approval no longer fits its quote.
  const traded = (table: CampaignTable) => {
    const { tradeEconomy = emptyTradeEconomy() } = table.journal
    return campaign({ ...table, journal: { ...table.journal, tradeEconomy: { ...tradeEconomy, receipts: [bought] } } })
  }
  const moved = [{ ...market().journal.tradeEconomy?.exchanges[0], locationId: 'elsewhere' }]
  // This exchange has moved as well, yet its case expects the sentence about the price: the
  // command's fields are checked before identities are compared.
  const unreadable = [{ ...moved[0], offers: [{ ...offer, askCopper: 0 }] }]
  test.each<[string, () => unknown, string]>([
    [
      'after a trade',
      () => approve(traded(plan(market()))),
      'The economy changed after this seasonal preview. Prepare it again before approval.',
    ],
    ['once it came', () => approve(approve(plan(market()))), 'The economy changed. Review fresh values before saving.'],
    [
      'with an exchange moved',
      () => approve(plan(market()), { exchanges: moved }),
      'edit exchange identities separately.',
    ],
    [
      'with a price of nothing',
      () => approve(plan(market()), { exchanges: unreadable }),
      '"exchanges.0.offers.0.askCopper" must be at least 1.',
    ],
    [
      'while nobody trades',
      () => plan(market({ settings: { enabled: false } })),
      "Enable this campaign's trade economy before planning a season.",
    ],
    [
      'without anybody to roll',
      () =>
        applyCommand(market(), dm, { id: 'p', kind: 'trade-season-plan', before: tradeEconomyFingerprint(market()) }),
      "Prepare seasonal rolls through the campaign's DM authority.",
    ],
    [
      'by a player',
      () => applyCommand(market(), player('ana'), { id: 'p', kind: 'trade-season-plan', before: '' }),
      'Only the DM can configure or settle the campaign economy.',
    ],
    [
      'when goods would cost nothing',
      () => plan(market({ goods: { baseCopper: 1 }, settings: { maxMultiplier: 0.4 } })),
      'Wheat at Port: the price limits leave less than 1 cp. Raise the maximum price multiplier.',
    ],
  ])('%s', (_, act, sentence) => {
    // `act` is passed uncalled so that `toThrow` can catch the refusal, and part of the sentence
    // is enough to match. In the last case 1 copper times 0.4 leaves 0.4, which is below the 1
    // copper that a price needs.
    expect(act).toThrow(sentence)
  })
})
