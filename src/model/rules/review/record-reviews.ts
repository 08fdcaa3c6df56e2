/*
 * Builds the rules for requests that are records with a status, in four lists which the review
 * queue spreads among its other rules. Each entry says where its records lie, which statuses wait
 * and how a row reads; `recordRule` turns that into the waiting rows and the later outcome. The
 * order within a list matters, because the queue's sort keeps it for rows of the same time and for
 * those without one.
 */
import { remembered } from '../../base/remembered.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { isHeldLetter } from '../services/letters.ts'
import {
  askerName,
  holdingName,
  mapName,
  movement,
  placeName,
  propertyLink,
  purseName,
  recordRule,
} from './review-rule.ts'

/* What players ask for with a record of its own, which waits for the DM. */

/** A coach that is booked waits as a journey, and is decided there. */
const withoutCoaches = remembered((orders: readonly ServiceOrder[]) => orders.filter(({ terms }) => !terms.route))

export const moneyReviews = [
  recordRule({
    kind: 'payment',
    type: 'payments',
    records: ({ journal }) => journal.requests,
    waits: ['pending'],
    // A payment of 300 copper from a purse that holds 200 gives a `balanceAfter` of -100. If the
    // purse isn't found, the balance is left off but the amount stays.
    words: (request, table) => ({
      who: askerName(table, request),
      what: request.note,
      ...movement(table, request.purseId, request.copper, 'out'),
      at: request.at,
    }),
    link: () => '/features/reports',
  }),
  recordRule({
    kind: 'loan',
    type: 'loans',
    records: ({ loans }) => loans,
    waits: ['pending'],
    // The name kept on the request serves only when the purse isn't found; an empty one gives way
    // to 'A character'.
    words: (request, table) => ({
      who: askerName(table, request, request.purseName || undefined),
      what: request.note,
      ...movement(table, request.purseId, request.copper, 'in'),
      at: request.at,
    }),
    link: () => '/features/bank',
  }),
  recordRule({
    kind: 'service',
    type: 'services',
    // Outcomes are looked up in this filtered list too, so the id of an order with a route comes
    // back as 'resolved', whatever its status.
    records: ({ journal }) => journal.services && withoutCoaches(journal.services.orders),
    waits: ['requested'],
    words: ({ purseId, terms: { offer, item, npcName, priceCopper }, history }, table) => {
      // The time comes from the first 'requested' entry of the history. Without one, `at` is left
      // off and the row sorts to the end.
      const at = history.find(({ status }) => status === 'requested')?.at
      return {
        who: purseName(table, purseId, 'A character'),
        what: `${offer.name}${item ? ` ${item.name}` : ''} from ${npcName}`,
        ...movement(table, purseId, priceCopper, 'out'),
        ...(at !== undefined && { at }),
      }
    },
    link: () => '/features/reports',
  }),
  // Its writer reads that the DM decides.
  recordRule({
    kind: 'held-letter',
    type: 'services',
    // All orders are read here, and `isHeldLetter` picks the ones for the DM among those paused. A
    // completed one is 'resolved', where the default would call it approved.
    records: ({ journal }) => journal.services?.orders,
    waits: ['paused'],
    ended: { completed: 'resolved' },
    asksDm: isHeldLetter,
    words: ({ purseId, terms: { letter } }, table) => ({
      who: purseName(table, purseId, 'A character'),
      what: `Letter to ${letter?.recipientName} held at ${letter?.placeName}`,
      about: `Letter to ${letter?.recipientName}`,
    }),
  }),
]

