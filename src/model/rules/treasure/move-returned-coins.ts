/*
 * Moves an amount in copper from a character's coins to a fund's, and checks that both sides
 * change by exactly that amount.
 */
import { addCoins, addCopperToCoins, coinNames, coinsToCopper, maxCopper } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { debitSplitSource } from '../splits/pay-coin-split.ts'

/** Hands over the very coins that the character pays, or their worth where a larger one had to be broken. */
export function moveReturnedCoins(character: Purse, fund: Purse, copper: number): void {
  const { coins: had } = character
  const left = debitSplitSource(character, copper)
  const taken = { ...had }
  for (const coin of coinNames) taken[coin] -= left[coin]
  // A negative count means that change came back: going from 0 to 7 of a smaller coin gives -7,
  // which cannot be added to the fund as coins.
  const isBroken = coinNames.some((coin) => taken[coin] < 0)
  const received = isBroken ? addCopperToCoins(fund.coins, copper) : addCoins(fund.coins, taken)
  const moved = [coinsToCopper(had) - coinsToCopper(left), coinsToCopper(received) - coinsToCopper(fund.coins)]
  must(
    moved.every((sum) => sum === copper),
    'The coins do not add up. Nothing moved.',
  )
  must(coinsToCopper(received) <= maxCopper, 'The party fund cannot hold that many coins.')
  // Written after both checks, so a refusal never leaves one side paid.
  character.coins = left
  fund.coins = received
}
