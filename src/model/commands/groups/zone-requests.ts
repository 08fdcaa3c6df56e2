/*
 * Lets a player ask to take a character to a map where the party isn't, and settles it by a vote
 * or by the DM. A request is stored open with its voters already listed; closeZoneVote looks at it
 * after the request and after each vote, and does nothing while the outcome is open. A passed vote
 * and an approval both go through applyZoneMove, whose result becomes the decided fields of the
 * request. Deadlines are compared with the time a command arrived, not with the time stamped on
 * the decision.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ZoneRequest } from '../../records/party/zone-request.ts'
import { squarePositionSchema } from '../../records/world/square-position.ts'
import { currentSessionStamp } from '../../rules/journal/current-session-stamp.ts'
import { tokenAtFingerprint } from '../../rules/maps/token-squares.ts'
import { playerAnswersFor } from '../../rules/party/character-placement.ts'
import { groupMembers } from '../../rules/party/group-members.ts'
import { currentGroupId } from '../../rules/party/party-groups.ts'
import { zoneVoteOutcome } from '../../rules/world/zone-votes.ts'
import { checkZoneTravel } from '../../rules/world/zone-travel.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { isFoughtAt, isGroupChange, shownCharacter } from '../tabletop/leaving-places.ts'
import { assertTokensFollow, openMap } from '../tabletop/open-map.ts'
import { applyZoneMove } from './apply-zone-move.ts'
import { playerRequests } from './player-requests.ts'

/**
 * Past 2000 entries the oldest decided request gives way; open ones are never dropped for room.
 */
const { add, change, decide, open, withdraw } = playerRequests<ZoneRequest>('zoneRequests', 2000)

/** A player asks to go where the party isn't. */
export const zoneRequest = defineCommand({
  kind: 'zone-request',
  forPlayers: true,
  anyTurn: 'players',
  schema: z.strictObject({
    requestId: id,
    purseId: id,
    fromMapId: id.nullable(),
    toMapId: id,
    /** What the player saw; the move itself looks again. */
    grid: z.string().max(1000),
    at: squarePositionSchema,
  }),
  describe: () => 'Ask to leave the party',
  // The refusals in this method come before its first write, so an earlier wish isn't withdrawn
  // for one that these checks turn down.
  run(context, { requestId, purseId, fromMapId, toMapId, at: { column, row } }) {
    const { before, actor, arrivedAt: now, options } = context
    must(actor.role === 'player', 'The DM moves characters directly; requests are for players.')
    must(actor.purseIds.includes(purseId), "You can only move your own character's token.")
    const purse = shownCharacter(context, purseId)
    const map = openMap(context, toMapId)
    if (fromMapId !== null) openMap(context, fromMapId)
    assertTokensFollow(context)
    const check = checkZoneTravel(before, purse, toMapId, fromMapId)
    // A request makes sense only for a move between groups that the rule neither allows outright
    // nor blocks. What remains is a vote or a decision at the end of the session.
    if (!isGroupChange(check) || check.rule.allow || check.rule.rule === 'block')
      return refuse("This move can't be requested now. Refresh and try again.")
    const { from, to, rule } = check
    must(!isFoughtAt(before, options, from) && !isFoughtAt(before, options, to), 'Finish the encounter before leaving.')
    const known = before.journal.world?.zoneRequests ?? []
    // Later commands find a request by its id alone, so an id can't be used again even after its
    // request was decided.
    must(!findById(known, requestId), 'This request was already sent.')

    // Keeps at most one open request for a character, so that two votes can't both move it.
    for (const earlier of known)
      if (earlier.purseId === purseId && earlier.status === 'open')
        decide(context, earlier.id, { status: 'withdrawn', reason: 'Replaced by a newer request.' })
    const groupId = currentGroupId(before, purseId)
    const isVote = rule.rule === 'vote'
    const { sessionId } = currentSessionStamp(before.journal)
    // The asker's own yes is stored from the start. Group and token position are kept as they were
    // at this moment, to compare with later. Five minutes from 1000 give a deadline of 301 000;
    // zero minutes leave the deadline out, so time never ends that vote.
    const request: ZoneRequest = {
      id: requestId,
      purseId,
      seatId: actor.id,
      fromMapId,
      toMapId,
      at: { column, row },
      fromZone: from,
      toZone: to,
      mode: isVote ? 'vote' : 'session-end',
      status: 'open',
      createdAt: now,
      groupId,
      tokenAt: tokenAtFingerprint(before, purseId, fromMapId),
      ...(sessionId && { sessionId }),
      ...(isVote && {
        majority: rule.majority,
        ...(rule.minutes > 0 && { deadline: now + rule.minutes * 60_000 }),
        votes: [{ seatId: actor.id, vote: 'yes' as const }, ...votersOf(context, purseId)],
      }),
    }
    // The request has to be in the draft before the vote can close: deciding looks it up there by
    // id, and would change nothing if it weren't found.
    add(context, request)
    context.writeEvent({
      purseId,
      summary: isVote
        ? `${purse.name} asked the party to go to ${map.name}.`
        : `${purse.name} will go to ${map.name} when the session ends, if the DM agrees.`,
    })
    // A player's copy doesn't know who else is at the table.
    if (isVote && !options.preview) closeZoneVote(context, request)
    return undefined
  },
})

