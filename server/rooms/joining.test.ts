/*
 * Plays out how people come to a table, lose their seat and come back, by calls to a running test
 * server, once for each test database. A test hosts a campaign, lets guests or signed-in accounts
 * join, and checks what they can read afterwards. The seat that a call returns is the proof for
 * the next one, so the order of calls matters: a later join, kick or release makes earlier seats
 * or session ids useless. All tests of a database share one server, so they set up rooms and
 * accounts of their own.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { leftoverSample } from '#model/rules/party/sample-characters.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { host, join, read, readWhole, signUp, type TestSeat } from '../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

const stranger = 'This browser is not seated at that table.'
/**
 * Which of the two refusals comes depends only on whether a session id was sent, not on whether
 * the code exists. toThrow looks for the text within the message, so a part of it will do
 * elsewhere, but the curly apostrophe has to match.
 */
const onlyId = 'This code alone doesn’t open a room. Ask your DM for the current session code or link.'
const noInvitation = 'This invitation doesn’t work. Ask your DM for the current session code or link.'
const taken = 'Somebody else has just taken this character. Choose another one.'

describe.each(testDatabases)('coming to the table on %s', (database) => {
  let server: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
  })
  afterAll(() => server.close())

  // Passes on only the code and session id of the seat, so the answer is what a newcomer would
  // see, or what the account behind the token would. The order of the server is kept, and some
  // tests rely on it.
  const names = async ({ code, sessionId }: TestSeat, token?: string) => {
    const { characters } = await server.call('lookupCloudRoom', { code, sessionId }, { token })
    return characters.map(({ name }) => name)
  }
  // The seatId of the target comes after the spread and so replaces the caller's own, while the
  // token remains the caller's.
  const act = (dm: TestSeat, action: 'kick' | 'ban' | 'release' | 'invite', { seatId }: TestSeat) =>
    server.call('actOnCloudSeat', { ...dm, action, seatId })

  test('a lost answer to a new room costs no second one, and no place among those that an account may host', async () => {
    const token = await signUp(server)
    const create = (name: string) =>
      server.call('createCloudRoom', { name: 'DM', table: randomCampaign(), campaignName: name }, { token })
    const [first, again] = await Promise.all([create('Keep'), create('Keep')])
    expect(again).toEqual(first)
    // The room has to be used before the next create. Until then, the same request counts as a
    // repetition and gets the same room, as the second one does below.
    await read(server, { ...first, tabletopProtocol: 34 })
    const second = await create('Keep')
    expect(second.code).not.toBe(first.code)
    expect(await create('Keep')).toEqual(second)
    await read(server, { ...second, tabletopProtocol: 34 })
    await expect(create('Keep')).rejects.toThrow('You can host up to 2 online campaigns.')
    const { hosting, members } = (await server.ask('library', { token })).answer
    expect([hosting.hosted, hosting.atLimit, members.map(({ code, role }) => [code, role])]).toEqual([
      2,
      true,
      [second, first].map(({ code }) => [code, 'dm']),
    ])
  })

  test('whoever is new here reads who is the wizard', async () => {
    const sheet = { ...blankCharacterSheet(), name: 'Ana', classes: 'Wizard 1' }
    const dm = await host(server, campaign({ purses: [purse({ sheet }), purse({ id: 'ben', name: 'Ben' })] }))
    const { characters } = await server.call('lookupCloudRoom', { code: dm.code, sessionId: dm.sessionId })
    expect(characters.map(({ classes }) => classes)).toEqual(['Wizard 1', undefined])
  })

  test('of several who want one character at once, one gets it', async () => {
    const dm = await host(server, randomCampaign())
    expect(await names(dm)).toEqual(['Ana', 'Ben', 'Cleo'])
    const tries = ['Kim', 'Lou', 'Max', 'Noa'].map((name) => join(server, dm, 'ana', { name }))
    const joined = (await Promise.allSettled(tries)).flatMap((one) => (one.status === 'fulfilled' ? [one.value] : []))
    expect(joined).toHaveLength(1)
    const [player] = joined
    // Reading is a step of its own here: until the new seat is used, lookUpRoom still lists its
    // character as free, and Ana would be among the names below.
    if (player) expect((await read(server, player)).purseIds).toEqual(['ana'])
    expect(await names(dm)).toEqual(['Ben', 'Cleo'])
    await expect(join(server, dm, 'ana')).rejects.toThrow(taken)
  })

  test('a club that looks for its characters from one address for a while still gets in', async () => {
    const dm = await host(server, randomCampaign())
    for (let looks = 0; looks < 300; looks += 1) await names(dm)
    expect((await join(server, dm, 'ana')).purseIds).toEqual(['ana'])
  })

  test('whoever lost the answer joins again at once, others after a minute, and the first device hears of it', async () => {
    const dm = await host(server, randomCampaign())
    const first = await join(server, dm, 'ana', { name: 'Kim' })
    // The same name within the minute is taken for the same person. They keep the seat's id, but
    // its version goes up by one, and as the token is made from the version, the first token no
    // longer fits.
    const again = await join(server, dm, 'ana', { name: 'Kim' })
    expect(again.seatId).toBe(first.seatId)
    await expect(read(server, first)).rejects.toThrow(stranger)
    await expect(join(server, dm, 'ana', { name: 'Lou' })).rejects.toThrow(taken)
    // Just beyond the 60 seconds of lostAnswerTime, counted from the latest join. Without fake
    // timers this changes only the date, so requests go on as usual. The real clock has to return
    // even if the join fails, or later tests would run with a wrong time.
    vi.setSystemTime(Date.now() + 61_000)
    const other = await join(server, dm, 'ana', { name: 'Lou' }).finally(() => vi.useRealTimers())
    await expect(read(server, again)).rejects.toThrow(stranger)
    expect((await read(server, other)).seats.map(({ name }) => name)).toEqual(['Dungeon master', 'Lou'])
  })

  test('an account finds its own seat again, before all others and with the same secret, and has one in each room', async () => {
    const dm = await host(server, randomCampaign())
    const token = await signUp(server, 'Kim')
    const player = await join(server, dm, 'cleo', {}, token)
    await read(server, player)
    // Cleo is in use by now, but stays listed for the account that plays her. She comes first
    // because she is the only one with a place in its list of played characters: 0 against -1 for
    // the others.
    expect(await names(dm, token)).toEqual(['Cleo', 'Ana', 'Ben'])
    // An account that joins with the character it already plays gets its seat back with the
    // version unchanged, hence the equal token. A guest's repeated join would renew it.
    expect((await join(server, dm, 'cleo', {}, token)).token).toBe(player.token)
    expect(await server.call('lookupCloudRoom', dm, { token })).toMatchObject({ ownId: 'cleo' })
    // The account already sits at this table as Cleo's player, so its second character gets a
    // guest's seat, and the answer has no userId. Resuming therefore still leads to the first
    // seat.
    expect((await join(server, dm, 'ben', {}, token)).userId).toBeUndefined()
    const { answer } = await server.ask('resume', { token, body: { code: dm.code } })
    expect(answer).toMatchObject({ token: player.token, seatId: player.seatId })
  })

  test('one of the sample’s people whom somebody plays isn’t taken for a leftover', async () => {
    const sample = ['Hemi', 'Kaito'].map((name) => purse({ id: name, name }))
    const dm = await host(server, campaign({ purses: [...sample, purse()] }))
    // Joining gives a sample character a sheet of their own, which is what tells Hemi from Kaito
    // afterwards.
    await join(server, dm, 'Hemi')
    expect(leftoverSample(await readWhole(server, dm)).map(({ name }) => name)).toEqual(['Kaito'])
  })

  test('a DM’s own link says to nobody else whose room it is', async () => {
    const [own, other] = [await signUp(server), await signUp(server)]
    const { code, sessionId } = await host(server, randomCampaign(), { token: own })
    const look = async (token?: string) => (await server.call('lookupCloudRoom', { code, sessionId }, { token })).isDm
    expect([await look(own), await look(other), await look()]).toEqual([true, undefined, undefined])
  })

  test.each([
    ['an unknown code', { code: 'NOROOM22' }, noInvitation],
    ['no session', { sessionId: undefined }, onlyId],
    ['an unknown code without a session', { code: 'NOROOM22', sessionId: undefined }, onlyId],
    ['an old session', { sessionId: randomUUID() }, noInvitation],
  ])('%s finds no room and opens none', async (_, fields, told) => {
    const dm = await host(server, randomCampaign())
    // An undefined sessionId in the fields still overwrites the DM's, so those rows really send
    // none.
    const { code, sessionId } = { ...dm, ...fields }
    await expect(server.call('lookupCloudRoom', { code, sessionId })).rejects.toThrow(told)
    await expect(join(server, dm, 'ana', fields)).rejects.toThrow(told)
  })

  // A token is the seat's id and its secret, joined by a dot. The second row pairs a real secret
  // with another id, the third a real id with another secret: neither half is enough alone.
  test.each([
    ['another room’s code', (seat: TestSeat) => ({ ...seat, code: 'NOROOM22' })],
    ['another seat’s id', (seat: TestSeat) => ({ ...seat, token: `${randomUUID()}.${seat.token.split('.')[1]}` })],
    ['an invented secret', (seat: TestSeat) => ({ ...seat, token: `${seat.seatId}.${'A'.repeat(43)}` })],
    ['no secret', (seat: TestSeat) => ({ ...seat, token: '' })],
  ])('with %s nobody has a seat', async (_, invent) => {
    const dm = await host(server, randomCampaign())
    await expect(read(server, invent(dm))).rejects.toThrow(stranger)
    await expect(server.call('closeCloudRoom', invent(dm))).rejects.toThrow(stranger)
  })

  test('whoever was kicked comes back by invitation, once; whoever was banned never', async () => {
    const dm = await host(server, randomCampaign())
    const token = await signUp(server, 'Kim')
    const player = await join(server, dm, 'ana', {}, token)
    const kicked = await act(dm, 'kick', player)
    await expect(read(server, player)).rejects.toThrow(stranger)
    // The kick has changed the session, so the link that the table used before no longer lets in
    // even a guest.
    await expect(join(server, dm, 'ana')).rejects.toThrow(noInvitation)
    const sessionId = kicked?.sessionId
    await expect(join(server, dm, 'ana', { sessionId }, token)).rejects.toThrow('Ask for a fresh invitation.')

    const invitation = (await act(dm, 'invite', player))?.departed?.[0]?.invitation
    expect((await read(server, dm)).departed).toEqual([
      { id: player.seatId, name: "ana's player", status: 'kicked', purseId: 'ana', invitation },
    ])
    // The invitation belongs to an account's seat, so for a guest it counts for nothing. The
    // friend gets in by the session id alone, on a new seat.
    const friend = await join(server, dm, 'cleo', { sessionId, invitation })
    expect(friend.seatId).not.toBe(player.seatId)
    // Choosing Ben instead of Ana uses up the invitation too: the kicked seat is marked as left
    // and is no longer invited. That is why the guest who shows the invitation for Ana next gets a
    // new seat.
    const back = await join(server, dm, 'ben', { sessionId, invitation }, token)
    expect((await read(server, back)).purseIds).toEqual(['ben'])
    const again = await join(server, dm, 'ana', { sessionId, invitation })
    expect(again.seatId).not.toBe(player.seatId)

    const banned = await act(dm, 'ban', back)
    // A ban is checked before any invitation, so not even a valid one would help.
    const rejoin = join(server, dm, 'ben', { sessionId: banned?.sessionId, invitation }, token)
    await expect(rejoin).rejects.toThrow('The DM has banned this account')
  })

  test('whoever comes back still has the party fund that the DM allowed them, unless they were sent away', async () => {
    const dm = await host(server, randomCampaign())
    const token = await signUp(server, 'Kim')
    const allowed = async () => (await read(server, dm)).seats.map(({ allowParty }) => allowParty)
    const kim = await join(server, dm, 'ana', {}, token)
    await server.call('actOnCloudSeat', { ...dm, action: 'permission', seatId: kim.seatId, allowParty: true })
    await act(dm, 'release', kim)
    // Joins without the account's token. The server sees a guest who can't show that Kim's seat
    // was theirs, so the permission doesn't pass to them along with the character.
    const substitute = await join(server, dm, 'ana')
    expect(await allowed()).toEqual([false, false])
    await act(dm, 'release', substitute)
    const other = await join(server, dm, 'cleo', {}, token)
    expect(await allowed()).toEqual([false, true])
    await server.call('actOnCloudSeat', { ...dm, action: 'permission', seatId: other.seatId, allowParty: false })
    await act(dm, 'release', other)
    // Kim gets Ana back, but the permission comes from the seat they had last, Cleo's, where it
    // was taken back. What was once allowed for Ana doesn't return.
    const back = await join(server, dm, 'ana', {}, token)
    expect(await allowed()).toEqual([false, false])
    await server.call('actOnCloudSeat', { ...dm, action: 'permission', seatId: back.seatId, allowParty: true })
    const sessionId = (await act(dm, 'kick', back))?.sessionId
    const invitation = (await act(dm, 'invite', back))?.departed?.find(({ id }) => id === back.seatId)?.invitation
    // The invitation opens the seat again, but its status is still kicked, and allowedStill then
    // gives 0, although the DM had allowed the fund just before.
    await join(server, dm, 'ana', { sessionId, invitation }, token)
    expect(await allowed()).toEqual([false, false])
  })

  test('a guest whom the DM invites as the same player has the party fund as another character, too', async () => {
    const dm = await host(server, randomCampaign())
    const kim = await join(server, dm, 'ana', { name: 'Kim' })
    await server.call('actOnCloudSeat', { ...dm, action: 'permission', seatId: kim.seatId, allowParty: true })
    const release = { ...dm, action: 'release', seatId: kim.seatId, isSamePlayer: true } as const
    const invitation = (await server.call('actOnCloudSeat', release))?.departed?.[0]?.invitation
    // The guest shows no earlier token. The invitation together with the same name, Kim, is what
    // ties them to the released seat and its permission.
    await join(server, dm, 'ben', { name: 'Kim', invitation })
    expect((await read(server, dm)).seats.map(({ allowParty }) => allowParty)).toEqual([false, true])
    // If that was a mistake, their own character still waits for them.
    expect((await join(server, dm, 'ana', { name: 'Kim', invitation })).seatId).toBe(kim.seatId)
  })

  test.each([
    ['kick', 'The DM has sent this account away. Ask for a fresh invitation.'],
    ['ban', 'The DM has banned this account from the campaign.'],
  ] as const)('after a %s, no guest’s seat becomes the account’s', async (action, error) => {
    const dm = await host(server, randomCampaign())
    const token = await signUp(server, 'Kim')
    const left = await act(dm, action, await join(server, dm, 'ana', {}, token))
    // Joins without the account's token, which is allowed with the new session. The ban or kick
    // has to take effect later, when the account tries to link this guest's seat to itself.
    const guest = await join(server, dm, 'ana', { sessionId: left?.sessionId })
    const body = { code: dm.code, token: guest.token, name: 'Keep' }
    expect(await server.ask('link', { token, body })).toMatchObject({ status: 403, answer: { error } })
  })

  test('only the DM manages seats, and none can take the DM’s', async () => {
    const dm = await host(server, randomCampaign())
    const player = await join(server, dm, 'ana')
    await expect(act(player, 'kick', dm)).rejects.toThrow('Only the DM can perform this action.')
    await expect(act(dm, 'kick', dm)).rejects.toThrow('The DM keeps this seat')
    await act(dm, 'release', player)
    expect(await names(dm)).toContain('Ana')
    await expect(read(server, player)).rejects.toThrow(stranger)
  })
})
