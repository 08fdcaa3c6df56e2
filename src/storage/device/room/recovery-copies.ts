import { refuse } from '#model/base/refusal.ts'
import { byCodeUnit } from '#model/base/text.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import {
  anybodysKey,
  keepValue,
  type KeptKey,
  ownersKey,
  parseValue,
  readValue,
  valueKeys,
} from '#platform/device-values.ts'
import { isOwnSeat, verifiedAccountId, windowUser } from '../whose.ts'

/*
 * What a seat did and the room never took is kept when the seat loses its access. Nobody but its owner sees it, and
 * nothing sends it again by itself: another seat's work is for people to sort out.
 */

/** Commands that never reached their room. */
export interface RecoveryCopy {
  id: string
  code: string
  seatId: string
  batchId: string
  commands: readonly Command[]
  exportedAt: number
  userId?: string
  separateSeat: true
  revoked: true
  /** What they were, by name: the campaign is gone from here. */
  lines?: readonly string[]
}

interface RecoveryEntry {
  /** Where the browser keeps it; a copy without one ends with the window. */
  key?: KeptKey
  /** The copy from before accounts that this one was made from. */
  legacyKey?: KeptKey
  /** Who made it without an account, as `windowUser` names them: whoever uses the window next doesn't see it. */
  guest?: string | undefined
  value: RecoveryCopy
}

interface RecoveryState {
  readonly recoveries: readonly { id: string; code: string; pending: number; lines?: readonly string[] }[]
  readonly unverifiedRecoveries: number
  readonly legacyRecoveryChecked: boolean
}

export const accountRecoveryPrefix = 'velto.account-recovery.v1.'
/** For what the device doesn't keep: it outlives each reload, as when a phone drops the page. */
const windowRecoveryPrefix = 'coinreckon.window-recovery.v1.'
export const legacyRecoveryPrefix = 'coinreckon.revoked-recovery:'
const legacyCheckKey = anybodysKey('coinreckon.legacy-recovery-check.v1')

let entries: readonly RecoveryEntry[] = []
let summary: { basis: string; state: RecoveryState } | undefined

/** Adds a copy, in the place of the one that was made from the same older copy. */
export function registerRecovery(entry: RecoveryEntry): void {
  const standsForSame = (other: RecoveryEntry) => other.legacyKey === entry.legacyKey && isOwnRecovery(other)
  const index = entry.legacyKey === undefined ? -1 : entries.findIndex(standsForSame)
  entries = index < 0 ? [...entries, entry] : entries.with(index, entry)
  refreshRecoveryState()
}

/** For a guest who isn’t here, the device keeps the copy under the same key. */
export const windowKey = (id: string, guest = '') => ownersKey`${windowRecoveryPrefix}${id}/${guest}`

export function keepInWindow(value: RecoveryCopy, guest?: string): void {
  keepValue(windowKey(value.id, guest), JSON.stringify(value), 'sessionStorage')
}

/** Takes up the copies that the window keeps, and those that the browser keeps for the signed-in account. */
function loadRecoveryCopies(): void {
  for (const area of ['sessionStorage', 'localStorage'] as const)
    for (const key of valueKeys(windowRecoveryPrefix, area)) {
      const value = parseValue(readValue(key, area)) as RecoveryCopy
      const guest = key.slice(windowKey(value.id).length)
      if (entries.every((entry) => entry.value.id !== value.id))
        registerRecovery({ ...(area === 'localStorage' && { key }), guest, value })
    }
  const account = verifiedAccountId()
  if (!account) return
  const known = new Set(entries.map(({ key }) => key))
  for (const key of valueKeys(accountRecoveryPrefix)) {
    const entry = known.has(key) ? undefined : readStoredEntry(key, account)
    if (entry) registerRecovery(entry)
  }
}

type StoredCopy = Partial<Record<keyof RecoveryCopy | 'legacySourceKey', unknown>>

function readStoredEntry(key: KeptKey, account: string): RecoveryEntry | undefined {
  const stored = (parseValue(readValue(key)) ?? {}) as StoredCopy
  const { id, code, seatId, batchId, commands, exportedAt, legacySourceKey } = stored
  if (stored.revoked !== true || stored.userId !== account || !Array.isArray(commands)) return undefined
  if (typeof id !== 'string' || typeof code !== 'string' || typeof seatId !== 'string' || typeof batchId !== 'string')
    return undefined
  const at = typeof exportedAt === 'number' ? exportedAt : 0
  const isLegacy = typeof legacySourceKey === 'string' && legacySourceKey.startsWith(legacyRecoveryPrefix)
  return {
    key,
    ...(isLegacy && { legacyKey: legacySourceKey as KeptKey }),
    value: {
      id,
      code,
      seatId,
      batchId,
      commands,
      exportedAt: at,
      userId: account,
      separateSeat: true,
      revoked: true,
    },
  }
}