/** The characters of somebody's group whose players have a word in it: not those whom the DM plays or hides. */
export function votingCharacters(table: CampaignTable, purseId: string): Set<string> {
  const members = groupMembers(table, currentGroupId(table, purseId))
  return new Set(members.filter((purse) => playerAnswersFor(table, purse)).map(({ id: memberId }) => memberId))
}

/**
 * Lists each other seat that has a character in the group, once however many it has, with null for
 * a vote not yet cast. Without seats in the options the list is empty. Nineteen here and the asker
 * make at most twenty votes.
 */
function votersOf({ before, actor, options }: CommandContext, purseId: string) {
  const members = votingCharacters(before, purseId)
  return (options.playerSeats ?? [])
    .filter(({ id: seatId, purseIds }) => seatId !== actor.id && purseIds.some((own) => members.has(own)))
    .map(({ id: seatId }) => ({ seatId, vote: null }))
    .slice(0, 19)
}

export const zoneRequestWithdraw = defineCommand({
  kind: 'zone-request-withdraw',
  forPlayers: true,
  anyTurn: 'players',
  schema: z.strictObject({ requestId: id }),
  describe: () => 'Withdraw a wish to leave the party',
  run(context, { requestId }) {
    // The checks for an open request and for its owner are in withdraw, so the event is written
    // only after both have passed.
    const { purseId } = withdraw(context, requestId)
    context.writeEvent({ summary: 'A party-split request was withdrawn.', purseId })
  },
})

export const zoneVote = defineCommand({
  kind: 'zone-vote',
  forPlayers: true,
  anyTurn: 'players',
  schema: z.strictObject({ requestId: id, vote: z.enum(['yes', 'no']) }),
  describe: () => 'Vote about leaving the party',
  run(context, { requestId, vote }) {
    const { before, actor, arrivedAt: now, options } = context
    const request = open(context, requestId)
    must(request.mode === 'vote', "This request isn't a vote.")
    // A preview that holds a tally stores only the player's own choice and ends there. It has to
    // come before the voter check, which would refuse everybody when the votes are absent.
    const { votes = [], tally, deadline, seatId, purseId } = request
    // A player's copy has a count in place of the votes.
    if (options.preview && tally) return change(context, requestId, { tally: { ...tally, mine: vote } })
    const members = votingCharacters(before, purseId)
    // The seat must have been listed when the request was made and must still have a character
    // with a vote in the group. Somebody who joined later has no vote, and somebody whose
    // character left has lost it. The asker is listed too, so that seat is ruled out by its id.
    const isVoter =
      actor.role === 'player' &&
      actor.id !== seatId &&
      votes.some((entry) => entry.seatId === actor.id) &&
      actor.purseIds.some((own) => members.has(own))
    must(isVoter, "You don't have a vote on this request.")
    // A vote that arrives at the deadline or later isn't recorded: the request closes on the votes
    // it already had.
    if (deadline !== undefined && now >= deadline) return closeZoneVote(context, request)
    // Voting again while the request is open replaces the earlier choice and adds no entry.
    const cast = votes.map((entry) => (entry.seatId === actor.id ? { ...entry, vote } : entry))
    change(context, requestId, { votes: cast })
    // The request read above still has the old votes, so the outcome is worked out from a copy
    // with the new ones. Otherwise the deciding vote would go unnoticed.
    return closeZoneVote(context, { ...request, votes: cast })
  },
})

