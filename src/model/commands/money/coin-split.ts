/*
 * Divides an amount from one purse among several recipients by a plan that is worked out first and
 * paid out afterwards. The plan is made from the state before the command, and the payment is
 * applied to the draft. The rotation, the event, the news and the split note then follow from that
 * same plan. It is also the result, so that its share and remainder can be compared with what the
 * form showed.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { z } from '../../base/schema.ts'
import { copper, id } from '../../records/fields.ts'
import { partyFunds } from '../../rules/party/party-funds.ts'
import { payCoinSplit } from '../../rules/splits/pay-coin-split.ts'
import { planCoinSplit } from '../../rules/splits/plan-coin-split.ts'
import { defineCommand } from '../define-command.ts'
import { tellOfMoves } from '../write-news.ts'
import { keepRotation, sameSplit, splitRecord, writeSplitNote } from './record-split.ts'
import { splitExpectation, splitRecipients, splitRemainder } from './split-fields.ts'

/** Shares an amount evenly; the form sends what it showed, so nobody is paid otherwise than announced. */
export const coinSplit = defineCommand({
  kind: 'coin-split',
  forPlayers: true,
  ringsCoins: true,
  playerLinkRefusal: "Splitting coins isn't available on a player link. Ask the DM to split, or use Give.",
  schema: z.strictObject({
    sourceId: id,
    copper: copper.min(1),
    recipientIds: splitRecipients,
    remainder: splitRemainder,
    expect: splitExpectation,
    makeDefault: z.boolean().optional(),
  }),
  describe: ({ copper: amount, recipientIds, sourceId }) =>
    `Split ${formatCopper(amount)} among ${recipientIds.length} · from ${sourceId}`,
  alikeForPlayers: true,
  alike: sameSplit,
  run(context, { id: commandId, sourceId, copper: amount, recipientIds, remainder, makeDefault }) {
    const source = context.ownPurse(sourceId)
    // Splitting needs the purse to be one's own, but changing the campaign's default is left to
    // the DM. This is checked before any coins move.
    if (makeDefault) context.assertDm()
    const plan = planCoinSplit(
      context.before,
      { sourceId, copper: amount, recipientIds, ...remainder },
      context.splitOptions(),
    )
    const { projected } = context.splitOptions()
    payCoinSplit(context.draft, plan, { commandId, at: context.now, projected })

    // The old settings are spread first, so what isn't replaced stays. A party-fund rule naming a
    // purse that is a party fund stores that purse; with another rule, or a purse that is no fund,
    // the earlier partyFundId remains.
    if (makeDefault) {
      const isFund = partyFunds(context.before).some(({ id }) => id === remainder.purseId)
      context.draft.journal.coinSplit = {
        ...context.draft.journal.coinSplit,
        remainderRule: remainder.rule,
        ...(remainder.rule === 'party-fund' && isFund && { partyFundId: remainder.purseId }),
      }
    }
    // The rotation comes from the plan that was just paid, so the stored turn matches the payment.
    keepRotation(context, plan.rotation)
    // A plan marked npc makes the event visible to the DM alone.
    context.writeEvent({
      summary: `Coin split from ${source.name}: ${formatCopper(amount)} among ${plan.n}`,
      purseId: sourceId,
      split: splitRecord(commandId, { ...plan, sourceId }),
      ...(plan.npc && { dmOnly: true }),
    })
    tellOfMoves(context, `coin split from ${plan.sourceName}`)
    writeSplitNote(
      context,
      plan,
      sourceId,
      `Split ${formatCopper(amount)} from ${plan.sourceName}: ${formatCopper(plan.share)}`,
    )
    return plan
  },
  // The key is the sentence shown when the two sides differ. Comparing the share and who gets the
  // remainder catches a fund, rotation or recipient that changed after the form was drawn.
  terms: (_, { expect }, { share, remainderTo }) => ({
    'The split changed (the party fund, rotation or recipients moved). Review it again.': [
      { share, remainderTo },
      expect,
    ],
  }),
})
