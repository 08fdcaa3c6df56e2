import type { ExpressionBuilder, Kysely } from 'kysely'
import {
  type MapAssetManifest,
  type MapAssetPart,
  partCount,
  partLength,
  verifyMapAsset,
} from '#contract/maps/map-asset.ts'
import type { MapAssetAnswer } from '#contract/rooms/room-answers.ts'
import { listChange } from '#model/base/list-change.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { mediaInText, mediaOfMap, type NamedFile } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { assertDiskSpace } from '../../database/disk-space.ts'
import { assertSpace } from '../../database/growth.ts'
import { inParts } from '../../database/in-parts.ts'
import type { Schema } from '../../database/schema.ts'
import { FewAtATime } from '../../few-at-a-time.ts'

/** A device sends a file before a map names it, and in a game by turns the map may follow much later. */
const sentTime = 24 * 60 * 60_000

/** A device may still fetch what an earlier answer named. */
const fetchTime = 10 * 60_000

const unannounced = 'This map’s file was not announced. Choose it again.'

const assetOf = (db: Kysely<Schema>, code: string, id: string) =>
  db.selectFrom('mapAsset').where('code', '=', code).where('id', '=', id)

/**
 * Makes ready for the parts of a file; of one that is here already, nothing is needed. `admit` may refuse what would be
 * stored anew.
 */
export async function beginMapAsset(
  db: Kysely<Schema>,
  code: string,
  manifest: MapAssetManifest,
  admit?: (bytes: number) => Promise<void>,
): Promise<MapAssetAnswer> {
  const { id, sha256, bytes } = manifest
  const keptUntil = Date.now() + sentTime
  // First of all: cleaning up may be about to delete it.
  await db
    .updateTable('mapAsset')
    .set({ keptUntil })
    .where('code', '=', code)
    .where('id', '=', id)
    .where('keptUntil', '>', 0)
    .execute()
  const known = await assetOf(db, code, id).select(['sha256', 'complete', 'bytes']).executeTakeFirst()
  must(!known || known.sha256 === sha256, 'This map’s file is another one than before. Choose it again.')
  if (known?.complete) return { complete: true }
  await assertSpace(db, 'mapAsset', { code }, { bytes, besides: { id } })
  await admit?.(bytes - (known?.bytes ?? 0))
  const sent = { manifest: JSON.stringify(manifest), bytes }
  await db
    .insertInto('mapAsset')
    .values({ code, id, sha256, ...sent, complete: 0, keptUntil, archived: 0 })
    .onConflict((conflict) => conflict.columns(['code', 'id']).doUpdateSet(sent))
    .execute()
  return {}
}

export async function saveMapAssetParts(
  db: Kysely<Schema>,
  code: string,
  { assetId, parts }: { assetId: string; parts: readonly MapAssetPart[] },
): Promise<void> {
  const asset = await assetOf(db, code, assetId).select(['bytes', 'complete']).executeTakeFirst()
  must(asset?.bytes, unannounced)
  // An answer was lost, and the device sends them once more.
  if (asset.complete) return
  must(
    parts.every(({ index, base64 }) => base64.length === partLength(asset.bytes, index)),
    'This part of a map’s file has the wrong length.',
  )
  // Many files may have been announced while there was room for one.
  await assertDiskSpace(db)
  const insert = db
    .insertInto('mapAssetPart')
    .values(parts.map(({ index, base64 }) => ({ code, assetId, place: index, text: base64 })))
  await insert
    .onConflict((conflict) =>
      conflict.columns(['code', 'assetId', 'place']).doUpdateSet((value) => ({ text: value.ref('excluded.text') })),
    )
    .execute()
}

/** A whole file is in memory while it is looked at: one at a time, and rooms take turns. */
const verifications = new FewAtATime(1)

export async function completeMapAsset(db: Kysely<Schema>, code: string, assetId: string): Promise<void> {
  const asset = await assetOf(db, code, assetId).select(['bytes', 'sha256', 'complete']).executeTakeFirst()
  must(asset?.bytes, unannounced)
  if (asset.complete) return
  await verifications.run(code, async () => {
    const parts = await readMapAssetParts(db, code, { assetId, from: 0, count: partCount(asset.bytes) })
    await verifyMapAsset({ manifest: asset, parts })
  })
  await db.updateTable('mapAsset').set({ complete: 1 }).where('code', '=', code).where('id', '=', assetId).execute()
}

