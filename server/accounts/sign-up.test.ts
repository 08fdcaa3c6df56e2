/*
 * Checks that an account can save a character while another sign-up is in the middle of hashing
 * its password. The write happens inside the replaced hash, so the sign-up can't go on until that
 * write is answered.
 */
import * as hashing from 'better-auth/crypto'
import { expect, test, vi } from 'vitest'
import { signUp } from '../testing/play.ts'
import { startTestServer } from '../testing/test-server.ts'

// The real hash stays behind the mock, so the first sign-up runs as usual and only the second is
// replaced.
vi.mock('better-auth/crypto', async (load) => {
  const original = await load<typeof hashing>()
  return { ...original, hashPassword: vi.fn(original.hashPassword) }
})

test('others write while the password of a new account is hashed', async () => {
  const server = await startTestServer()
  const token = await signUp(server)
  const body = { name: 'Mira', description: '', portrait: '' }
  vi.mocked(hashing.hashPassword).mockImplementationOnce(async () => {
    expect(await server.ask('character', { token, body })).toMatchObject({ status: 200 })
    return 'a hash'.repeat(30)
  })
  expect(await signUp(server)).not.toBe('')
  await server.close()
})
