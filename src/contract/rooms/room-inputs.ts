import { rollRequestSchema } from '#model/records/characters/character-roll.ts'
import { counter, id } from '#model/records/fields.ts'
import { tradeSideSchema } from '#model/records/npcs/barter-trade.ts'
import { z } from '#model/base/schema.ts'
import { isInvisible } from '#model/base/text.ts'
import { historyProtocol, rollsProtocol, tabletopProtocol } from './room-answers.ts'
import { mapAssetManifestSchema, mapAssetPartSchema, partsAtOnce } from '../maps/map-asset.ts'
import { sentPingSchema } from '../maps/map-ping.ts'
import { otherVersion } from '../app-version.ts'
import { open5eQuerySchema } from '../open-rules/open5e-search.ts'

/** What a page may send to a shared room. Which rights it has, the room decides from the seat alone. */

/** How many section hashes a request may carry. */
export const sectionHashLimit = 4000

/** How many ended sessions may be asked for ahead. */
export const mostSessionsAhead = 30

const code = z.string().max(12)
const sessionId = z.string().max(150).optional()
const hashes = z.array(z.string().max(64)).max(sectionHashLimit)

/** Pages and their server are of one version, but for a page that was open all night. */
const protocol = (...known: number[]) => z.literal(known, otherVersion)

/** The seat that asks. */
export const seat = z.object({ code, token: z.string().max(400) })

/** The same, for what answers with the room: the sections that the device holds needn't be sent again. */
const asked = seat.extend({
  tabletopProtocol: protocol(tabletopProtocol),
  fieldsKnown: counter.optional(),
  viewSections: hashes.optional(),
})

const assetId = id
const mapAssetRequest = z.discriminatedUnion('action', [
  /** Which files the campaign names and the room lacks. */
  z.object({ action: z.literal('missing') }),
  z.object({ action: z.literal('begin'), manifest: mapAssetManifestSchema }),
  z.object({ action: z.literal('parts'), assetId, parts: z.array(mapAssetPartSchema).min(1).max(partsAtOnce) }),
  z.object({ action: z.literal('complete'), assetId }),
  z.object({ action: z.literal('manifest'), assetId, mapId: id }),
  z.object({
    action: z.literal('read'),
    assetId,
    mapId: id,
    from: counter,
    count: z.int().min(1).max(partsAtOnce),
  }),
])

export type MapAssetRequest = z.infer<typeof mapAssetRequest>

/** What a player is called at the table. */
const playerName = z
  .string()
  .trim()
  .min(1, 'Enter your name.')
  .max(80, 'A name has at most 80 characters.')
  .refine((name) => !isInvisible(name), 'Enter your name.')

/** The secrets of seats that this browser had with the character under that name, here and in other rooms, between spaces. */
const earlier = z.string().max(4000).optional()

/**
 * What becomes of private notes that were written under another DM: whoever leads a room can let somebody else into a seat
 * there. Pages from before an update don't ask, and bring them.
 */
const notes = z.enum(['ask', 'bring', 'leave']).optional()

/** A campaign and its commands are checked by the model, which has the sentences for them. */
const commands = z.array(z.unknown()).max(500, 'Send at most 500 actions at once.')

