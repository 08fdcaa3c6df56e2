import { countOf } from '#model/base/text.ts'
/** What the texts below read of a shared room, or of its entry in an account's library. */
interface RoomKind {
  live?: boolean
  closed?: boolean
  viewOnly?: boolean
}

/** What they read of this device's seat in it. */
export interface RoomSituation extends RoomKind {
  joined: boolean
  role: 'dm' | 'player'
  /** Whether it is this seat's turn. */
  mine: boolean
  who: string
  pending: number
  /** How many of the pending commands the server holds as the turn's draft. */
  staged: number
  status: 'local' | 'saving' | 'pending' | 'attention' | 'synced'
  error: string
  /** 0 until the room first answered. */
  lastSync: number
  recoveries: readonly unknown[]
  unverifiedRecoveries: number
}

/** Whoever runs one table and plays at another tells them apart by it. */
export const seatNames = { dm: 'You are the DM', player: 'You play here', '': 'You played here' } as const

export function roomLabels({ live, closed, viewOnly }: RoomKind): { mode: string; room: string; play: string } {
  const liveMode = live ? 'Live' : 'Turn-based'
  const openPlay = viewOnly ? 'Between sessions · players view only' : 'Play active'
  return {
    // Nobody plays in a closed room, live or otherwise.
    mode: live === undefined || closed ? 'Shared' : liveMode,
    room: closed ? 'Room closed' : 'Room online',
    play: closed ? 'Play stopped · player access revoked' : openPlay,
  }
}

interface RoomStatusLines {
  mode: string
  room: string
  play: string
  save: string
  /** Empty where nobody waits for a turn. */
  turn: string
}

interface StatusOptions {
  online?: boolean
  /** Whether the campaign has been read. */
  ready?: boolean
  /** A guest's campaign, which ends with the page. */
  ephemeral?: boolean
}

export function roomStatusLines(
  room: RoomSituation,
  { online = true, ready = true, ephemeral = false }: StatusOptions = {},
): RoomStatusLines {
  if (!room.joined) return localLines(ready, ephemeral)
  const labels = roomLabels(room)
  if (!room.lastSync)
    return {
      mode: labels.mode,
      room: 'Checking room…',
      play: 'Checking play state…',
      save: saveLine(room, online),
      turn: '',
    }
  if (!online)
    return {
      mode: labels.mode,
      room: 'Room status unavailable',
      play: `Last known: ${labels.play.toLowerCase()}`,
      save: saveLine(room, online),
      turn: '',
    }
  const hasTurns = !room.live && !room.viewOnly && !room.closed
  const turn = room.mine ? 'Your turn' : `Waiting for ${room.who || 'the current player'}`
  return { ...labels, save: saveLine(room, online), turn: hasTurns ? turn : '' }
}

function localLines(ready: boolean, ephemeral: boolean): RoomStatusLines {
  const saved = ephemeral ? 'In this document only' : 'Saved on device'
  return {
    mode: ephemeral ? 'Guest' : 'Local',
    room: 'No shared room',
    play: ephemeral ? 'Join a room to play' : 'DM device campaign',
    save: ready ? saved : 'Opening campaign…',
    turn: '',
  }
}

function saveLine(room: RoomSituation, online: boolean): string {
  const waiting = pendingText(room)
  const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')
  if (!online) return joined('Offline', waiting || 'No new server confirmation')
  if (room.status === 'attention' || room.error) return joined('Needs attention', waiting)
  if (!waiting && !room.lastSync) return 'Connecting…'
  if (room.status === 'saving') return joined('Saving…', waiting)
  return waiting || 'Saved to room'
}

function pendingText({ live, pending }: RoomSituation): string {
  if (pending === 0) return ''
  return countOf(pending, live ? 'unsynced change' : 'unfinished turn action')
}

/** Whether the room holds the whole unfinished turn. */
function isTurnSaved({ live, pending, staged, status, error }: RoomSituation): boolean {
  return !live && pending > 0 && staged === pending && !error && status !== 'attention'
}

/** Whether somebody else got the turn before this one was submitted: what was done waits for the next. */
function isInterrupted({ live, mine, status, error }: RoomSituation): boolean {
  return !live && !mine && !error && status !== 'attention'
}

/** Whether the room takes nothing from this seat until its DM goes on, whatever waits here. */
export const isPaused = ({ viewOnly = false, role }: Pick<RoomSituation, 'viewOnly' | 'role'>): boolean =>
  viewOnly && role === 'player'

/** Whether it can help to send what waits once more. */
export const canSendAgain = (room: RoomSituation): boolean =>
  !isTurnSaved(room) && !isInterrupted(room) && !isPaused(room)

/** What somebody should know before leaving; empty when the room has everything. */
export function roomSyncWarning(room: RoomSituation, { online = true }: { online?: boolean } = {}): string {
  const { joined, lastSync, pending, live, status, error } = room
  if (!joined || !lastSync) return ''
  if (!online)
    return pending > 0
      ? 'Pending work remains in this document. Reconnect to confirm its server copy.'
      : 'Reconnect to confirm the latest campaign state.'
  if (pending === 0) return ''
  if (isPaused(room))
    return 'The session ended before this reached the room. It waits on this device: ask your DM to resume play, and open this page then.'
  if (error || status === 'attention') return 'Pending changes are retained. Retry or inspect them before leaving.'
  if (isInterrupted(room)) return 'Your last turn was not submitted. What you did in it waits for your next turn.'
  if (isTurnSaved(room)) return 'Turn saved to room. Changes are not committed until you submit your turn.'
  return live
    ? 'Changes are pending on this device; campaign confirmation is still needed.'
    : 'Turn changes are pending in this document; their server draft is not fully confirmed.'
}

/** Whether nothing about the room needs showing. */
export function isRoomFullySynced(room: RoomSituation, online = true): boolean {
  const { joined, lastSync, status, pending, error, viewOnly, closed, recoveries, unverifiedRecoveries } = room
  const isCalm = joined && online && lastSync > 0 && status === 'synced' && pending === 0 && !error
  const isOpen = !viewOnly && !closed
  return isCalm && isOpen && recoveries.length === 0 && unverifiedRecoveries === 0
}
