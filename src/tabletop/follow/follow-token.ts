/*
 * Takes each purse of a seat through the same steps: find out whether it has to follow, plan the
 * trip, then run the planned command or explain in a toast why the token stays. Whether the plan
 * has a `command` decides between the two. After a command the snapshot is read again and compared
 * with the table from before, to choose the message. The undo plans the trip in reverse and goes
 * through `take` once more with `isBack`, so that it offers no undo of its own.
 */
import { countOf } from '#model/base/text.ts'
import { toast } from '#platform/toasts.ts'
import { randomId } from '#contract/cryptography.ts'
import { reportFailure, runCommand } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import {
  type Follower,
  followersTo,
  type FollowTrip,
  isFightOn,
  planFollowTrip,
} from '#model/rules/maps/follow-trip.ts'
import { squarePosition, tokenOf } from '#model/rules/maps/token-squares.ts'
import { mapPlaceKey, placeKeyName } from '#model/rules/world/place-keys.ts'
import { zoneTravelMessage } from '#model/rules/world/zone-travel.ts'
import { loadMapNews } from '#rooms/resume-room.ts'
import type { Seat } from '#storage/device/seat.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { companyOf, tellEndedRequest, tellGroupChange } from './tell-move.ts'

/** Brings a player's characters along to the map that the player opened, one after the other. */
export async function followTokensToMap(seat: Seat, mapId: string, proposeJourney: () => void): Promise<void> {
  for (const purseId of seat.purseIds) {
    // Read afresh for each purse, since the command of the one before may have changed the table
    // that this trip is planned on.
    const { table } = getSnapshot()
    // The seat is narrowed to one purse, so the first entry belongs to it; an empty list leaves
    // `follower` undefined and the purse is passed over.
    const [follower] = table ? followersTo(table, { ...seat, purseIds: [purseId] }, mapId) : []
    if (table && follower) await follow(table, follower, proposeJourney)
  }
}

/** Whether the fight is over that one of the maps still shows: only the room knows. */
async function isFightOver(table: CampaignTable, { from, to }: Follower): Promise<boolean> {
  // The map that the token leaves is looked at first, so if both show a fight, only its order is
  // read. Without a fight, or outside a joined room, nothing is asked.
  const shown = [from, to].find((map) => isFightOn(table, map))
  if (!shown || !roomLink().joined) return false
  const { readCombatOrder } = await loadMapNews()
  return (await readCombatOrder(shown.id))?.status === 'concluded'
}

async function follow(table: CampaignTable, follower: Follower, proposeJourney: () => void): Promise<void> {
  // A question that fails counts as "not over", so the trip is still planned, from what the table
  // shows.
  const isOver = await isFightOver(table, follower).catch(() => false)
  const trip = planFollowTrip(table, follower, { newId: randomId, isFightOver: isOver })
  if ('command' in trip) {
    // Caught for each token, so that a failure with one character doesn't keep the next from
    // going.
    await take(table, trip, follower).catch((error: unknown) =>
      toast.info(failureText(error, 'Your token stays where it is.')),
    )
  } else if (trip.kind === 'far') {
    const place = placeKeyName(table, trip.from)
    toast.info(zoneTravelMessage(trip), {
      description: `${follower.to.name} isn't next to ${place} (about ${countOf(trip.miles, 'mile')} at ${trip.pace} mi/day). Your token stays in ${place}; you're just looking.`,
      duration: 12_000,
      action: { label: 'Propose a journey', onClick: proposeJourney },
      cancel: { label: 'OK', onClick: () => undefined },
      className: 'toast-two-buttons',
    })
  } else {
    // Kinds that have nothing to say give an empty pair; `text` is then undefined and no toast
    // appears.
    const [text, description] = obstacleText(trip, follower)
    if (text) toast.info(text, { description })
  }
}

type Obstacle = Exclude<FollowTrip, { command: object }>