export const roomInputs = {
  create: z.object({
    name: z.string().trim().min(1).max(80),
    table: z.unknown(),
    campaignName: z.string().trim().max(60).optional(),
    /** Whether everybody may make changes from the start: a line that breaks now couldn't say so afterwards. */
    live: z.boolean().optional(),
    /** Those of the device that aren't done, as it keeps them. */
    encounters: z.array(z.unknown()).optional(),
  }),
  lookup: z.object({ code, sessionId }),
  join: z.object({
    code,
    purseId: id,
    name: playerName,
    invitation: z.string().max(400).optional(),
    earlier,
    notes,
    sessionId,
  }),
  /** 10 and 3 ask for the campaign in one piece. */
  read: asked.extend({ tabletopProtocol: protocol(tabletopProtocol, 10, 3), unsectioned: z.boolean().optional() }),
  poll: asked.extend({ knownRevision: counter, knownSeatId: z.string().max(150), watchRolls: z.boolean().optional() }),
  sections: asked.omit({ viewSections: true }).extend({ hashes }),
  size: seat,
  /** Encounters after the one named, or its rolls after that number. */
  encounters: seat.extend({ after: z.object({ id, seq: counter.optional() }).optional() }),
  /** A page of earlier lines or messages, with older ones; or an ended session. */
  history: z.union([
    seat.extend({
      tabletopProtocol: protocol(historyProtocol),
      list: z.enum(['ledger', 'notes']),
      before: z.string().max(64),
      held: z.array(z.string().max(64)).max(512),
      bulk: z.boolean().optional(),
    }),
    seat.extend({
      tabletopProtocol: protocol(historyProtocol),
      report: id,
      /** Those that are asked for next: a few come along. */
      next: z.array(id).max(mostSessionsAhead).optional(),
    }),
  ]),
  /** The text of an ended session that the room still lacks, packed with gzip, as base64. */
  session: seat.extend({ report: id, packed: z.string() }),
  giveUp: seat,
  submit: asked.extend({
    batchId: id,
    commands,
    /** How many milliseconds ago each command was done, where one had to wait. */
    ages: z.array(z.number().min(0)).max(500).optional(),
    endTurn: z.boolean().optional(),
    stage: z.literal(true).optional(),
  }),
  mode: asked.extend({ live: z.boolean() }),
  rename: asked.extend({ campaignName: z.string().trim().min(1).max(60) }),
  seat: asked.extend({
    action: z.enum(['invite', 'start', 'permission', 'kick', 'ban', 'release', 'discard', 'rename', 'leave']),
    seatId: id,
    allowParty: z.boolean().optional(),
    /** Whoever takes a released character next is the one who played it until now. */
    isSamePlayer: z.boolean().optional(),
    name: playerName.optional(),
    earlier,
    notes,
  }),
  /** The turn that the DM saw: one that has ended meanwhile needs no end. */
  skip: asked.extend({ turn: counter.optional() }),
  /** Rolls since the one with that number. */
  rolls: seat.extend({ tabletopProtocol: protocol(rollsProtocol), after: counter }),
  /** Whether totals may be typed in, a page of a character's log or of the whole campaign's, or a roll. */
  roll: z.union([
    seat.extend({ purseId: id, policy: z.literal(true) }),
    seat.extend({ purseId: id.optional(), log: z.literal(true), before: counter.optional() }),
    seat.extend({ purseId: id, ...rollRequestSchema.shape }),
  ]),
  pushConfig: seat,
  pushSubscription: seat.extend({ endpoint: z.string().max(2000), enabled: z.boolean() }),
  /** Sends the file of a map, or asks for one. */
  mapAssets: seat.extend({ request: mapAssetRequest }),
  /** Asks how the fight on a map goes. */
  mapCombat: seat.extend({
    mapId: id,
    /** Whether the page knows of the dead: those from before an update refuse a whole order that tells of them. */
    fallen: z.literal(true).optional(),
  }),
  /** Asks for the pings on a map, and adds one. */
  mapSignals: seat.extend({ mapId: id, ping: sentPingSchema.optional() }),
  /** How far the seat has read the chat and the quests on this device. */
  readMarks: seat.extend({
    marks: z.record(id, z.object({ at: z.number(), ids: z.array(id).max(1000).readonly() })).readonly(),
  }),
  /** An offer to an NPC, as it lies on the table. */
  npcOffer: seat.extend({
    offer: z.object({ npcId: id, purseId: id, give: tradeSideSchema, ask: tradeSideSchema }),
  }),
  rulesSearch: open5eQuerySchema.extend({ campaign: seat }),
  close: seat.extend({ keepOnline: z.literal(true).optional(), revision: counter.optional() }),
}

/** What such a request brings, once it is read. */
export type RoomInput<Name extends keyof typeof roomInputs> = z.output<(typeof roomInputs)[Name]>
