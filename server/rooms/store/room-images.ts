import { createHash } from 'node:crypto'
import { type Kysely, sql } from 'kysely'
import {
  changeMapImages,
  isRoomImageData,
  roomImageFingerprint,
  roomImageRef,
  roomImageRefs,
} from '#contract/rooms/room-images.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { assertSpace } from '../../database/growth.ts'
import { inParts, writeInTurns } from '../../database/in-parts.ts'
import type { Flag, Schema } from '../../database/schema.ts'
import { FewAtATime } from '../../few-at-a-time.ts'
import { assertShort } from '../../thread-time.ts'
import { mostPicturesLength, picturesTooLarge } from './changed-campaign.ts'
import { assertSpaceInAccount } from './space-of-account.ts'

const anyRef = /\/art\/room-image-([\da-f]{64})\.webp/g

/** Map pictures by their fingerprints. */
type RoomImages = ReadonlyMap<string, string>

/** Devices hold campaigns with the map pictures in them; a room only names them. Gives the same with the pictures taken out. */
export function withoutImages<T>(value: T): { value: T; images: RoomImages } {
  const images = new Map<string, string>()
  const takeOut = (image: string) => {
    if (!isRoomImageData(image)) return image
    const fingerprint = fingerprintOf(image)
    images.set(fingerprint, image)
    return roomImageRef(fingerprint)
  }
  return { value: changeMapImages(value, takeOut), images }
}

/**
 * What a device sends of a campaign, with those pictures named that the room's maps have already: else each of them would
 * count as a new one, and players' maps go dark. `path` tells where it stands in the campaign.
 */
export function withKnownImages<T>(table: CampaignTable, value: T, path: Parameters<typeof changeMapImages>[2]): T {
  const known = new Set(roomImageRefs(table))
  const name = (image: string) => {
    const ref = isRoomImageData(image) && roomImageRef(fingerprintOf(image))
    return ref && known.has(ref) ? ref : image
  }
  return changeMapImages(value, name, path)
}

const fingerprintOf = (image: string) => createHash('sha256').update(image).digest('hex')

/** The campaign with its map pictures in their places, or with as many as are no longer than `most` together. */
export async function withImages<Table extends Partial<CampaignTable>>(
  db: Kysely<Schema>,
  code: string,
  table: Table,
  most = Infinity,
): Promise<Table> {
  const images = new Map<string, string>()
  let length = 0
  for (const ref of roomImageRefs(table)) {
    // No campaign shows more: somebody made up an ended session.
    if (length > Math.min(most, mostPicturesLength)) break
    const image = await readImage(db, code, ref)
    if (image === undefined) continue
    images.set(ref, image)
    length += image.length
    assertShort(length)
  }
  // Several maps may have the same one.
  let placed = 0
  return changeMapImages(table, (ref) => {
    const image = images.get(ref) ?? ref
    if (placed + image.length > most) return ref
    placed += image.length
    assertShort(placed)
    return image
  })
}

/** The text of an ended session, as a device keeps it. */
export async function withImagesInText(
  db: Kysely<Schema>,
  code: string,
  snapshot: string,
  most?: number,
): Promise<string> {
  if (snapshot.search(anyRef) < 0) return snapshot
  return JSON.stringify(await withImages(db, code, JSON.parse(snapshot) as CampaignTable, most))
}

/** Of more, the maps that come last go out without. */
const mostInAnswer = 64_000_000
const answers = new FewAtATime(1)

/**
 * Puts together an answer that has a whole campaign in it, with its pictures. That takes much memory, so the rooms and
 * accounts that ask take turns.
 */
export function fillAnswer<T>(sender: string, fill: (most: number) => Promise<T>): Promise<T> {
  return answers.run(sender, () => fill(mostInAnswer))
}

export async function readImage(db: Kysely<Schema>, code: string, ref: string): Promise<string | undefined> {
  const image = await db
    .selectFrom('roomImage')
    .select('text')
    .where('code', '=', code)
    .where('fingerprint', '=', roomImageFingerprint(ref))
    .executeTakeFirst()
  return image?.text
}

/** Notes something about pictures of a room; gives how many of them it has. */
async function setImages(
  db: Kysely<Schema>,
  code: string,
  fingerprints: Iterable<string>,
  fields: Partial<Pick<Schema['roomImage'], 'goneSince' | 'archived'>>,
): Promise<number> {
  let noted = 0
  for (const some of inParts([...fingerprints])) {
    const images = db.updateTable('roomImage').set(fields).where('code', '=', code)
    noted += Number((await images.where('fingerprint', 'in', some).executeTakeFirst()).numUpdatedRows)
  }
  return noted
}

