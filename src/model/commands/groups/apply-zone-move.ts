/*
 * Carries out a character's zone request and returns how it ends: applied, not needed, or
 * cancelled with a reason. The checks read `before`, and an early end writes an event but moves
 * nothing. The move itself is one call of applyTokenFollow, made first on a throwaway draft and
 * then on the command's own draft.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { derivedId } from '../../base/derived-id.ts'
import { createDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { Refusal } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import type { ZoneRequest } from '../../records/party/zone-request.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { tokenOf } from '../../rules/maps/token-squares.ts'
import { placeKeyName } from '../../rules/world/place-keys.ts'
import { checkZoneTravel, mapOfCharacter } from '../../rules/world/zone-travel.ts'
import { CommandContext } from '../command-context.ts'
import { applyTokenFollow } from '../tabletop/follow-view.ts'
import { isGroupChange } from '../tabletop/leaving-places.ts'

type Outcome = Pick<ZoneRequest, 'status' | 'reason'>

/** Lets a character go where it asked to go. What has become impossible meanwhile ends the request with the reason. */
export function applyZoneMove(context: CommandContext, request: ZoneRequest, isVoted = false): Outcome {
  const { before, run, draft } = context
  const { purseId, toMapId } = request
  // The event and the returned reason carry the same shortened sentence, so the history and the
  // request agree.
  const end = (status: Outcome['status'], sentence: string): Outcome => {
    const reason = cutText(sentence, 300)
    context.writeEvent({ summary: reason, purseId })
    return { status, reason }
  }
  const { maps } = readWorld(before.journal.world)
  const purse = findById(before.purses, purseId)
  const map = findById(maps, toMapId)
  if (purse?.kind !== 'character' || !map?.visible)
    return end('cancelled', "Can't apply: the destination is no longer available.")
  // With the destination left out, `from` can't be the map that the character is going to.
  const others = maps.filter((other) => other !== map)
  const from = mapOfCharacter(before, others, purseId)
  const check = checkZoneTravel(before, purse, toMapId, from?.id)
  if (check.kind === 'same')
    return end('not-needed', `No longer needed: ${purse.name} is already in ${placeKeyName(before, request.toZone)}.`)
  if (!isGroupChange(check))
    return end('cancelled', `Can't apply: ${map.name} is no longer next to ${purse.name}'s place.`)
  // A blocking rule stops a voted request only; without a vote the request goes on past this line.
  if (isVoted && check.rule.rule === 'block' && !check.rule.allow)
    return end('cancelled', "Can't apply: the DM is keeping the party together now.")

  const [left, known] = [from && tokenOf(from, purseId), tokenOf(map, purseId)]
  // The follow is judged as the seat that asked, owning this one character, and not as whoever
  // sent the deciding command.
  const asPlayer = {
    ...run,
    command: { ...run.command, id: derivedId(request.id, '-apply') },
    actor: { ...run.actor, id: request.seatId, role: 'player' as const, purseIds: [purseId] },
    // The move's own follow is judged by the server's copy, whoever sent the last vote.
    options: { ...run.options, zoneRequestsUnsupported: false },
  }
  // A token on the destination lends its id, else the one left behind, else an id derived from the
  // request. `isBack` is set only if the token left behind came from the destination.
  const follow = (on: TableDraft) =>
    applyTokenFollow(
      new CommandContext(asPlayer, on),
      {
        mapId: toMapId,
        grid: canonicalJson(map.grid ?? null),
        purseId,
        fromMapId: from?.id ?? null,
        beforeFrom: left ?? null,
        beforeTo: known ?? null,
        tokenId: known?.id ?? left?.id ?? derivedId(request.id, '-token'),
        at: request.at,
        ...(left?.cameFrom === toMapId && { isBack: true }),
      },
      true,
    )
  try {
    // Tried on a copy first: a refusal halfway would leave half of the move behind.
    follow(createDraft(before) as TableDraft)
  } catch (error) {
    // Other errors are faults rather than answers to the request, so they go on to the caller.
    if (!(error instanceof Refusal)) throw error
    return end('cancelled', `Can't apply: ${error.message || 'the move is no longer allowed.'}`)
  }
  // A refusal here isn't caught: it reaches the caller instead of becoming a reason.
  follow(draft)
  return { status: 'applied' }
}
