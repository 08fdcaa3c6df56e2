import { blackMarket, blackMarketMarkup, shopBlackMarket } from './black-market.ts'
import { marketEvent, marketEventEnd } from './market-event.ts'
import { shopLocation } from './shop-location.ts'
import { shopSchedule } from './shop-schedule.ts'

/** Where a shop is, when it is open, whether players are told of it, and what moves its prices for some days. */
export const shopCommands = [
  shopLocation,
  shopSchedule,
  blackMarket,
  blackMarketMarkup,
  shopBlackMarket,
  marketEvent,
  marketEventEnd,
] as const
