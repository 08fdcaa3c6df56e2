import { readValue } from '#platform/device-values.ts'

/** The account that this window has made sure of; the gate before the campaign writes it down. */
export function verifiedAccountId(): string | null {
  return readValue('coinreckon.verified-account', 'sessionStorage')
}
