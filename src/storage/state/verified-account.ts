import { keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'

const key = 'coinreckon.verified-account'
/** Kept while a player has the device; other windows hear when that changes. */
export const lendingKey = 'coinreckon.lent.v1'
const { subscribe, notify } = createListeners()

export const subscribeVerifiedAccount = subscribe

/** The account that this window has made sure of, and that whoever sits here may act as: never a lender's. */
export function verifiedAccountId(): string | null {
  return isLent() ? null : signedInAccountId()
}

/** The same, whoever sits here: for the way back to the DM. */
export function signedInAccountId(): string | null {
  return readValue(key, 'sessionStorage')
}

/**
 * A DM lent this device to a player. The account stays signed in, since the DM comes back with it and the campaign's
 * password.
 */
interface Lending {
  /** What is played on it; no other campaign opens meanwhile. */
  campaignId: string
  /** The DM's account; empty once it was signed out here. */
  lenderId: string
}

export function readLending(): Lending | null {
  const { campaignId, lenderId } = (parseValue(readValue(lendingKey)) ?? {}) as Partial<Record<keyof Lending, unknown>>
  return typeof campaignId === 'string' && typeof lenderId === 'string' ? { campaignId, lenderId } : null
}

export function keepLending(lending: Lending | null): void {
  keepValue(lendingKey, lending && JSON.stringify(lending))
  notify()
}

/**
 * Whoever signs in from now on has proved whose account it is, and finds it open. The campaign itself stays with its
 * player until somebody knows its password, or its DM sets a new one.
 */
export function endLending(): void {
  const lending = readLending()
  if (lending) keepLending({ ...lending, lenderId: '' })
}

/** Whether a player has the device. Somebody who signed in here with another account than its DM's isn't concerned. */
export function isLent(): boolean {
  const lending = readLending()
  return lending !== null && lending.lenderId === signedInAccountId()
}

/** For the gate before the campaign, and for whoever signs out. */
export function keepVerifiedAccount(id: string | null): void {
  keepValue(key, id, 'sessionStorage')
  notify()
}

/** How long the gate may take to ask who has just signed in. */
const patience = 10_000

/** Waits for the gate: whoever has just signed in may be quicker than its own answer. */
export function untilVerified(): Promise<void> {
  return new Promise((done) => {
    const stop = subscribe(check)
    const timer = setTimeout(end, patience)
    function check() {
      if (verifiedAccountId() !== null) end()
    }
    function end() {
      clearTimeout(timer)
      stop()
      done()
    }
    check()
  })
}
