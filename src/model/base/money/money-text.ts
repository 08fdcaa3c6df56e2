import { type Coin, type Coins, coinNames } from './coins.ts'

const minus = '\u2212'

/** A whole number with thousands separators, the same in every browser language. */
export function formatCount(count: number): string {
  const digits = String(Math.abs(count)).replace(/\B(?=(\d{3})+$)/g, ',')
  return count < 0 ? minus + digits : digits
}

/** A count of tenths, with a fraction only where there is one: "12.5", "1,234". */
export function formatTenths(tenths: number): string {
  const whole = formatCount(Math.floor(tenths / 10))
  return tenths % 10 === 0 ? whole : `${whole}.${tenths % 10}`
}

/** Money in gold, silver and copper: "12 gp, 3 sp". */
export function formatCopper(copper: number): string {
  if (copper < 0) return minus + formatCopper(-copper)
  const parts: [number, Coin][] = [
    [Math.floor(copper / 100), 'gp'],
    [Math.floor((copper % 100) / 10), 'sp'],
    [copper % 10, 'cp'],
  ]
  return listCoins(parts) || '0 cp'
}

/** A movement of money: "+12 gp". */
export const signedMoney = (copper: number) => `${copper > 0 ? '+' : ''}${formatCopper(copper)}`

/** Money in gold pieces alone, "2.50", for a field whose name says so; empty for none. */
export function formatGoldDecimal(copper: number | undefined): string {
  if (copper === undefined) return ''
  const rest = copper % 100
  return `${Math.floor(copper / 100)}${rest === 0 ? '' : `.${String(rest).padStart(2, '0')}`}`
}

/** The coins themselves, largest first: "2 pp, 1 ep". */
export function formatCoins(coins: Coins): string {
  return listCoins(coinNames.toReversed().map((coin) => [coins[coin], coin])) || 'no coins'
}

function listCoins(parts: [number, Coin][]): string {
  return parts
    .filter(([count]) => count !== 0)
    .map(([count, coin]) => `${formatCount(count)} ${coin}`)
    .join(', ')
}

/** A full purse is heavy: fifty coins weigh a pound. Says nothing of a light one. */
export function coinNote(coins: Coins): string {
  const pounds = Math.floor(coinNames.reduce((sum, coin) => sum + coins[coin], 0) / 50)
  return pounds < 1 ? '' : `The coins weigh about ${formatCount(pounds)} lb.`
}

/** What an amount would be in modern money, for a rate of dollars per gold piece. */
export function copperToDollars(copper: number, gpDollars: number): string {
  const cents = Math.round(Math.abs(copper) * gpDollars)
  const whole = cents >= 10_000 || cents % 100 === 0
  const text = whole
    ? formatCount(Math.round(cents / 100))
    : `${formatCount(Math.floor(cents / 100))}.${String(cents % 100).padStart(2, '0')}`
  return `${copper < 0 && cents > 0 ? minus : ''}$${text}`
}
