import type { Coin } from '#model/base/money/coins.ts'

export const coinLabels = {
  pp: 'Platinum',
  gp: 'Gold',
  ep: 'Electrum',
  sp: 'Silver',
  cp: 'Copper',
} as const satisfies Record<Coin, string>

/** A count as it is typed: never negative, never broken, and nothing for what is no number. */
export function wholeCount(text: string): number {
  const count = Math.floor(Number(text))
  return Number.isFinite(count) ? Math.max(0, count) : 0
}
