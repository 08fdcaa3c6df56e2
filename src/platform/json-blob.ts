import { breathe } from '#contract/breathe.ts'

/** How much text is written, or packed, before the page may draw and answer again. */
const breath = 250_000

/** What JSON.stringify gives, as a file. The page goes on meanwhile, though it may hold hundreds of megabytes of media. */
export async function jsonBlob(value: unknown): Promise<Blob> {
  const parts: Blob[] = []
  for await (const part of jsonBytes(value)) parts.push(new Blob([part]))
  return new Blob(parts, { type: 'application/json' })
}

/** The same packed with gzip, as large texts travel. */
export function packedJson(value: unknown): Promise<Blob> {
  return packed(jsonBytes(value))
}

export function packedText(text: Blob): Promise<Blob> {
  return packed(bytesOf(text))
}

type Bytes = Uint8Array<ArrayBuffer>

async function packed(parts: AsyncIterable<Bytes>): Promise<Blob> {
  const { readable, writable } = new CompressionStream('gzip')
  const result = new Response(readable).blob()
  const writer = writable.getWriter()
  for await (const part of parts) await writer.write(part)
  await writer.close()
  return result
}

/** In pieces of our own: those of a stream follow each other without a pause. */
async function* bytesOf(text: Blob): AsyncGenerator<Bytes> {
  for (let start = 0; start < text.size; start += breath) {
    yield new Uint8Array(await text.slice(start, start + breath).arrayBuffer())
    await breathe()
  }
}

async function* jsonBytes(value: unknown): AsyncGenerator<Bytes> {
  const encoder = new TextEncoder()
  let texts: string[] = []
  let length = 0
  for (const piece of jsonPieces(value)) {
    texts.push(piece)
    length += piece.length
    if (length < breath) continue
    yield encoder.encode(texts.join(''))
    texts = []
    length = 0
    await breathe()
  }
  yield encoder.encode(texts.join(''))
}

function* jsonPieces(value: unknown): Generator<string> {
  if (typeof value === 'string' && value.length > breath) yield* textPieces(value)
  else if (!isLong(value)) yield JSON.stringify(value) ?? 'null'
  else if (Array.isArray(value)) {
    let mark = '['
    for (const item of value) {
      yield mark
      yield* jsonPieces(item)
      mark = ','
    }
    yield ']'
  } else {
    let mark = '{'
    for (const [key, item] of Object.entries(value)) {
      if (item === undefined) continue
      yield `${mark}${JSON.stringify(key)}:`
      yield* jsonPieces(item)
      mark = ','
    }
    yield mark === '{' ? '{}' : '}'
  }
}

/** Long are lists, what has lists anywhere in it, and what has long texts. */
function isLong(value: unknown): value is object {
  if (typeof value !== 'object' || value === null) return false
  if (Array.isArray(value)) return value.length > 0
  return Object.values(value).some((item) => (typeof item === 'string' ? item.length > breath : isLong(item)))
}

function* textPieces(text: string): Generator<string> {
  yield '"'
  for (let start = 0; start < text.length;) {
    // The two halves of an emoji belong together, or each would be written as an escape.
    const isHalved = /[\uD800-\uDBFF]/.test(text.charAt(start + breath - 1))
    const end = start + breath - (isHalved ? 1 : 0)
    yield JSON.stringify(text.slice(start, end)).slice(1, -1)
    start = end
  }
  yield '"'
}