export const partyReviews = [
  recordRule({
    kind: 'group',
    type: 'groups',
    records: ({ journal }) => journal.world?.groupRequests,
    waits: ['pending'],
    // A location that is null or not found reads as 'a place'.
    words: ({ purseId, locationId, createdAt }, table) => ({
      who: purseName(table, purseId, 'A player'),
      what: `Move their group to ${placeName(table, locationId)}`,
      at: createdAt,
    }),
    link: () => '/party?section=characters',
  }),
  recordRule({
    kind: 'move',
    type: 'moves',
    records: ({ journal }) => journal.world?.moveRequests,
    waits: ['pending'],
    // Without a `toMapId` the token stays on its map, so only that one is named.
    words: ({ purseId, mapId, toMapId, createdAt }, table) => ({
      who: purseName(table, purseId, 'A player'),
      what:
        toMapId === undefined
          ? `Move a token on ${mapName(table, mapId, 'a map')}`
          : `Go from ${mapName(table, mapId, 'a map')} to ${mapName(table, toMapId, 'another map')}`,
      at: createdAt,
    }),
    link: () => '/maps',
  }),
  // A character asks to go where the others aren't.
  recordRule({
    kind: 'zone',
    type: 'groups',
    // No `ended` is needed: rejected, declined and failed already mean denied in the shared
    // outcomes.
    records: ({ journal }) => journal.world?.zoneRequests,
    waits: ['open'],
    words: ({ purseId, toMapId, createdAt }, table) => ({
      who: purseName(table, purseId, 'A player'),
      what: `Split off to ${mapName(table, toMapId, 'another map')}`,
      at: createdAt,
    }),
    link: () => '/party?section=characters',
  }),
  recordRule({
    kind: 'training',
    type: 'training',
    records: ({ journal }) => journal.downtimeActivities?.requests,
    waits: ['pending'],
    // The fee shows only with a lesson order, and a fee of 0 adds nothing. No purse is named, so
    // the row has no balance either.
    words: ({ trainerName, npcName, topic, lessonOrderId, feeCopper, at }) => ({
      who: trainerName,
      what: lessonOrderId ? `Paid lesson: ${topic} from ${npcName}` : `Training ${npcName}: ${topic}`,
      ...(lessonOrderId && feeCopper && ({ copper: feeCopper, direction: 'out' } as const)),
      at,
    }),
    link: () => '/features/downtime',
  }),
]

export const propertyReviews = [
  recordRule({
    kind: 'hire',
    type: 'hires',
    records: ({ journal }) => journal.propertyOperations?.staff,
    waits: ['proposed'],
    ended: { dismissed: 'cancelled' },
    // The wage has no direction, because proposing a hire moves no money yet. There is no time
    // either, so these rows sort to the end.
    words: ({ propertyId, name, role, wageCopper }, table) => ({
      who: holdingName(table, propertyId, 'A property'),
      what: `Hire ${name} as ${role}`,
      copper: wageCopper,
      propertyId,
    }),
    link: propertyLink,
  }),
  recordRule({
    kind: 'job',
    type: 'property',
    records: ({ journal }) => journal.propertyOperations?.jobs,
    waits: ['draft'],
    // The property stands in as the asker when the purse isn't found.
    words: ({ purseId, propertyId, name }, table) => ({
      who: purseName(table, purseId, holdingName(table, propertyId, 'A property')),
      what: `Property work: ${name} at ${holdingName(table, propertyId, 'a property')}`,
      propertyId,
    }),
    link: propertyLink,
  }),
  // Somebody wants goods back that lie at a property.
  recordRule({
    kind: 'withdrawal',
    type: 'property',
    records: ({ journal }) => journal.propertyOperations?.withdrawals,
    waits: ['pending'],
    // `holdingId` is the stored item and `propertyId` the place where it lies, which the link
    // needs.
    words: ({ purseId, propertyId, holdingId, quantity }, table) => ({
      who: purseName(table, purseId, 'A character'),
      what: `Withdraw ${quantity} × ${holdingName(table, holdingId, 'stored item')}`,
      propertyId,
    }),
    link: propertyLink,
  }),
]

export const shipReviews = [
  recordRule({
    kind: 'boarding',
    type: 'ships',
    records: ({ journal }) => journal.fleet?.boarding,
    waits: ['pending'],
    // Any action other than 'board' reads as 'Disembark'.
    words: ({ purseId, propertyId, action }, table) => ({
      who: purseName(table, purseId, 'A character'),
      what: `${action === 'board' ? 'Board' : 'Disembark'} ${holdingName(table, propertyId, 'a ship')}`,
      propertyId,
    }),
    link: propertyLink,
  }),
  recordRule({
    kind: 'voyage',
    type: 'ships',
    records: ({ journal }) => journal.fleet?.voyages,
    waits: ['proposed'],
    // The budget is shown as a plain amount, without a direction or a balance.
    words: ({ propertyId, originId, destinationId, budgetCopper }, table) => ({
      who: holdingName(table, propertyId, 'A ship'),
      what: `Voyage ${placeName(table, originId)} → ${placeName(table, destinationId)}`,
      copper: budgetCopper,
      propertyId,
    }),
    link: propertyLink,
  }),
]
