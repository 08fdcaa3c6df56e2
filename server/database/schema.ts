import type { Generated } from 'kysely'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import type { ImportStatus } from '#contract/accounts/sheets.ts'
import type { EncounterStatus } from '#model/records/encounters/kept-encounter.ts'
import type { CopyTables } from '../accounts/copies/copy-tables.ts'
import type { ReportTables } from '../accounts/reports/report-tables.ts'
import type { StaffTables, Standing } from '../staff/staff-tables.ts'
import type { CommunityTables } from '../community/community-tables.ts'
import type { MonitorTables } from '../monitor/monitor-tables.ts'

/** A time in better-auth's tables: a text in the embedded database, a date from PostgreSQL. */
type Moment = string | Date

/** 1 for yes: the embedded database knows no truth values. */
export type Flag = 0 | 1

/** The tables of the server's database. Those of signing in are better-auth's; only what we touch of them is here. */
export interface Schema extends CopyTables, ReportTables, StaffTables, CommunityTables, MonitorTables {
  user: { id: string; name: string; email: string; role: AccountRole; createdAt: Moment } & Standing
  account: { userId: string; providerId: string; password: string | null }
  session: { userId: string; token: string; createdAt: Moment; expiresAt: Moment }

  recoveryKey: { userId: string; hash: string }
  /** What isn't given begins empty. */
  memberProfile: {
    userId: string
    introduction: Generated<string>
    portrait: Generated<string>
    contactEmail: Generated<string>
    shareContact: Generated<number>
    emailOptIn: Generated<number>
    lastOnline: number | null
    revision: Generated<number>
  }
  savedCharacter: {
    id: string
    userId: string
    name: string
    description: string
    portrait: string
    createdAt: number
  }
  deskShortcuts: { userId: string; role: string; items: string; revision: number }

  /** Requests from one network, by its keyed hash. */
  requestCount: { key: string; requests: number; endsAt: number }
  /** Wrong passwords and recovery keys for one email address, by its keyed hash. */
  wrongGuess: { key: string; guesses: number; lastAt: number; waitsUntil: number }

  /** A single row, which tells the secret that the servers of this database share. */
  serverSecret: { place: number; fingerprint: string }

