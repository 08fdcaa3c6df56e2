/*
 * Lets players ask for their group to be moved and withdraw that request, and lets the request be
 * decided. It starts as pending and ends as withdrawn, approved or denied, stored through the
 * functions that playerRequests supplies for `groupRequests`. Sending a request moves nobody.
 * Approval does, through setGroupLocation, after checking again what may have changed while the
 * request waited.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, trimmed } from '../../records/fields.ts'
import { dmReasonSchema } from '../../records/party/dm-reason.ts'
import type { PartyGroupRequest } from '../../records/party/party-group-request.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { activeGroupId, groupPlace, partyGroupIds, purseGroupId } from '../../rules/party/party-groups.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import { isShown } from '../../view/player-view.ts'
import { defineCommand } from '../define-command.ts'
import { assertGroup, noSuchLocation, assertNoPendingDowntime, assertSplit, placeText } from './group-checks.ts'
import { playerRequests } from './player-requests.ts'
import { setGroupLocation } from './set-group-location.ts'

/**
 * The list holds 1000 requests: when it is full of decided ones, a new request pushes out the
 * oldest.
 */
const { add, decide, open, withdraw } = playerRequests<PartyGroupRequest>('groupRequests', 1000)

/** A player asks the DM to move the group that their character is in. */
export const partyGroupRequest = defineCommand({
  kind: 'party-group-request',
  forPlayers: true,
  schema: z.strictObject({
    requestId: id,
    groupId: id,
    purseId: id,
    locationId: id,
    message: trimmed(0, 500).optional(),
  }),
  describe: () => 'Ask to move the group',
  run(context, { requestId, groupId, purseId, locationId, message }) {
    const { before, actor, now } = context
    must(actor.role === 'player', 'Players ask to move their group; the DM moves it directly.')
    must(actor.purseIds.includes(purseId), "Ask for your own character's group.")
    assertSplit(before)
    const purse = findById(before.purses, purseId)
    // A hidden character counts as having no group, so the refusal is the same as for somebody of
    // another group and doesn't tell that the character is hidden.
    const own = purse && isCharacterVisible(before, purse) ? purseGroupId(before, purseId) : undefined
    must(
      purse && own !== undefined && activeGroupId(before, own) === groupId,
      'You can ask to move only a group your character is in.',
    )
    assertGroup(before, groupId)
    // A place the player can't see is refused in the words used for one that doesn't exist, which
    // keeps its existence from them.
    must(isShown(before, actor, 'places', locationId), noSuchLocation)
    must(groupPlace(before, groupId).locationId !== locationId, 'Your group is already there.')
    const requests = before.journal.world?.groupRequests ?? []
    // The id comes from the sender, so one that is already stored has to be refused.
    must(!findById(requests, requestId), 'This request was already sent.')
    // One request may wait per group, whichever member sent it.
    const waiting = requests.find((request) => request.groupId === groupId && request.status === 'pending')
    // The hint to withdraw is added only if the waiting request is for a character of this player;
    // a companion couldn't act on it.
    must(
      !waiting,
      `Your group already has a move waiting for the DM.${waiting && actor.purseIds.includes(waiting.purseId) ? ' Withdraw it first to ask again.' : ''}`,
    )
    // An empty message is left out rather than stored.
    add(context, {
      id: requestId,
      groupId,
      purseId,
      locationId,
      ...(message && { message }),
      status: 'pending',
      createdAt: now,
    })
    const { name } = groupBadge(before, groupId)
    context.writeEvent({ summary: `${purse.name} asked to move ${name} to ${placeText(before, locationId)}.`, purseId })
  },
})

export const partyGroupRequestWithdraw = defineCommand({
  kind: 'party-group-request-withdraw',
  forPlayers: true,
  schema: z.strictObject({ requestId: id }),
  describe: () => 'Withdraw the request to move the group',
  run(context, { requestId }) {
    const { groupId, purseId } = withdraw(context, requestId)
    const { name } = groupBadge(context.before, groupId)
    context.writeEvent({ summary: `Move request for ${name} withdrawn.`, purseId })
  },
})

export const partyGroupRequestReview = defineCommand({
  kind: 'party-group-request-review',
  answers: 'group',
  schema: z.strictObject({ requestId: id, approve: z.boolean(), reason: dmReasonSchema.optional() }),
  describe: () => 'Decide about a group’s move',
  // A denial without a reason stores an empty text that isn't shown to the player.
  run(context, { requestId, approve, reason = { text: '', showToPlayer: false } }) {
    const { before } = context
    const { groupId, locationId, purseId } = open(context, requestId)
    const { name } = groupBadge(before, groupId)
    // A denial skips these checks, so a request of a group that has merged or is travelling can
    // still be closed.
    if (approve) {
      must(partyGroupIds(before).includes(groupId), 'This group merged. Deny the request instead.')
      assertNoPendingDowntime(before)
      must(!journeyUnderWay(before, groupId), `${name} is on a journey. Stop it before moving the group.`)
      setGroupLocation(context, groupId, locationId)
    }
    // A reason sent along with an approval is dropped.
    decide(context, requestId, approve ? { status: 'approved' } : { status: 'denied', reason })
    const outcome = approve ? 'approved' : 'denied'
    // The reason stays out of the summary, since it may be meant for the DM alone.
    context.writeEvent({ summary: `${name}: move to ${placeText(before, locationId)} ${outcome}.`, purseId })
  },
})
