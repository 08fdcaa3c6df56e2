import { idbRequest } from './idb.ts'
import { type KeptText, readRecord, readSessionPicture, sessionPictureId } from './read-text.ts'

/*
 * Pictures of maps and people are nearly all that the text of an ended session weighs, and the next one has the same
 * ones again: a hundred evenings would take a gigabyte. Each is kept once, in a record of its own.
 */

/** Whose pictures are whose: by the record of a text, the numbers of its pictures. */
interface PictureIndex {
  last: number
  texts: Readonly<Record<string, readonly number[]>>
}

const indexId = 'session-pictures'

/** Texts of older versions have their pictures in them. Each change that ends a session moves out those of a few. */
const movedAtOnce = 2

/** Stores the texts of ended sessions within one transaction. */
export class SessionTexts {
  readonly #meta: IDBObjectStore
  readonly #texts: Map<string, readonly number[]>
  #last: number
  /** The pictures of the text that was stored last. */
  #known = new Map<string, number>()

  private constructor(meta: IDBObjectStore, { last, texts }: PictureIndex) {
    this.#meta = meta
    this.#last = last
    this.#texts = new Map(Object.entries(texts))
  }

  static async open(meta: IDBObjectStore): Promise<SessionTexts> {
    const index = await idbRequest<PictureIndex | undefined>(meta.get(indexId))
    return new SessionTexts(meta, index ?? { last: 0, texts: {} })
  }

  /** `beside` is the record of the session before or after it, which has most of the same pictures. */
  async put(record: string, whole: string, beside?: string): Promise<void> {
    const numbers = (beside !== undefined && this.#texts.get(beside)) || []
    const known = new Set(this.#known.values())
    for (const number of numbers) {
      if (!known.has(number)) this.#known.set(await readSessionPicture(this.#meta, number), number)
    }
    const used = new Map<string, number>()
    const numberOf = (text: string) => {
      const number = used.get(text) ?? this.#known.get(text) ?? (this.#last += 1)
      if (!used.has(text) && !this.#known.has(text)) this.#meta.put({ id: sessionPictureId(number), text })
      used.set(text, number)
      return number
    }
    const { rest, pictures } = cutPictures(whole)
    const text: KeptText = { snapshot: rest, pictures: pictures.map(([at, picture]) => [at, numberOf(picture)]) }
    await idbRequest(this.#meta.put({ id: record, ...text }))
    this.#texts.set(record, [...used.values()])
    this.#known = used
  }

  /** Ends it: `kept` are the records of all texts that stay, the latest last. */
  async keepOnly(kept: readonly string[]): Promise<void> {
    const older = [...kept.entries()].filter(([, record]) => !this.#texts.has(record)).slice(-movedAtOnce)
    for (const [index, record] of older.toReversed()) {
      await this.put(record, await readRecord(this.#meta, record), kept[index + 1])
    }
    const texts = kept.map((record) => [record, this.#texts.get(record)] as const).filter(([, numbers]) => numbers)
    const used = new Set(texts.flatMap(([, numbers]) => numbers ?? []))
    const all = new Set([...this.#texts.values()].flat())
    for (const number of all) if (!used.has(number)) this.#meta.delete(sessionPictureId(number))
    this.#meta.put({ id: indexId, last: this.#last, texts: Object.fromEntries(texts) })
  }
}

/** A smaller one is no larger than what names it. */
const leastLength = 2000

function cutPictures(whole: string): { rest: string; pictures: [at: number, text: string][] } {
  const pictures: [number, string][] = []
  const pieces: string[] = []
  let length = 0
  let from = 0
  const isOver = /[^\w+/=]|$/g
  for (const { index, 0: head } of whole.matchAll(/data:image\/[\w.+-]+;base64,/g)) {
    isOver.lastIndex = index + head.length
    const end = isOver.exec(whole)?.index ?? whole.length
    if (end - index < leastLength) continue
    pieces.push(whole.slice(from, index))
    length += index - from
    pictures.push([length, whole.slice(index, end)])
    from = end
  }
  return { rest: pieces.join('') + whole.slice(from), pictures }
}
