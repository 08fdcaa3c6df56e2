/*
 * Records what a character wants with an item in the treasure pool, in place of that character's
 * earlier choice for the item. The checks and the earlier choice come from the state before the
 * command, while the new claim goes into the draft and an event tells of it. The earlier choice is
 * also the result, the counterpart of the one the sender had on the screen.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { cutText } from '../../base/text.ts'
import { id } from '../../records/fields.ts'
import { lootChoice, readLootClaims } from '../../records/treasure/loot-claims.ts'
import { toldHolding } from '../../rules/items/told-holding.ts'
import { partyFundIds } from '../../rules/party/party-funds.ts'
import { claimantProblem, lootClaimLabels } from '../../rules/treasure/pool-lots.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'

/** A character wants something from the treasure pool, would take it, or passes. */
export const lootClaim = defineCommand({
  kind: 'loot-claim',
  forPlayers: true,
  anyTurn: true,
  playerLinkRefusal: 'The treasure pool is read-only on a player link. Ask the DM to mark claims at the table.',
  schema: z.strictObject({
    holdingId: id,
    purseId: id,
    choice: lootChoice,
    /** The claim that was on the screen. */
    before: lootChoice.nullable(),
  }),
  describe: ({ choice, holdingId, purseId }) =>
    `Treasure pool claim: ${choice} · item ${holdingId} · character ${purseId}`,
  terms: 'This claim changed on another device. Review it again.',
  run(context, { id: commandId, holdingId, purseId, choice, before: seen }) {
    const { actor, before, draft, now } = context
    const holding = findById(before.holdings, holdingId)
    // Both are needed: a pool mark doesn't count if the purse that has the item is no party fund.
    must(
      holding?.pool && partyFundIds(before).has(holding.purseId),
      'The DM resolved this item or took it out of the treasure pool. Nothing changed.',
    )
    must(context.owns(purseId), 'You can only claim for your own characters.')
    const purse = findById(before.purses, purseId)
    const problem = claimantProblem(before, purse)
    if (!purse || problem) refuse(problem ?? '')

    const { claims } = readLootClaims(before.journal.lootClaims)
    const isThis = (claim: { holdingId: string; purseId: string }) =>
      claim.holdingId === holdingId && claim.purseId === purseId
    const previous = claims.find(isThis)?.choice ?? null
    // With need recorded and need sent, this ends here only if need was also seen. If null was
    // seen, the run goes on and returns need, which differs from what the sender saw.
    if (previous === choice && seen === choice) return nothingChanged
    const by = actor.role
    draft.journal.lootClaims ??= { claims: [] }
    // Filtering first keeps one claim per item and character; the new one goes to the end of the
    // list.
    draft.journal.lootClaims.claims = [
      ...claims.filter((claim) => !isThis(claim)),
      { holdingId, purseId, choice, at: now, by, commandId },
    ]
    const { name } = toldHolding(holding)
    const mark = previous
      ? `changed ${lootClaimLabels[previous]} → ${lootClaimLabels[choice]}`
      : `marked ${lootClaimLabels[choice]}`
    context.writeEvent({
      summary: `${purse.name} ${mark} on ${name}${by === 'dm' ? ' (marked by the DM)' : ''}`,
      purseId,
      lootClaim: { holdingId, purseId, name: cutText(name, 200), choice, previous, by },
    })
    return previous
  },
})
