import { constants } from 'node:buffer'
import { createGunzip, gzipSync } from 'node:zlib'
import type { Kysely } from 'kysely'
import { copyOperations } from '#contract/accounts/copies-operations.ts'
import { must, parseOrRefuse, Refusal, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { recordStores } from '#model/records/record-stores.ts'
import { parseJson } from '../../answer-operations.ts'
import type { Schema } from '../../database/schema.ts'
import { ValueCount } from '../../value-count.ts'
import { assertSpaceForCopy, completeCopy, discardCopy, writeCopy } from './kept-copies.ts'
import { namedMedia } from './named-media.ts'

/** A copy that a device sent. */
interface SentCopy {
  userId: string
  body: Uint8Array
  isPacked: boolean
}

const mostCharacters = 400_000_000

/** Devices hold more than a room does: only what no campaign has is too much. */
const mostValuesOfCopy = 5_000_000

const none = z.array(z.unknown()).length(0)
const list = z.array(z.unknown())

/** What leaves a device: without files of maps, which are sent before, and without anything out of a PDF. */
const sentBackup = z.object({
  kind: z.literal('velto'),
  version: z.literal([1, 2]),
  ...Object.fromEntries(recordStores.map((name) => [name, list])),
  books: none,
  articles: none,
  lexicon: none,
  catalog: z.array(z.object({ origin: z.string().refine((origin) => origin !== 'pdf') })).optional(),
  mapAssets: z.undefined().optional(),
})

/**
 * Keeps a copy as it was sent. Its campaign isn't checked by its rules: only devices of this account read it, and they
 * check it before they use it.
 */
export async function saveCopy(db: Kysely<Schema>, { userId, body, isPacked }: SentCopy): Promise<void> {
  const { payload, name, ...copy } = parseOrRefuse(
    copyOperations['POST backup'].input,
    parseJson(await textOf(body, isPacked)),
  )
  must(
    sentBackup.safeParse(payload).success,
    'This isn’t a copy of a campaign that can be kept online. Reload the page, then save it again; nothing was saved.',
  )
  const media = namedMedia(payload)
  const owned = { ...copy, userId }
  const id = await writeCopy(db, { ...owned, name, sharedRecovery: false }, isPacked ? body : gzipSync(body))
  try {
    await db.transaction().execute(async (transaction) => {
      await completeCopy(transaction, id, { ...owned, media })
      await assertSpaceForCopy(transaction, userId)
    })
  } catch (error) {
    await discardCopy(db, id)
    throw error
  }
}

async function textOf(body: Uint8Array, isPacked: boolean): Promise<string> {
  if (!isPacked) new ValueCount(mostValuesOfCopy).add(body)
  const text = Buffer.from(isPacked ? await unpacked(body) : body).toString()
  must(text.length <= mostCharacters, tooLarge)
  return text
}

/** Unpacks a JSON text. A few bytes may stand for many gigabytes: it ends where no campaign could be as large. */
export async function unpacked(body: Uint8Array): Promise<Buffer> {
  const values = new ValueCount(mostValuesOfCopy)
  const pieces: Buffer[] = []
  let length = 0
  try {
    for await (const piece of createGunzip({ chunkSize: 1_000_000 }).end(body) as AsyncIterable<Buffer>) {
      length += piece.length
      must(length <= constants.MAX_STRING_LENGTH, tooLarge)
      values.add(piece)
      pieces.push(piece)
    }
  } catch (error) {
    if (error instanceof Refusal) throw error
    refuse('This copy arrived damaged. Save it again; nothing was saved.')
  }
  return Buffer.concat(pieces)
}

const tooLarge =
  'This campaign is too large for an online backup. Keep a copy on your device: Settings → Device backups; nothing was saved.'
