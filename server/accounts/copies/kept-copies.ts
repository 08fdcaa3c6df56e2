import { randomUUID } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import type { Kysely, Transaction } from 'kysely'
import type { LibraryBackup } from '#contract/accounts/account-operations.ts'
import { must } from '#model/base/refusal.ts'
import type { NamedFile } from '#model/records/world/map-media.ts'
import { letOthersWrite } from '../../database/let-others-write.ts'
import { assertSpace } from '../../database/growth.ts'
import type { Schema } from '../../database/schema.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { lockAccount } from '../../rooms/memberships.ts'
import { accountIsFull, roomsOfAccount } from '../../rooms/store/space-of-account.ts'
import { claimMedia, deleteMedia, releaseMedia } from './account-media.ts'

/*
 * A copy is one packed text, as the device or the server wrote it. It is written and read in parts, outside of any
 * transaction: a copy may be as large as 64 MB, and nobody else should have to wait for it.
 */

export const copiesPerCampaign = 3

const partBytes = 1_000_000

/** A copy that isn't whole after so long never will be. */
const writingTime = 60 * 60_000

/** Whose copy it is, of which campaign, and the oldest one that goes for it. */
export interface NewCopy {
  userId: string
  campaignKey: string
  replace?: string | undefined
}

/** Unknown ids and those of others get the same answer. */
const gone = 'This backup is no longer in your library. Refresh the page.'

export async function readCopies(db: Kysely<Schema>, userId: string): Promise<LibraryBackup[]> {
  const copies = await db
    .selectFrom('accountCopy')
    .select(['id', 'name', 'createdAt', 'campaignKey', 'sharedRecovery'])
    .where('userId', '=', userId)
    .where('complete', '=', 1)
    .orderBy('createdAt', 'desc')
    .orderBy('id', 'desc')
    .execute()
  return copies.map(({ id, name, createdAt, campaignKey, sharedRecovery }) => ({
    id,
    name,
    created_at: createdAt,
    campaign_key: campaignKey,
    shared_recovery: sharedRecovery === 1,
  }))
}

export async function ownCopy(db: Kysely<Schema>, userId: string, id: string): Promise<LibraryBackup> {
  const copy = (await readCopies(db, userId)).find((each) => each.id === id)
  must(copy, gone)
  return copy
}

/** Refuses a copy that would take the place of another one than the user was told. */
async function assertRotation(db: Kysely<Schema>, { userId, campaignKey, replace }: NewCopy): Promise<void> {
  const copies = (await readCopies(db, userId)).filter(({ campaign_key }) => campaign_key === campaignKey)
  const oldest = copies.length >= copiesPerCampaign ? copies.at(-1)?.id : undefined
  if (replace !== oldest)
    throw new HttpRefusal(
      409,
      'The backups of this campaign were changed on another device. Refresh the page, then try again; nothing was changed.',
    )
}

/** Refuses a copy that the account has no space for. */
export async function assertSpaceForCopy(db: Kysely<Schema>, userId: string, more = 0): Promise<void> {
  must((await roomsOfAccount(db, userId)).hasSpace(more), accountIsFull)
}

/** Writes a copy that nobody sees until `completeCopy`; gives its id. */
export async function writeCopy(
  db: Kysely<Schema>,
  { name, sharedRecovery, ...copy }: NewCopy & { name: string; sharedRecovery: boolean },
  packed: Uint8Array,
): Promise<string> {
  const { userId, campaignKey, replace } = copy
  const id = randomUUID()
  await db.transaction().execute(async (transaction) => {
    await lockAccount(transaction, userId)
    await assertRotation(transaction, copy)
    await assertSpace(
      transaction,
      'accountCopy',
      { userId },
      { ...(replace !== undefined && { besides: { id: replace } }) },
    )
    const { bytes: freed = 0 } = replace === undefined ? {} : await sizeOf(transaction, replace)
    // What is left of a deleted campaign takes no more than the campaign did.
    if (!sharedRecovery) await assertSpaceForCopy(transaction, userId, packed.length - freed)
    const row = { id, userId, campaignKey, name, createdAt: Date.now(), bytes: packed.length }
    await transaction
      .insertInto('accountCopy')
      .values({ ...row, sharedRecovery: sharedRecovery ? 1 : 0, complete: 0 })
      .execute()
  })
  try {
    for (let start = 0; start < packed.length; start += partBytes) {
      const part = { copyId: id, place: start / partBytes, bytes: packed.subarray(start, start + partBytes) }
      await db.insertInto('accountCopyPart').values(part).execute()
      await letOthersWrite(db)
    }
  } catch (error) {
    await discardCopy(db, id)
    throw error
  }
  return id
}

