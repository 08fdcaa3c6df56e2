/*
 * Changes which coins lie in a purse, in two ways. The DM's count replaces them outright and books
 * the difference in worth, while an exchange swaps some coins for others of equal worth and leaves
 * only an event. Both start from the coins that the client saw, but only the count compares them
 * with the whole purse.
 */
import { findById } from '../../base/index-of-id.ts'
import { coinNames, coinsSchema, coinsToCopper, emptyCoins, sameCoins } from '../../base/money/coins.ts'
import { checkCoinEdit, coinExchangeText } from '../../base/money/exchange-coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins } from '../terms.ts'
import { tellOfMoves } from '../write-news.ts'

const changedElsewhere = 'These coins changed. Review the purse and try again.'

/** The DM counts a purse anew. */
export const setCoins = defineCommand({
  kind: 'set-coins',
  ringsCoins: true,
  schema: z.strictObject({
    purseId: id,
    before: coinsSchema,
    coins: coinsSchema,
    summary: z.string().max(500).optional(),
  }),
  describe: ({ purseId }) => `DM coin edit · account ${purseId}`,
  run(context, { purseId, before, coins, summary }) {
    const purse = context.find('purses', purseId) ?? refuse('This account no longer exists.')
    checkCoinEdit(before, coins)
    purse.coins = coins
    // The difference is counted from the coins the DM saw, which the terms below compare with the
    // purse. Going from 1 gp to 9 sp books -10.
    const copper = coinsToCopper(coins) - coinsToCopper(before)
    // Other coins of the same worth are still put in the purse and told of, but need no ledger
    // line.
    if (copper !== 0)
      context.writeLedgerLine({
        purseId,
        summary: summary?.trim() || `Adjusted coin in ${purse.name}`,
        copper,
        transactionType: 'adjustment',
      })
    tellOfMoves(context, summary?.trim() || 'the DM counted the coins anew')
  },
  terms({ purses }, { purseId, before }) {
    // A purse that is gone counts as empty here.
    const coins = findById(purses, purseId)?.coins ?? emptyCoins()
    return { [changedElsewhere]: inCoins(coinsToCopper(coins), coinsToCopper(before), coins, before) }
  },
})

/** Coins for other coins of the same worth: the ledger doesn't notice, the history does. */
export const coinExchange = defineCommand({
  kind: 'coin-exchange',
  forPlayers: true,
  schema: z.strictObject({ purseId: id, before: coinsSchema, after: coinsSchema }),
  describe: ({ purseId }) => `Make change (same worth) · character ${purseId}`,
  run(context, { purseId, before, after }) {
    const purse = context.ownPurse(purseId)
    must(coinsToCopper(after) === coinsToCopper(before), "Making change can't change what the coins are worth.")
    must(!sameCoins(before, after), 'Choose coins to exchange.')
    // Others may pay from the same purse meanwhile: only the coins that are exchanged have to be there.
    for (const coin of coinNames) purse.coins[coin] += after[coin] - before[coin]
    // Checked after the swap: with 3 sp in the purse, giving 10 sp for 1 gp would leave -7 sp, so
    // it is refused.
    must(Math.min(...Object.values(purse.coins)) >= 0, changedElsewhere)
    context.writeEvent({ summary: `${purse.name} made change: ${coinExchangeText(before, after)}`, purseId })
  },
})
