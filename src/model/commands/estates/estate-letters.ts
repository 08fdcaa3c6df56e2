/*
 * Runs the post to the managers of properties, and the standing orders that the DM gives them
 * without any letter. The postal settings say which shops take letters, for what fee and with what
 * delay, and a letter records those terms when it is sent. Sending first checks the property, the
 * sender, the right to give orders, the place and the manager, and only then charges postage and
 * stores the letter as in transit. Calling it back changes its status and receipt but returns no
 * money.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import { postalSettingsSchema } from '../../records/estates/estate-post.ts'
import { managerOrderSchema, standingOrderSchema } from '../../records/estates/manager-order.ts'
import { copper, id } from '../../records/fields.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { addInPlaceOfClosed, isOpenRecord } from '../../rules/estates/list-room.ts'
import { payFromAccount } from '../../rules/estates/pay-from-account.ts'
import { characterLocationId } from '../../rules/party/character-location.ts'
import { purseStandpoints } from '../../rules/party/group-members.ts'
import { shopVisitable } from '../../rules/party/reach.ts'
import { latestOf } from '../terms.ts'
import { writeNews, writePropertyNews } from '../write-news.ts'
import {
  assertOwnAccount,
  defineEstateCommand,
  type EstateCommandWork,
  existingProperty,
  isOpenProperty,
  putRecord,
  usableProperty,
} from './define-estate-command.ts'

/** The DM says which shops take letters, what one costs and how long it takes. */
export const estatePostal = defineEstateCommand({
  kind: 'estate-postal',
  schema: z.object({ postal: postalSettingsSchema, before: postalSettingsSchema }),
  describe: () => 'Change which shops take letters',
  terms: 'Postal settings changed. Reload before saving.',
  saves: 'postal',
  run(work, { postal }) {
    const { context, operations } = work
    // Kept before the assignment below puts a new object in its place, so that the former settings
    // can be returned.
    const stored = operations.postal
    // An office whose shop was closed down for good stands in no form, and must hold up no other change.
    const isKnown = ({ shopId }: { shopId: string }) => findById(context.before.shops, shopId) !== undefined
    // Only offices that the stored settings lack are checked. One that was there already and has
    // lost its shop is dropped by the filter below without a refusal.
    const added = postal.offices.filter(({ shopId }) => !stored.offices.some((office) => office.shopId === shopId))
    must(added.every(isKnown), 'Select an existing shop as the post office.')
    operations.postal = { ...postal, offices: postal.offices.filter(isKnown) }
    return stored
  },
})

/** Somebody writes to a property's manager, with an order for when the letter arrives. */
export const estateLetter = defineEstateCommand({
  kind: 'estate-letter',
  forPlayers: true,
  schema: z.object({
    propertyId: id,
    senderId: id,
    managerId: id,
    budgetCopper: copper,
    order: managerOrderSchema,
  }),
  propertyOf: ({ propertyId }) => propertyId,
  describe: () => 'Write to a property’s manager',
  alike({ journal }, { id: letterId, propertyId, senderId, managerId, budgetCopper, order }) {
    const letters = journal.propertyOperations?.letters ?? []
    const written = { propertyId, senderId, managerId, budgetCopper, order }
    // A letter is stored under the id of its command, so an event's id leads to its letter. Events
    // without one, and this command itself, don't count.
    return latestOf(journal.events, ({ id: eventId }) => {
      const other = eventId === letterId ? undefined : findById(letters, eventId)
      // Laying the five written fields over the other letter changes nothing if they are the same.
      // Status, days and fee therefore play no part in the comparison.
      return other !== undefined && sameParts({ ...other, ...written }, other)
    })
  },
  run(work, { id: letterId, propertyId, senderId, managerId, budgetCopper, order }) {
    const { operations, day } = work
    const { purseId: ownerId, name } = usableProperty(work, propertyId)
    assertOwnAccount(work, senderId)
    assertMayOrder(work, ownerId)
    const originId = postingPlaceId(work, senderId)
    // The manager has to be active at this very property when the letter is sent. A manager of
    // another property of the same owner won't do.
    must(
      operations.staff.some(
        (member) =>
          member.id === managerId && member.propertyId === propertyId && member.manager && member.status === 'active',
      ),
      'Choose an active property manager to receive the letter.',
    )
    // Both terms go into the letter itself: sent on day 5 with 2 days of delivery, it is due on
    // day 7.
    const { feeCopper, deliveryDays } = operations.postal
    payFromAccount(work, { id: letterId, purseId: senderId, copper: feeCopper, summary: `Postage: letter to ${name}` })
    // In a full list the new letter takes the room of a closed one, while open ones stay.
    addInPlaceOfClosed(operations, 'letters', {
      id: letterId,
      propertyId,
      senderId,
      ownerId,
      managerId,
      originId,
      sentDay: day,
      dueDay: day + deliveryDays,
      feeCopper,
      budgetCopper,
      order,
      status: 'in-transit',
      receipt: 'Awaiting campaign-day delivery and permission review.',
    })
  },
})

