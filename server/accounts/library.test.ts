/*
 * Plays the library through a running server, as clients with session tokens would, once for each
 * kind of database. The tests of one kind share a server and its data, so each of them signs up
 * accounts of its own and looks only at these. Most follow one pattern: host a campaign, let a
 * second account join it, change something, then compare what both accounts read.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { host, join, send, signUp } from '../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

/**
 * The part after the comma has 11 + 4001 = 4012 characters, which 4 divides: base64 that needs no
 * padding.
 */
const picture = `data:image/png;base64,iVBORw0KGgo${'A'.repeat(4001)}`

describe.each(testDatabases)('the library of an account on %s', (kind) => {
  let server: TestServer
  beforeAll(async () => {
    server = await startTestServer(kind)
  })
  afterAll(() => server.close())

  // Gives the campaigns as this account's own library lists them, read anew at each call.
  const membersOf = async (token: string) => (await server.ask('library?brief=1', { token })).answer.members

  test('the brief one comes without pictures', async () => {
    const token = await signUp(server, 'Ann')
    await server.ask('character', { token, body: { name: 'Mira', description: 'A bard.', portrait: picture } })
    const whole = await server.ask('library', { token })
    const brief = await server.ask('library?brief=1', { token })
    expect(whole.answer.characters).toMatchObject([{ name: 'Mira', portrait: picture }])
    // Built from the whole answer, so that the brief one fails if it lacks or changes anything
    // besides the portraits of characters. The profile has no portrait here and is the same in
    // both.
    expect(brief.answer).toEqual({
      ...whole.answer,
      characters: whole.answer.characters.map((one) => ({ ...one, portrait: '' })),
    })
  })

  test('an account names, archives and forgets its own campaigns, and only those', async () => {
    const [ann, ben] = [await signUp(server, 'Ann'), await signUp(server, 'Ben')]
    const dm = await host(server, randomCampaign(), { token: ann })
    await join(server, dm, 'ana', {}, ben)
    const { code } = dm
    const eve = await signUp(server, 'Eve')
    const gone = 'This campaign is no longer in your library. Refresh the page.'
    // Functions, not promises: each request starts only when the loop has seen the answer to the
    // one before. Eve never joined, so all three have to meet the same refusal.
    const changes = [
      () => server.ask('campaign', { token: eve, body: { action: 'rename', code, name: 'Mine' } }),
      () => server.ask('archive', { token: eve, body: { code, archived: true } }),
      () => server.ask('remove', { token: eve, body: { kind: 'membership', id: code } }),
    ]
    for (const change of changes) expect(await change()).toMatchObject({ status: 400, answer: { error: gone } })

    // Ben's name and archive mark belong to his membership alone; Ann's entry for the same code
    // has to stay as it was.
    await server.ask('campaign', { token: ben, body: { action: 'rename', code, name: 'Tuesdays' } })
    await server.ask('archive', { token: ben, body: { code, archived: true } })
    expect(await membersOf(ben)).toMatchObject([{ code, name: 'Tuesdays', archived: true }])
    expect((await membersOf(ann))[0]).toMatchObject({ code, archived: false })
    expect((await membersOf(ann))[0]?.name).not.toBe('Tuesdays')

    await server.ask('remove', { token: ben, body: { kind: 'membership', id: code } })
    expect(await membersOf(ben)).toEqual([])
    // The same request that Ben could make is refused to the DM while the campaign is online. Once
    // the room is closed below, it goes through.
    const refused = await server.ask('remove', { token: ann, body: { kind: 'membership', id: code } })
    expect(refused.answer).toMatchObject({ error: expect.stringContaining('You are the DM of this online campaign.') })
    expect(await membersOf(ann)).toHaveLength(1)
    await server.call('closeCloudRoom', dm)
    await server.ask('remove', { token: ann, body: { kind: 'membership', id: code } })
    expect(await membersOf(ann)).toEqual([])
  })

  test('a campaign is called what its DM calls it, also when that changes', async () => {
    const [ann, ben] = [await signUp(server, 'Ann'), await signUp(server, 'Ben')]
    const dm = await host(server, randomCampaign(), { token: ann })
    const player = await join(server, dm, 'ana', {}, ben)
    const rename = (campaignName: string) => server.call('renameCloudRoom', { ...dm, campaignName })
    // Ann's entry starts with a name unlike the campaign's, Ben's with the very name it has at
    // that moment. The last rename has to reach both.
    await server.ask('link', { token: ann, body: { ...dm, name: 'Party overview' } })
    await rename('Saltmarsh')
    await server.ask('link', { token: ben, body: { ...player, name: 'Saltmarsh' } })
    await rename('Tuesdays')
    for (const token of [ann, ben]) expect(await membersOf(token)).toMatchObject([{ name: 'Tuesdays' }])
  })

  test('what was taken off a seat is read by its account alone', async () => {
    const [ann, ben] = [await signUp(server, 'Ann'), await signUp(server, 'Ben')]
    const dm = await host(server, randomCampaign(), { token: ann, turns: true })
    const player = await join(server, dm, 'ana', {}, ben)
    // The order makes the record: the DM ends the turn, Ben stages two messages, and the skip
    // takes both off his seat.
    await send(server, dm, [], { endTurn: true })
    const say = (id: string) => ({ id, kind: 'message', to: 'party', purseId: 'ana', text: 'Farewell' })
    await send(server, player, [say('a'), say('b')], { stage: true })
    await server.call('skipCloudTurn', dm)
    const read = (token: string) => server.ask('recovery-records', { token, body: { code: dm.code } })
    const none = { status: 400, answer: { error: 'There are no recovery records for this campaign.' } }
    const { seatId } = player
    expect((await read(ben)).answer).toMatchObject({
      code: dm.code,
      records: [{ seatId, commands: [say('a'), say('b')] }],
    })
    // Not even the DM who skipped the turn can read them; the answer is the one for a campaign
    // without records.
    expect(await read(ann)).toMatchObject(none)

    // The device still has them, and sends them later: what is done needn't be settled with the DM any more.
    await send(server, player, [say('a')])
    // Sending "a" settles that command alone. The record stays with "b", and `has_recovery` with
    // it, until "b" is sent, too.
    expect((await read(ben)).answer.records).toMatchObject([{ commands: [say('b')] }])
    expect(await membersOf(ben)).toMatchObject([{ has_recovery: true }])
    await send(server, player, [say('b')])
    expect(await read(ben)).toMatchObject(none)
    expect(await membersOf(ben)).toMatchObject([{ has_recovery: false }])
  })
})
