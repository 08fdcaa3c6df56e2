import { deepFreeze } from '../../../base/frozen.ts'
import { must } from '../../../base/refusal.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { readNextSeason } from '../../../records/trade/next-season.ts'
import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import type { TradeExchange } from '../../../records/trade/trade-exchange.ts'
import type { SeasonDraw } from '../../../records/trade/trade-season.ts'

/** What a season is rolled for, in this order. */
export function seasonDrawKeys(exchanges: readonly TradeExchange[]): string[] {
  const offered = exchanges.flatMap(({ id: exchangeId, offers }) =>
    offers.flatMap(({ commodityId }) => [
      offerDrawKey(exchangeId, commodityId, 'supply'),
      offerDrawKey(exchangeId, commodityId, 'demand'),
    ]),
  )
  return ['hardship', 'hardship-type', 'hardship-severity', ...offered]
}

export function offerDrawKey(exchangeId: string, commodityId: string, index: 'supply' | 'demand'): string {
  return `${exchangeId}:${commodityId}:${index}`
}

/** Where rolls come from: only the DM's device and the room's server have a source. */
interface Chance {
  random?: (key: string) => number
  source?: SeasonDraw['source']
}

/** The campaign with all rolls that its next season needs. What was rolled once stays, whatever becomes of the proposal. */
export function prepareSeasonDraws(table: CampaignTable, { random, source }: Chance): CampaignTable {
  const { settings, epoch: current, exchanges } = readTradeEconomy(table.journal.tradeEconomy)
  if (!settings.enabled || settings.mode === 'classic') return table
  const epoch = current + 1
  const prepared = readNextSeason(table.journal.nextSeason)
  const drawn = new Set(prepared.draws.filter((draw) => draw.epoch === epoch).map(({ key }) => key))
  const missing = seasonDrawKeys(exchanges).filter((key) => !drawn.has(key))
  if (missing.length === 0) return table
  must(random && source, "Prepare seasonal rolls through the campaign's DM authority.")
  const added = missing.map((key): SeasonDraw => {
    const roll = random(`${epoch}:${key}`)
    must(Number.isInteger(roll) && roll >= 1 && roll <= 100, 'Invalid seasonal random result.')
    return { epoch, key, roll, source }
  })
  const nextSeason = { ...prepared, draws: [...prepared.draws, ...added] }
  return deepFreeze({ ...table, journal: { ...table.journal, nextSeason } })
}
