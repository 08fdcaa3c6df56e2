import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { createGzip } from 'node:zlib'
import type { Kysely } from 'kysely'
import { appVersion } from '#contract/app-version.ts'
import { partCount, partsAtOnce } from '#contract/maps/map-asset.ts'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { must } from '#model/base/refusal.ts'
import type { NamedFile } from '#model/records/world/map-media.ts'
import { reportShortener } from '#model/rules/journal/shortened-reports.ts'
import { campaignOnDevice, type RoomEncounter } from '#model/rules/encounters/room-encounter.ts'
import type { Schema } from '../../database/schema.ts'
import { readAllEncounters } from '../../rooms/kept-encounters.ts'
import { readSession } from '../../rooms/read-history.ts'
import { viewOf } from '../../rooms/seat-view.ts'
import type { Seat } from '../../rooms/room.ts'
import { readMapAssetManifest, readMapAssetParts } from '../../rooms/store/map-assets.ts'
import { OpenRooms } from '../../rooms/store/open-rooms.ts'
import { withImages, withImagesInText } from '../../rooms/store/room-images.ts'
import { mediaOwner } from '../../rooms/store/space-of-account.ts'
import type { StoredRoom } from '../../rooms/store/stored-room.ts'
import { type NewCopy, writeCopy } from './kept-copies.ts'
import { copyMedia } from './account-media.ts'
import { namedMedia } from './named-media.ts'
import { copiedPlayMark, readRecovery, type RoomRecovery } from './room-recovery.ts'

/*
 * A room as a device's backup. Its ended sessions are read, written and packed one after the other: all of them at once
 * are more text than memory has room for.
 */

/** Browsers hold no text of more than some 530 million characters, and a locked backup takes a third more than a plain one. */
const mostCharacters = 380_000_000

const noFile =
  'The file of a map in this campaign is missing on the server. Open the campaign on the device that has the map, then try again.'

interface PackedRoom {
  packed: Uint8Array<ArrayBuffer>
  media: readonly NamedFile[]
}

interface OpenRoom {
  room: StoredRoom
  /** Of whoever runs it. */
  seat: Seat
  /** What they call it; empty where nobody named it. */
  campaignName: string
}

async function openRoom(db: Kysely<Schema>, code: string, seatId: string): Promise<OpenRoom> {
  const room = await new OpenRooms(db).read(code, 0)
  const seat = room.seats.find(({ id }) => id === seatId)
  if (!seat) throw new Error('A seat is gone.')
  const listed = await db
    .selectFrom('membership')
    .select('name')
    .where('userId', '=', seat.userId)
    .where('code', '=', code)
    .executeTakeFirst()
  return { room, seat, campaignName: listed?.name || room.campaignName }
}

/** The whole campaign with the files of its maps. */
export async function exportRoom(
  db: Kysely<Schema>,
  { code, seatId }: { code: string; seatId: string },
): Promise<Uint8Array<ArrayBuffer>> {
  const awards = async () => {
    const awarded = db.selectFrom('encounter').select(['id', 'award']).where('code', '=', code).where('award', '<>', '')
    return JSON.stringify(await awarded.orderBy('id').execute())
  }
  const before = await awards()
  const opened = await openRoom(db, code, seatId)
  const encounters = await readAllEncounters(db, code)
  // What was handed out meanwhile is missing in the campaign, or would be handed out again.
  if (before !== (await awards())) return exportRoom(db, { code, seatId })
  return (await packRoom(db, opened, { encounters })).packed
}

/** Writes the copy that is left of a room, and gives its account the files of its maps. Nobody sees it yet. */
export async function copyRoom(
  db: Kysely<Schema>,
  { code, seatId, ...copy }: NewCopy & { code: string; seatId: string },
): Promise<{ id: string; media: readonly NamedFile[]; playMark: string }> {
  const opened = await openRoom(db, code, seatId)
  const recovery = await readRecovery(db, opened)
  const { packed, media } = await packRoom(db, opened, { recovery })
  await copyMedia(db, { from: code, to: mediaOwner(copy.userId) }, media)
  const name = opened.campaignName || sharedCampaignLabel(code)
  const id = await writeCopy(db, { ...copy, name, sharedRecovery: true }, packed)
  return { id, media, playMark: copiedPlayMark(recovery) }
}