/**
 * Having access to a property isn't enough to order its manager about. A property of the party is
 * open to whoever got past usableProperty; one with another owner needs that owner's purse.
 */
function assertMayOrder({ context }: EstateCommandWork, ownerId: string): void {
  const { actor, before } = context
  const isOwn = actor.purseIds.includes(ownerId) || findById(before.purses, ownerId)?.kind === 'party'
  must(actor.role === 'dm' || isOwn, 'Only the owner or an assigned party character may send management orders.')
}

/** Where somebody posts a letter: in a city with a post office, or in a town whose office the DM allows to take any. */
function postingPlaceId({ context, operations }: EstateCommandWork, senderId: string): string {
  const { before, actor } = context
  const sender = findById(before.purses, senderId)
  const placeId = sender && characterLocationId(before, sender)
  // Passes over quarters and regions in the chain, so somebody at the docks of a port city counts
  // as being in the city.
  const settlement = locationChain(readMarket(before.journal.market), placeId).findLast(
    ({ kind }) => kind === 'city' || kind === 'town',
  )
  // For a player only the actor's own purses are handed over to limit the standpoints. The DM's
  // call has no such limit.
  const groupIds = purseStandpoints(before, senderId, actor.role === 'player' ? actor.purseIds : undefined)
  const hasOffice = operations.postal.offices.some(({ shopId, allowTown }) => {
    const shop = findById(before.shops, shopId)
    const isOpen = shop?.locationId && !shop.closed && shopVisitable(shop, before, groupIds)
    // In a city an open office within reach is enough; in a town the office itself must also allow
    // it.
    return isOpen && (settlement?.kind === 'city' || allowTown)
  })
  // An office with `allowTown` passes the test above even if no settlement was found, so place and
  // settlement are checked here as well.
  if (!placeId || !settlement || !hasOffice)
    refuse('Visit a city with an open, DM-designated post office to send a letter.')
  // The exact place is returned, such as the docks, and not the city around it.
  return placeId
}

/** A letter is called back; its postage is spent. */
export const estateLetterCancel = defineEstateCommand({
  kind: 'estate-letter-cancel',
  forPlayers: true,
  schema: z.object({ letterId: id }),
  // The command names only the letter, so the property has to be found through it. An unknown
  // letter gives undefined.
  propertyOf: ({ letterId }, { propertyOperations }) =>
    findById(propertyOperations?.letters ?? [], letterId)?.propertyId,
  describe: () => 'Cancel a letter to a manager',
  run(work, { letterId }) {
    const letter = work.operations.letters.find((candidate) => candidate.id === letterId)
    // An unknown letter, a closed one and one at a property that isn't open to the actor get the
    // same sentence, so the refusal doesn't tell which it was.
    if (!letter || !isOpenRecord('letters', letter) || !isOpenProperty(work, letter.propertyId))
      refuse('This letter is already closed.')
    // The DM can also call back the letter of somebody who was deleted: an open one keeps its property from being sold.
    const { senderId, propertyId } = letter
    const text = 'Your letter to the manager of a property was called back. Its postage is spent.'
    // A player must hold the sender's account. The DM needn't, and the sender hears of it instead.
    if (work.context.actor.role === 'player') assertOwnAccount(work, senderId)
    else writeNews(work.context, senderId, { propertyId, text })
    Object.assign(letter, {
      status: 'cancelled',
      receipt: 'Cancelled; postage remains a recorded expense.',
    })
  },
})

/** The DM has a manager do something again and again. */
export const estateOrder = defineEstateCommand({
  kind: 'estate-order',
  schema: z.object({ order: standingOrderSchema, before: standingOrderSchema.nullable() }),
  propertyOf: ({ order }) => order.propertyId,
  describe: () => 'Change a manager’s standing order',
  terms: 'This standing order changed. Reload before saving.',
  saves: 'order',
  run(work, { order }) {
    const { context, operations } = work
    // The property's id and owner are taken from the record found, and the news below is addressed
    // with them.
    const { id: propertyId, name, purseId: ownerId } = existingProperty(work, order.propertyId)
    const stored = operations.standingOrders.find(({ id: orderId }) => orderId === order.id)
    const isManaged = operations.staff.some(
      (member) => member.id === order.managerId && member.propertyId === propertyId && member.manager,
    )
    // One whose manager is no longer one can still be paused.
    must(isManaged || (stored && !order.active), "Choose this property's manager.")
    // As with projects, `held` isn't stored with the order.
    const { held: _, ...reviewed } = order
    putRecord(operations.standingOrders, reviewed)
    const text = `A standing order at ${name} ${order.active ? 'goes on' : 'was paused'}`
    // Only switching an existing order on or off is told; a new order or other changes stay
    // silent. The test needs putRecord to replace the entry, for if it wrote into `stored` the two
    // would be equal by now.
    if (stored && stored.active !== order.active)
      writePropertyNews(context, { propertyId, ownerIds: [ownerId] }, { text })
    return stored
  },
})
