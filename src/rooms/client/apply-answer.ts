import { failureText } from '#platform/failure-text.ts'
import { toast } from '#platform/toasts.ts'
import { randomId } from '#contract/cryptography.ts'
import type { RoomResponse, SeatEntry } from '#contract/rooms/room-answers.ts'
import { seatInSentence } from '#contract/rooms/seat-in-sentence.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must, Refusal } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { splitJournalPatch } from '#model/rules/patch/diff-to-patch.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { noteGrowth, roomSeatId } from '#storage/device/backup-keys.ts'
import { forgetDone, timesHere } from '#storage/device/room/done-at.ts'
import { updateLastSeat } from '#storage/device/room/last-seats.ts'
import { expectRoomSeat, readRoomSeat, type RoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { describeRecoveryCommand } from '#storage/device/room/recovery-preview.ts'
import { sameRoomCommand } from '#storage/device/room/same-room-command.ts'
import { readStoredSeat, setSeat } from '#storage/device/seat.ts'
import { replaceDeviceTable } from '#storage/ops/whole-campaign.ts'
import { sameValue } from '#storage/state/room-state.ts'
import { acknowledgeMessages } from '../chat/chat-outbox.ts'
import { mergeLoadedHistory, recordRoomHistory } from '../history/record-history.ts'
import { noteArrived } from '../command-outcome.ts'
import { getRoomState, markAttention, publishRoomState } from '../room-state-store.ts'
import { tellsOfLine } from './ask-room.ts'
import { backUpCampaign } from './back-up-campaign.ts'
import { heldRevision, holdRevision, standingConflict } from './held-revision.ts'
import { inlineAnswerImages } from './inline-images.ts'
import { afterChange, type SavedChange } from './saved-change.ts'
import { fetchEncountersAnew } from './room-encounters.ts'
import { readRoomResponse, type RoomAnswer } from './validate-answer.ts'
import { settledWhole } from '#model/base/settled.ts'

type Remote = RoomAnswer['remote']

/**
 * Takes over what the room has. This device then shows the room's campaign with the seat's pending actions on top.
 * `settled` are those that the room has taken or dropped with this answer, all that were sent.
 */
export async function applyRoomResponse(answer: RoomResponse, settled?: readonly Command[]): Promise<void> {
  const { remote, draft } = await readRoomResponse(await inlineAnswerImages(answer))
  const seat = expectRoomSeat()
  assertOwnAnswer(seat, remote)
  const isStale = heldRevision(seat)?.revision !== remote.revision || seat.revision !== remote.revision
  const rewrites = isStale || settled !== undefined
  const pending = pendingAfter(seat, { remote, draft }, settled)
  const isNewBatch = settled || pending !== seat.pending || (isStale && pending.length === 0)
  const { revision, purseIds, userId, sessionId } = remote
  const next: RoomSeat = {
    ...seat,
    ...(userId !== undefined && { userId }),
    sessionId: remote.playSession ?? sessionId,
    purseIds,
    live: remote.live,
    pending,
    heldByRoom: draft.length > 0 ? draft.map(({ id }) => id) : undefined,
    batchId: isNewBatch ? randomId() : seat.batchId,
  }
  noteArrived(remote.acknowledged)
  forgetDone([...remote.acknowledged, ...(settled ?? []).map(({ id }) => id)])
  // Before anything is waited for: where browsers have no locks, another window may be at it too.
  saveRoomSeat(next)

  if (seat.role === 'dm' && revision < seat.revision && heldRevision(seat)?.revision !== revision) await keepNewerCopy()
  await recordHistory(next, remote)
  latest = remote
  const conflict = rewrites ? await rewriteOrConflict(remote) : undefined
  const { error } = getRoomState()
  const isSolved = rewrites && !conflict && error === standingConflict(seat)
  // Only now this device has it, whenever its browser ends.
  if (!conflict && seat.revision !== revision) saveRoomSeat({ ...expectRoomSeat(), revision })
  holdRevision(next, { revision, userId, sessionId, ...(conflict && { conflict }) })
  if (next.role === 'player') followPlayerSeat(next, remote)
  else warnOfSize(remote)
  acknowledgeMessages(remote.acknowledged)
  // More may have been done here by now.
  publishAnswer(readRoomSeat() ?? next, { remote, draft }, { error: isSolved ? '' : error, notify: rewrites })
}

/** Rooms only ever count up: one that has fallen back is on a server that got older data, and lacks what was played since. */
async function keepNewerCopy(): Promise<void> {
  await fetchEncountersAnew()
  const name = 'Before the server was set back'
  if (await backUpCampaign(name))
    toast.warning('This server was set back to older data.', {
      description: `What was played since is in Settings → Device backups, as “${name}”.`,
      duration: Infinity,
    })
}

/** The same for the answer to a change. */
export function applyChange({ saved }: SavedChange, settled?: readonly Command[]): Promise<void> {
  return afterChange(async () => {
    if (saved) await applyRoomResponse(saved, settled)
  })
}

/** What the DM's device has of the ended sessions is the DM's for good; a player may read them otherwise by now. */
async function recordHistory(seat: RoomSeat, remote: Remote): Promise<void> {
  const { ledger, notes, journal } = await readCampaign()
  recordRoomHistory(seat, remote, { ledger, notes, ...(seat.role === 'dm' && { reports: journal.reports }) })
}

/** What the room had when this window last heard from it. */
let latest: Remote | undefined

/** Puts what was loaded of earlier history into the device's copy. */
export async function rewriteDeviceCopy(): Promise<void> {
  const seat = readRoomSeat()
  const isCurrent =
    latest?.code === seat?.code && latest?.seatId === seat?.seatId && latest?.revision === seat?.revision
  if (!seat || !latest || !isCurrent) return
  const answer = latest
  await replaceDeviceTable(() => withPending(expectRoomSeat(), answer))
  publishRoomState({ lastSync: Date.now() })
}

/**
 * The room's campaign with all that this window has loaded, and with those of the seat's pending actions on top that still
 * fit. Read in the transaction that writes it, so that nothing is missing which is done here at that moment.
 */
function withPending(
  seat: RoomSeat,
  { table, seats }: Remote,
  tellMisfit?: (command: Command, reason: unknown) => void,
): CampaignTable {
  const actor = previewActor(seat, seats)
  const perform = (current: CampaignTable, command: Command) => {
    try {
      return applyCommand(current, actor, command, { preview: true, ...timesHere(command.id) })
    } catch (error) {
      tellMisfit?.(command, error)
      return current
    }
  }
  return seat.pending.reduce(perform, deepFreeze(mergeLoadedHistory(table)))
}

function assertOwnAnswer(seat: RoomSeat, { code, seatId, userId }: Remote): void {
  must(
    code === seat.code && seatId === seat.seatId,
    'The campaign response belongs to a different room or seat. Your pending actions are retained.',
  )
  must(
    !userId || !seat.userId || userId === seat.userId,
    'This seat now belongs to a different account. Export your original pending work before switching.',
  )
}

/** What the room doesn't have yet, and what another device of this seat left there for the end of the turn. */
function pendingAfter(
  seat: RoomSeat,
  { remote, draft }: RoomAnswer,
  settled: readonly Command[] = [],
): readonly Command[] {
  const done = new Set([...remote.acknowledged, ...settled.map(({ id }) => id)])
  const isOpen = ({ id }: Command) => !done.has(id)
  // What never was in the room may come from a recovery file, in which somebody kept it first.
  const discarded = new Set(remote.discarded?.filter((id) => seat.heldByRoom?.includes(id)))
  const own = new Map(seat.pending.filter(isOpen).map((command) => [command.id, command]))
  // In the room's order: what comes last there may not fit before the others.
  const pending = new Map<string, Command>()
  for (const command of draft.filter(isOpen)) {
    const known = own.get(command.id)
    if (known && !sameRoomCommand(known, command)) markAttention(new Refusal(differsElsewhere))
    pending.set(command.id, known ?? splitJournalPatch(command))
  }
  for (const [id, command] of own) if (!discarded.has(id)) pending.set(id, command)
  return settledWhole([...pending.values()], seat.pending)
}

const differsElsewhere =
  'Another device saved different changes for this action. Export your pending actions before resolving the conflict.'

/** Who does this seat's pending actions on the device's copy. */
export function previewActor({ seatId, role, purseIds }: RoomSeat, seats: readonly SeatEntry[]): Actor {
  const name = seats.find(({ id }) => id === seatId)?.name ?? (role === 'dm' ? 'Dungeon master' : 'Player')
  return { id: seatId, name, role, purseIds }
}

/**
 * Gives what stands in the way when pending actions don't fit any more; they are left to the user then. In turns that may
 * take days, in which everything else here goes on as in the room.
 */
async function rewriteOrConflict(remote: Remote) {
  let misfit: unknown
  const tellMisfit = (command: Command, reason: unknown) => {
    const line = describeRecoveryCommand(command, [remote.table])
    misfit ??= new Refusal(`${line}: ${failureText(reason)}`)
  }
  try {
    await replaceDeviceTable(() => withPending(expectRoomSeat(), remote, tellMisfit))
  } catch (error) {
    // With nothing pending it is no conflict: the device has no room, say, and the answer counts as not taken over.
    if (expectRoomSeat().pending.length === 0) throw error
    misfit = error
  }
  return misfit === undefined ? undefined : { batchId: expectRoomSeat().batchId, message: markAttention(misfit) }
}

/** The characters and shops that a player may use here are those of the seat. */
function followPlayerSeat(roomSeat: RoomSeat, remote: Remote): void {
  const { purseIds, shopIds, seats, table, campaignName, sessionId: inviteSession } = remote
  const seat = readStoredSeat()
  const next = { ...seat, role: 'player', purseIds, shopIds } as const
  if (!sameValue(seat, next)) setSeat(next)
  const [characterId = ''] = purseIds
  const player = findById(seats, roomSeat.seatId)?.name
  const character = findById(table.purses, characterId)?.name
  updateLastSeat(roomSeat, { character, player, campaignName, inviteSession })
}

function warnOfSize({ code, storageWarning, table }: Remote): void {
  // It grows with every session that is still on its way.
  if (table.journal.reports?.some(({ awaited }) => awaited)) return
  if (!storageWarning || !noteGrowth(roomSeatId(code), storageWarning.totalBytes)) return
  toast('This campaign is getting large', {
    description:
      'With its archived sessions it now passes the size at which every download and undo always works online. Download a copy (My account → Campaigns) to keep the whole campaign safe. Nothing was refused.',
    duration: 10_000,
  })
}

function publishAnswer(
  seat: RoomSeat,
  { remote, draft }: RoomAnswer,
  { error, notify }: { error: string; notify: boolean },
): void {
  const { mine, live, who, turn, code, seats, encounterActive, seatId, revision, storageWarning } = remote
  const { role, pending, sessionId = '' } = seat
  const isStaged = (command: Command) => draft.some((held) => held.id === command.id && sameRoomCommand(held, command))
  publishRoomState(
    {
      joined: true,
      mine,
      live,
      who: seatInSentence(who),
      turn,
      code,
      seats,
      encounterActive,
      seatId,
      revision,
      sessionId,
      inviteSession: remote.sessionId ?? '',
      role,
      departed: remote.departed ?? [],
      testMode: remote.testMode === true,
      viewOnly: remote.viewOnly === true,
      storageWarning: role === 'dm' && storageWarning ? storageWarning : null,
      nearlyFull: (role === 'dm' && remote.nearlyFull) || null,
      campaignName: remote.campaignName ?? '',
      manualAllowed: remote.manualAllowed,
      waitingImports: remote.waitingImports ?? 0,
      pending: pending.length,
      staged: pending.filter(isStaged).length,
      ...syncStatus(pending.length, error),
      lastSync: Date.now(),
    },
    notify,
  )
}

/**
 * An error is shown for as long as something waits because of it, and one of the line, or of somebody else's turn, until the
 * room answers. What stood before it, the `conflict`, stands again then.
 */
export function syncStatus(pending: number, error: string, conflict = '') {
  if (pending === 0) return { status: 'synced', error: '' } as const
  const lasting = tellsOfLine(error) || /^It is .+'s turn\.$/.test(error) ? conflict : error
  return lasting ? ({ status: 'attention', error: lasting } as const) : ({ status: 'pending', error: '' } as const)
}
