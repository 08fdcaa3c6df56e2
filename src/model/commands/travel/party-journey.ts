/*
 * Takes one journey from what the sender wants to what is stored. The run looks up the stored
 * journey, builds the next version as a new or a changed one, checks the plan if it is a proposal
 * and halts the travellers if it is stopped. Then it stores the result, releases a coach booking
 * that came to nothing and writes the event. Rules are judged on the table before the command,
 * while changes go to the draft.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { type Journey, journeySchema, type JourneyStatus } from '../../records/party/journey.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { pendingJourneyDowntime } from '../../rules/finance/pending-downtime.ts'
import { sameRecord } from '../../rules/maps/same-map.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { activeGroups, currentGroupId, isPartySplit } from '../../rules/party/party-groups.ts'
import { haltedText } from '../../rules/travel/journey-progress.ts'
import { destinationName, isUnderWay, journeyGroupId, journeysOf, openJourneyOf } from '../../rules/travel/journeys.ts'
import { viewingOf } from '../../view/viewing.ts'
import { shownJourneys } from '../../view/world/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { draftWorld } from '../groups/draft-group.ts'
import { isAboard } from '../groups/group-checks.ts'
import { assertJourneyPlan } from './assert-journey-plan.ts'
import { cancelCoachOrder } from './coach-order.ts'
import { storeJourney } from './store-journey.ts'

/** Somebody proposes a journey, changes the plan or ends it. Only downtime moves the travellers. */
export const partyJourney = defineCommand({
  kind: 'party-journey',
  forPlayers: true,
  schema: z.object({ journeyId: id, before: journeySchema.nullable(), journey: journeySchema }),
  // Who was taken there from another device meanwhile doesn't set out once more.
  alike(table, { before, journey: { groupId, destinationLocationId } }) {
    // The latest match counts. A journey that is still a proposal doesn't, since nobody has set
    // out on it.
    const made = journeysOf(table).findLast(
      (other) =>
        journeyGroupId(other) === journeyGroupId({ groupId }) &&
        other.destinationLocationId === destinationLocationId &&
        (isUnderWay(other) || other.status === 'completed'),
    )
    // Without a destination place there is nothing to compare, so a new journey to a free point is
    // never taken for a repeat.
    return before === null && destinationLocationId && made ? { id: made.id, at: Infinity } : undefined
  },
  describe: () => 'Plan a journey',
  // A player's copy of a journey lacks what is the DM's or lies under fog: it is as seen when it is the copy of today.
  terms: (table, { journeyId, before }, _, { actor }) => ({
    'This journey changed. Refresh before saving.': [
      findById(journeysOf(table), journeyId),
      before,
      { or: () => (actor.role === 'dm' ? [] : [findById(shownJourneys(viewingOf(table, actor)) ?? [], journeyId)]) },
    ],
  }),
  run(context, { journeyId, journey: sent }) {
    // Whether the id is stored decides between creating and changing, not the copy the sender gave
    // as before.
    const stored = findById(journeysOf(context.before), journeyId)
    // The lookup used journeyId and the storing uses the record's own id; if they differed, one
    // journey would be checked and another replaced.
    must(sent.id === journeyId, identity)
    const journey = stored ? changedJourney(context, stored, sent) : newJourney(context, withoutMainGroup(sent))
    if (journey.status === 'proposed') assertJourneyPlan(context, journey)
    if (journey.status === 'stopped') halt(context, journey)

    storeJourney(context, journey)
    if (journey.status === 'denied' || journey.status === 'cancelled') cancelCoachOrder(context, journey)
    writeJourneyEvent(context, journey, stored === undefined)
  },
})

const identity = 'Journey identity cannot change.'

/**
 * The main group is stored as no groupId at all, so naming it and leaving it out compare as equal
 * later on.
 */
function withoutMainGroup({ groupId, ...journey }: Journey): Journey {
  return groupId === undefined || groupId === mainGroupId ? journey : { ...journey, groupId }
}

/**
 * Checks a first proposal and stamps it with the time of the command, whatever createdAt was sent.
 */
function newJourney(context: CommandContext, journey: Journey): Journey {
  const { before, actor, now } = context
  const { groupId, requestedBy, costs } = journey
  assertWholeRoute(journey)
  if (groupId !== undefined) {
    must(findById(activeGroups(before), groupId), 'This group no longer exists. Refresh before planning.')
    must(!isAboard(before, groupId), "This group is aboard a ship: it travels with the ship's voyage.")
  }
  const isPlayer = actor.role === 'player'
  if (isPlayer)
    must(
      currentGroupId(before, requestedBy) === journeyGroupId(journey),
      "Plan a journey for your own character's group.",
    )
  must(
    journey.status === 'proposed' && !isReviewed(journey) && journey.decidedAt === undefined && !journey.reason,
    'A new journey starts as a proposal.',
  )
  // One of the player's purses isn't enough: it must be a character's, so a party fund can't be
  // the one who asks.
  const isOwn = actor.purseIds.includes(requestedBy) && findById(before.purses, requestedBy)?.kind === 'character'
  must(isPlayer ? isOwn : requestedBy === 'dm', 'Propose a journey for your own character.')
  // One open journey per group. Whether the party is split changes the wording alone, not the
  // refusal.
  if (openJourneyOf(before, journeyGroupId(journey))) {
    const isWhole = groupId === undefined && !isPartySplit(before)
    const open = isWhole ? 'Another journey is already' : `${groupBadge(before, groupId).name} already has a journey`
    refuse(`${open} open. Finish, deny or withdraw it first.`)
  }
  must(!costs.fare, "A coach fare comes from its stable booking and can't be changed here.")
  must(!isPlayer || !(costs.rations || costs.mounts), 'Optional journey costs are chosen by the DM.')
  return { ...journey, ...(isPlayer && { message: journey.message ?? '' }), createdAt: now }
}

