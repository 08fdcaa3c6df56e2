import type { DepartedSeat, SeatEntry } from '#contract/rooms/room-answers.ts'

/** What every screen may read of shared play. The rooms' client publishes it. */
export interface RoomState {
  joined: boolean
  /** Whether this seat may act now: in its turn, in Live mode, and always outside a room. */
  mine: boolean
  /** Everybody acts at any time; otherwise in turns. */
  live: boolean
  /** Whose turn it is, as it reads within a sentence. */
  who: string
  /** How many turns have ended. */
  turn: number
  code: string
  /** The play session of this seat, and the one that invitations lead to. */
  sessionId: string
  inviteSession: string
  /** Where a player can join again whose seat was released: the session code of that room. */
  lostRoom: string
  role: 'dm' | 'player'
  seats: readonly SeatEntry[]
  departed: readonly DepartedSeat[]
  testMode: boolean
  /** Between sessions players only look. */
  viewOnly: boolean
  /** For the DM of a room that has grown large. */
  storageWarning: { totalBytes: number; limit: number } | null
  /** For the DM of a campaign that has little room left. */
  nearlyFull: { bytes: number; limit: number } | null
  campaignName: string
  encounterActive?: boolean
  /** Whether totals of dice on the table may be typed in; only the room knows. */
  manualAllowed: boolean | undefined
  /** How many characters of accounts wait for the DM to let them in; a player hears of the own ones. */
  waitingImports: number
  /** The room's revision that this device's copy shows. */
  revision: number
  seatId: string
  /** How many commands the room doesn't have yet, and how many of them it holds as the turn's draft. */
  pending: number
  staged: number
  status: 'local' | 'saving' | 'pending' | 'attention' | 'synced'
  /** What went wrong last, while commands wait. */
  error: string
  /** When the room last answered; 0 for never. */
  lastSync: number
  recoveries: readonly { id: string; code: string; pending: number; lines?: readonly string[] }[]
  /** Older recovery copies that no account has been found for. */
  unverifiedRecoveries: number
  legacyRecoveryChecked: boolean
}

const alone: RoomState = Object.freeze({
  joined: false,
  mine: true,
  live: false,
  who: '',
  turn: 0,
  code: '',
  sessionId: '',
  inviteSession: '',
  lostRoom: '',
  role: 'dm',
  seats: [],
  departed: [],
  testMode: false,
  viewOnly: false,
  storageWarning: null,
  nearlyFull: null,
  campaignName: '',
  manualAllowed: undefined,
  waitingImports: 0,
  revision: 0,
  seatId: '',
  pending: 0,
  staged: 0,
  status: 'local',
  error: '',
  lastSync: 0,
  recoveries: [],
  unverifiedRecoveries: 0,
  legacyRecoveryChecked: false,
})

/** How it is outside a room. */
export function getDefaultRoomState(): RoomState {
  return alone
}

/** Whether publishing the second after the first would tell nothing new. */
export function sameRoomState(before: RoomState, after: RoomState): boolean {
  const names = Object.keys(after) as (keyof RoomState)[]
  return names.length === Object.keys(before).length && names.every((name) => sameValue(before[name], after[name]))
}

export function sameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  return typeof a === 'object' && typeof b === 'object' && a && b ? JSON.stringify(a) === JSON.stringify(b) : false
}
