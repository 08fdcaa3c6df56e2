import { type RoomResponse, type UnchangedResponse, unchangedProtocol } from '#contract/rooms/room-answers.ts'
import { otherVersion } from '#contract/app-version.ts'
import { Refusal, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { type Command, commandSchema } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { validateRoomTable } from '#model/view/room-table.ts'
import { isOfEarlierBuild } from '#platform/other-build.ts'
import {
  incompleteRoomResponseMessage,
  isMemberEntry,
  isPlainRecord,
  isSeatEntry,
} from '#storage/device/room/answer-checks.ts'

/** A room's answer that this device can rely on. */
export interface RoomAnswer {
  remote: Omit<RoomResponse, 'table'> & { table: CampaignTable }
  /** What this seat did and the room holds until the turn ends. */
  draft: readonly Command[]
}

const id = z.string().min(1)
const ids = z.array(id)
const count = z.int().min(0)
const text = z.string().optional()
const flag = z.boolean().optional()
const list = z.custom(Array.isArray)

const answerSchema = z.object({
  code: id,
  seatId: id,
  revision: count,
  turn: count,
  mine: z.boolean(),
  live: z.boolean(),
  who: z.string(),
  purseIds: ids,
  shopIds: ids,
  acknowledged: ids,
  discarded: ids.optional(),
  seats: z.array(z.custom(isSeatEntry)),
  departed: z.array(z.custom(isMemberEntry)).optional(),
  userId: text,
  sessionId: text,
  playSession: text,
  campaignName: text,
  viewOnly: flag,
  testMode: flag,
  encounterActive: flag,
  manualAllowed: flag,
  waitingImports: count.optional(),
  rollSeq: count.optional(),
  draft: z.string(),
  table: z.object({ listings: list, loans: list, sheets: list, notes: list, handouts: list.optional() }),
})

/** Reads a room's answer. One fault refuses all of it: half a campaign would be written over the whole one. */
function validateRoomResponse(answer: unknown): RoomAnswer {
  return soundOrRefuse(() => {
    if (!isPlainRecord(answer) || !answerSchema.safeParse(answer).success) return undefined
    const response = answer as unknown as RoomResponse
    const table = validateRoomTable(response.table)
    const draft = z.array(commandSchema).parse(JSON.parse(response.draft))
    return table && { remote: { ...response, table }, draft }
  })
}

/** The same. What a page can't read that was open while its server was updated, it can once it is loaded anew. */
export async function readRoomResponse(answer: unknown): Promise<RoomAnswer> {
  try {
    return validateRoomResponse(answer)
  } catch (error) {
    throw (await isOfEarlierBuild()) ? new Refusal(otherVersion) : error
  }
}

const unchangedSchema = z.object({
  unchanged: z.literal(true),
  protocol: z.literal(unchangedProtocol),
  code: id,
  seatId: id,
  userId: text,
  sessionId: text,
  revision: count,
  encounterActive: z.boolean(),
  rollSeq: count.optional(),
})

/** What the answer that nothing changed has to agree with. */
type KnownRoom = Pick<UnchangedResponse, 'code' | 'seatId' | 'revision' | 'userId' | 'sessionId'>

export function validateUnchangedResponse(answer: unknown, known: KnownRoom): UnchangedResponse {
  return soundOrRefuse(() => {
    const response = unchangedSchema.parse(answer)
    const names = ['code', 'seatId', 'revision', 'userId', 'sessionId'] as const
    return names.every((name) => response[name] === known[name]) ? response : undefined
  })
}

function soundOrRefuse<T>(read: () => T | null | undefined): T {
  let found
  try {
    found = read()
  } catch {
    // Told below.
  }
  return found ?? refuse(incompleteRoomResponseMessage)
}
