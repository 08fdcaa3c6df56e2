import { type Coin, type Coins, coinNames, coinsToCopper, coinWorth, copperToCoins, maxCopper } from './coins.ts'
import { refuse } from '../refusal.ts'
import { formatCopper, formatCount } from './money-text.ts'

interface CoinExchange {
  /** How many of the given coins the exchange really takes: those too few for a whole larger coin stay. */
  used: number
  got: number
  after: Coins
}

export function exchangeCoins(coins: Coins, from: Coin, count: number, to: Coin): CoinExchange | null {
  if (from === to || count > coins[from]) return null
  const got = Math.floor((count * coinWorth[from]) / coinWorth[to])
  if (got < 1) return null
  const used = (got * coinWorth[to]) / coinWorth[from]
  return { used, got, after: { ...coins, [from]: coins[from] - used, [to]: coins[to] + got } }
}

/** The whole purse in one kind of coin; what is too little for one of them stays in smaller coins. */
export function consolidateCoins(coins: Coins, target: 'sp' | 'gp' | 'pp'): Coins {
  const copper = coinsToCopper(coins)
  const count = Math.floor(copper / coinWorth[target])
  const rest = copperToCoins(copper - count * coinWorth[target])
  return { ...rest, [target]: rest[target] + count }
}

/** What was given and what was got, such as "3 gp → 30 sp". */
export function coinExchangeText(before: Coins, after: Coins): string {
  const changed = (sign: 1 | -1) =>
    coinNames
      .toReversed()
      .filter((coin) => sign * (after[coin] - before[coin]) > 0)
      .map((coin) => `${formatCount(Math.abs(after[coin] - before[coin]))} ${coin}`)
      .join(', ')
  return `${changed(-1)} → ${changed(1)}`
}

/** Refuses an edit of coins that leaves a balance no other action could touch again. */
export function checkCoinEdit(before: Coins, after: Coins): void {
  const total = coinsToCopper(after)
  if (!Number.isSafeInteger(total) || (total > maxCopper && total > coinsToCopper(before)))
    refuse(`A purse can hold at most ${formatCopper(maxCopper)}.`)
}
