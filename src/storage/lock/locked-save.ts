import { refuse } from '#model/base/refusal.ts'
import { aesGcm, preloadCryptography } from '#contract/cryptography.ts'
import { fromBase64, toBase64 } from '#contract/base64.ts'
import { jsonBlob } from '#platform/json-blob.ts'
import { derivePassword, passwordForms, passwordIterations, randomSalt } from './save-password.ts'

/** A save that only its campaign's password opens. */
export interface LockedSave {
  kind: 'coinreckon-locked'
  version: 1
  /** Missing in saves of the oldest versions. */
  iterations?: number
  /** Drawn for this save alone. */
  salt: string
  iv: string
  data: string
}

export function isLockedSave(value: unknown): value is LockedSave {
  const { kind, version, salt, iv, data } = (value ?? {}) as Partial<Record<keyof LockedSave, unknown>>
  return kind === 'coinreckon-locked' && version === 1 && [salt, iv, data].every((text) => typeof text === 'string')
}

export async function lockSave(value: unknown, password: string): Promise<LockedSave> {
  const salt = randomSalt()
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const cipher = await aesGcm(await derivePassword(passwordForms(password)[0], salt, passwordIterations), iv)
  const plain = await (await jsonBlob(value)).arrayBuffer()
  const data = await cipher.encrypt(new Uint8Array(plain))
  return {
    kind: 'coinreckon-locked',
    version: 1,
    iterations: passwordIterations,
    salt,
    iv: await toBase64(iv),
    data: await toBase64(data),
  }
}

/** Gives what was saved. A wrong password and damaged data can't be told apart. */
export async function unlockSave({ salt, iterations, iv, data }: LockedSave, password: string): Promise<unknown> {
  // Without a connection it may be missing, which is no wrong password.
  await preloadCryptography()
  for (const form of passwordForms(password)) {
    try {
      const cipher = await aesGcm(await derivePassword(form, salt, iterations), await fromBase64(iv))
      const plain = await cipher.decrypt(await fromBase64(data))
      return JSON.parse(await new Blob([plain]).text())
    } catch {
      // The next form may be the one.
    }
  }
  return refuse('That password does not match this save.')
}
