import { readMeta } from '../db/campaign-db.ts'
import { idbRequest } from '../db/idb.ts'
import { writeMeta } from '../db/write-transaction.ts'
import { getSeat } from '../device/seat.ts'
import { hashSavePassword, isIterationCount, passwordForms, passwordIterations, randomSalt } from './save-password.ts'

/** A campaign's password, as far as it is kept: enough to recognise it, not to know it. */
export interface SeatLock {
  salt: string
  hash: string
  /** Backups are kept locked with the password. */
  protectSaves: boolean
  /** Missing in records of the oldest versions. */
  iterations?: number
}

const id = 'seatLock'

/** A stored record, or one out of a file; null for what is none. */
export function normalizeSeatLock(value: unknown): SeatLock | null {
  const { salt, hash, protectSaves, iterations } = (value ?? {}) as Partial<Record<keyof SeatLock, unknown>>
  if (typeof salt !== 'string' || !/^[\da-f]{32}$/.test(salt)) return null
  if (typeof hash !== 'string' || !/^[\da-f]{64}$/.test(hash)) return null
  if (iterations !== undefined && !isIterationCount(iterations)) return null
  return { salt, hash, protectSaves: protectSaves === true, ...(iterations !== undefined && { iterations }) }
}

export async function createSeatLock(password: string, protectSaves = false): Promise<SeatLock> {
  const salt = randomSalt()
  const hash = await hashSavePassword(passwordForms(password)[0], salt, passwordIterations)
  return { salt, hash, protectSaves, iterations: passwordIterations }
}

export async function checkSeatPassword(password: string, { salt, hash, iterations }: SeatLock): Promise<boolean> {
  for (const form of passwordForms(password)) if ((await hashSavePassword(form, salt, iterations)) === hash) return true
  return false
}

/**
 * Whether the campaign's saves ask for its password: where they are protected, and always from a player whom the DM lent
 * the device. All of the DM's secrets are in them.
 */
export function savesAskPassword(lock: SeatLock | null): boolean {
  const { role, handedOver = false } = getSeat()
  return lock !== null && (lock.protectSaves || (role === 'player' && handedOver))
}

export async function mayUseSaves(lock: SeatLock | null, password: string | undefined): Promise<boolean> {
  if (!lock || !savesAskPassword(lock)) return true
  return password !== undefined && checkSeatPassword(password, lock)
}

/** The open campaign's password, if it has one. */
export async function readSeatLock(): Promise<SeatLock | null> {
  const meta = await readMeta()
  return normalizeSeatLock(await idbRequest<unknown>(meta.get(id), 'The save password could not be read.'))
}

const notKept = 'The save password could not be kept.'

export async function writeSeatLock(lock: SeatLock): Promise<void> {
  await writeMeta((meta) => void meta.put({ id, ...lock }), notKept)
}

export async function clearSeatLock(): Promise<void> {
  await writeMeta((meta) => void meta.delete(id), notKept)
}
