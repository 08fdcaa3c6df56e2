/*
 * Saves exchanges and sets the money in their treasuries, both for the DM alone. Each command
 * begins with a line in the history and works on the draft's economy, while what stood before is
 * read from the untouched table. Money goes into a treasury only as a posted movement, including
 * the opening funds of a new one. A change that no longer fits what the DM saw is refused with the
 * same sentence throughout.
 */
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper, emptyCoins } from '../../base/money/coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { tradeCommandFields } from '../../records/trade/trade-command-fields.ts'
import { ensureCityExchanges } from '../../rules/trade/ensure-city-exchanges.ts'
import { postExchangeMovement } from '../../rules/trade/exchange-movement.ts'
import { mergedExchange } from '../../rules/trade/merge-exchange.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins } from '../terms.ts'
import { configureTrade, describeReason, economyChanged, onlyDm } from './configure-trade.ts'

/** The DM opens an exchange or changes one: its place, what it trades in and at which prices. */
export const tradeExchange = defineCommand({
  kind: 'trade-exchange',
  onlyDm,
  // A city whose own exchange moves away gets a new one.
  closingStep: ensureCityExchanges,
  schema: tradeCommandFields['trade-exchange'],
  describe: describeReason,
  run(context, { before, exchange, treasury, reason }) {
    const economy = configureTrade(context, reason)
    const current = findById(context.before.journal.tradeEconomy?.exchanges ?? [], exchange.id)
    // Receipts name the treasury they were settled with, and a trade can't be taken back once the
    // exchange has another.
    must(!current || current.purseId === exchange.purseId, "Retain the exchange's original treasury.")
    // The DM sends null for a new exchange and the earlier state for a known one. A mismatch means
    // that it was created or removed meanwhile.
    must((current === undefined) === (before === null), economyChanged)
    // Somebody may have traded there since: what the DM left alone stays as trade made it.
    const saved = (current && before ? mergedExchange(before, exchange, current) : exchange) ?? refuse(economyChanged)
    // Opening funds go with a new exchange and a new purse ID only; an existing treasury is
    // changed by the funding command.
    if (treasury) {
      must(
        !current && !context.find('purses', exchange.purseId),
        'Create an exchange treasury only once with a new account ID.',
      )
      // The purse starts empty and is in the draft before the movement is posted to it, so the
      // opening sum is counted once.
      context.draft.purses.push({
        id: exchange.purseId,
        name: treasury.name,
        kind: 'character',
        control: 'npc',
        nonParty: true,
        coins: emptyCoins(),
      })
      fund(context, exchange.purseId, treasury.copper, `DM exchange opening funds: ${reason}`)
    }
    const earlier = economy.exchanges.find(({ id }) => id === exchange.id)
    economy.exchanges = withReplaced(economy.exchanges, earlier, saved)
  },
})

/** The DM sets what an exchange can pay with. */
export const tradeFunding = defineCommand({
  kind: 'trade-funding',
  onlyDm,
  ringsCoins: true,
  schema: tradeCommandFields['trade-funding'],
  describe: describeReason,
  // The copper given is the balance to reach, not a sum to add. With 100 held, asking for 250
  // posts 150, and asking for 40 posts -60.
  run(context, { exchangeId, copper, reason }) {
    const { exchanges } = configureTrade(context, reason)
    const purseId = exchanges.find(({ id }) => id === exchangeId)?.purseId ?? ''
    const treasury = findById(context.before.purses, purseId) ?? refuse(economyChanged)
    const held = coinsToCopper(treasury.coins)
    fund(context, purseId, copper - held, `DM exchange funding: ${reason}`)
    // Hands back the balance from before the change, which the terms compare with what the DM saw.
    return held
  },
  terms: (_, { beforeCopper }, treasury) => ({ [economyChanged]: inCoins(treasury, beforeCopper) }),
})

/**
 * The movement's ID parts come from the command and a fixed suffix, so call this no more than once
 * in a command. The reason is the DM's own text, hence the cut at 500.
 */
function fund({ draft, run, now: at }: CommandContext, purseId: string, copper: number, summary: string): void {
  const movement = { purseId, copper, summary: cutText(summary, 500), at, transactionType: 'adjustment' } as const
  postExchangeMovement(draft, run.command.id, '-funding', movement)
}
