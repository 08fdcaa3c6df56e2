/*
 * A gift is built as an edit: giveAway closes over the command and the roster, and nothing is
 * checked or changed until the returned function gets a context. That function checks the two
 * parties, takes the holding out through takePortion, then takes the coins, and finally writes a
 * ledger line and a note. The gift record it returns is also the source of the wording in both.
 */
import { must, refuse } from '#model/base/refusal.ts'
import { subtractCopper } from '#model/base/money/pay-coins.ts'
import type { CommandContext } from '#model/commands/command-context.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { giftItemsText, type GiftPortion, type GiftRecord, giftSentence } from '#model/records/lists/gift-record.ts'
import type { RosterEntry } from '#model/records/lists/roster-entry.ts'
import { transferDeed } from '#model/records/property/deed.ts'
import { removePropertyRecords } from '#model/rules/estates/property-transfer.ts'
import { assertItemMovable } from '#model/rules/items/item-movable.ts'
import { transferredPortion } from '#model/rules/items/transferred-portion.ts'
import type { CampaignEdit } from './apply-edit.ts'

type Give = Extract<Command, { kind: 'give' }>

/**
 * Gives something away on a player's own device. The other purse is the DM's to change: here the gift only leaves,
 * and the record of it travels to the DM with everything else that the player did.
 */
export function giveAway(command: Give, roster: readonly RosterEntry[]): CampaignEdit<GiftRecord> {
  return (context) => {
    const { fromId, toId, copper, holdingId, quantity } = command
    must(fromId !== toId, 'Choose another player.')
    must(context.actor.purseIds.includes(fromId), 'That character is not yours at this table.')
    const giver = context.find('purses', fromId) ?? refuse('This account no longer exists.')
    const known = roster.find(({ id }) => id === toId) ?? refuse('That player is not on this link.')
    // The name in the local purses wins over the one in the roster, but the roster must list the
    // recipient in either case.
    const recipient = context.before.purses.find(({ id }) => id === toId) ?? known
    must(copper > 0 || holdingId !== null, 'Give coins, an item, or a holding.')
    // Building the record already changes the draft, since takePortion runs inside this literal.
    // The coins follow after it, so a gift can still be refused for lack of funds once the holding
    // has been taken out.
    const gift: GiftRecord = {
      id: command.id,
      at: context.now,
      fromId,
      toId,
      fromName: giver.name,
      toName: recipient.name,
      copper,
      holding: holdingId === null ? null : takePortion(context, { fromId, holdingId, quantity, recipient }),
    }
    giver.coins = subtractCopper(giver.coins, copper) ?? refuse('Insufficient funds.')
    context.writeLedgerLine({
      purseId: fromId,
      summary: `Gave ${recipient.name} ${giftItemsText(gift)}`,
      copper: -copper,
      transactionType: 'transfer',
    })
    context.writeNote({ to: 'party', purseId: fromId, text: giftSentence(gift) })
    return gift
  }
}

interface Portion {
  fromId: string
  holdingId: string
  quantity: number
  recipient: { id: string; name: string }
}

/**
 * Returns what the recipient gets and takes the same amount from the giver's draft. A missing
 * holding gives an undefined purseId, so it is refused with the same sentence as somebody else's.
 */
function takePortion(context: CommandContext, { fromId, holdingId, quantity, recipient }: Portion): GiftPortion {
  const { before, now, run } = context
  const holding = before.holdings.find(({ id }) => id === holdingId)
  if (holding?.purseId !== fromId) refuse('That holding is not yours.')
  must(quantity >= 1 && quantity <= holding.quantity, 'You do not have that many.')
  assertItemMovable(holding)
  must(
    !readPropertyOperations(before.journal.propertyOperations).sites.some((site) => site.propertyId === holdingId),
    'Transfer this property through its operational handover or the authoritative Give command.',
  )
  // The draft is lowered, while `holding` was read from `before` and is what the next check
  // compares with. Giving 2 of 5 leaves 3 and keeps the record; giving 5 of 5 matches the old
  // quantity, so the record goes, and for a property its own records go first.
  const left = context.find('holdings', holdingId)
  if (left) left.quantity -= quantity
  if (quantity === holding.quantity) {
    if (holding.kind === 'property') removePropertyRecords(context.draft, holdingId)
    context.remove('holdings', holdingId)
  }
  const portion = transferredPortion(holding, quantity)
  // The deed is added only when the holding has one, made out to the recipient under this
  // command's id and time.
  return { ...portion, ...(holding.deed && { deed: transferDeed(holding.deed, recipient, run.command.id, now) }) }
}
