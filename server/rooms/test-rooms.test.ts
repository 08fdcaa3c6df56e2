/*
 * Drives Test campaigns through a running server, for each database in `testDatabases`: who may
 * open one, what a reset brings back, and what the library shows. `ask` sends the requests, and
 * `open` makes a seat of the answer that the helpers for play accept. The tests on a database
 * share its server and the owner's account, and so what earlier ones opened. The first test counts
 * on an empty library, so it has to stay first.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { host, join, read, send, signUp, signUpOwner, type TestSeat } from '../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

const setup = { characters: 4, gold: 100, hp: 20 }

describe.each(testDatabases)('Test mode on %s', (database) => {
  let server: TestServer
  let owner: string
  beforeAll(async () => {
    server = await startTestServer(database)
    owner = await signUpOwner(server)
  })
  afterAll(() => server.close())

  const ask = (body: object, token = owner) => server.ask('owner/test-mode', { token, body })
  const open = async (): Promise<TestSeat> => {
    // The answer names no session: a test that needs one takes it from a later `read`, as the
    // reset test does.
    const { answer } = await ask({ action: 'create', ...setup })
    return { ...answer, sessionId: '', tabletopProtocol: 34 }
  }

  test('only the site’s owner opens a Test campaign, and only within the limits', async () => {
    const create = { action: 'create', ...setup }
    expect(await ask(create, '')).toMatchObject({ status: 401 })
    expect(await ask(create, await signUp(server))).toMatchObject({ status: 403 })
    // Each entry spoils one number of a body that is otherwise accepted, so a 400 can't come from
    // the others.
    for (const wrong of [
      { characters: 13 },
      { characters: 0 },
      { gold: -1 },
      { gold: 1_000_001 },
      { hp: 0 },
      { hp: null },
    ])
      expect(await ask({ ...create, ...wrong })).toMatchObject({
        status: 400,
        answer: { error: expect.stringMatching(/enter a whole number from .* Nothing was changed\.$/) },
      })
    const { answer } = await server.ask('library', { token: owner })
    expect(answer.members).toEqual([])
  })

  test('a reset brings back the campaign as it began, for the revision that it was asked for', async () => {
    const dm = await open()
    const began = await read(server, dm)
    expect(began).toMatchObject({ testMode: true, live: true, campaignName: 'Test campaign' })
    const { purses } = began.table as CampaignTable
    expect(purses.map(({ coins, sheet }) => [coins.gp, sheet?.hp, sheet?.maxHp])).toEqual(Array(4).fill([100, 20, 20]))

    const purseId = purses[0]?.id ?? ''
    const player = await join(server, { ...dm, sessionId: began.sessionId ?? '' }, purseId)
    await send(server, player, [
      { kind: 'give', fromId: purseId, toId: purses[1]?.id, copper: 5000, holdingId: null, quantity: 1 },
      { kind: 'message', to: 'party', purseId, text: 'All gone' },
    ])
    // Rolls and encounters are kept outside the campaign's table, so comparing tables would not
    // show that a reset forgot them.
    const roll = { revision: 0, kind: 'custom', formula: '1d20' } as const
    await server.call('rollCampaignCharacter', { ...player, purseId, requestKey: randomUUID(), ...roll })
    const encounter = { code: dm.code, encounter: newEncounter() }
    expect(await server.ask('encounters/create', { token: owner, body: encounter })).toMatchObject({ status: 200 })
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    // In a live room the staged commands below would be done at once, and there would be no draft
    // for the reset to drop.
    await server.call('setCloudRoomMode', { ...dm, live: false })
    await send(server, dm, [{ kind: 'session', name: 'Half done', end: false }], { stage: true })

    const { revision } = await read(server, dm)
    const reset = { action: 'reset', code: dm.code }
    // Being one revision behind is enough for a refusal, and as that changes nothing, `revision`
    // is still good for the real reset.
    expect(await ask({ ...reset, revision: revision - 1 })).toMatchObject({
      status: 409,
      answer: { error: expect.stringContaining('changed elsewhere') },
    })
    expect((await read(server, dm)).revision).toBe(revision)
    expect(await ask({ ...reset, revision })).toMatchObject({ status: 200 })

    const again = await read(server, dm)
    expect([again.table, again.draft]).toEqual([began.table, '[]'])
    // The player's seat outlives the reset and still has its purse, because the same setup gives
    // the purses the same ids again.
    expect((await read(server, player)).purseIds).toEqual([purseId])
    expect(await server.call('rollCampaignCharacter', { ...dm, log: true })).toEqual({ rolls: [], more: false })
    expect((await server.ask('encounters', { token: owner })).answer.encounters).toEqual([])
  })

  test('a room that people play in is never reset, and a closed test leaves nothing in the library', async () => {
    // The owner is the DM of both, so the refusal below comes from the played room's lack of a
    // test setup, not from whose it is.
    const [dm, played] = [await open(), await host(server, randomCampaign(), { token: owner })]
    const { revision } = await read(server, played)
    expect(await ask({ action: 'reset', code: played.code, revision })).toMatchObject({ status: 400 })
    const library = async () => (await server.ask('library', { token: owner })).answer
    // Only the played room counts as hosted, though Test campaigns are open, too.
    expect(await library()).toMatchObject({ hosting: { hosted: 1 } })
    expect((await library()).members.map(({ code }) => code)).toContain(dm.code)
    await server.call('closeCloudRoom', dm)
    expect((await library()).members.map(({ code }) => code)).not.toContain(dm.code)
  })
})