/** Why a token stays, in a few words and some more; nothing where the DM holds it, or nobody else finds room. */
function obstacleText(trip: Obstacle, { purse, from, to }: Follower): [text?: string, description?: string] {
  switch (trip.kind) {
    case 'fight':
      return [`In combat: your token stays on ${from.name}`]
    case 'refused':
      return [trip.message, "Your token stays where it is; you're just looking."]
    // Reached only on the way back: `follow` answers a far trip itself, with a button for a
    // journey.
    case 'far':
      return [zoneTravelMessage(trip)]
    case 'kept': {
      const move = trip.change.kind === 'join' ? 'go' : 'split off'
      return [
        'The DM is keeping the party together here.',
        `Ask your DM if ${purse.name} should ${move} to ${to.name}.`,
      ]
    }
    case 'held':
    case 'full':
      return []
  }
}

/** Goes, or asks for it, and tells what came of it. */
async function take(
  before: CampaignTable,
  trip: Extract<FollowTrip, { command: object }>,
  follower: Follower,
  isBack = false,
): Promise<void> {
  const { status } = await runCommand(trip.command)
  // Stops before the snapshot is read as the outcome, because a command that isn't committed
  // hasn't moved the token yet.
  must(status === 'committed', 'Your token will move when your pending actions are submitted.')
  // The map shows that it waits.
  if (trip.kind === 'ask-dm') return
  const { table } = getSnapshot()
  if (!table) return
  const { purse, from, to } = follower
  // Planned on the table after the move, since the way back starts from there.
  const undo = isBack ? undefined : wayBack(table, follower)
  // Only a trip of kind 'ask' has a request to look up. An applied one, or one that isn't found,
  // goes on to the messages of a finished move.
  const request =
    trip.kind === 'ask' ? findById(table.journal.world?.zoneRequests ?? [], trip.command.requestId) : undefined
  // One that waits for others has a card of its own.
  if (request?.status === 'open') return
  if (request && request.status !== 'applied') return tellEndedRequest(table, request)
  // Either difference counts: a character can change groups and still have company, or stay in a
  // group that shrinks from two to one.
  const [was, is] = [companyOf(before, purse.id), companyOf(table, purse.id)]
  if (was.group !== is.group || was.isAlone !== is.isAlone)
    return tellGroupChange(table, { purseId: purse.id, from: mapPlaceKey(table, from.id), toMapId: to.id }, { undo })
  if (isBack) return
  const place = placeKeyName(table, mapPlaceKey(table, to.id))
  toast.success(`Your token moved to ${to.name}`, {
    description: is.isAlone ? place : `Still with the party: same zone (${place})`,
    duration: 10_000,
    ...(undo && { action: { label: 'Undo', onClick: undo } }),
  })
}

/** Brings a token back to where it stood, by the same rules; nothing if they let nobody go there. */
function wayBack(table: CampaignTable, { purse, from, to }: Follower): (() => void) | undefined {
  // `from` is the record from before the move, so it can still tell the old square; without a
  // token there, the plan gets no `at`.
  const left = tokenOf(from, purse.id)
  // Swaps the ends of the trip and looks both maps up again by id, so that the plan goes by their
  // present state; a map that is gone falls back to the known record.
  const plan = (now: CampaignTable) => {
    const { maps } = readWorld(now.journal.world)
    const back = { purse, from: findById(maps, to.id) ?? to, to: findById(maps, from.id) ?? from }
    return { back, trip: planFollowTrip(now, back, { newId: randomId, ...(left && { at: squarePosition(left) }) }) }
  }
  const goBack = async () => {
    // Planned anew at the press, as the table may have changed while the toast stood; the way may
    // be refused by then.
    const now = getSnapshot().table ?? table
    const { back, trip } = plan(now)
    if ('command' in trip) await take(now, trip, back, true)
    else refuse(obstacleText(trip, back)[0] ?? '')
  }
  // This plan only tests whether an undo can be offered; its command is never run.
  return 'command' in plan(table).trip
    ? () => void reportFailure(goBack, "Your token couldn't go back. Move it yourself.")
    : undefined
}
