import { must, refuse } from '../refusal.ts'
import {
  addCoins,
  type Coins,
  coinNames,
  coinsToCopper,
  coinWorth,
  copperToCoins,
  emptyCoins,
  maxCopper,
} from './coins.ts'

/**
 * Takes an exact amount out of a purse, smallest coins first, or gives null when the purse is short.
 * When small coins do not reach, one larger coin is broken; its change comes back as the very coins just paid
 * where possible, so nobody who could pay exactly ends up with other coins.
 */
export function subtractCopper(coins: Coins, copper: number): Coins | null {
  const after = { ...coins }
  const paid = emptyCoins()
  let owed = copper
  for (const coin of coinNames) {
    const count = Math.min(after[coin], Math.floor(owed / coinWorth[coin]))
    after[coin] -= count
    paid[coin] = count
    owed -= count * coinWorth[coin]
  }
  if (owed === 0) return after

  // Each coin still held is worth more than what is owed, or it would have been paid above.
  const broken = coinNames.find((coin) => after[coin] > 0)
  if (!broken) return null
  after[broken] -= 1
  let change = coinWorth[broken] - owed
  for (const coin of coinNames.toReversed()) {
    const count = Math.min(paid[coin], Math.floor(change / coinWorth[coin]))
    after[coin] += count
    change -= count * coinWorth[coin]
  }
  const rest = copperToCoins(change)
  for (const coin of coinNames) after[coin] += rest[coin]
  return after
}

/** A purse that received an amount, or paid it when it is negative; `sentence` refuses a balance that can't be. */
export function coinsAfter(coins: Coins, copper: number, sentence: string, most = maxCopper): Coins {
  const total = coinsToCopper(coins) + copper
  must(Number.isSafeInteger(total) && total >= 0 && total <= most, sentence)
  if (copper >= 0) return addCoins(coins, copperToCoins(copper))
  return subtractCopper(coins, -copper) ?? refuse(sentence)
}