function sizeOf(db: Kysely<Schema>, id: string) {
  return db.selectFrom('accountCopy').select('bytes').where('id', '=', id).executeTakeFirstOrThrow()
}

/** Puts a copy that was written into the account, in the place of the oldest one if there are enough. */
export async function completeCopy(
  transaction: Transaction<Schema>,
  id: string,
  { media, ...copy }: NewCopy & { media: readonly NamedFile[] },
): Promise<void> {
  const { userId, replace } = copy
  await lockAccount(transaction, userId)
  await assertRotation(transaction, copy)
  if (replace !== undefined) await transaction.deleteFrom('accountCopy').where('id', '=', replace).execute()
  await transaction
    .updateTable('accountCopy')
    .set({ complete: 1, createdAt: Date.now() })
    .where('id', '=', id)
    .returning('id')
    .executeTakeFirstOrThrow()
  await claimMedia(transaction, { userId, copyId: id, media })
  await releaseMedia(transaction, userId)
}

/** Takes back a copy that didn't come into the account. */
export async function discardCopy(db: Kysely<Schema>, id: string): Promise<void> {
  await db.deleteFrom('accountCopy').where('id', '=', id).where('complete', '=', 0).execute()
}

export async function removeCopy(db: Kysely<Schema>, userId: string, id: string): Promise<void> {
  await db.transaction().execute(async (transaction) => {
    await lockAccount(transaction, userId)
    await ownCopy(transaction, userId, id)
    await transaction.deleteFrom('accountCopy').where('id', '=', id).execute()
    await releaseMedia(transaction, userId)
  })
}

async function readPart(
  db: Kysely<Schema>,
  copyId: string,
  place: number,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const part = await db
    .selectFrom('accountCopyPart')
    .select('bytes')
    .where('copyId', '=', copyId)
    .where('place', '=', place)
    .executeTakeFirst()
  return part && new Uint8Array(part.bytes)
}

/** A copy as it was written, read while it is sent. */
export async function packedCopy(db: Kysely<Schema>, id: string): Promise<ReadableStream<Uint8Array<ArrayBuffer>>> {
  const { bytes } = await sizeOf(db, id)
  let place = 0
  return new ReadableStream<Uint8Array<ArrayBuffer>>({
    async pull(controller) {
      // The embedded database answers at once: others have their turn in between.
      await setImmediate()
      const part = await readPart(db, id, place)
      place += 1
      if (part) controller.enqueue(part)
      // Deleted at this moment: the device must not take the rest for the whole.
      else if ((place - 1) * partBytes < bytes) controller.error(new Error('A backup was deleted while it was read.'))
      else controller.close()
    },
  })
}

/** Deletes a copy whose writing was broken off. */
export async function deleteUnfinishedCopy(db: Kysely<Schema>): Promise<boolean> {
  const unfinished = await db
    .selectFrom('accountCopy')
    .select('id')
    .where('complete', '=', 0)
    .where('createdAt', '<', Date.now() - writingTime)
    .limit(1)
    .executeTakeFirst()
  if (unfinished) await discardCopy(db, unfinished.id)
  return unfinished !== undefined
}

/** Deletes all that an account keeps here, one after the other: together it may be a gigabyte. */
export async function deleteCopiesOf(db: Kysely<Schema>, userId: string): Promise<void> {
  const copies = await db.selectFrom('accountCopy').select('id').where('userId', '=', userId).execute()
  for (const { id } of copies) await db.deleteFrom('accountCopy').where('id', '=', id).execute()
  await deleteMedia(db, userId)
}
