import { createHash, randomUUID } from 'node:crypto'

/** The id of what a request makes: the same for a repeated one, and never that of another account. */
export function requestedId(userId: string, requestKey: string = randomUUID()): string {
  return createHash('sha256').update(`${userId} ${requestKey}`).digest('base64url')
}
