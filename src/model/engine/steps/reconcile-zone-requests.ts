/*
 * Looks through the open zone requests after a command and finds for each either a reason to
 * cancel it or a shorter list of votes. Both go into one draft, where a cancelled request also
 * leaves an event in the journal. Only then are the votes that lost voters counted again, one
 * after another, each on the table that the last one left. Where nothing has to change, the same
 * table object is handed back.
 */
import { createDraft, finishDraft } from '../../base/draft.ts'
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { CommandContext } from '../../commands/command-context.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import { closeZoneVote, votingCharacters } from '../../commands/groups/zone-requests.ts'
import { isFoughtAt } from '../../commands/tabletop/leaving-places.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { ZoneRequest } from '../../records/party/zone-request.ts'
import { tokenAtFingerprint } from '../../rules/maps/token-squares.ts'
import { currentGroupId } from '../../rules/party/party-groups.ts'
import { zoneVoteOutcome } from '../../rules/world/zone-votes.ts'

/** Moves that wait for the party or the DM end by themselves once they would be another move than the one asked for. */
export function reconcileZoneRequests(after: CampaignTable, run: CommandRun): CampaignTable {
  const { command, now, options } = run
  const requests = after.journal.world?.zoneRequests
  // A player's copy lacks what they are compared with.
  if (options.preview || !requests?.some(({ status }) => status === 'open')) return after
  // The place counts closed requests too, so that it still points at the same request in the
  // draft.
  const changes = requests.flatMap((request, place) => {
    if (request.status !== 'open') return []
    const reason = obstacle(after, request, run)
    // Votes are only thinned out where nothing stands in the way: a change has a reason or votes,
    // not both.
    const votes = reason === undefined ? remainingVotes(after, request, run) : undefined
    return reason !== undefined || votes ? [{ place, request, reason, votes }] : []
  })
  if (changes.length === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const { place, request, reason, votes } of changes) {
    const written = draft.journal.world?.zoneRequests?.[place]
    if (!written) continue
    if (votes) written.votes = votes
    if (reason === undefined) continue
    Object.assign(written, { status: 'cancelled', decidedAt: now, reason })
    // One command can cancel several requests, so the request's id goes into that of the event.
    const id = derivedId(command.id, `-zone-${request.id}`)
    draft.journal.events.push({ id, at: now, kind: 'management', summary: reason, purseId: request.purseId })
  }
  const reconciled = finishDraft(draft) as CampaignTable
  // Those who are gone may have been the last that a vote waited for.
  return changes.reduce(
    (table, { request, votes }) => (votes ? closeVote(table, run, { ...request, votes }) : table),
    reconciled,
  )
}

function closeVote(before: CampaignTable, run: CommandRun, request: ZoneRequest): CampaignTable {
  // With fewer voters left, the votes already cast may be enough; if not, the request stays open.
  if (zoneVoteOutcome(request, run.arrivedAt) === 'open') return before
  const draft = createDraft(before) as TableDraft
  // The context starts from the table reconciled so far, so that votes closed before this one are
  // kept.
  closeZoneVote(new CommandContext({ ...run, before }, draft), request)
  return finishDraft(draft) as CampaignTable
}

function obstacle(
  table: CampaignTable,
  { purseId, seatId, votes, fromMapId, groupId, tokenAt, fromZone, toZone }: ZoneRequest,
  { options }: CommandRun,
): string | undefined {
  const { playerSeats } = options
  const name = findById(table.purses, purseId)?.name ?? 'The character'
  // Where the seats aren't known, nobody counts as gone.
  if (votes && playerSeats && !findById(playerSeats, seatId)) return `Cancelled: ${name}'s player left.`
  if (groupId !== undefined && groupId !== currentGroupId(table, purseId)) return `Cancelled: ${name}'s group changed.`
  if (tokenAt !== undefined && tokenAt !== tokenAtFingerprint(table, purseId, fromMapId))
    return `Cancelled: ${name}'s token moved.`
  return isFoughtAt(table, options, fromZone) || isFoughtAt(table, options, toZone)
    ? 'Cancelled: combat started.'
    : undefined
}

/** Without those whose characters left the group or are hidden; nothing while all of them are there. */
function remainingVotes(
  table: CampaignTable,
  { votes, seatId, purseId }: ZoneRequest,
  { options: { playerSeats } }: CommandRun,
): ZoneRequest['votes'] {
  if (!votes || !playerSeats) return undefined
  const members = votingCharacters(table, purseId)
  // Whoever asked stays in any case; another seat stays while at least one of its characters is
  // among the members.
  const stays = (id: string) =>
    id === seatId || (findById(playerSeats, id)?.purseIds.some((own) => members.has(own)) ?? false)
  const remaining = votes.filter((entry) => stays(entry.seatId))
  return remaining.length < votes.length ? remaining : undefined
}
