import { toBase64 } from '#contract/base64.ts'
import { ServerRefusal } from '#contract/call-server.ts'
import { sha256Hex } from '#contract/cryptography.ts'
import { changeMapImages, isRoomImageData, roomImageRef } from '#contract/rooms/room-images.ts'
import { parseValue } from '#platform/device-values.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { readSnapshotIn, wholeReport } from '#storage/db/report-snapshots.ts'
import { getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { readRoomSeat, type RoomSeat, roomSeatKey } from '#storage/device/room/room-seat.ts'
import { isShut } from '#storage/device/whose.ts'
import { type History, historyOf, tellHistory } from '../history/held-history.ts'
import { sendSession } from './ask-room.ts'
import { shareMaps } from './share-maps.ts'

type Lacking = History['lacking'][number]

let isSharing = false

/** What this page needn't send again: the room took it or refused it, or this device doesn't have it. */
const settled = new Set<string>()
const refusals = new Map<string, number>()
const mostRefusals = 3

/**
 * Gives the room the ended sessions that it lacks, one by one and packed, while people play. Whatever ends this, such as
 * a closed page, the room tells what is still missing, and the next poll goes on with it.
 */
export async function shareSessions(): Promise<void> {
  const seat = readRoomSeat()
  const history = historyOf()
  const wanted = history.lacking.filter(({ id }) => !settled.has(`${seat?.code} ${id}`))
  if (isSharing || seat?.role !== 'dm' || wanted.length === 0) return
  isSharing = true
  try {
    await sendAll(seat, history, wanted)
  } catch (error) {
    history.sendError =
      error instanceof ServerRefusal ? error.message : 'The connection broke. They go on by themselves when it is back.'
  } finally {
    isSharing = false
    tellHistory()
  }
}

const lockName = () => `${roomSeatKey()}.sessions`
let isHeldBack = false

/** Does something while no more of them go to the room: each changes it. One that is under way arrives before. */
export async function withoutSharing(action: () => Promise<void>): Promise<void> {
  const locks = globalThis.navigator?.locks
  isHeldBack = true
  try {
    await (locks ? locks.request(lockName(), action) : action())
  } finally {
    isHeldBack = false
  }
}

/** All windows of this device have the same to send. Gives whether it was this one's turn. */
async function inOneWindow(send: () => Promise<void>): Promise<boolean> {
  const sendIf = async (isFree: boolean) => {
    if (isFree) await send()
    return isFree
  }
  const locks = globalThis.navigator?.locks
  if (isHeldBack || !locks) return sendIf(!isHeldBack)
  return locks.request(lockName(), { ifAvailable: true }, (lock) => sendIf(lock !== null))
}

async function sendAll({ code, token }: RoomSeat, history: History, wanted: readonly Lacking[]): Promise<void> {
  let isAnySent = false
  const pictures = new SentPictures()
  // The latest evening is asked for most.
  for (const session of wanted.toSorted((a, b) => b.at - a.at)) {
    const { id } = session
    const snapshot = await findSnapshot(session)
    if (historyOf() !== history || readRoomSeat()?.token !== token) return
    if (snapshot !== undefined) {
      const sendOne = async () => {
        const text = pictures.withoutSent(snapshot)
        const { kept } = await send({ code, token, report: id, packed: await packed(text) })
        if (kept) await pictures.noteSent()
      }
      if (!(await inOneWindow(sendOne))) return
      isAnySent = true
      history.sendError = null
      history.awaited = history.awaited.filter((each) => each !== id)
      tellHistory()
    }
    settled.add(`${code} ${id}`)
  }
  // Only now does the room know which files their maps name.
  if (isAnySent) await shareMaps()
}

async function send(session: Parameters<typeof sendSession>[0]): ReturnType<typeof sendSession> {
  const key = `${session.code} ${session.report}`
  try {
    return await sendSession(session)
  } catch (error) {
    // A lost line is no reason to give up; a room that says no may only have been busy.
    if (error instanceof ServerRefusal) refusals.set(key, (refusals.get(key) ?? 0) + 1)
    if (refusals.get(key) === mostRefusals) settled.add(key)
    throw error
  }
}

/** Each session has the pictures of all maps of its time. The room keeps them once, and gets them once. */
class SentPictures {
  /** What the room calls them. */
  readonly #refs = new Map<string, string>()
  readonly #underWay = new Set<string>()

  /** The text with names in the place of the pictures that the room has by now. */
  withoutSent(snapshot: string): string {
    this.#underWay.clear()
    if (!snapshot.includes('"data:image/')) return snapshot
    const nameSent = (image: string) => {
      const ref = this.#refs.get(image)
      if (ref === undefined && isRoomImageData(image)) this.#underWay.add(image)
      return ref ?? image
    }
    const table = parseValue(snapshot)
    return table === undefined ? snapshot : JSON.stringify(changeMapImages(table, nameSent))
  }

  async noteSent(): Promise<void> {
    for (const image of this.#underWay) this.#refs.set(image, roomImageRef(await sha256Hex(image)))
  }
}

async function packed(snapshot: string): Promise<string> {
  const { packedText } = await import('#platform/json-blob.ts')
  return toBase64(new Uint8Array(await (await packedText(new Blob([snapshot]))).arrayBuffer()))
}

/**
 * The open campaign has it, or another one of this device: in earlier versions, whoever took up the room in My account went
 * on in a new copy.
 */
async function findSnapshot({ id, at }: Lacking): Promise<string | undefined> {
  const isWanted = (report: Lacking) => report.id === id && report.at === at
  const named = (await readCampaign()).journal.reports?.find(isWanted)
  const own = named && (await wholeReport(named))
  if (own?.snapshot.startsWith('{') && own.error === undefined) return own.snapshot
  const { campaigns, active } = getCampaignRegistry()
  for (const { id: campaignId, db } of campaigns) {
    if (campaignId === active.id || isShut(campaignId)) continue
    // One that can't be opened is no reason to keep back what others have.
    const snapshot = await readSnapshotIn(db, isWanted).catch(() => undefined)
    if (snapshot?.startsWith('{')) return snapshot
  }
  return undefined
}
