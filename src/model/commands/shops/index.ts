import { blackMarket, blackMarketMarkup, shopBlackMarket } from './black-market.ts'
import { marketEvent, marketEventEnd } from './market-event.ts'
import { shopLocation } from './shop-location.ts'
import { swapShopList } from './shop-list-swap.ts'
import { captureShopList, deleteShopList, saveShopList } from './shop-lists.ts'
import { shopSchedule } from './shop-schedule.ts'

/** Where a shop is, when it is open, what is on its shelves, who is told of it, and what moves its prices for some days. */
export const shopCommands = [
  shopLocation,
  shopSchedule,
  blackMarket,
  blackMarketMarkup,
  shopBlackMarket,
  marketEvent,
  marketEventEnd,
  saveShopList,
  deleteShopList,
  captureShopList,
  swapShopList,
] as const