async function packRoom(
  db: Kysely<Schema>,
  { room, seat, campaignName }: OpenRoom,
  { recovery, encounters = [] }: { recovery?: RoomRecovery; encounters?: readonly RoomEncounter[] },
): Promise<PackedRoom> {
  const { table, encounters: localEncounters } = campaignOnDevice(viewOf(room, seat), encounters)
  const { realm, journal, ...lists } = await withImages(db, room.code, table)
  const { reports = [], ...sections } = journal
  const media = new Map<string, NamedFile>()
  const note = (named: readonly NamedFile[]) => {
    for (const file of named) media.set(file.id, file)
  }
  note(namedMedia({ journal: sections }))

  const shortened = reportShortener()
  async function* sessions() {
    for (const { id } of reports) {
      const report = room.table.journal.reports?.find((each) => each.id === id)
      // Whoever deletes the room before everything has arrived keeps the rest on the device that was sending it.
      if (!report || (report.awaited && recovery)) continue
      const read = await readSession(db, { room, seat, report })
      // Only its name is left, and no device takes a backup with such a session.
      if (read.error !== undefined) continue
      const snapshot = await withImagesInText(db, room.code, read.snapshot)
      note(namedMedia({ journal: { reports: [{ snapshot }] } }))
      yield JSON.stringify(shortened({ ...read, snapshot }))
    }
  }
  async function* files() {
    for (const file of media.values()) {
      const manifest = await readMapAssetManifest(db, room.code, file.id)
      must(manifest?.sha256 === file.sha256, noFile)
      yield joined(`{"manifest":${JSON.stringify(manifest)},"parts":[`, partsOf(file.id, manifest.bytes), ']}')
    }
  }
  async function* partsOf(assetId: string, bytes: number) {
    for (let from = 0; from < partCount(bytes); from += partsAtOnce)
      for (const part of await readMapAssetParts(db, room.code, { assetId, from, count: partsAtOnce }))
        yield JSON.stringify(part)
  }
  async function* whole() {
    const head = { kind: 'velto', version: 2, exportedAt: Date.now(), appVersion, books: [], articles: [], lexicon: [] }
    const named = { ...head, ...(campaignName && { campaignName }) }
    const rest = { ...named, ...lists, localEncounters, settings: realm, campaignRecovery: recovery }
    yield `{"payload":${opened(rest)}"journal":${opened(sections)}"reports":[`
    yield* joined('', sessions(), ']}')
    if (!recovery && media.size > 0) yield* joined(',"mapAssets":[', files(), ']')
    yield '}}'
  }
  const packed = await pack(whole())
  return { packed, media: [...media.values()] }
}

/** A record as JSON that waits for one more member. */
function opened(record: object): string {
  const text = JSON.stringify(record).slice(0, -1)
  return text === '{' ? text : `${text},`
}

type Piece = string | AsyncIterable<string>

/** The entries of a JSON list, with what stands around them. */
async function* joined(before: string, entries: AsyncIterable<Piece>, after: string): AsyncIterable<string> {
  let between = before
  for await (const entry of entries) {
    yield between
    if (typeof entry === 'string') yield entry
    else yield* entry
    between = ','
  }
  if (between === before) yield before
  yield after
}

async function pack(pieces: AsyncIterable<string>): Promise<Uint8Array<ArrayBuffer>> {
  let length = 0
  async function* counted() {
    for await (const piece of pieces) {
      length += piece.length
      must(
        length <= mostCharacters,
        'This campaign is too large for one backup here. Open it and download it there: Settings → Device backups.',
      )
      yield piece
    }
  }
  return pipeline(counted(), createGzip(), (packed) => buffer(packed))
}
