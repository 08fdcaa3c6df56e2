/*
 * Defines the commands that create and change NPCs, their money and goods, and their talks with
 * characters. An NPC is a record in the world plus a purse with the same id, so a change may have
 * to reach both, and a missing half refuses it. The commands read the old state from
 * `context.before` and write to the draft. Where `run` returns a value, it is the current state of
 * what the client saw, to be compared with the `before` it sent; `terms` supplies the refusal if
 * they differ.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper, copperToCoins } from '../../base/money/coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper, id, trimmed } from '../../records/fields.ts'
import { itemUsesSchema } from '../../records/items/item-uses.ts'
import { attunementText, unidentifiedCoverSchema } from '../../records/items/unidentified-cover.ts'
import { npcInventoryLineSchema } from '../../records/npcs/npc-import-document.ts'
import { type Npc, npcSchema } from '../../records/npcs/npc.ts'
import { legacyServiceKinds, serviceProviderKinds } from '../../records/places/service-kinds.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { leaveShip } from '../../rules/fleet/board-ship.ts'
import { itemDetails } from '../../rules/items/item-details.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { readLot } from '../../rules/npcs/barter/trade-side.ts'
import { controlsNpc, npcPresentForGroups } from '../../rules/npcs/npc-presence.ts'
import { hasLetter } from '../../rules/npcs/thread-messages.ts'
import { storedPlacement } from '../../rules/party/character-placement.ts'
import { purseStandpoints } from '../../rules/party/group-members.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { inCoins } from '../terms.ts'
import { createNpc } from './create-npc.ts'
import { tradeSideAccount } from './settle-barter.ts'
import { writeThread } from './write-thread.ts'

const gone = 'NPC no longer exists.'
/**
 * Serves both as the refusal in `run` and as the key in `terms`, so a vanished item and a changed
 * one give the same sentence.
 */
const inventoryChanged = 'NPC inventory changed. Reload before removing.'
const npcChanged = 'NPC configuration changed. Reload before saving.'

export const npcCreate = defineCommand({
  kind: 'npc-create',
  schema: z.object({ npc: npcSchema, copper, inventory: z.array(npcInventoryLineSchema).max(500) }),
  describe: () => 'Create an NPC',
  run(context, { npc, copper: amount, inventory }) {
    createNpc(context, npc, amount, inventory)
    context.writeEvent({ summary: 'A non-party NPC was created.' })
  },
})

/** Changes what the DM wrote about an NPC. A client that doesn't know some services leaves those as they are. */
export const npcSave = defineCommand({
  kind: 'npc-save',
  schema: z.object({ before: npcSchema, npc: npcSchema }),
  describe: () => 'Change an NPC',
  terms: npcChanged,
  saves: 'npc',
  run(context, { before: seen, npc }) {
    // `stored` keeps the old values while `draft` is overwritten below. The later steps need both
    // to see whether the name or the place changed.
    const stored = findById(readWorld(context.before.journal.world).npcs, npc.id)
    const draft = context.draft.journal.world?.npcs.find(({ id: npcId }) => npcId === npc.id)
    const purse = context.find('purses', npc.id)
    if (!stored || !draft || !purse) refuse(gone)
    const known = asClientKnew(stored, seen, npc)
    // `Object.assign` skips an undefined source and removes no keys. Services therefore have to be
    // merged explicitly, and a portrait that is taken away has to be deleted below.
    Object.assign(draft, npc, known.services && { services: known.services })
    purse.name = npc.name
    // There are three cases: a portrait that is sent goes to the NPC and the purse; one that was
    // seen but isn't sent is deleted from both; if the client neither saw nor sent one, both stay
    // untouched.
    if (npc.portrait !== undefined) purse.portrait = npc.portrait
    else if (seen.portrait !== undefined) {
      delete draft.portrait
      delete purse.portrait
    }
    // Gets `stored`, not `draft`, which already has the new location and would never look like a
    // move.
    placeNpc(context, stored, npc)
    // It is the new visibility that counts: somebody revealed and renamed in the same save takes
    // the shop's sign along.
    if (npc.visible && npc.name !== stored.name) renameKeeper(context, stored.name, npc.name)
    context.writeEvent({ summary: 'NPC configuration updated.' })
    return known.npc
  },
})

