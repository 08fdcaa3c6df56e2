import { must } from '#model/base/refusal.ts'
import { hexText, sha256, stretchPassword } from '#contract/cryptography.ts'

/** What new records and new locked saves are derived with. */
export const passwordIterations = 210_000

export function isIterationCount(value: unknown): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 100_000 && value <= 1_000_000
}

export function randomSalt(): string {
  return hexText(crypto.getRandomValues(new Uint8Array(16)))
}

/**
 * The password as it counts on every device: one keyboard types an accent apart from its letter, and another one wide
 * digits. Then as it was typed, which is how earlier versions took it.
 */
export const passwordForms = (typed: string) => [...new Set([typed.normalize('NFKC'), typed])] as [string, ...string[]]

/**
 * 32 bytes out of a password and a salt. Records and saves of the oldest versions know no iterations: theirs are a plain
 * hash.
 */
export async function derivePassword(
  password: string,
  salt: string,
  iterations?: number,
): Promise<Uint8Array<ArrayBuffer>> {
  if (iterations === undefined) return sha256(new TextEncoder().encode(`${salt}\n${password}`))
  must(isIterationCount(iterations), 'Unsupported password protection settings.')
  return stretchPassword(password, salt, iterations)
}

export async function hashSavePassword(password: string, salt: string, iterations?: number): Promise<string> {
  return hexText(await derivePassword(password, salt, iterations))
}
