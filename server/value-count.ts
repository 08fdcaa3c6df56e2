import { HttpRefusal } from './http-refusal.ts'

const [quote, backslash, comma, list, record] = Buffer.from('"\\,[{')

/** The largest campaign has 300,000. */
export const mostValues = 1_000_000

/**
 * Counts the values in a JSON text before it is read, piece by piece as it arrives: a list of tiny ones takes up to
 * fifty times its text in memory, and holds up everybody else.
 */
export class ValueCount {
  readonly #most: number
  #count = 0
  #isInText = false
  #isEscaped = false

  constructor(most: number) {
    this.#most = most
  }

  /** Refuses the text once it has too many. */
  add(piece: Uint8Array): void {
    let [count, isInText, isEscaped] = [this.#count, this.#isInText, this.#isEscaped]
    for (let at = 0; at < piece.length && count <= this.#most; at += 1) {
      const byte = piece[at]
      if (isEscaped) isEscaped = false
      else if (byte === quote) isInText = !isInText
      else if (isInText) isEscaped = byte === backslash
      else if (byte === comma || byte === list || byte === record) count += 1
    }
    if (count > this.#most)
      throw new HttpRefusal(413, 'That is too much to read at once. Remove something first; nothing was changed.')
    ;[this.#count, this.#isInText, this.#isEscaped] = [count, isInText, isEscaped]
  }
}
