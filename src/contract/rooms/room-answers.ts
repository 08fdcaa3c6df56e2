import type { FilledShare } from '#model/rules/journal/player-share.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { MapAssetManifest, MapAssetPart } from '../maps/map-asset.ts'
import type { HistoryPage } from './history-pages.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import type { RoomEncounter } from '#model/rules/encounters/room-encounter.ts'

/** Which maps, dice and records this build can show; the server turns away those that are too old. */
export const tabletopProtocol = 34
/** The same for dice, which have long been the same. */
export const rollsProtocol = 32
export const historyProtocol = 12

/** Why a room takes nothing from players between sessions. */
export const viewOnlyText = 'The session has ended. This room is view-only until the DM resumes play.'

export const roomClosedText = 'This room is closed.'
/** A campaign may go on in a new room, or the same one: without this, a closed one reads as the end of the character. */
export const wayBackText = 'To play on with your character, open the next invitation from your DM.'

/** What a device shows that it may act for a seat: the room's code, and the seat's secret. */
export interface SeatCredential {
  code: string
  token: string
}

export interface SeatEntry {
  id: string
  name: string
  role: 'dm' | 'player'
  /** How many commands wait for the end of this seat's turn. */
  pending: number
  /** The player may spend what the party owns together. */
  allowParty: boolean
  /** The player's character. */
  purseId?: string
}

/** Somebody who left, or had to. */
export interface DepartedSeat {
  id: string
  name: string
  status: string
  /** The character that they had. */
  purseId?: string
  /** Lets the one who was sent away come back, once, or whoever left go on with their character on another device. */
  invitation?: string
}

/** One part of a campaign as a seat sees it, named by its content. */
export interface ViewSection {
  /** The hash of its text: equal hashes mean equal texts. */
  h: string
  /** Its size in bytes. */
  b: number
  /** The member of the table that it is, or `journal` and the name of a section there. */
  p: readonly string[]
  /** For a list that is cut: which slice it is, and how many there are. */
  c?: number
  n?: number
}

export interface ViewSections {
  entries: readonly ViewSection[]
  /** The texts that the device doesn't hold yet, as far as they were sent along. */
  data?: Readonly<Record<string, string>>
}

/** The room as one seat sees it. Optional fields are left out, never null: a device refuses the whole answer otherwise. */
export interface RoomResponse {
  code: string
  seatId: string
  revision: number
  /** How many turns have ended. */
  turn: number
  /** Whether this seat may act now. */
  mine: boolean
  live: boolean
  /** Whose turn it is; empty in Live mode. */
  who: string
  purseIds: readonly string[]
  shopIds: readonly string[]
  /** This seat's commands that the room has applied. */
  acknowledged: readonly string[]
  /** Those that it took back with its turn. */
  discarded?: readonly string[]
  seats: readonly SeatEntry[]
  departed?: readonly DepartedSeat[]
  /** The account that the seat belongs to. */
  userId?: string
  /** The session that invitations lead to. */
  sessionId?: string
  /** The play session that runs; empty between sessions. */
  playSession?: string
  campaignName?: string
  /** Between sessions players only look. */
  viewOnly?: boolean
  testMode?: boolean
  encounterActive?: boolean
  /** Whether totals of dice on the table may be typed in. */
  manualAllowed?: boolean
  /** How many characters of accounts wait for the DM to let them in; a player hears of the own ones. */
  waitingImports?: number
  /** The number of the newest roll that this seat may see. */
  rollSeq?: number
  /** This seat's commands that wait for the end of its turn, as JSON. */
  draft: string
  /** What no section supplies. */
  table: Partial<CampaignTable>
  storageWarning?: { totalBytes: number; limit: number }
  /** For the DM of a campaign that has little room left. */
  nearlyFull?: { bytes: number; limit: number }
  viewSections?: ViewSections
  /** Absent: the table has all lines and messages. */
  history?: HistoryHeads
}

