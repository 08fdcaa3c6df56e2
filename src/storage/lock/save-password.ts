import { must } from '#model/base/refusal.ts'
import { hexText } from '#contract/fingerprint.ts'

/** What new records and new locked saves are derived with. */
export const passwordIterations = 210_000

export function isIterationCount(value: unknown): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 100_000 && value <= 1_000_000
}

export function randomSalt(): string {
  return hexText(crypto.getRandomValues(new Uint8Array(16)))
}

/**
 * 32 bytes out of a password and a salt. Records and saves of the oldest versions know no iterations: theirs are a plain
 * hash.
 */
export async function derivePassword(
  password: string,
  salt: string,
  iterations?: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const text = new TextEncoder()
  if (iterations === undefined)
    return new Uint8Array(await crypto.subtle.digest('SHA-256', text.encode(`${salt}\n${password}`)))
  must(isIterationCount(iterations), 'Unsupported password protection settings.')
  const key = await crypto.subtle.importKey('raw', text.encode(password), 'PBKDF2', false, ['deriveBits'])
  const settings = { name: 'PBKDF2', hash: 'SHA-256', salt: text.encode(salt), iterations }
  return new Uint8Array(await crypto.subtle.deriveBits(settings, key, 256))
}

export async function hashSavePassword(password: string, salt: string, iterations?: number): Promise<string> {
  return hexText(await derivePassword(password, salt, iterations))
}
