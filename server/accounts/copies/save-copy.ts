import { constants } from 'node:buffer'
import { gunzipSync, gzipSync } from 'node:zlib'
import type { Kysely } from 'kysely'
import { copyOperations } from '#contract/accounts/copies-operations.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { recordStores } from '#model/records/record-stores.ts'
import { parseJson } from '../../answer-operations.ts'
import type { Schema } from '../../database/schema.ts'
import { completeCopy, discardCopy, writeCopy } from './kept-copies.ts'
import { namedMedia } from './named-media.ts'

/** A copy that a device sent. */
interface SentCopy {
  userId: string
  body: Uint8Array
  isPacked: boolean
}

const mostCharacters = 400_000_000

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
    parseJson(textOf(body, isPacked)),
  )
  must(
    sentBackup.safeParse(payload).success,
    'This isn’t a copy of a campaign that can be kept online. Reload the page, then save it again; nothing was saved.',
  )
  const media = namedMedia(payload)
  const owned = { ...copy, userId }
  const id = await writeCopy(db, { ...owned, name, sharedRecovery: false }, isPacked ? body : gzipSync(body))
  try {
    await db.transaction().execute((transaction) => completeCopy(transaction, id, { ...owned, media }))
  } catch (error) {
    await discardCopy(db, id)
    throw error
  }
}

function textOf(body: Uint8Array, isPacked: boolean): string {
  const text = Buffer.from(isPacked ? unpacked(body) : body).toString()
  must(text.length <= mostCharacters, tooLarge)
  return text
}

/** Unpacks a text. A few bytes may stand for many gigabytes: it ends where no text could be as long. */
export function unpacked(body: Uint8Array): Buffer {
  try {
    return gunzipSync(body, { maxOutputLength: constants.MAX_STRING_LENGTH })
  } catch (error) {
    const isTooLarge = error instanceof RangeError
    return refuse(isTooLarge ? tooLarge : 'This copy arrived damaged. Save it again; nothing was saved.')
  }
}

const tooLarge =
  'This campaign is too large for an online backup. Keep a copy on your device: Settings → Device backups; nothing was saved.'
