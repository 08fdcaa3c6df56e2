/*
 * Builds a campaign with many exchanges and twenty approved seasons, and puts on the window what
 * the bench calls to store it and to time trades and the reading of seasons. The lists at the top
 * are made when the page loads; tradingCampaign joins them to a large campaign and runs the season
 * commands over it. Call fill before the rest, as they all read what is stored. After
 * forgetSeasons, trades can be timed without the past seasons, but readSeasons throws until the
 * campaign is filled again.
 */
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Commodity } from '#model/records/trade/commodity.ts'
import { emptyTradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { ExchangeOffer, TradeExchange } from '#model/records/trade/trade-exchange.ts'
import type { TradeReceipt } from '#model/records/trade/trade-receipt.ts'
import { readPastSeason, readSeasonPrices } from '#model/rules/trade/season/read-past-season.ts'
import { tradeEconomyFingerprint, tradeQuoteFingerprint } from '#model/rules/trade/trade-fingerprints.ts'
import { dm, holding, purse } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'
import type { Timing } from '../clock.ts'

/**
 * Together that makes 1,000 receipts, 50 for each season.
 */
const [exchangeCount, goodCount, seasonCount, tradesASeason] = [20, 60, 20, 50]

function list<T>(length: number, make: (index: number) => T): T[] {
  return Array.from({ length }, (_, index) => make(index))
}

const commodities = list(goodCount, (index): Commodity => ({
  id: `good-${index}`,
  name: `Good ${index}`,
  unit: '10 lb bundle',
  description: 'As merchants carry it from one city to the next.',
  category: index % 2 ? 'provisions' : 'cloth',
  baseCopper: 50 + 10 * index,
  weight: 10,
  active: true,
}))

/**
 * Stock equals its target and supply equals demand, so every offer starts out balanced. All
 * exchanges share this one array. The bid is half the price, rounded down: 50 copper asked, 25
 * bid.
 */
const offers = commodities.map(({ id, baseCopper }): ExchangeOffer => ({
  commodityId: id,
  stock: 300,
  targetStock: 300,
  capacity: 900,
  supply: 100,
  demand: 100,
  askCopper: baseCopper,
  bidCopper: Math.floor(baseCopper / 2),
  lockPrice: false,
  lockStock: false,
  lockIndices: false,
}))

/**
 * The purse named here exists only once tradingCampaign has added the tills.
 */
const exchanges = list(exchangeCount, (index): TradeExchange => ({
  id: `exchange-${index}`,
  name: `Exchange ${index}`,
  locationId: null,
  purseId: `till-${index}`,
  open: true,
  visible: true,
  notes: '',
  offers,
}))

/**
 * The goods of a receipt as text, the way its settlement holds them. Purse and commodity follow
 * from the index by the same remainders as in the receipt, so both agree: number 65 is good-5 in
 * purse-25, traded at exchange-5 in epoch 1.
 */
const goodsText = (index: number) =>
  JSON.stringify({
    ...holding({ id: `receipt-${index}-goods`, purseId: `purse-${index % 40}`, name: `Good ${index % goodCount}` }),
    quantity: 3,
    category: 'cloth',
    commodityId: `good-${index % goodCount}`,
    notes: '10 lb bundle; acquired at an exchange.',
    weight: 10,
  })

/** What was traded in the seasons before. */
const receipts = list(seasonCount * tradesASeason, (index): TradeReceipt => ({
  id: `receipt-${index}`,
  at: 1_700_000_000_000 + index,
  epoch: Math.floor(index / tradesASeason),
  exchangeId: `exchange-${index % exchangeCount}`,
  commodityId: `good-${index % goodCount}`,
  name: `Good ${index % goodCount}`,
  unit: '10 lb bundle',
  purseId: `purse-${index % 40}`,
  direction: 'buy',
  quantity: 3,
  copper: 300,
  origin: 'exchange',
  settlement: { version: 1, treasuryPurseId: `till-${index % exchangeCount}`, holding: goodsText(index) },
}))

/** Years of play with busy exchanges, and every season that came meanwhile. */
function tradingCampaign(): CampaignTable {
  const large = largeCampaign()
  const settings = { ...emptyTradeEconomy().settings, enabled: true, mode: 'automatic' as const }
  // One purse for each exchange, under the id that the exchange names.
  const tills = exchanges.map(({ purseId }) =>
    purse({ id: purseId, control: 'npc', nonParty: true, copper: 9_000_000 }),
  )
  let table: CampaignTable = {
    ...large,
    purses: [...large.purses, ...tills],
    journal: { ...large.journal, tradeEconomy: { settings, epoch: 0, commodities, exchanges, receipts } },
  }
  // A whole number from 1 to 100, as Math.random stays below 1.
  const chance = { source: 'local', random: () => 1 + Math.floor(Math.random() * 100) } as const
  for (let season = 0; season < seasonCount; season += 1) {
    const previewId = `season-${season}`
    const plan = {
      id: previewId,
      kind: 'trade-season-plan',
      before: tradeEconomyFingerprint(table),
    } satisfies CommandInput
    const approval = {
      id: `${previewId}-yes`,
      kind: 'trade-season-approve',
      previewId,
      reason: 'Another season',
    } satisfies CommandInput
    // The approval names the plan by its id, so the plan has to be applied first, and the approval
    // to the table that came out of it.
    for (const command of [plan, approval]) table = applyCommand(table, dm, command, chance)
  }
  return table
}

/** What the bench calls inside the browser. */
const measured = {
  async fill(): Promise<void> {
    await changeCampaign(tradingCampaign)
  },

  /** The same campaign, as if no season had come. */
  async forgetSeasons(): Promise<void> {
    await changeCampaign((table) => {
      // Only the past seasons are left out; the receipts, the prices and the epoch stay as the
      // seasons made them.
      const { pastSeasons: _, ...journal } = table.journal
      return { ...table, journal }
    })
  },

  /** From the call to the committed transaction. */
  async trade(round: number): Promise<Timing> {
    // Read before the clock starts, and again in every round: the command carries a fingerprint of
    // the quote, and earlier trades may have changed that.
    const { tradeEconomy = emptyTradeEconomy() } = (await readCampaign()).journal
    // Round 25 buys good 25 at exchange 5. The same pair comes again after 60 rounds.
    const exchange = tradeEconomy.exchanges[round % exchangeCount]
    const commodity = tradeEconomy.commodities[round % goodCount]
    if (!exchange || !commodity) throw new Error('There is nothing to buy.')
    return clock(() =>
      runDeviceCommand({
        id: `trade-${round}`,
        kind: 'trade-buy',
        exchangeId: exchange.id,
        commodityId: commodity.id,
        purseId: 'purse-1',
        quantity: 1,
        before: tradeQuoteFingerprint(tradeEconomy, exchange, commodity),
        overrideLocation: true,
      } satisfies CommandInput),
    )
  },

  async read(): Promise<void> {
    await readCampaign()
  },

  /** What the DM waits for who looks at the prices of all seasons for the first time. */
  async readPrices(): Promise<Timing> {
    // Loading the campaign isn't part of the figure, only the reading of prices from the seasons
    // it holds.
    const { pastSeasons = [] } = (await readCampaign()).journal
    return clock(() => {
      for (const season of pastSeasons) readSeasonPrices(season)
    })
  },

  async readSeasons(): Promise<Timing> {
    const { pastSeasons = [] } = (await readCampaign()).journal
    return clock(() => {
      // Filtering reads every season, and the count makes sure that none came back empty: fewer
      // than twenty end the bench instead of giving a figure that looks fast.
      if (pastSeasons.filter((season) => readPastSeason(season)).length < seasonCount)
        throw new Error('Seasons are missing.')
    })
  },
}

declare global {
  interface Window {
    trading: typeof measured
  }
}

window.trading = measured
