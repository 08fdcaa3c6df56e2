/*
 * Gives each coin the name shown on screen, where `satisfies` makes a forgotten coin a type error.
 */
import type { Coin } from '#model/base/money/coins.ts'

export const coinLabels = {
  pp: 'Platinum',
  gp: 'Gold',
  ep: 'Electrum',
  sp: 'Silver',
  cp: 'Copper',
} as const satisfies Record<Coin, string>
