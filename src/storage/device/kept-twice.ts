import { keepValue, readValue, valueKeys } from '#platform/device-values.ts'
import { endWhenLeft, idbRequest, idbTransaction } from '../db/idb.ts'

/*
 * Browsers write small texts to the disk some seconds late, but databases at once. One that dies in between would have a
 * campaign, and no longer know of it. So the texts that lead to campaigns, and to the rooms of their DM, are kept in a
 * database as well.
 */

/** How the keys of these texts begin: the list, the open campaign, its owner, and who sits there on the device and online. */
const keyStarts = ['velto.campaign', 'velto.owner.', 'velto.seat.v1', 'velto.cloud.v2.']
/** Grows with every copy. Where the small texts know only of an earlier one, they were set back. */
const countKey = 'coinreckon.kept-twice.v1'

interface Copy {
  count: number
  texts: readonly (readonly [key: string, text: string])[]
}

/** Keeps the texts as they are now. Trouble with the copy only matters if the browser dies at this very moment. */
export function keepTwice(): void {
  const count = Math.max(Date.now(), Number(readValue(countKey)) + 1)
  // Where it can't be counted, it would pass for newer than all that follows.
  if (!keepValue(countKey, String(count))) return
  const texts = keyStarts
    .flatMap((start) => valueKeys(start))
    .flatMap((key) => {
      const text = readValue(key)
      return text === null ? [] : [[key, text] as const]
    })
  void withCopies('readwrite', (copies) => idbRequest(copies.put({ count, texts } satisfies Copy, 'latest')))
}

/** Brings back what the browser hadn't written down before it died. Nothing may read the list of campaigns before. */
export async function restoreLostTexts(): Promise<void> {
  const copy = await withCopies('readonly', (copies) => idbRequest<Copy | undefined>(copies.get('latest')))
  if (!copy || copy.count <= Number(readValue(countKey))) return
  for (const [key, text] of copy.texts) keepValue(key, text)
  keepValue(countKey, String(copy.count))
}

async function withCopies<T>(
  mode: IDBTransactionMode,
  work: (copies: IDBObjectStore) => Promise<T>,
): Promise<T | undefined> {
  try {
    const request = indexedDB.open('coinreckon-kept-twice', 1)
    request.onupgradeneeded = () => request.result.createObjectStore('copies')
    const db = await idbRequest(request)
    try {
      const transaction = endWhenLeft(db.transaction('copies', mode, { durability: 'strict' }))
      const [result] = await Promise.all([work(transaction.objectStore('copies')), idbTransaction(transaction)])
      return result
    } finally {
      db.close()
    }
  } catch {
    return undefined
  }
}
