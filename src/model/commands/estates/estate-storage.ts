/*
 * Moves goods between a purse and a property's storage, and turns a player's withdrawal into a
 * request where approval is needed. Both directions pass the same checks on account, location,
 * site and lot before they part. A withdrawal without a needed approval ends at requestGoods,
 * while one with an approval has it checked and used up by spendApproval. What gets through is
 * taken from its lot, given its new custody or purse, and recorded as an event. That event's text
 * comes from movedText, which also serves to find an earlier move that reads the same.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id, quantity, weight } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import { itemBefore, sameItemBefore } from '../../rules/estates/item-before.ts'
import { addInPlaceOfClosed, isOpenRecord } from '../../rules/estates/list-room.ts'
import { assertStorageCapacity, canStore, isAtProperty, isStoredAt } from '../../rules/estates/property-storage.ts'
import { takeFromLot } from '../../rules/estates/stage-materials.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { redactForTable } from '../../rules/items/redact-unidentified.ts'
import { toldHolding, toldWeight } from '../../rules/items/told-holding.ts'
import { publicName } from '../../rules/party/public-name.ts'
import { latestOf } from '../terms.ts'
import { tellOwners } from '../write-news.ts'
import {
  assertMayRule,
  assertOwnAccount,
  defineEstateCommand,
  type EstateCommandWork,
  usableProperty,
} from './define-estate-command.ts'

const schema = z.object({
  propertyId: id,
  holdingId: id,
  quantity,
  direction: z.enum(['deposit', 'withdraw']),
  /** Who carries the goods. */
  purseId: id,
  /** The DM moves them, wherever the party is. */
  override: z.boolean().default(false),
  /** The property's owner may use them from now on. */
  donate: z.boolean().optional(),
  /** What one weighs, if nobody has said so yet. */
  weight: weight.optional(),
  approvalId: id.optional(),
})

interface Move extends z.output<typeof schema> {
  id: string
}

/** Somebody puts goods into a property's storage or takes them out, or asks the DM for them. */
export const estateStorage = defineEstateCommand({
  kind: 'estate-storage',
  forPlayers: true,
  schema,
  event: false,
  describe: ({ quantity: units, direction }) =>
    `${direction === 'deposit' ? 'Store' : 'Take out'} ${countOf(units, 'item')} at a property`,
  takes: (lot) => [lot],
  // Finds the latest event at this property whose text is exactly what this move would write,
  // leaving out the command's own event. If the lot or property is gone there is no text, so the
  // search is made with undefined.
  alike(table, command) {
    const { id: commandId, propertyId, holdingId } = command
    const [lot, property] = [holdingId, propertyId].map((key) => findById(table.holdings, key))
    const text = lot && property && movedText(table, command, lot, property)
    return latestOf(
      table.journal.events,
      (event) => event.id !== commandId && event.propertyId === propertyId && event.summary === text,
    )
  },
  run(work, command): void {
    const { table, stored, goods, context } = work
    const { propertyId, purseId, direction, override, approvalId, donate = false } = command
    const property = usableProperty(work, propertyId)
    assertOwnAccount(work, purseId)
    if (override) assertMayRule(work)
    const way =
      context.actor.role === 'dm'
        ? 'Move the party there, or record an override.'
        : 'Ask the DM to set the party location.'
    // This comes before the approval branch, so a player must be at the property even to ask for a
    // withdrawal.
    must(
      override || isAtProperty(table, property, purseId, context.actor),
      `The party must be at this property's location to move stored goods. ${way}`,
    )
    const site = stored.sites.find((candidate) => candidate.propertyId === propertyId)
    // The DM may have made something else of the place since: what lies there still belongs to somebody.
    const isOpen = site?.enabled && (direction === 'withdraw' || canStore(stored, site))
    // A property without a site record counts as closed in both directions.
    must(isOpen, 'Storage or construction staging is not active at this property.')
    const lot = availableLot(work, command)

    if (direction === 'deposit') {
      assertItemMovable(lot)
      // A weight given by the player fills a gap but never replaces one already told. It is set
      // before the capacity check, which receives a copy of the lot with only the quantity being
      // moved.
      if (command.weight !== undefined && toldWeight(lot) === undefined) lot.weight = command.weight
      assertStorageCapacity(site, goods.at(propertyId), { ...lot, quantity: command.quantity })
    } else {
      must(isStoredAt(lot, propertyId), "This item is not in this property's storage.")
      // An approvalId is checked even where the site no longer asks for approval. The DM skips
      // both branches.
      if (context.actor.role === 'player' && (site.withdrawalApproval || approvalId !== undefined)) {
        // The run ends here with a request and its event; the lot is not touched.
        if (approvalId === undefined) return requestGoods(work, command, lot)
        spendApproval(work, command, lot)
      }
    }

    const { name } = redactForTable(table, lot)
    // The owner is read before the purseId below is overwritten, because the news at the end
    // depends on who owned the goods until now.
    const ownerId = lot.purseId
    const summary = movedText(table, command, lot, property)
    const moved = takeFromLot(goods, lot, command.quantity, derivedId(command.id, '-lot'))
    delete moved.equipped
    if (direction === 'deposit') {
      moved.custody = { kind: 'property', propertyId }
      // Without donate the goods keep their owner and only their custody changes.
      if (donate) moved.purseId = property.purseId
    } else {
      delete moved.custody
      moved.purseId = purseId
    }
    context.writeEvent({ id: command.id, purseId: property.purseId, propertyId, summary })
    // What lies in a fund's name is everybody's to take. And whoever lost the way there needn't know what the place is called.
    const isTaken = direction === 'withdraw' && ownerId !== purseId
    // If Ana takes 3 of Bo's rope into her own purse, Bo is told. Nobody is told when owner and
    // receiving purse are the same, or when the owner is not a character.
    if (isTaken && findById(table.purses, ownerId)?.kind === 'character') {
      const goodsOfTheirs = `${nameOf(work, ownerId)}'s ${command.quantity} × ${name}`
      tellOwners(context, ownerId, `${nameOf(work, purseId)} took ${goodsOfTheirs} out of storage`)
    }
  },
})

