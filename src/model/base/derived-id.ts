import { canonicalHash, hexDigits } from './canonical-hash.ts'
import { cutText } from './text.ts'

/** Stored records refuse longer ids. */
const longestId = 150

/**
 * The id of a record that a command writes: the command's id with a suffix. One that would be too long to be read again
 * is cut, and ends in a hash of the whole, so that it stays the same on every device and apart from its neighbours.
 */
export function derivedId(commandId: string, suffix = ''): string {
  const whole = commandId + suffix
  if (whole.length <= longestId) return whole
  const ending = `-${textHash(whole)}`
  return cutText(whole, longestId - ending.length) + ending
}

/**
 * What the DM does about a record of which players know the id, with an id of its own. That is the same in each of the DM's
 * windows that answers the same, so that it counts once. Other words have another, or a device would take its own for sent.
 * And it is no player's: see `isFreshId`.
 */
export function answerTo<const Answer extends object>(recordId: string, answer: Answer): Answer & { id: string } {
  return { ...answer, id: derivedId(recordId, `:${canonicalHash(answer)}`) }
}

const random = '[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}'
/**
 * Those of a batch are numbered, and `subCommandId` makes others of a random one. Older pages named a few after what they
 * take back, and these may still wait there.
 */
const fresh = new RegExp(`^(?:[^-:]+|sub-[\\da-f]{32}|${random}(?:-(?:\\d+|${random}|claim|cancel|end|withdraw))?)$`)

/**
 * Whether a command's id follows from no other, as those with a hyphen or a colon do. A coach is paid under an id that
 * follows from its order, and what the DM answers has one, too: whoever sent something else with it could ride for a
 * copper, or use it up. So a room takes none from players.
 */
export function isFreshId(id: string): boolean {
  return fresh.test(id)
}

/** 64 bits as 16 hexadecimal digits: two multiplying hashes that mix each other in at the end. Not for secrets. */
function textHash(text: string): string {
  let a = 0xdeadbeef
  let b = 0x41c6ce57
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index)
    a = Math.imul(a ^ unit, 2654435761)
    b = Math.imul(b ^ unit, 1597334677)
  }
  const mixedA = Math.imul(a ^ (a >>> 16), 2246822507) ^ Math.imul(b ^ (b >>> 13), 3266489909)
  const mixedB = Math.imul(b ^ (b >>> 16), 2246822507) ^ Math.imul(mixedA ^ (mixedA >>> 13), 3266489909)
  return hexDigits(mixedA) + hexDigits(mixedB)
}