export async function readMapAssetManifest(
  db: Kysely<Schema>,
  code: string,
  assetId: string,
): Promise<MapAssetManifest | undefined> {
  const asset = await assetOf(db, code, assetId).select('manifest').where('complete', '=', 1).executeTakeFirst()
  return asset && (JSON.parse(asset.manifest) as MapAssetManifest)
}

export async function readMapAssetParts(
  db: Kysely<Schema>,
  code: string,
  { assetId, from, count }: { assetId: string; from: number; count: number },
): Promise<MapAssetPart[]> {
  const parts = await db
    .selectFrom('mapAssetPart')
    .select(['place', 'text'])
    .where('code', '=', code)
    .where('assetId', '=', assetId)
    .where('place', '>=', from)
    .where('place', '<', from + count)
    .orderBy('place')
    .execute()
  return parts.map(({ place, text }) => ({ index: place, base64: text }))
}

/** Those that a map or an ended session names, and no device has sent. */
export async function missingMapAssets(db: Kysely<Schema>, code: string): Promise<string[]> {
  const missing = db.selectFrom('mapAsset').select('id').where('code', '=', code).where('complete', '=', 0)
  const named = missing.where((is) => is.or([is('keptUntil', '=', 0), is('archived', '=', 1)]))
  return (await named.execute()).map(({ id }) => id)
}

interface ChangedMaps {
  before: CampaignTable | undefined
  after: CampaignTable
  /** The texts of sessions that have just ended. */
  archives: Iterable<string>
}

const noMaps: readonly MapRecord[] = []
const mapsOf = (table: CampaignTable | undefined) => table?.journal.world?.maps ?? noMaps

/** Notes which files the campaign names from now on, and which no longer: whether they are here yet doesn't matter. */
export async function noteMapAssets(
  db: Kysely<Schema>,
  code: string,
  { before, after, archives }: ChangedMaps,
): Promise<void> {
  const { added, removed } = listChange(mapsOf(before), mapsOf(after))
  const [was, is] = [removed.flatMap(mediaOfMap), added.flatMap(mediaOfMap)]
  const without = (media: readonly NamedFile[], others: readonly NamedFile[]) => {
    const ids = new Set(others.map(({ id }) => id))
    return media.filter(({ id }) => !ids.has(id))
  }
  await noteMedia(db, code, without(is, was), { keptUntil: 0 })
  const archived = Array.from(archives, mediaInText).flat()
  await noteMedia(db, code, archived, { archived: 1 })
  const left = without(was, is)
  if (left.length === 0) return
  const gone = without(left, mapsOf(after).flatMap(mediaOfMap))
  await noteMedia(db, code, gone, { keptUntil: Date.now() + fetchTime })
}

async function noteMedia(
  db: Kysely<Schema>,
  code: string,
  media: readonly NamedFile[],
  fields: Partial<Pick<Schema['mapAsset'], 'keptUntil' | 'archived'>>,
): Promise<void> {
  const unsent = { manifest: '', bytes: 0, complete: 0, keptUntil: Date.now() + fetchTime, archived: 0 } as const
  const rows = Array.from(
    new Map(media.map(({ id, sha256 }) => [id, { code, id, sha256, ...unsent, ...fields }])).values(),
  )
  for (const some of inParts(rows)) {
    const insert = db.insertInto('mapAsset').values(some)
    await insert.onConflict((conflict) => conflict.columns(['code', 'id']).doUpdateSet(fields)).execute()
  }
  // Maps may name files that nobody ever sends.
  if (rows.length > 0) await assertSpace(db, 'mapAsset', { code }, { rows: 0 })
}

/** Deletes a file that neither a map nor an ended session names. */
export async function deleteUnusedMapAsset(db: Kysely<Schema>): Promise<boolean> {
  const isUnused = (is: ExpressionBuilder<Schema, 'mapAsset'>) =>
    is.and([is('keptUntil', '>', 0), is('keptUntil', '<', Date.now()), is('archived', '=', 0)])
  const unused = await db.selectFrom('mapAsset').select(['code', 'id']).where(isUnused).limit(1).executeTakeFirst()
  if (!unused) return false
  const { code, id } = unused
  await db.transaction().execute(async (transaction) => {
    const asset = transaction.deleteFrom('mapAsset').where('code', '=', code).where('id', '=', id)
    // A map may have got it back at this moment.
    const { numDeletedRows } = await asset.where(isUnused).executeTakeFirstOrThrow()
    if (numDeletedRows > 0n)
      await transaction.deleteFrom('mapAssetPart').where('code', '=', code).where('assetId', '=', id).execute()
  })
  return true
}