/** What an earlier client saw of an NPC, and its services with those that this client couldn't show. */
function asClientKnew(stored: Npc, seen: Npc, next: Npc): { npc: object; services: Npc['services'] } {
  const { services, ...rest } = stored
  // A client that sends no services on either side doesn't know the field. They are left out of
  // the comparison and kept as stored.
  if (!seen.services && !next.services) return { npc: rest, services }
  const unknown = (services ?? []).filter((kind) => !legacyServiceKinds.includes(kind))
  // Naming one of the newer kinds, before or after, shows that the client knows them. Its list is
  // then taken as it stands, and leaving a kind out means removing it.
  const mentioned = [...(seen.services ?? []), ...(next.services ?? [])]
  if (!seen.services || !next.services || unknown.length === 0 || unknown.some((kind) => mentioned.includes(kind)))
    return { npc: stored, services: next.services }
  // Say legacy kind A and newer kind X are stored, and the client saw [A] and sends []. The
  // comparison uses [A], so it passes, and [X] is saved. Without this, an older client would wipe
  // X unawares. The result follows the order of `serviceProviderKinds`.
  const all = [...next.services, ...unknown]
  return {
    npc: { ...stored, services: services?.filter((kind) => !unknown.includes(kind)) },
    services: serviceProviderKinds.filter((kind) => all.includes(kind)),
  }
}

/** An NPC who travels with the party leaves it, and their ship, for another place. */
function placeNpc(context: CommandContext, { locationId }: Npc, npc: Npc): void {
  const { before, draft } = context
  const moves = npc.locationId !== locationId
  // Downtime pending anywhere in the campaign blocks a move, but not a save that leaves the
  // location as it is.
  must(!moves || !hasPendingDowntime(before), 'Approve or cancel pending campaign downtime before moving an NPC.')
  const placement = storedPlacement(before, npc.id)
  // Without a stored placement the location in the NPC's own record is all there is, and that is
  // already written.
  if (!placement) return
  must(!moves || !placement.downtime, "Cancel this character's downtime before moving them.")
  const { groupId: _, ...place } = placement
  if (moves) leaveShip({ table: before, draft }, npc.id)
  // A move drops the group along with the party, so no group keeps a member who is elsewhere.
  // Without a move the whole placement stays, and only the visibility below can change.
  const there = moves ? { ...place, inParty: false, locationId: npc.locationId } : placement
  storePlacement(context, { ...there, visible: npc.visible })
}

/** A shop names its keeper only in words, which players read: whoever is hidden from them may have a secret name. */
function renameKeeper(context: CommandContext, before: string, after: string): void {
  for (const { id: shopId, keeper } of context.before.shops) {
    // The old table is searched and the draft is written. The name has to match entirely apart
    // from outer spaces, and several shops may have the same keeper.
    const shop = keeper.trim() === before && context.find('shops', shopId)
    if (shop) shop.keeper = after
  }
}

export const npcFunds = defineCommand({
  kind: 'npc-funds',
  schema: z.object({ npcId: id, before: copper, copper }),
  describe: () => 'Change an NPC’s funds',
  run(context, { npcId, copper: amount }) {
    const purse = findNpcPurse(context, npcId)
    // Has to be read before the coins are replaced: the ledger records the difference, and the
    // client's `before` is compared with this amount. Going from 250 to 100 copper writes a line
    // of -150.
    const funds = coinsToCopper(purse.coins)
    purse.coins = copperToCoins(amount)
    context.writeLedgerLine({
      purseId: npcId,
      summary: 'DM adjusted NPC funds',
      copper: amount - funds,
      transactionType: 'adjustment',
    })
    return funds
  },
  terms: (_, { before }, funds) => ({ 'NPC funds changed. Review the current balance.': inCoins(funds, before) }),
})

/**
 * All three additions are optional, so a plain inventory line is accepted too.
 */
const npcItemSchema = npcInventoryLineSchema.extend({
  uses: itemUsesSchema.optional(),
  requiresAttunement: attunementText.optional(),
  unidentified: unidentifiedCoverSchema.optional(),
})

export const npcItem = defineCommand({
  kind: 'npc-item',
  schema: z.object({ npcId: id, item: npcItemSchema }),
  describe: () => 'Change an NPC’s items',
  run(context, { id: commandId, npcId, item }) {
    // Called only for its refusal when the NPC or the purse is gone.
    findNpcPurse(context, npcId)
    // The raw details are taken out of the line, so that they enter the holding only in the form
    // that `itemDetails` gives them. The id and the owner come last and can't be overridden by
    // either.
    const { uses: _u, requiresAttunement: _r, unidentified: _i, ...line } = item
    const holding = { ...line, ...itemDetails(item), id: derivedId(commandId, '-item'), purseId: npcId }
    context.draft.holdings.push({ ...holding, kind: 'item' })
    context.writeEvent({ summary: 'NPC inventory updated.' })
  },
})