/** How a shared campaign fills the room that it has. */
export interface RoomSize {
  bytes: number
  limit: number
  /** By the list that is kept together, such as `holdings` or `journal.world.maps`. */
  stores: readonly { name: string; bytes: number }[]
  /** What players wrote and asked for. */
  shares: readonly FilledShare[]
}

/** A room's encounters, as they were with this revision of its campaign. `next` asks for what follows, if anything does. */
export interface EncountersAnswer {
  revision: number
  encounters: readonly RoomEncounter[]
  next?: { id: string; seq?: number | undefined }
}

/** The lists of which a table may have only the newest part. */
export type HistoryList = 'ledger' | 'notes'

/** What a table lacks: for each list the cursor of the newest page that isn't in it, or null. */
export interface HistoryHeads extends Readonly<Record<HistoryList, string | null>> {
  /** Whoever holds an ended session that was read under another value reads it anew. */
  projection: string | null
}

/** Without its items when the device holds them. */
export type AnsweredPage = Omit<HistoryPage, 'items'> & Partial<Pick<HistoryPage, 'items'>>

/** Earlier pages, or an ended session with some that were asked for ahead; or that it isn't there any more. */
export type HistoryAnswer =
  | { pages: readonly AnsweredPage[] }
  | { report: string; hash: string; value: CampaignReport; next?: readonly CampaignReport[] }
  | { missing: true }

export const unchangedProtocol = 'coinreckon.room.unchanged.v1'

/** The answer to a poll when nothing changed. It has these members and no other. */
export interface UnchangedResponse {
  unchanged: true
  protocol: typeof unchangedProtocol
  code: string
  seatId: string
  userId?: string
  sessionId?: string
  revision: number
  encounterActive: boolean
  rollSeq?: number
}

/** What a new seat gets. */
export interface CreatedRoom extends SeatCredential {
  seatId: string
  sessionId: string
  userId: string
}

export interface RoomLookup {
  /** The characters that somebody may join with. By its classes, a newcomer knows which of several ready-made ones is the wizard. */
  characters: readonly { id: string; name: string; classes?: string }[]
  campaignName?: string
  /** The account that asks is the room's DM. */
  isDm?: true
  /** The character that it plays there already. With another one, somebody joins as a guest. */
  ownId?: string
}

/** What a room says where its player has to decide first whether their notes come along. */
export const notesElsewhere = 'You have private notes from another DM’s room.'

export interface JoinedRoom {
  token: string
  seatId: string
  sessionId: string
  purseIds: readonly string[]
  userId?: string
}

/** What a room's DM lets players do with dice. */
export interface RollPolicy {
  /** Totals of dice on the table may be typed in. */
  manualAllowed: boolean
}

/** What was rolled at the table since a certain roll. */
export interface RollNews {
  /** The number of the newest roll that this seat may see. */
  rollSeq: number
  /** The newest of them, oldest first. */
  rolls: readonly { roll: CharacterRoll }[]
  /** The server's time. */
  now: number
}

/** Of what this seat may not have, nothing tells whether it exists. */
export interface MapAssetAnswer {
  missing?: readonly string[]
  /** The room has the whole file already. */
  complete?: true
  manifest?: MapAssetManifest
  parts?: readonly MapAssetPart[]
}

export interface SectionsAnswer {
  sections: Readonly<Record<string, string>>
  /** The hashes that this seat's view no longer has. */
  missing: readonly string[]
}

/** What a server says to a seat that it gave after the time to which it was set back. */
export const seatSinceBackup =
  'This server was set back to a time before you took your seat. Your seat and all that you did here are kept: ask whoever runs it for its newer data. To go on without, open Multiplayer and press “Disconnect with recovery copy”.'

/** What a device says where a server answers that never gave the seat. */
export const seatOfOtherServer =
  'Another server answers at this address, or one without its data: it doesn’t know this room. Your seat and all that you did here are kept until the right one is back. Ask whoever runs it.'

/** Whether a room's error means that the server at its address lacks the room, which is no matter of the connection. */
export const isLostRoom = (error: string) => error === seatSinceBackup || error === seatOfOtherServer