function isOwnRecovery({ guest, value }: RecoveryEntry): boolean {
  return value.userId === undefined ? guest === windowUser() : isOwnSeat(value)
}

function ownEntry(id: string): RecoveryEntry {
  loadRecoveryCopies()
  const entry = entries.find((candidate) => candidate.value.id === id && isOwnRecovery(candidate))
  return entry ?? refuse('Sign in to the account that owns this recovery copy.')
}

export function readRecoveryCopy(id: string): RecoveryCopy {
  return ownEntry(id).value
}

export function removeRecoveryCopy(id: string): void {
  const entry = ownEntry(id)
  const { key, legacyKey } = entry
  // The older copy may have been replaced meanwhile, by something that nobody has seen yet.
  if (legacyKey !== undefined && matchesStoredRecovery(entry, legacyKey)) keepValue(legacyKey, null)
  if (key !== undefined && key !== legacyKey) keepValue(key, null)
  keepValue(windowKey(id, entry.guest), null, 'sessionStorage')
  entries = entries.filter((other) => other !== entry)
  refreshRecoveryState()
}

function listRecoveries(): RecoveryState['recoveries'] {
  loadRecoveryCopies()
  return entries.filter(isOwnRecovery).map(({ value: { id, code, commands, lines } }) => ({
    id,
    code,
    pending: commands.length,
    ...(lines && { lines }),
  }))
}

/** Whether closing the window would lose commands for good. */
export function hasUnstoredRecoveries(): boolean {
  return entries.some(({ key, value }) => key === undefined && value.commands.length > 0)
}

/** Whether the browser still keeps under that key what the entry holds. */
function matchesStoredRecovery({ value }: RecoveryEntry, key: KeptKey): boolean {
  const stored = parseValue(readValue(key)) as StoredCopy | null | undefined
  if (!stored) return false
  const { userId = value.userId, code, seatId = '', batchId = '', commands } = stored
  return (
    userId === value.userId &&
    code === value.code &&
    seatId === value.seatId &&
    batchId === value.batchId &&
    JSON.stringify(commands) === JSON.stringify(value.commands)
  )
}

/** Where copies from before accounts are kept. */
export function legacyRecoveryKeys(): KeptKey[] {
  return valueKeys(legacyRecoveryPrefix).toSorted(byCodeUnit)
}

/** How many older copies no account has been found for. */
export function countUnverifiedRecoveries(): number {
  loadRecoveryCopies()
  const own = entries.filter(isOwnRecovery)
  const standsFor = (entry: RecoveryEntry, key: KeptKey) =>
    (entry.key === key || entry.legacyKey === key) && matchesStoredRecovery(entry, key)
  return legacyRecoveryKeys().filter((key) => !own.some((entry) => standsFor(entry, key))).length
}

/** Remembers that the older copies there are now were looked through for this account. */
export function markLegacyRecoveryChecked(owner: string): void {
  keepValue(legacyCheckKey, JSON.stringify({ owner, keys: legacyRecoveryKeys() }), 'sessionStorage')
  refreshRecoveryState()
}

function isLegacyRecoveryChecked(): boolean {
  const owner = verifiedAccountId()
  const checked = readValue(legacyCheckKey, 'sessionStorage')
  return owner !== null && checked === JSON.stringify({ owner, keys: legacyRecoveryKeys() })
}

/** What the shared-play state tells of the copies; the same object as long as nothing about them changed. */
export function recoveryState(): RecoveryState {
  if (summary?.basis === basisOfState()) return summary.state
  const state = Object.freeze({
    recoveries: listRecoveries(),
    unverifiedRecoveries: countUnverifiedRecoveries(),
    legacyRecoveryChecked: isLegacyRecoveryChecked(),
  })
  summary = { basis: basisOfState(), state }
  return state
}

function basisOfState(): string {
  return JSON.stringify([
    windowUser(),
    verifiedAccountId(),
    valueKeys('').length,
    readValue(legacyCheckKey, 'sessionStorage'),
  ])
}

/** Looks at the copies anew; to be called when another window changed what the browser keeps. */
export function refreshRecoveryState(): void {
  summary = undefined
}

globalThis.window?.addEventListener('storage', refreshRecoveryState)
