import { breathe } from './breathe.ts'

/** Divisible by three, so that the pieces of a text join without padding between them. */
const pieceBytes = 3 * 2 ** 18

/** Bytes as a text, which for media of a hundred megabytes takes a while. */
export async function toBase64(bytes: Uint8Array): Promise<string> {
  const pieces: string[] = []
  for (let start = 0; start < bytes.length; start += pieceBytes) {
    if (start > 0) await breathe()
    pieces.push(encode(bytes.subarray(start, start + pieceBytes)))
  }
  return pieces.join('')
}

/** Throws for a text that is no base64. */
export async function fromBase64(text: string): Promise<Uint8Array<ArrayBuffer>> {
  const pieceLength = (pieceBytes / 3) * 4
  const pieces: Uint8Array[] = []
  for (let start = 0; start < text.length; start += pieceLength) {
    if (start > 0) await breathe()
    pieces.push(decode(text.slice(start, start + pieceLength)))
  }
  const bytes = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    bytes.set(piece, at)
    at += piece.length
  }
  return bytes
}

/** Newer browsers do it themselves, thirty times as fast. */
interface NativeBase64 {
  toBase64?: () => string
  fromBase64?: (text: string) => Uint8Array
}

function encode(bytes: Uint8Array & NativeBase64): string {
  return bytes.toBase64?.() ?? btoa(binaryText(bytes))
}

function decode(text: string): Uint8Array {
  const { fromBase64: native }: NativeBase64 = Uint8Array as NativeBase64
  if (native) return native(text)
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < binary.length; at += 1) bytes[at] = binary.charCodeAt(at)
  return bytes
}

function binaryText(bytes: Uint8Array): string {
  let text = ''
  // A function takes only so many arguments.
  for (let start = 0; start < bytes.length; start += 8192)
    text += String.fromCharCode(...bytes.subarray(start, start + 8192))
  return text
}
