import { must } from '../refusal.ts'
import { z } from '../schema.ts'

/** Book rates, in copper. They never change, so an exchange of coins never changes what a purse is worth. */
export const coinWorth = { cp: 1, sp: 10, ep: 50, gp: 100, pp: 1000 } as const

export type Coin = keyof typeof coinWorth

/** Every coin, smallest first. */
export const coinNames = ['cp', 'sp', 'ep', 'gp', 'pp'] as const satisfies readonly Coin[]

/** The most copper that a price, a balance change or a command may carry. */
export const maxCopper = 1_000_000_000_000

/** The coins in a purse. Only here does money have coins; everywhere else it is whole copper. */
export interface Coins {
  cp: number
  sp: number
  ep: number
  gp: number
  pp: number
}

const coinCount = z.int().min(0)

export const coinsSchema = z
  .object({ cp: coinCount, sp: coinCount, ep: coinCount, gp: coinCount, pp: coinCount })
  .refine(
    (coins) => Number.isSafeInteger(coinsToCopper(coins)),
    'The combined coin balance must be exactly representable in whole copper. Export the original save before repairing an oversized balance.',
  )

export function emptyCoins(): Coins {
  return { cp: 0, sp: 0, ep: 0, gp: 0, pp: 0 }
}

export function coinsToCopper(coins: Coins): number {
  return coins.cp + 10 * coins.sp + 50 * coins.ep + 100 * coins.gp + 1000 * coins.pp
}

/** Money that arrives comes as gold, silver and copper. */
export function copperToCoins(copper: number): Coins {
  return { cp: copper % 10, sp: Math.floor((copper % 100) / 10), ep: 0, gp: Math.floor(copper / 100), pp: 0 }
}

/** Whether the very coins are the same, not merely their worth. */
export function sameCoins(a: Coins, b: Coins): boolean {
  return coinNames.every((coin) => a[coin] === b[coin])
}

export function addCoins(a: Coins, b: Coins): Coins {
  return { cp: a.cp + b.cp, sp: a.sp + b.sp, ep: a.ep + b.ep, gp: a.gp + b.gp, pp: a.pp + b.pp }
}

/** Receives an amount into a purse; the platinum and electrum already there stay as they are. */
export function addCopperToCoins(coins: Coins, copper: number): Coins {
  must(Number.isSafeInteger(copper) && copper >= 0, 'Invalid split amount.')
  const after = addCoins(coins, copperToCoins(copper))
  must(coinsToCopper(after) <= maxCopper, 'The split exceeds the supported coin balance.')
  return after
}
