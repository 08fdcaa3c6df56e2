import { expect, test, vi } from 'vitest'
import { aesGcm, randomId, sha256Hex, stretchPassword } from './cryptography.ts'

/** As browsers have it on a page without a certificate. */
const plainCrypto = { getRandomValues: crypto.getRandomValues.bind(crypto) }

test('a page without a certificate gives the same bytes', async () => {
  const bytes = (length: number) => Uint8Array.from({ length }, (_, index) => (index * 7) % 251)
  const cipher = () => aesGcm(bytes(32), bytes(12))
  const results = async () => [
    await sha256Hex('Ægir 🐉'),
    await stretchPassword('Speak, friend', 'salt', 1000),
    await (await cipher()).encrypt(bytes(1000)),
  ]
  const own = await results()
  vi.stubGlobal('crypto', plainCrypto)
  expect(await results()).toEqual(own)
})

test('a page without a certificate draws ids of the usual form', () => {
  vi.stubGlobal('crypto', plainCrypto)
  const ids = Array.from({ length: 50 }, randomId)
  for (const id of ids) expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
  expect(new Set(ids).size).toBe(50)
})
