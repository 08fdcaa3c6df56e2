/*
 * Counts down the charges of a carried item, or the pieces of a lot that counts none, and lets the
 * DM set a count anew. Both commands first pass through chargedItem, which finds the holding,
 * checks who may act and hands back its uses together with the name that may be told. They then
 * change the holding in the draft and end in writeUseEvent, which records the counts before and
 * after. The earlier quantity comes from the table as it was before the command, so the event can
 * be written after the change.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { id, quantity } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import { type ItemUses, maxItemUses, usesOf } from '../../records/items/item-uses.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { toldHolding, toldName } from '../../rules/items/told-holding.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'

const playerLinkRefusal = "Item uses are tracked on the DM's device or in a shared room. Ask the DM to mark the use."

const current = z.int().min(0).max(maxItemUses)
const expect = z.strictObject({ current, quantity })

export const itemRecharge = defineCommand({
  kind: 'item-recharge',
  playerLinkRefusal,
  schema: z.strictObject({ holdingId: id, expect, current }),
  describe: ({ current: uses, holdingId }) => `Recharge to ${countOf(uses, 'use')} · item ${holdingId}`,
  // Whoever uses one takes one, as long as any are left. To count them anew, one has to know how many there are.
  terms({ holdings }, { holdingId, expect: seen }) {
    // A holding that is gone gives undefined for both values, which can't match the counts that
    // were seen.
    const { uses, quantity: count } = findById(holdings, holdingId) ?? {}
    return {
      'This item changed. Review it and try again.': [{ current: uses?.current, quantity: count }, seen],
    }
  },
  // The count is set, not added to, so it may also go down: with a maximum of 5, going from 4 to 2
  // is accepted. Setting the count it already has is refused.
  run(context, command) {
    const { holding, uses, label, name } = chargedItem(context, command)
    must(command.current <= uses.max, `Choose 0 to ${uses.max} uses.`)
    must(command.current !== uses.current, `${name} already has ${uses.current} of ${uses.max} uses.`)
    holding.uses = { ...uses, current: command.current }
    const summary = `Recharged ${label}: ${uses.current} → ${command.current} of ${uses.max} uses`
    writeUseEvent(context, holding, uses, summary, holding)
  },
})

/**
 * Unlike a recharge this declares no terms, so a stale count doesn't stop it: two uses that both
 * expect 2 charges leave 1 and then 0. What holds are the checks in run, made against the present
 * holding.
 */
export const itemUse = defineCommand({
  kind: 'item-use',
  forPlayers: true,
  playerLinkRefusal,
  /** Of what counts no charges, such as arrows, several can go at once. */
  schema: z.strictObject({ holdingId: id, expect, units: quantity.optional() }),
  describe: ({ holdingId, units }) => `Use ${units ?? 'one'} · item ${holdingId}`,
  // Of what the party shares, each takes one: only what somebody carries was used once for both who note it.
  alikeForPlayers: true,
  // Looks for the latest event of the same purse that tells of a use of this item by its told
  // name. The command's own events are left out by their id, which starts with the command's id.
  // It relies on the summaries written below starting with "Used" and on the label having the form
  // "Name (Owner)".
  alike({ purses, holdings, journal: { events } }, { id: commandId, holdingId }) {
    const holding = findById(holdings, holdingId)
    if (!holding || findById(purses, holding.purseId)?.kind !== 'character') return undefined
    return events.findLast(
      ({ id: eventId, purseId, summary }) =>
        purseId === holding.purseId &&
        summary.startsWith('Used') &&
        summary.includes(` ${toldName(holding)} (`) &&
        !eventId.startsWith(commandId),
    )
  },
  run(context, command) {
    const { holding, uses, label, name } = chargedItem(context, command)
    assertItemMovable(holding, true)
    must(uses.current > 0, `${name} has no uses left. The DM can recharge it.`)
    const { units = 1 } = command
    // Several units are taken off the quantity, which has no meaning for an item that stores
    // charges, even when its maximum is 1.
    must(units === 1 || !holding.uses, `Use ${name} one at a time: it counts its charges.`)
    must(units <= holding.quantity, `Only ${holding.quantity} left of ${name}.`)
    const { max, whenEmpty } = uses
    const left = uses.current - 1

    // With 3 of 5 charges, left is 2 and only the count changes. With 1 charge and whenEmpty
    // 'keep', left is 0 and the item stays, empty.
    if (left > 0 || whenEmpty === 'keep') {
      holding.uses = { ...uses, current: left }
      const summary =
        left > 0
          ? `Used ${label}: ${left} of ${max} uses left`
          : `Used the last use of ${label}: 0 of ${max} left, kept until recharged`
      writeUseEvent(context, holding, uses, summary, holding)
    } else if (holding.quantity > units) {
      // The piece in use is spent but the lot has more: of 3 wands at 1 of 5, there remain 2 and
      // the next starts at 5. A lot without stored charges only shrinks, 20 less 7 being 13.
      holding.quantity -= units
      if (holding.uses) holding.uses = { ...uses, current: max }
      const next = holding.uses ? `, the next at ${max} of ${max} uses` : ''
      const summary = `Used up ${units === 1 ? 'one' : units} ${label}: removed; ${holding.quantity} left${next}`
      writeUseEvent(context, holding, uses, summary, holding)
    } else {
      context.remove('holdings', holding.id)
      writeUseEvent(context, holding, uses, `Used up ${label}: removed from the inventory`, null)
    }
  },
})

interface SeenItem {
  kind: 'item-recharge' | 'item-use'
  holdingId: string
}

/** The item that a command is about. */
function chargedItem(context: CommandContext, { kind, holdingId }: SeenItem) {
  const holding = context.shownHolding(holdingId) ?? refuse('This item is no longer in the inventory.')
  // What lies in the pool has no single owner to act for it, so using it is left to the DM, as
  // every recharge is.
  if (kind === 'item-recharge' || holding.pool) context.assertDm()
  else context.ownPurse(holding.purseId)
  // A use also works on items that store no charges, through usesOf. A recharge needs a stored
  // count, or there would be no maximum to fill up to.
  const counted = kind === 'item-use' ? usesOf(holding) : holding.uses
  const uses = counted ?? refuse("This item doesn't track uses. The DM can add uses in Edit item.")
  const { name } = toldHolding(holding)
  const owner = findById(context.before.purses, holding.purseId)
  return { holding, uses: { ...uses }, name, label: `${name} (${owner?.name ?? 'Unassigned'})` }
}

function writeUseEvent(
  context: CommandContext,
  { id: entityId, purseId }: Holding,
  usesBefore: ItemUses,
  summary: string,
  now: Holding | null,
): void {
  // By now the holding's own quantity may have been reduced. For a lot that went from 3 to 2, this
  // gives 3 and the event says that 1 was removed; for a holding that is gone, after is null.
  const quantityBefore = findById(context.before.holdings, entityId)?.quantity ?? 0
  context.writeEvent({
    summary,
    purseId,
    change: {
      entity: 'holding',
      entityId,
      before: { current: usesBefore.current, max: usesBefore.max, quantity: quantityBefore },
      after: now && {
        current: now.uses?.current ?? usesBefore.current,
        max: usesBefore.max,
        quantity: now.quantity,
        ...(now.quantity < quantityBefore && { removed: quantityBefore - now.quantity }),
      },
    },
  })
}
