import { canonicalHash } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { remembered } from '../../base/remembered.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import type { Commodity } from '../../records/trade/commodity.ts'
import { readTradeEconomy, type TradeEconomy } from '../../records/trade/trade-economy.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'
import { normalizeRealm } from '../prices/realm-conditions.ts'
import { offerOf } from './exchange-offer.ts'

/** Tells the terms that somebody trades on. What an exchange has in stock isn't part of them. */
export function tradeQuoteFingerprint(
  { epoch, settings }: Pick<TradeEconomy, 'epoch' | 'settings'>,
  exchange: TradeExchange,
  commodity: Commodity,
): string {
  const { id, locationId, purseId, open, visible } = exchange
  const offer = offerOf(exchange, commodity.id)
  return canonicalJson({
    epoch,
    enabled: settings.enabled,
    commodity,
    exchange: { id, locationId, purseId, open, visible },
    ask: offer?.askCopper,
    bid: offer?.bidCopper,
  })
}

/** Tells the state that a season is worked out from: a hash for each part, since the whole market would be megabytes. */
export function tradeEconomyFingerprint({ journal, realm }: CampaignTable): string {
  const { epoch, settings, commodities, exchanges, receipts } = readTradeEconomy(journal.tradeEconomy)
  return canonicalJson({
    epoch,
    settings: hashOf(settings),
    commodities: hashOf(commodities),
    exchanges: exchanges.map(hashOf),
    activity: canonicalHash(receipts.filter((receipt) => receipt.epoch === epoch).map(hashOf)),
    realm: hashOf(normalizeRealm(realm)),
  })
}

const hashOf = remembered((value: object) => canonicalHash(value))

/** Tells the goods that an import was reviewed against. */
export function commodityCatalogueFingerprint({ commodities }: Pick<TradeEconomy, 'commodities'>): string {
  return canonicalJson(commodities.toSorted(byId))
}

/** Tells which exchange and commodity a shop's line belonged to when somebody looked. */
export function stockLinkFingerprint(line: Pick<StockLine, 'tradeExchangeId' | 'commodityId'>): string {
  return canonicalJson([line.tradeExchangeId ?? null, line.commodityId ?? null])
}
