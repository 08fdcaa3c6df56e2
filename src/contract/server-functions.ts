import type { CharacterRoll, RollLogPage } from '#model/records/characters/character-roll.ts'
import type { MapCombatHud, MapCombatOrder } from '#model/records/world/map-combat.ts'
import type { PlayerBarterQuote } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import type { MapSignals } from './maps/map-ping.ts'
import { type Open5eResults, open5eQuerySchema } from './open-rules/open5e-search.ts'
import { type Operations, reads, takes } from './operation.ts'
import type { ReadMarks } from './rooms/read-marks.ts'
import type {
  CreatedRoom,
  EncountersAnswer,
  HistoryAnswer,
  JoinedRoom,
  RollNews,
  MapAssetAnswer,
  RollPolicy,
  RoomLookup,
  RoomResponse,
  RoomSize,
  SectionsAnswer,
  UnchangedResponse,
} from './rooms/room-answers.ts'
import { roomInputs } from './rooms/room-inputs.ts'

const million = 1_000_000

/**
 * What a page asks of the server, mostly of a shared room, each in one line. The server's answers, in server/rooms/ and
 * server/open-rules/, have the same names.
 */
export const serverFunctions = {
  createCloudRoom: takes(roomInputs.create, 64 * million).answers<CreatedRoom>(),
  lookupCloudRoom: takes(roomInputs.lookup).answers<RoomLookup>(),
  joinCloudRoom: takes(roomInputs.join).answers<JoinedRoom>(),
  readCloudRoom: takes(roomInputs.read).answers<RoomResponse>(),
  pollCloudRoom: takes(roomInputs.poll).answers<RoomResponse | UnchangedResponse>(),
  readCloudRoomSections: takes(roomInputs.sections).answers<SectionsAnswer>(),
  readCloudRoomHistory: takes(roomInputs.history).answers<HistoryAnswer>(),
  /** `kept`: the room has it now, with its pictures; otherwise the campaign names no such session any more. */
  sendCloudSession: takes(roomInputs.session, 64 * million).answers<{ kept: boolean }>(),
  giveUpCloudSessions: takes(roomInputs.giveUp).answers<null>(),
  /** What takes the room that the campaign has, for its DM. */
  readCloudRoomSize: takes(roomInputs.size).answers<RoomSize>(),
  /** What the DM's copies of a campaign have beside its table. */
  readCloudEncounters: takes(roomInputs.encounters).answers<EncountersAnswer>(),
  submitCloudBatch: takes(roomInputs.submit, 16 * million).answers<RoomResponse>(),
  setCloudRoomMode: takes(roomInputs.mode).answers<RoomResponse>(),
  renameCloudRoom: takes(roomInputs.rename).answers<RoomResponse>(),
  skipCloudTurn: takes(roomInputs.skip).answers<RoomResponse>(),
  actOnCloudSeat: takes(roomInputs.seat).answers<RoomResponse | null>(),
  closeCloudRoom: takes(roomInputs.close).answers<null>(),
  readCloudRolls: takes(roomInputs.rolls).answers<RollNews>(),
  /** Whether notices can reach somebody whose page is closed. */
  readCloudPushConfig: takes(roomInputs.pushConfig).answers<{ available: boolean; publicKey: string }>(),
  setCloudPushSubscription: takes(roomInputs.pushSubscription).answers<null>(),
  rollCampaignCharacter: takes(roomInputs.roll).answers<CharacterRoll | RollLogPage | RollPolicy>(),
  requestCloudMapAssets: takes(roomInputs.mapAssets).answers<MapAssetAnswer>(),
  /** Whose turn it is in the fight on a map, as the seat may know it; null where it sees none. */
  readMapCombatOrder: takes(roomInputs.mapCombat).answers<MapCombatOrder | null>(),
  readMapCombatPresentation: takes(roomInputs.mapCombat).answers<MapCombatHud | null>(),
  /** What an NPC would make of an offer, as far as players may know. */
  quoteCloudNpcBarter: takes(roomInputs.npcOffer).answers<PlayerBarterQuote>(),
  requestCloudMapSignals: takes(roomInputs.mapSignals).answers<MapSignals>(),
  /** How far the seat has read the chat on all of its devices. */
  shareCloudReadMarks: takes(roomInputs.readMarks, 100_000).answers<ReadMarks>(),
  searchOpen5e: reads(open5eQuerySchema).answers<Open5eResults>(),
  /** The same for a seat, as far as its DM lets it. */
  searchScopedOpen5e: takes(roomInputs.rulesSearch).answers<Open5eResults>(),
} satisfies Operations

export type ServerFunctions = typeof serverFunctions
