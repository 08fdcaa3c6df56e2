import { idbRequest } from './idb.ts'

/** The text of an ended session as it is stored: its pictures were cut out, and stand in records of their own. */
export interface KeptText {
  snapshot: string
  /** Where in the text each of them belongs; older versions kept them in it. */
  pictures?: readonly (readonly [at: number, picture: number])[]
}

export const sessionPictureId = (picture: number) => `session-picture:${picture}`

export async function readSessionPicture(meta: IDBObjectStore, picture: number): Promise<string> {
  const { text = '' } = (await idbRequest<{ text?: string } | undefined>(meta.get(sessionPictureId(picture)))) ?? {}
  return text
}

/** The text of an ended session; empty where it is gone. */
export async function readRecord(meta: IDBObjectStore, record: string): Promise<string> {
  const { snapshot = '', pictures = [] } = (await idbRequest<Partial<KeptText> | undefined>(meta.get(record))) ?? {}
  const texts = await Promise.all(pictures.map(async ([, picture]) => readSessionPicture(meta, picture)))
  const pieces = pictures.map(([at], index) => snapshot.slice(pictures[index - 1]?.[0] ?? 0, at) + texts[index])
  return [...pieces, snapshot.slice(pictures.at(-1)?.[0] ?? 0)].join('')
}

/** The same for a worker, which knows nothing of the campaigns on this device but the name of a database. */
export async function readTextIn(database: string, record: string): Promise<string> {
  const opening = indexedDB.open(database)
  // The campaign was removed meanwhile, and nothing must take its place.
  opening.onupgradeneeded = () => opening.transaction?.abort()
  const db = await idbRequest(opening)
  try {
    return await readRecord(db.transaction('meta').objectStore('meta'), record)
  } finally {
    db.close()
  }
}
