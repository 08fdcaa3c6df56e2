import { must } from '../../base/refusal.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { merchantShortfall, showsMerchantPurse, spendMerchantPurse } from '../../rules/market/merchant-purse.ts'
import { assertNotAboardAway } from '../../rules/party/aboard-away.ts'
import { groupIdsForPurse } from '../../rules/party/group-members.ts'
import { reachRefusal, shopVisitable } from '../../rules/party/reach.ts'
import type { DayPrices } from '../../rules/prices/day-prices.ts'
import type { CommandContext } from '../command-context.ts'

/** Players trade where they are. A vendor whom the DM hides trades with nobody, and players aren't told there is one. */
export function assertShopReachable({ actor, before }: CommandContext, shop: Shop, purseId: string): void {
  if (actor.role === 'player') {
    assertNotAboardAway(before, purseId)
    const groups = groupIdsForPurse(before, purseId, actor.purseIds)
    must(shopVisitable(shop, before, groups), reachRefusal(before, purseId, 'This shop'))
  }
  must(!shop.blackMarket || readWorld(before.journal.world).blackMarketActive, 'This black-market vendor is hidden.')
}

/** The mark of a trade that the purse's own group couldn't have made: other players don't learn the shop's name. */
export function hiddenShopMark({ before }: CommandContext, shop: Shop, purseId: string): { hiddenShop?: true } {
  return shopVisitable(shop, before, groupIdsForPurse(before, purseId)) ? {} : { hiddenShop: true }
}

/**
 * The merchant pays a seller out of its own purse. Where the seller may not know that the purse is short, the sale waits
 * for the end of the turn, which settles it.
 */
export function merchantPays({ actor, options }: CommandContext, shop: Shop, copper: number): void {
  const mayShow = showsMerchantPurse(shop, actor.role)
  const shortfall = mayShow ? undefined : merchantShortfall(shop, copper, false)
  if (shortfall && (options.staged || options.merchantShortfalls)) {
    if (!options.staged) options.merchantShortfalls?.push(shortfall)
    return
  }
  spendMerchantPurse(shop, copper, mayShow)
}

export type PriceRules = Pick<DayPrices, 'events' | 'factions'>

/** The price rules that the client which built the command can show. Nobody pays by others unseen. */
export function shownRules({ options }: CommandContext, { events, factions }: PriceRules): PriceRules {
  return {
    events: options.marketEventsUnsupported ? [] : events,
    factions: options.factionsUnsupported ? [] : factions,
  }
}

export const unseenPrice =
  "This price has changed, and this older Coinreckoner app can't show the new one. Finish this on the updated website; nothing was charged or paid."
