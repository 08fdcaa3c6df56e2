import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper, id } from '../../records/fields.ts'
import { assertPropertyTransferable } from '../../rules/estates/property-transfer.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { isExchangeTreasury } from '../../rules/party/party-funds.ts'
import { isDirectoryVisible } from '../../view/player-view.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { moveLot } from '../move-lot.ts'

const otherRecipient = 'Choose a different recipient.'
const notEnough = 'Not enough items to transfer.'

export const give = defineCommand({
  kind: 'give',
  ringsCoins: true,
  schema: z.object({ fromId: id, toId: id, copper, holdingId: id.nullable(), quantity: copper }),
  describe: ({ copper: amount, holdingId, quantity, fromId, toId }) => {
    const items = holdingId === null ? '' : ` and ${quantity} item units`
    return `Transfer ${formatCopper(amount)}${items} · ${fromId} → ${toId}`
  },
  run(context, command) {
    const { fromId, toId, copper: amount, holdingId } = command
    context.ownPurse(fromId)
    const recipient = fromId === toId ? undefined : findById(context.before.purses, toId)
    if (!recipient) refuse(otherRecipient)
    must(isDirectoryVisible(context.before, context.actor, toId, context.options.preview), otherRecipient)
    must(amount > 0 || holdingId !== null, 'Choose coins or an item to transfer.')
    context.changeCoins(fromId, -amount)
    context.changeCoins(toId, amount)
    if (holdingId !== null) giveHolding(context, { ...command, holdingId, recipient })

    const transactionType = 'transfer'
    context.writeLedgerLine({ purseId: fromId, summary: 'Transfer sent', copper: -amount, transactionType })
    context.writeLedgerLine(
      { purseId: toId, summary: 'Transfer received', copper: amount, transactionType },
      '-received',
    )
    const toDm =
      context.isNpc(toId) || isExchangeTreasury(context.before, toId) || !isCharacterVisible(context.before, recipient)
    const what = `${amount} cp${holdingId === null ? '' : ' and items'}`
    context.writeNote({
      to: toDm ? 'dm' : 'party',
      purseId: toDm ? toId : fromId,
      text: `${context.actor.name} transferred ${what} to ${recipient.name}.`,
    })
  },
})

interface Gift {
  id: string
  fromId: string
  holdingId: string
  quantity: number
  recipient: { id: string; name: string }
}

function giveHolding(context: CommandContext, { id: commandId, fromId, holdingId, quantity, recipient }: Gift): void {
  const holding = context.find('holdings', holdingId)
  if (holding?.purseId !== fromId || quantity < 1 || holding.quantity < quantity) refuse(notEnough)
  assertItemMovable(holding)
  if (holding.kind === 'property') assertPropertyTransferable(context.before, holdingId)
  moveLot(
    context,
    { holdingId, quantity, recipient, lotId: derivedId(commandId, '-item'), transferId: commandId },
    notEnough,
  )
}
