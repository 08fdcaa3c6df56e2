/*
 * Words a market event for display: its rate as a multiplier with the percent change, and its
 * scope as a place followed by the goods it touches. Names come from lookups that the caller
 * passes in, and an id without a name gets a general word instead.
 */
import type { MarketCategory } from '../../records/trade/market-category.ts'
import type { MarketEvent } from '../../records/trade/market-event.ts'
import { signedPercentText } from './price-breakdown.ts'

/** "×1.1 (+10%)". */
export function permilleText(permille: number): string {
  // Permille less 1000, over 10, is the percent change: 1255 gives ×1.255 and +25.5%, 900 gives
  // ×0.9 and −10%.
  return `×${permille / 1000} (${signedPercentText((permille - 1000) / 10)})`
}

const categoryNouns: Readonly<Record<MarketCategory, string>> = {
  provisions: 'provisions',
  smith: 'smith goods',
  cloth: 'cloth',
  apothecary: 'apothecary goods',
  inn: 'inn services',
  general: 'general goods',
  curios: 'curios',
  stable: 'stable goods',
  scribe: 'scribe goods',
  jewels: 'jewels',
}

/** What places and shops are called; an event may outlive the one it is about. */
export interface ScopeNames {
  location: (id: string) => string | undefined
  shop: (id: string) => string | undefined
}

/** "Sword Coast / Waterdeep · provisions". */
export function marketEventScopeText(
  { scope, category }: Pick<MarketEvent, 'scope' | 'category'>,
  names: ScopeNames,
): string {
  // An event without a category is about all goods.
  const goods = category ? categoryNouns[category] : 'all items'
  if (scope.kind === 'realm') return `Whole realm · ${goods}`
  if (scope.kind === 'shop') return `${names.shop(scope.shopId) ?? 'A shop'} · ${goods}`
  return `${names.location(scope.locationId) ?? 'A location'} · ${goods}`
}
