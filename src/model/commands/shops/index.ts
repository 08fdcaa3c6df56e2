import { blackMarket, blackMarketMarkup, shopBlackMarket } from './black-market.ts'
import { shopLocation } from './shop-location.ts'
import { shopSchedule } from './shop-schedule.ts'

/** Where a shop is, when it is open, and whether it is one that players are told of. */
export const shopCommands = [shopLocation, shopSchedule, blackMarket, blackMarketMarkup, shopBlackMarket] as const
