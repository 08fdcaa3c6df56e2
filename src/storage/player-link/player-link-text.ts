import { must } from '#model/base/refusal.ts'
import { fromBase64, toBase64 } from '#contract/base64.ts'
import type { ActivityReport } from './activity-report.ts'
import { parsePlayerFile } from './parse-player-file.ts'
import type { PlayerFile } from './player-file.ts'

/** A file as the end of a link: what follows the # never reaches a server. */
export async function encodePlayerLink(file: PlayerFile | ActivityReport): Promise<string> {
  const packed = new Blob([JSON.stringify(file)]).stream().pipeThrough(new CompressionStream('gzip'))
  const text = await toBase64(new Uint8Array(await new Response(packed).arrayBuffer()))
  const prefix = file.kind === 'velto-table' ? 't.' : 'b.'
  return prefix + text.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
}

/** More than any campaign: a small link may unpack into more than a device can hold. */
const mostBytes = 50_000_000

/** The file that a link carries; null for a link that carries none. */
export async function decodePlayerLink(hash: string): Promise<PlayerFile | ActivityReport | null> {
  const text = /^#?[tb]\.(.*)$/.exec(hash)?.[1]
  if (text === undefined) return null
  const packed = await fromBase64(text.replaceAll('-', '+').replaceAll('_', '/'))
  const reader = new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip')).getReader()
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let length = 0
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    length += piece.value.length
    must(length <= mostBytes, 'That link holds more than a campaign.')
    pieces.push(piece.value)
  }
  return parsePlayerFile(JSON.parse(await new Blob(pieces).text()))
}

export function playerLinkUrl(role: 'dm' | 'player', fragment: string, origin: string): string {
  return `${origin}/?as=${role}#${fragment}`
}
