/*
 * Changes two figures of a vessel: the hit points of one component, and what is owed for
 * maintenance. Damage touches the vessel alone. A payment posts a movement against the payer's
 * purse and takes the same amount off the arrears within one command, so that the ledger and the
 * debt stay in step.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper, id, trimmed } from '../../records/fields.ts'
import { shipCount } from '../../records/fleet/ship-stats.ts'
import { settled } from '../../rules/ledger/daily-summary.ts'
import { postFinanceMovement } from '../finance/post-finance-movement.ts'
import { samePayment } from '../terms.ts'
import { defineShipCommand, shipTerms, usableShip } from './define-ship-command.ts'

/** The DM lets a part of a ship be hit. */
export const shipDamage = defineShipCommand({
  kind: 'ship-damage',
  schema: z.strictObject({
    propertyId: id,
    componentId: id,
    damage: shipCount.min(1),
    before: z.string(),
    reason: trimmed(0, 1000),
  }),
  describe: () => 'Change a ship’s hit points',
  terms: shipTerms,
  run(work, { propertyId, componentId, damage, reason }) {
    const { vessel } = usableShip(work, propertyId)
    const part =
      vessel.stats.components.find((component) => component.id === componentId) ?? refuse('Choose a ship component.')
    // The threshold is a gate and is not subtracted: with a threshold of 10, a hit of 9 does
    // nothing and a hit of 10 does 10.
    const applied = damage < part.threshold ? 0 : damage
    // Hit points stop at zero. A part with 5 left that takes 12 ends at 0, while the summary still
    // tells of 12.
    part.hp = Math.max(0, part.hp - applied)
    const summary = `${part.name}: ${applied} damage after threshold; ${part.hp}/${part.maxHp} HP. ${reason}`
    return { propertyId, summary: summary.trim() }
  },
})

const arrearsText = 'Ship maintenance arrears'

/** Somebody pays what a ship still owes for its maintenance. */
export const shipArrears = defineShipCommand({
  kind: 'ship-arrears',
  forPlayers: true,
  ringsCoins: true,
  schema: z.strictObject({ propertyId: id, payerId: id, copper: copper.min(1) }),
  describe: ({ copper: amount }) => `Pay ${formatCopper(amount)} that a ship owes`,
  // Describes the payment as run posts it: the amount is negative because it leaves the purse, and
  // the ship is named as what it was owed for.
  alike: (table, { id: commandId, propertyId: owedFor, payerId: purseId, copper: amount }) =>
    samePayment(table, { id: commandId, purseId, copper: -amount, summary: `${settled}${arrearsText}`, owedFor }),
  run(work, { id: commandId, propertyId, payerId, copper: amount }) {
    const { vessel } = usableShip(work, propertyId)
    must(work.context.owns(payerId), 'Use your own paying character.')
    // Part payments are fine, so 200 of 500 owed leaves 300. More than the debt is refused, which
    // keeps the arrears from falling below zero; with nothing owed, even the least payment of 1 is
    // too much.
    must(amount <= vessel.arrearsCopper, 'Payment exceeds recorded arrears.')
    const line = { owedFor: propertyId }
    postFinanceMovement(work.context, { id: commandId, purseId: payerId, copper: -amount, text: arrearsText, line })
    vessel.arrearsCopper -= amount
    return { propertyId, summary: 'Paid recorded ship arrears.' }
  },
})
