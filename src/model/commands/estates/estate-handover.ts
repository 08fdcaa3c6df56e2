/*
 * Moves a property to another purse together with what its owner has and owes there. The command
 * first refuses a bad owner or a ship under way, then changes owner and access, tells the people
 * concerned, passes on goods, jobs, finance rules and shipments, and halts what the former owner
 * had set going. `fromId` is read before the property is rewritten, and the later steps match
 * records against it. News is drawn from the table as it was before the command, while the changes
 * go to the draft.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import { id } from '../../records/fields.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isUnderWay } from '../../records/fleet/voyage.ts'
import { deedForNewOwner } from '../../rules/estates/deed-for-new-owner.ts'
import { syncEstateFinanceRules } from '../../rules/estates/estate-schedules.ts'
import { openToNewOwner } from '../../rules/estates/property-transfer.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { toldHolding } from '../../rules/items/told-holding.ts'
import { publicName } from '../../rules/party/public-name.ts'
import { writeNews, writePropertyNews } from '../write-news.ts'
import { remedied } from '../../rules/estates/remedies.ts'
import { defineEstateCommand, type EstateCommandWork, existingProperty } from './define-estate-command.ts'

/** The DM gives a property to somebody else as it runs: with its goods, work, agreements and debts. */
export const estateHandover = defineEstateCommand({
  kind: 'estate-handover',
  schema: z.object({ propertyId: id, toId: id, reason: z.string().trim().min(1).max(1000) }),
  propertyOf: ({ propertyId }) => propertyId,
  describe: () => 'Hand a property over',
  run(work, { id: commandId, propertyId, toId, reason }) {
    const { context, draft } = work
    const property = existingProperty(work, propertyId)
    const { purseId: fromId } = property
    const owner = findById(context.before.purses, toId)
    if (!owner || toId === fromId) refuse('Choose a different campaign owner.')
    // Stands before the change of owner, since it can still refuse.
    leaveInPort(draft, propertyId)
    property.purseId = toId
    // What becomes the party's is open to all of it, and not to its owner's guests alone.
    const isShared = owner.kind === 'party' && findById(context.before.purses, fromId)?.kind === 'character'
    // The callback says which guests may stay. If Ana gives Ben a mill open to her and Cleo, Cleo
    // stays and Ana goes; if a character gives it to the party, no guest is kept by name.
    openToNewOwner(draft, property, (guestId) => !isShared && guestId !== fromId)
    if (property.deed) property.deed = deedForNewOwner(context.before, property.deed, owner, commandId, context.now)
    tellOfHandover(work, { propertyId, fromId, toId }, reason)
    passOn(work, { propertyId, fromId, toId })
    pauseForReview(work, propertyId)
    // `defineEstateCommand` also writes an event, under the plain command id, so this one needs a
    // derived id of its own.
    context.writeEvent({
      id: derivedId(commandId, '-handover'),
      purseId: toId,
      propertyId,
      summary: `DM handover of ${property.name} to ${publicName(context.before, owner)}: ${reason}`,
    })
    // Comes last, so that it works from the new owner, the moved jobs and rules, and the halted
    // orders.
    syncEstateFinanceRules(work)
  },
})

/** A ship changes hands in port, and nobody leaves or boards it on the former owner's word. */
function leaveInPort({ journal: { fleet } }: TableDraft, propertyId: string): void {
  const voyages = fleet?.voyages.filter((voyage) => voyage.propertyId === propertyId) ?? []
  // Checked over the whole list before a voyage is cancelled. Proposed ones don't stop the
  // handover; they are called off below.
  must(!voyages.some(isUnderWay), 'Finish or teleport the voyage before handing over its ship.')
  for (const voyage of voyages) if (voyage.status === 'proposed') voyage.status = 'cancelled'
  for (const request of fleet?.boarding.filter((asked) => asked.propertyId === propertyId) ?? [])
    if (request.status === 'pending') request.status = 'denied'
}

interface Handover {
  propertyId: string
  fromId: string
  toId: string
}

