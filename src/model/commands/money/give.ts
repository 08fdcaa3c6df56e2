/*
 * Moves coins, part or all of one lot, or both from one purse to another under one command. The
 * run settles who may receive and that something is given, changes both purses, hands the goods
 * on, and then writes a ledger line for each side before it tells the owners and leaves a note.
 * The receiving line and the new lot take ids derived from the sending line's, and the search for
 * a similar earlier gift follows those ids back. It also compares wording, so the sentence built
 * in the run and the phrases sought there must change together.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf, piecesText } from '../../base/text.ts'
import { copper, id } from '../../records/fields.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { assertPropertyTransferable } from '../../rules/estates/property-transfer.ts'
import { toldName } from '../../rules/items/told-holding.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { isExchangeTreasury } from '../../rules/party/party-funds.ts'
import { publicName } from '../../rules/party/public-name.ts'
import { isDirectoryVisible } from '../../view/player-view.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { latestOf } from '../terms.ts'
import { moveLot, notEnough } from '../move-lot.ts'
import { tellOwners } from '../write-news.ts'

/**
 * Giving to oneself, to an unknown purse and to one the actor can't see all end in this sentence,
 * so the answer doesn't reveal that a hidden purse exists.
 */
const otherRecipient = 'Choose a different recipient.'

export const give = defineCommand({
  kind: 'give',
  forPlayers: true,
  ringsCoins: true,
  schema: z.object({ fromId: id, toId: id, copper, holdingId: id.nullable(), quantity: copper }),
  describe: ({ copper: amount, holdingId, quantity, fromId, toId }) => {
    const items = holdingId === null ? '' : ` and ${countOf(quantity, 'item unit')}`
    return `Transfer ${formatCopper(amount)}${items} · ${fromId} → ${toId}`
  },
  alikeForPlayers: true,
  // Finds an earlier line of the same giver with the same coins, then compares recipient and
  // goods: by the told sentence where the line has one, otherwise by the records derived from its
  // id.
  alike(table, gift) {
    const { ledger, purses, holdings } = table
    const { id: commandId, fromId, toId, copper: amount, holdingId, quantity } = gift
    const lot = holdingId === null ? undefined : findById(holdings, holdingId)
    const [what, name] = [givenText(table, gift), findById(purses, toId)?.name]
    // Both wordings of the run count: "gave Ben 5 gp" and "Ben took 5 gp". Only a part of the
    // sentence is sought, since the speaker's name stands before it and "from Ana" may follow.
    const isTold = (text = '') => [`gave ${name} ${what}`, `${name} took ${what}`].some((part) => text.includes(part))
    // What others receive, players only read in the giver's line: where that tells of it, nothing else counts.
    const isSameFor = (sentId: string) => {
      // The suffixes "-item" and "-received" must stay the same as in the run and in giveHolding,
      // or earlier gifts are no longer recognised.
      const given = findById(holdings, derivedId(sentId, '-item'))
      // A gift of coins alone matches only an earlier one that brought no lot either.
      const isSameLot = lot ? given?.name === lot.name && given.quantity === quantity : !given
      return isSameLot && findById(ledger, derivedId(sentId, '-received'))?.purseId === toId
    }
    return latestOf(
      ledger,
      (line) =>
        line.purseId === fromId &&
        line.copper === (-amount || 0) &&
        line.id !== commandId &&
        (line.gift ? isTold(line.gift) : isSameFor(line.id)),
    )
  },
  takes: ({ holdingId, quantity }) => (holdingId === null ? [] : [{ holdingId, quantity }]),
  run(context, command) {
    const { fromId, toId, copper: amount, holdingId } = command
    context.ownPurse(fromId)
    const recipient = fromId === toId ? undefined : findById(context.before.purses, toId)
    if (!recipient) refuse(otherRecipient)
    must(isDirectoryVisible(context.before, context.actor, toId, context.options.preview), otherRecipient)
    // Zero coins are fine as long as an item goes along.
    must(amount > 0 || holdingId !== null, 'Choose coins or an item to transfer.')
    context.changeCoins(fromId, -amount)
    context.changeCoins(toId, amount)
    if (holdingId !== null) giveHolding(context, { ...command, holdingId, recipient })

    // What the DM puts into the party's fund is told to those who look after it: the others don't see what it has.
    const isForFund = recipient.kind === 'party' && context.actor.role === 'dm'
    // Where this holds, the note goes to the DM under the recipient's purse; otherwise the party
    // gets it under the giver's.
    const toDm =
      isForFund ||
      context.isNpc(toId) ||
      isExchangeTreasury(context.before, toId) ||
      !isCharacterVisible(context.before, recipient)
    // Read from the table as it was before the command, because the draft's lot may already have
    // moved.
    const what = givenText(context.before, command)
    const giver = findById(context.before.purses, fromId)
    const speakerId = context.speakerFor(fromId)
    // With the recipient as speaker this becomes "Ben took 5 gp from Ana"; with the giver as
    // speaker it is "Ana gave Ben 5 gp".
    const gave = speakerId === toId ? 'took' : `gave ${recipient.name}`
    const from = speakerId === fromId ? '' : ` from ${giver?.name}`
    const given = `${giverName(context, speakerId)} ${gave} ${what}${from}`
    // The sentence contains the recipient's real name, so it is attached only where that is also
    // the public one.
    const line = {
      transactionType: 'transfer' as const,
      // The giver's fellows may read it, too.
      ...(publicName(context.before, recipient) === recipient.name && { gift: given }),
    }
    context.writeLedgerLine({ purseId: fromId, summary: 'Transfer sent', copper: -amount, ...line })
    const received = { ...line, ...(context.actor.role === 'dm' && { byHand: true as const }) }
    context.writeLedgerLine({ purseId: toId, summary: 'Transfer received', copper: amount, ...received }, '-received')
    tellOwners(context, toId, given)
    if (giver?.kind === 'character') tellOwners(context, fromId, `The DM took ${what} from ${giver.name}`)
    context.writeNote({ to: toDm ? 'dm' : 'party', purseId: toDm ? toId : fromId, text: `${given}.` })
  },
})

