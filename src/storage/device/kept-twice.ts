import { anybodysKey, followKeptTexts, keepValue, type KeptKey, readValue } from '#platform/device-values.ts'
import { endWhenLeft, idbRequest, idbTransaction } from '../db/idb.ts'

/*
 * Browsers write small texts to the disk seconds late, or minutes where there are many, but databases at once. One that
 * dies in between would have a campaign and no longer know of it, of what waits for its room, or that a player has the
 * device. So each text that a device keeps is written to a database as well.
 */

interface KeptText {
  key: KeptKey
  /** Null: it was forgotten. */
  text: string | null
  count: number
}

/** Grows with every text. Where the small texts know only of an earlier one, they were set back. */
const countKey = anybodysKey('coinreckon.kept-twice.v1')

const keptHere = new Set<string>()
const unwritten = new Map<string, KeptText>()
let writing: Promise<unknown> = Promise.resolve()

followKeptTexts((key, text) => {
  if (key === countKey) return
  const count = Math.max(Date.now(), Number(readValue(countKey)) + 1)
  // Where it can't be counted, it would pass for newer than all that follows.
  if (!keepValue(countKey, String(count))) return
  keptHere.add(key)
  // What comes at a stretch is written together.
  if (unwritten.size === 0) writing = writing.then(writeDown)
  unwritten.set(key, { key, text, count })
})

async function writeDown(): Promise<void> {
  const texts = Array.from(unwritten.values())
  unwritten.clear()
  await withTexts('readwrite', (kept) => Promise.all(texts.map((text) => idbRequest(kept.put(text)))))
}

/**
 * Brings back what the browser hadn't written down before it died, and says whether there was anything. Nothing may read
 * the list of campaigns before.
 */
export async function restoreLostTexts(): Promise<boolean> {
  const known = Number(readValue(countKey))
  const lost = await withTexts('readonly', (kept) =>
    idbRequest<KeptText[]>(kept.index('count').getAll(IDBKeyRange.lowerBound(known, true))),
  )
  // What this page has kept since then is newer.
  const missing = lost?.filter(({ key }) => !keptHere.has(key)) ?? []
  for (const { key, text } of missing) keepValue(key, text)
  return missing.length > 0
}

/** Trouble with the database only matters if the browser dies at this very moment. */
async function withTexts<T>(
  mode: IDBTransactionMode,
  work: (kept: IDBObjectStore) => Promise<T>,
): Promise<T | undefined> {
  try {
    const request = indexedDB.open('coinreckon-kept-twice', 2)
    request.onupgradeneeded = () => {
      const db = request.result
      // Earlier versions kept a few of them here, all in one record.
      if (db.objectStoreNames.contains('copies')) db.deleteObjectStore('copies')
      db.createObjectStore('texts', { keyPath: 'key' }).createIndex('count', 'count')
    }
    const db = await idbRequest(request)
    try {
      const transaction = endWhenLeft(db.transaction('texts', mode, { durability: 'strict' }))
      const [result] = await Promise.all([work(transaction.objectStore('texts')), idbTransaction(transaction)])
      return result
    } finally {
      db.close()
    }
  } catch {
    return undefined
  }
}
