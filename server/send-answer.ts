import type { Context } from 'hono'

/** Answers with a text that says how long it is: what is short isn't packed, or refusing a flood would take longest. */
export function sendText(context: Context, text: string, headers: Record<string, string>, status = 200): Response {
  // It may be long: memory has more room for its bytes.
  const bytes = Buffer.from(text)
  return context.body(bytes, status as 200, { ...headers, 'content-length': String(bytes.length) })
}

export function sendJson(context: Context, value: unknown, status: number): Response {
  return sendText(context, JSON.stringify(value), { 'content-type': 'application/json' }, status)
}

/** An answer with this header is read while it is sent. */
export const inPieces = 'x-in-pieces'

/** Answers with JSON that is packed already: a whole campaign, which would hold up everybody else while it is written. */
export function sendPacked(context: Context, stream: ReadableStream<Uint8Array<ArrayBuffer>>): Response {
  const headers = { 'content-type': 'application/json', [inPieces]: '' }
  if (!/\bgzip\b/.test(context.req.header('accept-encoding') ?? ''))
    return context.body(stream.pipeThrough(new DecompressionStream('gzip')), 200, headers)
  return context.body(stream, 200, { ...headers, 'content-encoding': 'gzip' })
}