/** What changes hands, as everybody may read it. */
function givenText({ holdings }: CampaignTable, { copper: amount, holdingId, quantity }: Given): string {
  const holding = holdingId === null ? undefined : findById(holdings, holdingId)
  // Zero coins and a missing holding leave nothing to join: 500 copper without an item reads "5
  // gp", without a stray "and".
  return [amount > 0 && formatCopper(amount), holding && piecesText(quantity, toldName(holding))]
    .filter(Boolean)
    .join(' and ')
}

/** Players speak of each other's characters; whose purse the DM takes it from is the DM's own business. */
function giverName({ before, actor }: CommandContext, fromId: string): string {
  const giver = findById(before.purses, fromId)
  return actor.role === 'dm' || !giver ? 'The DM' : publicName(before, giver)
}

interface Given {
  copper: number
  holdingId: string | null
  quantity: number
}

interface Gift {
  id: string
  fromId: string
  holdingId: string
  quantity: number
  recipient: { id: string; name: string }
}

/**
 * The quantity is checked here because a gift of coins alone may carry 0. A lot that is missing,
 * belongs to another purse or is too small gets the same refusal, before anything of it moves.
 */
function giveHolding(context: CommandContext, { id: commandId, fromId, holdingId, quantity, recipient }: Gift): void {
  const holding = context.find('holdings', holdingId)
  if (holding?.purseId !== fromId || quantity < 1 || holding.quantity < quantity) refuse(notEnough)
  assertItemMovable(holding)
  if (holding.kind === 'property') assertPropertyTransferable(context.before, holdingId)
  moveLot(context, { holdingId, quantity, recipient, lotId: derivedId(commandId, '-item'), transferId: commandId })
}