/**
 * Builds the sentence that the event stores and alike compares, so any change of wording also
 * changes which moves count as alike. Ana taking out 3 Rope at Mill by override reads "Ana
 * retrieved 3 Rope at Mill (DM location override)." The donation is mentioned for deposits only.
 */
function movedText(table: CampaignTable, move: Move, lot: Holding, property: Holding): string {
  const goods = `${move.quantity} ${redactForTable(table, lot).name} at ${property.name}`
  const donated = move.donate ? '; donated to the property owner for shared use' : ''
  const did = move.direction === 'withdraw' ? `retrieved ${goods}` : `stored ${goods}${donated}`
  return `${nameOf({ table }, move.purseId)} ${did}${move.override ? ' (DM location override)' : ''}.`
}

/** The goods to be moved. Of what somebody neither owns nor finds here, no answer tells whether it exists. */
function availableLot({ context, goods }: EstateCommandWork, move: Move): Holding {
  // A player may name a lot of their own purses or, when withdrawing, any lot stored here. The
  // quantity is checked last because its message gives away the lot's name and count: asking for 5
  // of 3 answers that only 3 are left.
  const { holdingId, propertyId, direction, quantity: pieces } = move
  const { role, purseIds } = context.actor
  const lot = goods.find(holdingId)
  const isKnown =
    lot &&
    (role === 'dm' || purseIds.includes(lot.purseId) || (direction === 'withdraw' && isStoredAt(lot, propertyId)))
  const isAvailable = isKnown && lot.kind === 'item' && !lot.service && !lot.reservedFor
  if (!isAvailable) refuse('Choose available physical items; reserved materials cannot be moved.')
  must(lot.quantity >= pieces, `Only ${lot.quantity} × ${toldHolding(lot).name} left.`)
  return lot
}

/** Where the DM decides on withdrawals, the goods stay for now. */
function requestGoods(work: EstateCommandWork, command: Move, lot: Holding): void {
  const { context, table, stored, operations } = work
  const { id: requestId, propertyId, holdingId, purseId } = command
  const requestedBy = context.actor.id
  // Quantity is left out of the comparison, so while a request for 5 is open, the same player
  // cannot ask for 2 more of that lot for the same purse.
  const isWaiting = stored.withdrawals.some(
    (request) =>
      isOpenRecord('withdrawals', request) &&
      request.requestedBy === requestedBy &&
      request.propertyId === propertyId &&
      request.holdingId === holdingId &&
      request.purseId === purseId,
  )
  must(!isWaiting, 'A withdrawal for this lot is already awaiting review or collection.')
  // The request takes the command's id, and itemBefore keeps the lot as it is now, for comparison
  // at approval and again at collection.
  addInPlaceOfClosed(operations, 'withdrawals', {
    id: requestId,
    propertyId,
    holdingId,
    purseId,
    ...context.askerFor(purseId),
    requestedBy,
    quantity: command.quantity,
    itemBefore: itemBefore(table, lot),
    status: 'pending',
    reason: '',
  })
  context.writeEvent({
    id: requestId,
    kind: 'request',
    purseId,
    propertyId,
    summary: `Requested withdrawal of ${command.quantity} ${redactForTable(table, lot).name} for ${nameOf(work, purseId)}.`,
  })
}

/** The DM agreed to exactly this. */
function spendApproval({ context, table, operations }: EstateCommandWork, command: Move, lot: Holding): void {
  // Every field must match: an approval for 5 does not cover taking 3. The comparison with
  // itemBefore has to run before the goods are taken from the lot.
  const request = operations.withdrawals.find(({ id: requestId }) => requestId === command.approvalId)
  const isAgreed =
    request?.status === 'approved' &&
    request.requestedBy === context.actor.id &&
    request.propertyId === command.propertyId &&
    request.holdingId === command.holdingId &&
    request.purseId === command.purseId &&
    request.quantity === command.quantity &&
    sameItemBefore(table, lot, request.itemBefore)
  must(isAgreed, 'An unchanged DM-approved withdrawal is required. Submit a fresh request if the goods changed.')
  // Only an approved request passes the check above, so this status keeps an approval from being
  // used twice.
  request.status = 'fulfilled'
}

/**
 * A purse that no longer exists gives an empty name instead of a refusal.
 */
function nameOf({ table }: Pick<EstateCommandWork, 'table'>, purseId: string): string {
  const purse = findById(table.purses, purseId)
  return purse ? publicName(table, purse) : ''
}
