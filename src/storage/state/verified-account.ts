import { keepValue, readValue } from '#platform/device-values.ts'

const key = 'coinreckon.verified-account'

/** The account that this window has made sure of. */
export function verifiedAccountId(): string | null {
  return readValue(key, 'sessionStorage')
}

/** For the gate before the campaign, and for whoever signs out. */
export function keepVerifiedAccount(id: string | null): void {
  keepValue(key, id, 'sessionStorage')
}