  /** A shared campaign. Its revision counts every change that a seat could notice. */
  room: {
    code: string
    revision: number
    campaignName: string
    live: Flag
    /** Between play sessions, players only look. */
    viewOnly: Flag
    closed: Flag
    /** Whether the map shows players a fight that the room doesn't keep. */
    encounterActive: Flag
    /** The encounter on the map that the DM keeps from the players; else empty. */
    hiddenEncounterId: string
    /** How many turns have ended, and whose it is. */
    turn: number
    turnSeatId: string
    /** The player from whom the DM took the turn, who has it again after the DM; else empty. */
    interruptedSeatId: string
    /** What invitations lead to. */
    sessionId: string
    /** Empty between play sessions. */
    playSession: string
    /** Whether anything happened since the last session was archived. */
    playedSince: Flag
    /** The hash of the campaign that it was made from. */
    origin: string
    /** What the campaign's rows hold together. */
    bytes: number
    /** What it took on the disk with all its files when it was closed last. */
    closedBytes: number
    /** Long texts that nothing named by this revision are gone, and so are the rows that told what else was. */
    cleanedAt: number
    /** Whether totals of dice on the table may be typed in. */
    manualRolls: Flag
    /** How a test room's campaign begins, as JSON; empty for rooms that people play in, and only those count. */
    testSetup: string
  }
  /** A seat keeps its row when it is left, until it is forgotten. */
  seat: {
    id: string
    code: string
    /** Turns go by these numbers. */
    place: number
    role: 'dm' | 'player'
    name: string
    /** A player's character. */
    purseId: string
    allowParty: Flag
    userId: string | null
    status: 'seated' | 'kicked' | 'banned' | 'released' | 'left' | 'ended' | 'forgotten'
    /** Raised whenever its secret, or an invitation to it, must not work any longer. */
    version: number
    /** Somebody who was sent away may come back. */
    invited: Flag
    /** Whether a device has used it: until then, the answer that gave it may have been lost. */
    called: Flag
    since: number
  }
  /** A seat's commands that wait for the end of its turn, as they were sent. */
  seatDraft: { seatId: string; code: string; revision: number; commands: string }
  /** Commands that were taken off a seat, or the game would have waited for it for ever. */
  unsentTurn: { id: string; seatId: string; takenAt: number; commands: string }
  /** Which commands those are; empty for one without an id. */
  unsentCommand: { turnId: string; commandId: string }
  /** What was done is never done again, however late a device asks for it once more. */
  batchReceipt: { seatId: string; batchId: string; hash: string; revision: number }
  commandReceipt: { code: string; commandId: string; seatId: string; hash: string; revision: number }
  /** A shared campaign, record by record; the body is empty for what is gone, which has the time of that. */
  campaignRecord: { code: string; store: string; id: string; revision: number; body: string; goneSince: number }
  /** Pictures, which no change of their record writes again. */
  longText: { code: string; hash: string; text: string }
  /** The pictures of a shared campaign's maps, and since when no map has one any more; 0: one does. */
  roomImage: {
    code: string
    /** The SHA-256 of its text. */
    fingerprint: string
    /** A data URL. */
    text: string
    goneSince: number
    /** An ended session names it. */
    archived: Flag
  }
  /** The files of a shared campaign's maps: those that it names, and those that a device has sent or is sending. */
  mapAsset: {
    code: string
    id: string
    sha256: string
    /** Empty for one that only the campaign tells of. */
    manifest: string
    bytes: number
    /** Whether all of it is here. */
    complete: Flag
    /** Until when it is kept without a map that has it; 0: one does. */
    keptUntil: number
    /** An ended session names it. */
    archived: Flag
  }
  mapAssetPart: { code: string; assetId: string; place: number; text: string }
  /** What people point at on the maps of a shared campaign, as JSON. */
  mapPing: { code: string; id: string; seatId: string; expiresAt: number; ping: string }
  /** How far a seat has read the chat, as JSON. */
  readMarks: { seatId: string; code: string; marks: string }
  /** The ended sessions of a shared campaign, each a whole campaign as text, by the SHA-256 of that. */
  endedSession: {
    code: string
    hash: string
    /** Empty once it is packed. */
    snapshot: string
    packed: Uint8Array | null
    /** Of the text that is packed. */
    bytes: Generated<number>
  }
  /** How much was rolled from sheets in a shared campaign; each roll's number is one more. */
  rollCount: { code: string; rolls: number }
  /** The request's key tells a repeated request of a seat from a new one. */
  characterRoll: { code: string; seq: number; purseId: string; seatId: string; requestKey: string; roll: string }
  /** A character that somebody keeps with an account, and brings into one campaign at a time. */
  accountCharacter: {
    id: string
    userId: string
    /** Counts every change of the character, of its place in a campaign too. */
    revision: number
    /** The shared campaign that it plays in, and as whom; both empty while it plays in none. */
    code: string
    purseId: string
    /** How much was rolled for it outside of campaigns. */
    rolls: number
    createdAt: number
    name: string
    /** In a campaign, the character's sheet there counts instead. */
    sheet: string
  }
  /** What was done with a character is never done again: the request's key, and the revision that it made. */
  accountChange: { characterId: string; requestKey: string; revision: number }
  accountRoll: { characterId: string; seq: number; requestKey: string; roll: string }
  /** Players who ask the DM to bring a character of their account into a campaign. */
  characterImport: {
    id: string
    characterId: string
    requestKey: string
    code: string
    purseId: string
    /** The revision of the campaign's sheet at that time. */
    targetRevision: number
    status: ImportStatus
    createdAt: number
  }
  /** An encounter belongs to an account, which plans it for itself, or else to a shared campaign. */
  encounter: {
    id: string
    userId: string | null
    code: string | null
    /** Counts every change but rolls. */
    revision: number
    status: EncounterStatus
    updatedAt: number
    name: string
    /** What was handed out, which happens once; empty until then. */
    award: string
    body: string
  }
  /** The request's key tells a repeated request from a new one. */
  encounterRoll: { encounterId: string; seq: number; requestKey: string; roll: string }
  /** The requests that saved an encounter, for the same reason. */
  encounterSave: { encounterId: string; requestKey: string; revision: number }
  /** The shared campaigns in an account's library, under the account's own names for them. */
  membership: { userId: string; code: string; name: string; archived: Flag; updatedAt: number }
}
