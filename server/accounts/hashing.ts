import { AsyncLocalStorage } from 'node:async_hooks'
import * as hashing from 'better-auth/crypto'
import { FewAtATime } from '../few-at-a-time.ts'

/**
 * A hash takes a tenth of a second on one of the four threads on which answers are packed and files are read, too: half of
 * them stay free.
 */
const turns = new FewAtATime(2)
const hasTurn = new AsyncLocalStorage<true>()

/** Answers somebody whose password or recovery key is hashed for it. Networks take turns, with all that this writes. */
export function hashInTurn<T>(network: string, answer: () => Promise<T>): Promise<T> {
  return turns.run(network, () => hasTurn.run(true, answer))
}

const inTurn = <T>(work: () => Promise<T>) => (hasTurn.getStore() ? work() : hashInTurn('', work))

const prepared = new AsyncLocalStorage<{ secret: string; hash: string }>()

/**
 * Does what writes down a hash in one transaction with other things. It is made before: nobody else could write to an
 * embedded database meanwhile.
 */
export async function withHashOf<T>(secret: string, work: () => Promise<T>): Promise<T> {
  const hash = await hashSecret(secret)
  return prepared.run({ secret, hash }, work)
}

/** Hashes a password or a recovery key. */
export async function hashSecret(secret: string): Promise<string> {
  const known = prepared.getStore()
  return known?.secret === secret ? known.hash : inTurn(() => hashing.hashPassword(secret))
}

export function verifySecret(hash: string, secret: string): Promise<boolean> {
  return inTurn(() => hashing.verifyPassword({ hash, password: secret }))
}
