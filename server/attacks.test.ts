/*
 * Starts one server for each test database and puts it through the listed attacks in turn. What
 * bear measures has to stay below the longest wait each time. The attacks share that server, so
 * the last test restarts it with all they stored and asks for a library.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { attacks } from './testing/attacks/attacks.ts'
import { type Attack, BesiegedServer } from './testing/attacks/besieged-server.ts'
import { testDatabases } from './testing/test-server.ts'

/** Only a server that stands still takes so long, also on a busy machine. */
const longestWait = 120_000

describe.each(testDatabases)('a small server on %s bears, while a table plays on,', (database) => {
  let besieged: BesiegedServer
  beforeAll(async () => {
    besieged = await BesiegedServer.start(database)
  })
  afterAll(() => besieged.close())

  test.each(attacks)('$name', async (attack) => expect(await besieged.bear(attack)).toBeLessThan(longestWait))

  test('and all that they stored, when it starts again', async () => {
    await besieged.restart()
    const look: Attack = {
      name: 'a look at the library',
      async run({ server, token }) {
        await server.ask('library', { token })
      },
    }
    expect(await besieged.bear(look)).toBeLessThan(longestWait)
  })
})
