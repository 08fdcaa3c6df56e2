/*
 * Sets how many items a character may be attuned to, and starts or ends the attunement to a single
 * item. The number in use isn't stored: it is counted from the holdings as they were before the
 * command, so the texts add or take one for the change being made. Lowering the limit ends nothing
 * and only stands in the way of the next attunement. Both commands also send what the sender last
 * saw, which their terms set beside the present values.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { id } from '../../records/fields.ts'
import {
  attunedCount,
  attunementLimitOf,
  defaultAttunementLimit,
  maxAttunementLimit,
} from '../../rules/items/attunement.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { toldAttunement, toldHolding } from '../../rules/items/told-holding.ts'
import { defineCommand } from '../define-command.ts'

const playerLinkRefusal = "Attunement is tracked on the DM's device or in a shared room. Ask the DM to mark it."

/**
 * Null means the default limit, not an unlimited one; zero means no attunement at all.
 */
const limitField = z.int().min(0).max(maxAttunementLimit).nullable()

export const attunementLimit = defineCommand({
  kind: 'attunement-limit',
  playerLinkRefusal,
  schema: z.strictObject({ purseId: id, limit: limitField, expect: limitField }),
  describe: ({ limit, purseId }) => `Attunement limit ${limit ?? 'default'} · character ${purseId}`,
  terms: ({ purses }, { purseId, expect }) => ({
    'This character changed. Review it and try again.': [findById(purses, purseId)?.attunementLimit, expect],
  }),
  run(context, { purseId, limit }) {
    const purse = context.find('purses', purseId) ?? refuse('Account no longer exists.')
    must(purse.kind === 'character', 'Only characters have an attunement limit.')
    const before = attunementLimitOf(purse)
    // The default is kept as a missing field, so choosing its number and clearing the limit leave
    // the same record. Either one is refused below as no change when the character already has the
    // default.
    if (limit === null || limit === defaultAttunementLimit) delete purse.attunementLimit
    else purse.attunementLimit = limit
    const after = attunementLimitOf(purse)
    must(before !== after, `${purse.name}'s attunement limit is already ${after}.`)

    const count = attunedCount(context.before.holdings, purseId)
    // A character attuned to 4 items whose limit becomes 3 keeps all 4, and the event says so.
    const note = count > after ? ` (attuned to ${count}; nothing ends automatically)` : ''
    context.writeEvent({
      summary: `Attunement limit for ${purse.name}: ${before} → ${after}${note}`,
      purseId,
      change: {
        entity: 'account',
        entityId: purseId,
        before: { attunementLimit: before },
        after: { attunementLimit: after },
      },
    })
  },
})

export const itemAttune = defineCommand({
  kind: 'item-attune',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({
    holdingId: id,
    attuned: z.boolean(),
    /** Attune past the limit. */
    override: z.literal(true).optional(),
    expect: z.strictObject({ purseId: id, attuned: z.boolean() }),
  }),
  describe: ({ attuned, override, holdingId }) =>
    `${attuned ? 'Attune' : 'End attunement'}${override ? ' past the limit' : ''} · item ${holdingId}`,
  terms({ holdings }, { holdingId, expect }) {
    // A missing field counts as not attuned, since ending an attunement deletes it. For a missing
    // item the purse id is undefined, which can't equal the id that the sender must give.
    const { purseId, attuned: isAttuned = false } = findById(holdings, holdingId) ?? {}
    return { 'This item changed. Review it and try again.': [{ purseId, attuned: isAttuned }, expect] }
  },
  run(context, { holdingId, attuned, override }) {
    const holding = context.shownHolding(holdingId) ?? refuse('This item is no longer in the inventory.')
    const purse = context.ownPurse(holding.purseId)
    const isDm = context.actor.role === 'dm'
    must(isDm || !override, 'Only the DM can attune past the limit.')
    const limit = attunementLimitOf(purse)
    // Taken from the table before the command, so this item isn't yet added or removed: hence
    // count - 1 and count + 1 in the events.
    const count = attunedCount(context.before.holdings, purse.id)
    const { name } = toldHolding(holding)
    const change = { entity: 'holding', entityId: holdingId } as const

    // Ending comes before the checks on kind, pool and limit, so an attunement can be ended even
    // if the item or the character wouldn't qualify for a new one.
    if (!attuned) {
      must(holding.attuned, `${purse.name} isn't attuned to ${name}.`)
      delete holding.attuned
      context.writeEvent({
        summary: `Ended attunement to ${name} (${purse.name}): attuned ${count - 1}/${limit}`,
        purseId: purse.id,
        change: { ...change, before: { attuned: true }, after: { attuned: false } },
      })
      return
    }

    must(!holding.attuned, `${purse.name} is already attuned to ${name}.`)
    must(purse.kind === 'character', 'Only a character can attune to an item. Give it to a character first.')
    must(!holding.pool, "An item in the treasure pool can't be attuned. Resolve the pool first.")
    must(
      holding.kind === 'item' && toldAttunement(holding),
      "This item doesn't require attunement. The DM can mark it in Edit item.",
    )
    assertItemMovable(holding)
    const wayOut = isDm ? 'choose Attune past the limit' : 'ask the DM to attune past the limit'
    // With a limit of 3, a count of 2 passes and a count of 3 needs the override, which was
    // refused to players above. A limit of 0 has its own sentence, because there is no attunement
    // to end first.
    must(
      count < limit || override,
      limit === 0
        ? `${purse.name} may not attune to anything. To do it all the same, ${wayOut}.`
        : `${purse.name} is already attuned to ${count} of ${countOf(limit, 'item')}. End an attunement first, or ${wayOut}.`,
    )
    holding.attuned = true
    // An override that wasn't needed leaves no mark: at 2 of 3 the event reads 3/3 without a note,
    // while at 3 of 3 it reads 4/3 and names the override.
    const isPast = count >= limit
    const note = isPast ? ` (DM override past the limit of ${limit})` : ''
    context.writeEvent({
      summary: `Attuned ${purse.name} to ${name}: attuned ${count + 1}/${limit}${note}`,
      purseId: purse.id,
      change: { ...change, before: { attuned: false }, after: { attuned: true, ...(isPast && { override: true }) } },
    })
  },
})
