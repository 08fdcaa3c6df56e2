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
