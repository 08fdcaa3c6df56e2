/*
 * Turns the pool mark of a holding on or off and writes an event about it. The mark is changed on
 * the holding found through the context, while the pool rules and the fund's name are read from
 * the state before the command. Asking for the state that the item is already in is refused.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { toldHolding } from '../../rules/items/told-holding.ts'
import { assertPoolable, dropLootClaims } from '../../rules/treasure/loot-pool.ts'
import { defineCommand } from '../define-command.ts'

/** The DM puts something that a party fund holds up for claims, or takes it back. */
export const lootPoolSet = defineCommand({
  kind: 'loot-pool-set',
  schema: z.strictObject({ holdingId: id, pooled: z.boolean() }),
  describe: ({ pooled, holdingId }) => `${pooled ? 'Put in' : 'Take out of'} the treasure pool · item ${holdingId}`,
  run(context, { holdingId, pooled }) {
    const holding = context.find('holdings', holdingId) ?? refuse('Item no longer exists.')
    const { purseId, quantity } = holding
    const { name } = toldHolding(holding)
    if (pooled) {
      must(!holding.pool, 'This item is already in the treasure pool.')
      assertPoolable(context.before, holding)
      holding.pool = { at: context.now, source: 'dm' }
    } else {
      must(holding.pool, 'This item is not in the treasure pool.')
      delete holding.pool
      // A claim belongs to an item in the pool, so the claims on this item go together with its
      // mark.
      dropLootClaims(context.draft, { holdingIds: [holdingId] })
    }
    const fund = findById(context.before.purses, purseId)?.name ?? 'the party fund'
    const what = pooled ? 'Put in the treasure pool' : `Taken out of the treasure pool (kept in ${fund})`
    // The source is written just when the item goes in; taking it out leaves that key off.
    context.writeEvent({
      summary: `${what}: ${name} × ${quantity}`,
      purseId,
      lootPool: { holdingId, name: cutText(name, 200), quantity, pooled, ...(pooled && { source: 'dm' }) },
    })
  },
})