/** Devices make them a hundred times shorter, but did so for old campaigns. */
const longestImage = 14_000_000

/** Stores those pictures that the room doesn't have yet. */
export async function storeImages(db: Kysely<Schema>, code: string, images: RoomImages, archived: Flag): Promise<void> {
  const missing = new Map(images)
  for (const some of inParts([...images.keys()])) {
    const stored = db.selectFrom('roomImage').select('fingerprint').where('code', '=', code)
    for (const { fingerprint } of await stored.where('fingerprint', 'in', some).execute()) missing.delete(fingerprint)
  }
  if (missing.size === 0) return
  must(
    [...missing.values()].every((text) => text.length <= longestImage),
    'The picture of a map has more than 10 MB. Choose a smaller one; nothing was changed.',
  )
  const bytes = [...missing.values()].reduce((sum, text) => sum + text.length, 0)
  await assertSpace(db, 'roomImage', { code }, { rows: missing.size, bytes })
  await assertSpaceInAccount(db, code, bytes)
  const rows = Array.from(missing, ([fingerprint, text]) => ({
    code,
    fingerprint,
    text,
    goneSince: Date.now(),
    archived,
  }))
  await writeInTurns(db, rows, (some) =>
    db
      .insertInto('roomImage')
      .values(some)
      .onConflict((conflict) => conflict.doNothing())
      .execute(),
  )
}

/** Some devices ask for a campaign with all that its maps show. */
async function assertShownTogether(db: Kysely<Schema>, code: string): Promise<void> {
  const { total } = await db
    .selectFrom('roomImage')
    .select(sql<number | string | null>`sum(octet_length("text"))`.as('total'))
    .where('code', '=', code)
    .where('goneSince', '=', 0)
    .executeTakeFirstOrThrow()
  must(Number(total) <= mostPicturesLength, picturesTooLarge)
}

const fingerprintsIn = (table: CampaignTable) => new Set(roomImageRefs(table).map(roomImageFingerprint))

interface ChangedImages {
  before: CampaignTable | undefined
  after: CampaignTable
  /** The texts of sessions that have just ended. */
  archives: Iterable<string>
}

/** Notes which pictures a campaign's maps have from now on, and which no longer. */
export async function noteImages(
  db: Kysely<Schema>,
  code: string,
  { before, after, archives }: ChangedImages,
): Promise<void> {
  const [was, is] = [before ? fingerprintsIn(before) : new Set<string>(), fingerprintsIn(after)]
  const without = (some: ReadonlySet<string>, others: ReadonlySet<string>) =>
    new Set([...some].filter((fingerprint) => !others.has(fingerprint)))
  const added = without(is, was)
  if (added.size > 0) {
    must(
      (await setImages(db, code, added, { goneSince: 0 })) === added.size,
      'The picture of a map is missing. Choose it again; nothing was changed.',
    )
    await assertShownTogether(db, code)
  }
  await setImages(db, code, without(was, is), { goneSince: Date.now() })
  for (const archive of archives) {
    const named = new Set(Array.from(archive.matchAll(anyRef), ([, fingerprint = '']) => fingerprint))
    await setImages(db, code, named, { archived: 1 })
  }
}

/** Stores the pictures that only an ended session has. */
export async function saveArchivedImages(db: Kysely<Schema>, code: string, images: RoomImages): Promise<void> {
  await storeImages(db, code, images, 1)
  await setImages(db, code, images.keys(), { archived: 1 })
}

/** A device may still fetch what an earlier answer named. */
const fetchTime = 10 * 60_000

/** Deletes a picture that neither a map nor an ended session names. */
export async function deleteUnusedImage(db: Kysely<Schema>): Promise<boolean> {
  const unused = db
    .selectFrom('roomImage')
    .select(['code', 'fingerprint'])
    .where('goneSince', '>', 0)
    .where('goneSince', '<', Date.now() - fetchTime)
    .where('archived', '=', 0)
  const image = await unused.limit(1).executeTakeFirst()
  if (!image) return false
  await db
    .deleteFrom('roomImage')
    .where('code', '=', image.code)
    .where('fingerprint', '=', image.fingerprint)
    // A map may have got it back at this moment.
    .where('goneSince', '>', 0)
    .execute()
  return true
}