/**
 * Players branch off early to their own narrower rules; what follows the branch holds for the DM.
 */
function changedJourney(context: CommandContext, stored: Journey, sent: Journey): Journey {
  const { actor, now } = context
  const change = { ...withoutMainGroup(sent), createdAt: stored.createdAt }
  must(change.groupId === stored.groupId, 'A journey keeps the group it was planned for.')
  must(change.requestedBy === stored.requestedBy, identity)
  if (actor.role === 'player') return changedByPlayer(context, stored, change)

  // A status without an entry in the table below, such as completed, yields undefined and is
  // refused like a step that isn't listed.
  must(
    next[stored.status]?.includes(change.status),
    isUnderWay(stored)
      ? 'A journey under way keeps its frozen route. Stop it here and plan a new one to change course.'
      : 'This journey is already decided.',
  )
  // Taking a planned journey back to a proposal means sending it without its frozen route, minutes
  // and downtimes, so that it is reviewed anew.
  if (change.status === 'proposed') {
    must(!isReviewed(change), 'Review the journey to freeze its route.')
    assertWholeRoute(change)
    must(
      sameRecord(change.costs.fare, stored.costs.fare),
      "A coach fare comes from its stable booking and can't be changed here.",
    )
    return change
  }
  // A decision may not smuggle in a new plan: apart from status, reason and time, the sent record
  // must equal the stored one.
  must(
    sameRecord(withoutDecision(change), withoutDecision(stored)),
    'Only the status and reason change when a journey is decided.',
  )
  // A denial without a reason gets an empty one that isn't shown to the player.
  const reason = change.status === 'denied' && !change.reason ? { text: '', showToPlayer: false } : change.reason
  return { ...change, ...(reason && { reason }), decidedAt: now }
}

/** Where the DM can take a journey by hand. */
const next: Partial<Record<JourneyStatus, readonly JourneyStatus[]>> = {
  proposed: ['proposed', 'denied', 'cancelled'],
  planned: ['proposed', 'cancelled'],
  active: ['stopped'],
  arrived: ['stopped'],
}

function changedByPlayer({ actor, now }: CommandContext, stored: Journey, change: Journey): Journey {
  const isOwn = actor.purseIds.includes(stored.requestedBy)
  must(isOwn && stored.status === 'proposed', 'Only the DM can change this journey.')
  must(change.status === 'proposed' || change.status === 'cancelled', 'You can edit or withdraw your own request.')
  must(!isReviewed(change), 'Only the DM can review a journey.')
  // Built from the stored record, not the sent one: a player's copy may hold just the visible
  // runs, and storing that would lose the waypoints.
  if (change.status === 'cancelled') return { ...stored, status: 'cancelled', decidedAt: now }
  // Its fare was worked out for this way.
  must(!stored.costs.fare, 'A coach keeps to its route. Withdraw the booking to travel another way.')
  assertWholeRoute(change)
  must(sameRecord(change.reason, stored.reason), 'Only the DM can give a reason.')
  const { costs } = stored
  // Extras that the DM didn't choose are refused. Leaving out a chosen one passes but has no
  // effect, as the stored costs are kept.
  must(
    (costs.rations || !change.costs.rations) && (costs.mounts || !change.costs.mounts),
    'Optional journey costs are chosen by the DM.',
  )
  // Who pays, and with which animals, the player may not even know.
  return { ...change, costs }
}

/**
 * Any trace of a review counts: a frozen route, minutes travelled or a downtime that moved it.
 */
function isReviewed({ frozen, elapsedMinutes, downtimeIds }: Journey): boolean {
  return frozen !== undefined || elapsedMinutes > 0 || downtimeIds.length > 0
}

/**
 * Runs stand in for the points in a copy cut by fog, so such a copy can't serve as a new route.
 */
function assertWholeRoute({ runs }: Journey): void {
  must(!runs, 'A journey route must use its full waypoints.')
}

function withoutDecision({ status: _, reason: _reason, decidedAt: _at, ...journey }: Journey): object {
  return journey
}

/**
 * Rewrites where the travellers are said to be. The main group's position lies on the world,
 * another group's on the group itself.
 */
function halt(context: CommandContext, { id: journeyId, groupId }: Journey): void {
  must(
    !pendingJourneyDowntime(context.before, journeyId),
    "Cancel the journey's pending downtime preview before stopping it.",
  )
  const { groups = [], partyPosition } = draftWorld(context)
  const position = groupId === undefined ? partyPosition : groups.find(({ id }) => id === groupId)?.position
  // "On the road to Stormport" becomes "On the road", while "Arrived near Stormport" stays as it
  // is.
  if (position) position.description = haltedText(position.description)
}

const outcomes: Partial<Record<JourneyStatus, string>> = {
  denied: 'denied',
  cancelled: 'withdrawn',
  stopped: 'stopped on the road',
}

/**
 * A player's event points to the purse that asked, the DM's to the destination if there is one.
 * Events of a hidden group stay with the DM.
 */
function writeJourneyEvent(context: CommandContext, journey: Journey, isNew: boolean): void {
  const { before, actor } = context
  const { destinationLocationId, requestedBy, status, groupId } = journey
  const place = destinationName(before, journey)
  const target =
    actor.role === 'player' ? { purseId: requestedBy } : destinationLocationId && { locationId: destinationLocationId }
  context.writeEvent({
    summary: `Journey to ${place} ${outcomes[status] ?? (isNew ? 'proposed' : 'updated')}`,
    ...target,
    ...(groupBadge(before, groupId).hidden && { dmOnly: true }),
  })
}