/** The DM decides a request, or anybody ends a vote that is over. */
export const zoneRequestResolve = defineCommand({
  kind: 'zone-request-resolve',
  forPlayers: true,
  batchable: true,
  anyTurn: 'players',
  countsAtOnce: true,
  schema: z.strictObject({ requestId: id, action: z.enum(['approve', 'reject', 'decline', 'settle']) }),
  describe: () => 'Decide about leaving the party',
  // Settling is open to whoever sends it, as it only carries out a result that is already fixed.
  // The other actions are the DM's and don't ask for the mode, so the DM can also end a vote that
  // is still running.
  run(context, { requestId, action }) {
    const { before, actor, arrivedAt: now } = context
    const request = open(context, requestId)
    if (action === 'settle') {
      must(request.mode === 'vote' && zoneVoteOutcome(request, now) !== 'open', 'The vote is still open.')
      return closeZoneVote(context, request)
    }
    must(actor.role === 'dm', 'Only the DM can approve or reject this request.')
    // A move that has become impossible comes back as a cancelled status with its reason, so
    // approving doesn't always end in an applied request.
    if (action === 'approve') return decide(context, requestId, applyZoneMove(context, request))
    // Rejected and declined differ only in the stored status; the event reads the same.
    decide(context, requestId, { status: action === 'reject' ? 'rejected' : 'declined' })
    const name = findById(before.purses, request.purseId)?.name ?? 'a character'
    return context.writeEvent({ summary: `The DM kept ${name} with the party.`, purseId: request.purseId })
  },
})

/**
 * Somebody left the room, or had to: the steps that close every command go on without that vote. Only the room itself
 * does this.
 */
export const zoneVoterLeft = defineCommand({
  kind: 'zone-voter-left',
  schema: z.object({}),
  describe: () => 'Leave a vote',
  run: () => undefined,
})

/** Ends a vote that is decided: the character goes, or stays with the party. */
export function closeZoneVote(context: CommandContext, request: ZoneRequest): void {
  const { before, arrivedAt: now } = context
  const outcome = zoneVoteOutcome(request, now)
  if (outcome === 'open') return
  if (outcome === 'pass') return decide(context, request.id, applyZoneMove(context, request, true))
  // The asker's yes is left out, so the reason speaks of the others: 0 to 0 is nobody else voted,
  // 1 to 1 is a tie, and 1 to 2 didn't pass.
  const others = (request.votes ?? []).filter(({ seatId }) => seatId !== request.seatId)
  const [yes, no] = ['yes', 'no'].map((vote) => others.filter((entry) => entry.vote === vote).length)
  const name = findById(before.purses, request.purseId)?.name ?? 'The character'
  const why = yes === no ? (yes === 0 ? 'nobody else voted' : 'the vote tied') : "the vote didn't pass"
  // The same cut text goes into the request and the event, so a long name can't take either past
  // 300 characters.
  const reason = cutText(`${name} stays with the party: ${why}.`, 300)
  decide(context, request.id, { status: 'failed', reason })
  context.writeEvent({ summary: reason, purseId: request.purseId })
}
