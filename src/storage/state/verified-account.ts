import { keepValue, readValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'

const key = 'coinreckon.verified-account'
const { subscribe, notify } = createListeners()

export const subscribeVerifiedAccount = subscribe

/** The account that this window has made sure of. */
export function verifiedAccountId(): string | null {
  return readValue(key, 'sessionStorage')
}

/** For the gate before the campaign, and for whoever signs out. */
export function keepVerifiedAccount(id: string | null): void {
  keepValue(key, id, 'sessionStorage')
  notify()
}