/** Owners and guests read why and what goes along; whoever had asked for something there, that it won't come. */
function tellOfHandover(
  { context, stored }: EstateCommandWork,
  { propertyId, fromId, toId }: Handover,
  reason: string,
) {
  const { purses, holdings, journal } = context.before
  const isHere = (record: { propertyId: string }) => record.propertyId === propertyId
  const owner = findById(purses, toId)
  const text = `${findById(holdings, propertyId)?.name} now belongs to ${owner ? publicName(context.before, owner) : ''}`
  // Picks the same lots as `passOn` does, but from the table before the command, so the news names
  // what really changes hands.
  const goods = holdings.filter(({ custody, purseId }) => custody && isHere(custody) && purseId === fromId)
  // Finished jobs move to the new owner as well, but only open ones are worth a line, as they may
  // still cost something.
  const work = stored.jobs.filter((job) => isHere(job) && job.purseId === fromId && isOpenRecord('jobs', job))
  const lines = [
    `Goods there: ${goods.map((lot) => `${lot.quantity} × ${toldHolding(lot).name}`).join(', ') || 'none'}`,
    ...work.map(({ name }) => `Work that the new owner pays for from now on: ${name}`),
  ]
  writePropertyNews(context, { propertyId, ownerIds: [fromId, toId] }, { text: `${text}: ${reason}`, lines })

  // Uses the bare text without the DM's reason, since whoever asked for something may be neither
  // owner nor guest.
  const tell = (purseId: string, line: string) => writeNews(context, purseId, { propertyId, text, lines: [line] })
  for (const request of stored.withdrawals.filter(isHere))
    if (isOpenRecord('withdrawals', request)) {
      // The goods may be gone while the request is still open; the line then speaks of lost goods.
      const lot = findById(holdings, request.holdingId)
      tell(
        request.purseId,
        `Your withdrawal ended: ${request.quantity} × ${lot ? toldHolding(lot).name : 'lost goods'}`,
      )
    }
  for (const letter of stored.letters.filter(isHere))
    if (letter.status === 'in-transit') tell(letter.senderId, 'Your letter to its manager won’t be carried out')
  for (const { payerId, status } of readFleet(journal.fleet).voyages.filter(isHere))
    if (status === 'proposed') tell(payerId, 'The voyage that you proposed was called off')
}

/** What the former owner has or owes there becomes the new one's. What others keep there stays theirs. */
function passOn({ draft, operations }: EstateCommandWork, { propertyId, fromId, toId }: Handover): void {
  // Gathers three kinds of record that name their owner in `purseId`, so that one loop can move
  // them; shipments use `ownerId` and need their own. Flour that Ana stores there becomes Ben's,
  // while sacks of the fund stay the fund's.
  const owned = [
    ...draft.holdings.filter(({ custody, purseId }) => custody?.propertyId === propertyId && purseId === fromId),
    ...operations.jobs.filter((job) => job.propertyId === propertyId && job.purseId === fromId),
    ...(draft.journal.finance?.rules.filter((rule) => rule.holdingId === propertyId && rule.purseId === fromId) ?? []),
  ]
  for (const record of owned) record.purseId = toId
  for (const shipment of operations.shipments.filter((one) => one.propertyId === propertyId && one.ownerId === fromId))
    shipment.ownerId = toId
}

/** Whatever the former owner asked for or arranged waits until the new one has looked at it. */
function pauseForReview({ operations }: EstateCommandWork, propertyId: string): void {
  // Letters already blocked are written again, so that their receipt gives the handover as the
  // reason. Delivered ones stay as a record.
  for (const letter of operations.letters.filter((one) => one.propertyId === propertyId))
    if (letter.status === 'in-transit' || letter.status === 'blocked')
      Object.assign(letter, {
        status: 'blocked',
        receipt: 'Ownership changed; send a new order after reviewing the handover.',
      })
  // An approval given to the former owner doesn't outlast the handover, so approved requests end
  // along with pending ones.
  for (const request of operations.withdrawals.filter((one) => one.propertyId === propertyId))
    if (request.status === 'pending' || request.status === 'approved')
      Object.assign(request, {
        status: 'cancelled',
        reason: 'Ownership changed; submit a new request after reviewing access.',
      })
  for (const order of operations.standingOrders.filter((one) => one.propertyId === propertyId)) {
    // One that the DM had paused is nothing new to look at.
    if (order.active) order.held = true
    // Must follow the test above: once `active` is false, a running order could no longer be told
    // from a paused one. Both get the new receipt.
    Object.assign(order, { active: false, receipt: remedied('Paused for owner review after handover.') })
  }
}
