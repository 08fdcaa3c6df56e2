import { createHash } from 'node:crypto'
import { remembered } from '#model/base/remembered.ts'

/** Texts by their hash. */
export type LongTexts = ReadonlyMap<string, string>

/** Shorter ones may stay with their record. */
const longest = 16_000

/** Nothing that is sent to the server begins like this: this character is taken out of every request. */
const mark = '\0text:'
const marked = /\\u0000text:([\da-f]{64})/g

/**
 * A record's row. Pictures go to rows of their own, with the text around them where an offer quotes an item: a purse that
 * pays doesn't write its portrait again. So did ended sessions once, and older rooms still have them there.
 */
export function writeBody(record: unknown, keepText: (hash: string, text: string) => void): string {
  const body = JSON.stringify(record)
  if (body.length <= longest) return body
  return JSON.stringify(record, (name, value: unknown) => {
    if (typeof value !== 'string' || value.length <= longest) return value
    if (name !== 'snapshot' && !value.includes('data:image/')) return value
    const hash = createHash('sha256').update(value).digest('hex')
    keepText(hash, value)
    return mark + hash
  })
}

/** What a list of records takes in its rows. */
export const bytesOf = remembered((records: readonly unknown[]) =>
  records.reduce<number>((sum, record) => sum + Buffer.byteLength(writeBody(record, () => {})), 0),
)

/** The long texts that a record's row names, and how long each is. */
export const longTextsOf = remembered((record: object): readonly (readonly [hash: string, length: number])[] => {
  const texts: [string, number][] = []
  writeBody(record, (hash, { length }) => texts.push([hash, length]))
  return texts
})

/** The long texts that a row names. */
export function textsNamedIn(body: string): string[] {
  return Array.from(body.matchAll(marked), ([, hash = '']) => hash)
}

export function readBody(body: string, texts: LongTexts): unknown {
  if (!body.includes('\\u0000text:')) return JSON.parse(body)
  return JSON.parse(body, (_name, value: unknown) => {
    if (typeof value !== 'string' || !value.startsWith(mark)) return value
    const text = texts.get(value.slice(mark.length))
    if (text === undefined) throw new Error('A long text of a shared campaign is missing.')
    return text
  })
}