export const npcRemoveItem = defineCommand({
  kind: 'npc-remove-item',
  schema: z.object({ npcId: id, holdingId: id, before: z.string() }),
  describe: () => 'Remove an NPC’s item',
  run(context, { npcId, holdingId }) {
    findNpcPurse(context, npcId)
    const holding = findById(context.before.holdings, holdingId)
    // A holding that is gone, belongs to somebody else or isn't an item gets the same answer as
    // one that changed.
    if (holding?.purseId !== npcId || holding.kind !== 'item') refuse(inventoryChanged)
    assertItemMovable(holding)
    context.remove('holdings', holdingId)
    context.writeEvent({ summary: 'NPC inventory updated.' })
    // The holding as it was before the removal, which `terms` receives as its third argument.
    return holding
  },
  terms(_, { before }, { name, quantity }) {
    // Only the name and the quantity are compared. If `before` can't be read as a lot, both are
    // undefined and differ from the real ones.
    const seen = readLot(before)
    return {
      [inventoryChanged]: [
        [name, quantity],
        [seen?.name, seen?.quantity],
      ],
    }
  },
})

/** A character and an NPC talk; the DM, or whoever the NPC was lent to, speaks for it. */
export const npcMessage = defineCommand({
  kind: 'npc-message',
  forPlayers: true,
  schema: z.object({ npcId: id, purseId: id, asNpc: z.boolean(), text: trimmed(1, 2000) }),
  describe: ({ asNpc }) => `${asNpc ? 'Answer of an NPC' : 'Message to an NPC'} · text kept in recovery export`,
  run(context, { id: messageId, npcId, purseId, asNpc, text }) {
    const { before, actor, arrivedAt: at } = context
    const away = 'This NPC is not available at the current location.'
    const npc = context.shownPurse(npcId) && findById(readWorld(before.journal.world).npcs, npcId)
    // A player gets the same sentence for an NPC who is hidden, missing or elsewhere, and so can't
    // find out which it is. The DM is told that the NPC is gone.
    if (!npc) refuse(actor.role === 'dm' ? gone : away)
    const purse = context.shownPurse(purseId)
    must(purse?.kind === 'character' && !purse.nonParty, 'Choose an existing party character.')
    // Whoever writes as the NPC must control it; whoever writes as the character must be allowed
    // to act for that purse. `tradeSideAccount` is called just for this refusal.
    if (asNpc) must(controlsNpc(npc, actor), 'Only the configured NPC controller can respond.')
    else tradeSideAccount(context, purseId)
    const thread = readWorld(before.journal.world).conversations.find(
      (each) => each.npcId === npcId && each.purseId === purseId,
    )
    // An NPC may answer a thread that contains a letter from anywhere. A character who writes, or
    // an NPC in a thread without letters, needs the NPC to be present where the character is.
    const writesBack = asNpc && thread && hasLetter(thread)
    must(writesBack || npcPresentForGroups(npc, before, purseStandpoints(before, purseId)), away)
    writeThread(context, { npcId, purseId }, { id: messageId, author: asNpc ? 'npc' : 'character', text, at })
  },
})

/** The DM needs to answer nothing of what a character said up to a message. */
export const npcMessageHeard = defineCommand({
  kind: 'npc-message-heard',
  schema: z.object({ npcId: id, purseId: id, messageId: id }),
  describe: () => 'Message to an NPC that needs no answer',
  run(context, { npcId, purseId, messageId }) {
    const thread = context.draft.journal.world?.conversations.find(
      (each) => each.npcId === npcId && each.purseId === purseId,
    )
    // Gives -1 for an unknown message and also while nothing has been heard, so the first message,
    // at 0, already counts as progress. With "goodbye" at 1 heard, a late "hello" at 0 changes
    // nothing.
    const placeOf = (wanted?: string) => thread?.messages.findIndex((message) => message.id === wanted) ?? -1
    must(thread && placeOf(messageId) >= 0, 'This message no longer exists.')
    // Another device may have heard more.
    if (placeOf(thread.heardId) >= placeOf(messageId)) return nothingChanged
    thread.heardId = messageId
    return undefined
  },
})

/** Whether the party counts the money of the companions whom the DM runs. */
export const companionFundsVisibility = defineCommand({
  kind: 'companion-funds-visibility',
  schema: z.object({ before: z.boolean(), visible: z.boolean() }),
  describe: () => 'Show or hide companions’ funds',
  terms: 'Companion funds visibility changed. Refresh before toggling.',
  run(context, { visible }) {
    // A table may have no world yet, and the flag needs one to be written to.
    context.draft.journal.world ??= emptyWorld()
    const { world } = context.draft.journal
    // The flag is either true or absent, never false. That is why an absent one is read as false
    // at the end, to compare with the boolean in `before`.
    if (visible) world.companionFundsVisible = true
    else delete world.companionFundsVisible
    context.writeEvent({
      forParty: true,
      summary: visible ? 'Party companion NPC funds shown to the party' : 'Party companion NPC funds kept private',
    })
    return readWorld(context.before.journal.world).companionFundsVisible ?? false
  },
})

function findNpcPurse(context: CommandContext, npcId: string) {
  // Both halves are required: the id of a player character has a purse but no NPC, and is refused
  // too.
  const npc = findById(readWorld(context.before.journal.world).npcs, npcId)
  return (npc && context.find('purses', npcId)) ?? refuse(gone)
}
