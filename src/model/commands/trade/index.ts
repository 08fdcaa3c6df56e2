import { tradeCommodity, tradeCommodityImport, tradeSettings } from './catalogue.ts'
import { tradeBuy, tradeSell } from './exchange-orders.ts'
import { tradeExchange, tradeFunding } from './exchanges.ts'
import { tradeBind, tradeStockLink } from './links.ts'
import { seasonCommands } from './season/index.ts'

/** Everything that happens at trade exchanges, and what the DM makes of them. */
export const tradeCommands = [
  tradeSettings,
  tradeCommodity,
  tradeCommodityImport,
  tradeExchange,
  tradeFunding,
  tradeBind,
  tradeStockLink,
  tradeBuy,
  tradeSell,
  ...seasonCommands,
] as const
