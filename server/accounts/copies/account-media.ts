import type { Kysely, Transaction } from 'kysely'
import { type MapAssetManifest, partCount } from '#contract/maps/map-asset.ts'
import type { MapAssetAnswer } from '#contract/rooms/room-answers.ts'
import type { MapAssetRequest } from '#contract/rooms/room-inputs.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { NamedFile } from '#model/records/world/map-media.ts'
import { letOthersWrite } from '../../database/let-others-write.ts'
import { assertDiskSpace } from '../../database/disk-space.ts'
import { inParts } from '../../database/in-parts.ts'
import type { Schema } from '../../database/schema.ts'
import { lockAccount } from '../../rooms/memberships.ts'
import { mediaOwner } from '../../rooms/store/space-of-account.ts'
import {
  beginMapAsset,
  completeMapAsset,
  readMapAssetManifest,
  readMapAssetParts,
  saveMapAssetParts,
} from '../../rooms/store/map-assets.ts'

/*
 * The files of the maps in an account's copies. They are kept as those of a room are, with the account in the room's
 * place: an id counts within one of them, so nobody replaces or reads another's.
 */

/** A device sends files before the copy that names them, and one that no copy names any more may still be fetched. */
const unnamedTime = 24 * 60 * 60_000

/** As much as the maps of one campaign may take. */
const mostUnnamedBytes = 4_000_000_000

async function unnamedBytes(db: Kysely<Schema>, userId: string, besides: string): Promise<number> {
  const { total } = await db
    .selectFrom('mapAsset')
    .select(({ fn }) => fn.sum('bytes').as('total'))
    .where('code', '=', mediaOwner(userId))
    .where('keptUntil', '>', 0)
    .where('id', '<>', besides)
    .executeTakeFirstOrThrow()
  return Number(total)
}

/** Takes the files of maps from the account's devices, and gives them back. */
export async function answerAccountMedia(
  db: Kysely<Schema>,
  userId: string,
  request: MapAssetRequest,
): Promise<MapAssetAnswer> {
  const owner = mediaOwner(userId)
  switch (request.action) {
    case 'missing':
      return { missing: [] }
    case 'begin':
      return db.transaction().execute(async (transaction) => {
        await lockAccount(transaction, userId)
        const { id, bytes } = request.manifest
        must(
          (await unnamedBytes(transaction, userId, id)) + bytes <= mostUnnamedBytes,
          'Your account has received 4 GB of maps today that no backup holds. Try again tomorrow.',
        )
        return beginMapAsset(transaction, owner, request.manifest, () => assertDiskSpace(transaction))
      })
    case 'parts':
      await saveMapAssetParts(db, owner, request)
      return {}
    case 'complete':
      await completeMapAsset(db, owner, request.assetId)
      return {}
    default:
      return readMedia(db, owner, request)
  }
}

type MediaQuestion = Extract<MapAssetRequest, { mapId: string }>

export async function readMedia(db: Kysely<Schema>, owner: string, question: MediaQuestion): Promise<MapAssetAnswer> {
  if (question.action === 'read') return { parts: await readMapAssetParts(db, owner, question) }
  const manifest = await readMapAssetManifest(db, owner, question.assetId)
  return manifest ? { manifest } : {}
}

/** Keeps the files that a copy names for as long as there is the copy; refuses one whose files aren't all here. */
export async function claimMedia(
  transaction: Transaction<Schema>,
  { userId, copyId, media }: { userId: string; copyId: string; media: readonly NamedFile[] },
): Promise<void> {
  for (const named of inParts(media)) {
    const ids = [...new Set(named.map(({ id }) => id))]
    const kept = await transaction
      .updateTable('mapAsset')
      .set({ keptUntil: 0 })
      .where('code', '=', mediaOwner(userId))
      .where('complete', '=', 1)
      .where('id', 'in', ids)
      .returning(['id', 'sha256'])
      .execute()
    const hashes = new Map(kept.map(({ id, sha256 }) => [id, sha256]))
    must(
      named.every(({ id, sha256 }) => hashes.get(id) === sha256),
      'The file of a map in this campaign isn’t in your account. Save the campaign again; nothing was changed.',
    )
    await transaction
      .insertInto('accountCopyMedia')
      .values(ids.map((assetId) => ({ userId, assetId, copyId })))
      .onConflict((conflict) => conflict.doNothing())
      .execute()
  }
}

/** Lets go of the files that no copy of the account names any more. */
export async function releaseMedia(transaction: Transaction<Schema>, userId: string): Promise<void> {
  await transaction
    .updateTable('mapAsset')
    .set({ keptUntil: Date.now() + unnamedTime })
    .where('code', '=', mediaOwner(userId))
    .where('keptUntil', '=', 0)
    .where((is) =>
      is.not(
        is.exists(
          is
            .selectFrom('accountCopyMedia')
            .select('copyId')
            .where('accountCopyMedia.userId', '=', userId)
            .whereRef('accountCopyMedia.assetId', '=', 'mapAsset.id'),
        ),
      ),
    )
    .execute()
}

/** So many parts, some 5 MB, are copied in one statement. */
const partsAtOnce = 20

/**
 * Gives a room's files to an account, or the other way round. `archived` are those that ended sessions of the room
 * name.
 */
export async function copyMedia(
  db: Kysely<Schema>,
  { from, to }: { from: string; to: string },
  media: readonly NamedFile[],
  archived: ReadonlySet<string> = new Set(),
): Promise<void> {
  const assets = (code: string, id: string) =>
    db.selectFrom('mapAsset').selectAll().where('code', '=', code).where('id', '=', id)
  for (const { id, sha256 } of media) {
    const asset = await assets(from, id).executeTakeFirst()
    if (!asset?.complete || asset.sha256 !== sha256)
      refuse(
        'The file of a map in this campaign is missing on the server. Open the campaign on the device that has the map, then try again; nothing was changed.',
      )
    const known = await beginMapAsset(db, to, JSON.parse(asset.manifest) as MapAssetManifest)
    const copied = db.updateTable('mapAsset').where('code', '=', to).where('id', '=', id)
    if (archived.has(id)) await copied.set({ archived: 1 }).execute()
    if (known.complete) continue
    for (let place = 0; place < partCount(asset.bytes); place += partsAtOnce) {
      await db
        .insertInto('mapAssetPart')
        .columns(['code', 'assetId', 'place', 'text'])
        .expression((of) =>
          of
            .selectFrom('mapAssetPart')
            .select((column) => [column.val(to).as('code'), 'assetId', 'place', 'text'])
            .where('code', '=', from)
            .where('assetId', '=', id)
            .where('place', '>=', place)
            .where('place', '<', place + partsAtOnce),
        )
        .onConflict((conflict) => conflict.doNothing())
        .execute()
      await letOthersWrite(db)
    }
    await copied.set({ complete: 1 }).execute()
  }
}

export async function deleteMedia(db: Kysely<Schema>, userId: string): Promise<void> {
  const code = mediaOwner(userId)
  const assets = await db.selectFrom('mapAsset').select('id').where('code', '=', code).execute()
  for (const { id } of assets) {
    await db.deleteFrom('mapAssetPart').where('code', '=', code).where('assetId', '=', id).execute()
    await db.deleteFrom('mapAsset').where('code', '=', code).where('id', '=', id).execute()
  }
}
