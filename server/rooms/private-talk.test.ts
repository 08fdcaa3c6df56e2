/*
 * Plays whole rooms on a test server to pin down who reads private messages, private journal notes
 * and reports of ended sessions when a character changes hands, a player changes devices or a
 * campaign gets a new room. Typically the DM hosts a room, players join and write through say and
 * note, somebody leaves, and the result of privately is compared for whoever sits down next.
 * Recognition rests on what join is given: an account token, tokens of earlier seats, or the DM's
 * invitation together with a name. The steps are awaited in order, since a later join counts on
 * the character having been given up before.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import type { ReadMarks } from '#contract/rooms/read-marks.ts'
import { notesElsewhere } from '#contract/rooms/room-answers.ts'
import { inTalkOrder } from '#model/records/notes/chat-note.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { dm as localDm, purse } from '#model/testing/campaign.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isOwnNote } from '#model/rules/journal/note-threads.ts'
import { host, join, read, readWhole, send, signUp, type TestSeat } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { OpenRooms } from './store/open-rooms.ts'

/**
 * One server serves all the tests. They don't mix, because each test hosts rooms of its own and
 * talks only to those.
 */
const running = runTestServer()

/** What a seat reads of private messages and notes; of an ended session's messages it knows only that there were some. */
async function privately(seat: TestSeat): Promise<string[]> {
  // The table is read through the seat's own credentials, so the result is what the server hands
  // to that seat and not what the room stores.
  const { notes, journal } = (await read(running.server, seat)).table as CampaignTable
  const entries = journal.entries?.filter(({ visibility }) => visibility === 'player') ?? []
  // Talk of the last ended session comes before the running talk, and messages to the party drop
  // out here. Journal entries follow after all messages, so an expected list names messages first
  // and notes last, whatever the order in which they were written.
  const talk = [...(journal.lastTalk?.notes ?? []), ...inTalkOrder(notes)].filter(({ to }) => to !== 'party')
  return [...talk, ...entries].map((written) => ('text' in written ? written.text : 'Said in an ended session'))
}

/**
 * The third argument replaces the whole default address, so a message to the party has to repeat
 * the purseId. With the default, the DM's own words also land in the talk with Ana's player, which
 * is why Ben doesn't read them.
 */
const say = (seat: TestSeat, text: string, to: object = { to: 'dm', purseId: 'ana' }) =>
  send(running.server, seat, [{ kind: 'message', id: randomUUID(), text, ...to }])

/** Writes into the character's own journal. */
const note = (seat: TestSeat, text: string, purseId = 'ana') => {
  // The purseId has to name the character that the seat plays at that moment: whoever sits as Ben
  // or Dora passes it, the others rely on the default.
  const own = { title: 'Mine', text, visibility: 'player', purseId }
  return send(running.server, seat, [{ kind: 'journal-note', id: randomUUID(), ...own }])
}

/**
 * Here purseId is the character who speaks and recipientId the one who hears it.
 */
const toBen = { to: 'player', purseId: 'ana', recipientId: 'ben' }

/**
 * Both ways to give up a seat share this signature, so that a table of cases can swap them:
 * release acts with the DM's credentials, leave with those of the seat.
 */
type Leaving = (dm: TestSeat, seat: TestSeat) => Promise<unknown>
/**
 * The DM's answer comes first and yields a Leaving. Only the seatId is taken from the seat,
 * because it is the DM who acts.
 */
const release =
  (isSamePlayer: boolean): Leaving =>
  (dm, { seatId }) =>
    running.server.call('actOnCloudSeat', { ...dm, action: 'release', seatId, isSamePlayer })
/** What the DM sends to the player of a released seat, if there is anything. */
async function invitationFor(dm: TestSeat, { seatId }: TestSeat): Promise<string | undefined> {
  // The list of departed seats is taken from the DM's reading. The result is undefined if the seat
  // isn't listed or has no invitation, and join then gets none.
  const { departed } = await read(running.server, dm)
  return departed?.find(({ id }) => id === seatId)?.invitation
}
const leave: Leaving = (_, seat) => running.server.call('actOnCloudSeat', { ...seat, action: 'leave' })

// After the title, the columns say whether the first player has an account, how the seat is given
// up, whether the next one joins with the same account, and whether that one reads what was
// private. An account that returns is recognised even though the DM said that it is somebody else;
// a guest needs the DM's yes.
test.each([
  ['a guest, and the DM says that it is the same player', false, release(true), false, true],
  ['a guest, and the DM says that it is somebody else', false, release(false), false, false],
  ['a guest who left', false, leave, false, false],
  ['the same account', true, release(false), true, true],
  ['the same account after it left', true, leave, true, true],
  ['a guest after an account', true, release(false), false, false],
] as const)('who takes a character over reads what was private: %s', async (_, isMember, goes, comesBack, reads) => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const token = isMember ? await signUp(server) : undefined
  const ben = await join(server, dm, 'ben')
  const ana = await join(server, dm, 'ana', {}, token)
  await say(ana, 'I can’t stand Ben any more.')
  await say(ana, 'I am leaving.', toBen)
  await say(dm, 'Oh no!')
  await note(ana, 'The DM cheats.')
  // Holds three messages and then the note: both of Ana's, the DM's answer, and 'The DM cheats.'
  // The slices below depend on this order.
  const before = await privately(ana)
  expect(before).toHaveLength(4)
  await say(ana, 'Ben stinks.', { to: 'party', purseId: 'ana' })

  await goes(dm, ana)
  // Sent while nobody plays Ana, so it belongs to whoever takes her over, recognised or not.
  await say(dm, 'Welcome!')
  // The account comes back under another name, which shows that the account alone is enough. The
  // invitation has to be fetched after the seat was given up.
  const [name, invitation] = [isMember ? 'Next' : 'Ana’s player', await invitationFor(dm, ana)]
  const next = await join(server, dm, 'ana', { name, invitation }, comesBack ? token : undefined)
  // 'Welcome!' is the fourth message, so for a recognised player it stands between before[2] and
  // the note at before[3], five texts in all. A stranger gets that one message only.
  expect(await privately(next)).toEqual(reads ? [...before.slice(0, 3), 'Welcome!', ...before.slice(3)] : ['Welcome!'])
  expect(await privately(ben)).toEqual(['I am leaving.'])
  // Ben keeps the message he received in either case. What changes is the seat it is attributed
  // to: it moves to the new seat only if the player was recognised.
  const [toOther] = ((await read(server, ben)).table as CampaignTable).notes.filter(
    (message) => message.to === 'player',
  )
  expect(toOther?.seatId === next.seatId).toBe(reads)
  expect(await privately(dm)).toContain('Oh no!')
  // All can read it still, and nobody else has said it.
  const aloud = ((await read(server, next)).table as CampaignTable).notes.filter(({ to }) => to === 'party')
  // The actor names the character and no seat, and is the same for all cases. The differing
  // answers of isOwnNote therefore come from the message as the new player's table holds it.
  const actor = { role: 'player', purseIds: ['ana'] } as const
  expect(aloud.map((message) => [message.text, isOwnNote(message, actor)])).toEqual([['Ben stinks.', reads]])

  // With keepOnline the players can still read the closed room, which now has a report although no
  // session was sent. The report follows the same rule: the older private texts are in it only for
  // a recognised player, 'Welcome!' for both.
  await server.call('closeCloudRoom', { ...dm, keepOnline: true })
  const { reports = [] } = (await readWhole(server, next)).journal
  expect(reports).toHaveLength(1)
  const told = ['Oh no!', 'The DM cheats.', 'Welcome!'].map((text) => JSON.stringify(reports).includes(text))
  expect(told).toEqual([reads, reads, true])
})

test.each(['a guest', 'an account'])(
  '%s that is lost with a phone has what is theirs by the DM’s invitation and the name they had',
  async (who) => {
    const { server } = running
    const dm = await host(server, randomCampaign())
    // A function and not a value, so that each join signs up a new account. No token can then give
    // the player away, and only invitation and name are left to go by.
    const account = async () => (who === 'an account' ? await signUp(server) : undefined)
    const ana = await join(server, dm, 'ana', { name: 'Zoë' }, await account())
    await say(ana, 'I am the traitor.')
    await release(true)(dm, ana)
    const invitation = await invitationFor(dm, ana)
    // Tries each half alone: the right invitation with a wrong name, then the right name without
    // an invitation. Neither is enough. Each of them is released again to free the character, and
    // the failed attempt leaves the invitation usable.
    for (const other of [{ name: 'Gus', invitation }, { name: 'Zoë' }]) {
      const faster = await join(server, dm, 'ana', other, await account())
      expect(await privately(faster)).toEqual([])
      await release(false)(dm, faster)
    }
    // 'zoe' counts as 'Zoë', so neither capitals nor the diaeresis matter when names are compared.
    const back = await join(server, dm, 'ana', { name: 'zoe', invitation }, await account())
    expect(await privately(back)).toEqual(['I am the traitor.'])
  },
)

test('whose character the DM hides still talks with the DM, and with nobody else', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ana = await join(server, dm, 'ana')
  await say(ana, 'Where am I?')
  // The command carries the old position and the new one. Only visible differs, and it has to come
  // after the spread to win over the old value.
  const before = { purseId: 'ana', inParty: true, locationId: null, visible: true, sheetVisible: true }
  await send(server, dm, [{ kind: 'character-position', before, ...before, visible: false }])
  await say(dm, 'You wake in a cell.')
  await say(ana, 'I shout.')
  const talk = ['Where am I?', 'You wake in a cell.', 'I shout.']
  // Both sides read the same three messages in the same order, so hiding the character cuts
  // nothing out of the talk with the DM.
  expect([await privately(ana), await privately(dm)]).toEqual([talk, talk])
  // The DM is the only address left: a message to another player and one to the party are both
  // refused.
  for (const to of [toBen, { to: 'party', purseId: 'ana' }])
    await expect(say(ana, 'Help!', to)).rejects.toThrow('Only the DM can hear this character now.')
})

test('whoever comes back after a substitute reads what is theirs, and nothing of the substitute’s', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const token = await signUp(server)
  const first = await join(server, dm, 'ana', {}, token)
  await say(first, 'Back next week.')
  await leave(dm, first)
  const substitute = await join(server, dm, 'ana')
  await say(substitute, 'Who plays Ana, really?')
  // The DM's no concerns only the substitute. The first player is recognised by the account two
  // lines below, past the seat that came in between.
  await release(false)(dm, substitute)
  const back = await join(server, dm, 'ana', {}, token)
  expect(await privately(back)).toEqual(['Back next week.'])
})

test.each([
  ['was released', (dm: TestSeat, seat: TestSeat) => release(false)(dm, seat)],
  ['left', leave],
])('whoever %s for a friend to play comes back to what was private on a new phone, too', async (_, goes) => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ana = await join(server, dm, 'ana')
  await say(ana, 'I am the traitor.')
  await goes(dm, ana)
  const friend = await join(server, dm, 'ana', { name: 'Gus' })
  await say(friend, 'Who plays Ana, really?')
  await release(false)(dm, friend)
  // The invitation is made for Ana's old seat, although the friend has left the same character
  // since. That is why the departed seat is looked up by its id and not taken from the end of the
  // list.
  const room = await server.call('actOnCloudSeat', { ...dm, action: 'invite', seatId: ana.seatId })
  const invitation = room?.departed?.find(({ id }) => id === ana.seatId)?.invitation
  // The friend's name on Ana's invitation opens nothing, and it doesn't use the invitation up: the
  // last join still succeeds with it.
  const other = await join(server, dm, 'ana', { invitation, name: 'Gus' })
  expect(await privately(other)).toEqual([])
  await leave(dm, other)
  expect(await privately(await join(server, dm, 'ana', { invitation }))).toEqual(['I am the traitor.'])
})

test('whose character a friend plays on has their own notes on a new phone as somebody else, and no messages', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ana = await join(server, dm, 'ana', { name: 'Zoë' })
  await note(ana, 'The DM cheats.')
  await say(ana, 'I am the traitor.')
  // Begins a session and ends it, so that the message above belongs to an ended one. The helper
  // session is declared further down, which works because this callback runs after the whole
  // module has been evaluated.
  for (const end of [false, true]) await send(server, dm, [session(end)])
  await leave(dm, ana)
  await join(server, dm, 'ana', { name: 'Gus' })
  await server.call('actOnCloudSeat', { ...dm, action: 'invite', seatId: ana.seatId })
  const invitation = await invitationFor(dm, ana)
  // Held against the same invitation, the friend's name fails also for a character that nobody has
  // written for yet.
  const other = await join(server, dm, 'ben', { name: 'Gus', invitation })
  expect(await privately(other)).toEqual([])
  // Sitting down as Cleo brings Zoë's own note and the report along, but not the talk with the DM:
  // that stays with Ana, whom Gus plays now. Not even the placeholder for an ended session's
  // message shows up below.
  const back = await join(server, dm, 'cleo', { name: 'zoe', invitation })
  // The next room knows them by that phone alone.
  const next = await join(server, await host(server, await readWhole(server, dm)), 'cleo', { earlier: back.token })
  for (const seat of [back, next]) {
    expect(await privately(seat)).toEqual(['The DM cheats.'])
    expect((await readWhole(server, seat)).journal.reports).toHaveLength(1)
  }
})

test.each(['a guest', 'an account'])('a fresh invitation for %s gives nobody else what was private', async (who) => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const token = who === 'an account' ? await signUp(server) : undefined
  const ana = await join(server, dm, 'ana', {}, token)
  await say(ana, 'I am the traitor.')
  // Here the DM throws the player out and then invites the same seat again, so the invitation is a
  // new one and not the answer to a release.
  await server.call('actOnCloudSeat', { ...dm, action: 'kick', seatId: ana.seatId })
  const room = await server.call('actOnCloudSeat', { ...dm, action: 'invite', seatId: ana.seatId })
  // Nobody else has departed in this room, so the first entry is the invited seat. The sessionId
  // is passed on from the same answer, next to the invitation.
  const invited = { sessionId: room?.sessionId, invitation: room?.departed?.[0]?.invitation }
  const other = await join(server, dm, 'ana', { ...invited, name: 'Gus' })
  expect(await privately(other)).toEqual([])
  await leave(dm, other)
  expect(await privately(await join(server, dm, 'ana', invited, token))).toEqual(['I am the traitor.'])
})

/** Ends an evening. */
const session = (end: boolean) => ({ kind: 'session', id: randomUUID(), name: 'One', end }) as const

/** Whether somebody reads in an ended session what Ana and the DM told each other. */
async function readsTalk(seat: TestSeat): Promise<boolean> {
  // Searches the reports as one string, so the sentence is found at any depth. It looks for
  // exactly this text, so a test that uses it must have said these words. No reports count as not
  // read.
  const { reports } = (await readWhole(running.server, seat)).journal
  return JSON.stringify(reports ?? []).includes('I am the traitor.')
}

test('whoever is invited back as another character reads nothing that its earlier player was told', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const [ana, ben] = [await join(server, dm, 'ana'), await join(server, dm, 'ben')]
  await send(server, dm, [session(false)])
  await say(ana, 'I am the traitor.')
  await send(server, dm, [session(true)])
  // The starting point: Ana's player finds the talk in the ended session and Ben's doesn't.
  // Without it, the false further down would prove little.
  expect([await readsTalk(ana), await readsTalk(ben)]).toEqual([true, false])
  await leave(dm, ana)
  await server.call('actOnCloudSeat', { ...dm, action: 'kick', seatId: ben.seatId })
  const room = await server.call('actOnCloudSeat', { ...dm, action: 'invite', seatId: ben.seatId })
  // Two seats have departed, Ana's and Ben's, and only the invited one is wanted, hence the search
  // for an entry that has an invitation.
  const invitation = room?.departed?.find((seat) => seat.invitation)?.invitation
  const back = await join(server, dm, 'ana', { sessionId: room?.sessionId, invitation, name: "ben's player" })
  expect(await readsTalk(back)).toBe(false)
  const { departed } = await read(server, dm)
  // Once somebody has come back by it, the invitation is gone from the list, so it can't seat a
  // second person.
  expect(departed?.filter((seat) => seat.invitation)).toEqual([])
})

test.each(['a guest', 'an account'])(
  '%s who takes another character still reads the sessions of the first one, but nothing private of its earlier player',
  async (who) => {
    const { server } = running
    const dm = await host(server, randomCampaign())
    const token = who === 'an account' ? await signUp(server) : undefined
    const [ana, ben] = [await join(server, dm, 'ana'), await join(server, dm, 'ben', {}, token)]
    await send(server, dm, [session(false)])
    await say(ana, 'I am the traitor.')
    await say(ana, 'Onwards!', { to: 'party', purseId: 'ana' })
    await send(server, dm, [session(true)])
    await leave(dm, ana)
    await leave(dm, ben)
    // Sits down as Ana, notes whether the public and the private sentence are in the reports, and
    // leaves again so that the next call finds the character free. The pair is in that order:
    // [true, false] means that only the public one was found.
    const reads = async (fields: object, by?: string) => {
      const seat = await join(server, dm, 'ana', fields, by)
      const { reports = [] } = (await readWhole(server, seat)).journal
      await leave(dm, seat)
      return ['Onwards!', 'I am the traitor.'].map((text) => JSON.stringify(reports).includes(text))
    }
    expect(await reads({ name: 'Gus' })).toEqual([false, false])
    // Ben's player was in the session and so keeps what was said aloud, now as Ana. What Ana's
    // player told the DM stays closed, though the character is the same.
    expect(await reads(token ? {} : { earlier: ben.token }, token)).toEqual([true, false])
  },
)

test('a session that ends on the device between two rooms keeps what was private there to the DM', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ana = await join(server, dm, 'ana')
  await send(server, dm, [session(false)])
  await say(ana, 'I am the traitor.')
  // Ends the session on the DM's copy without the server, as a device does between two rooms. The
  // new room is then hosted from that copy and has no seat of its own that took part in the talk.
  const ended = applyCommand(await readWhole(server, dm), localDm, session(true), { source: 'local' })
  const next = await host(server, ended)
  expect([await readsTalk(await join(server, next, 'ana')), await readsTalk(next)]).toEqual([false, true])
})

test('what was said to the DM alone is told for each session, and in a new room for the last one', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ana = await join(server, dm, 'ana')
  for (const text of ['I am the traitor.', 'I was not.']) {
    await send(server, dm, [session(false)])
    await say(ana, text)
    await send(server, dm, [session(true)])
  }
  const played = await readWhole(server, dm)
  // Each of the two sessions had one message. The running room keeps both, and hosting the table
  // anew leaves the one of the last session: 2 becomes 1.
  const next = await readWhole(server, await host(server, played))
  expect([played, next].map(({ journal }) => journal.lastTalk?.notes.length)).toEqual([2, 1])
})

test('in a room that is made anew, an account has its own private notes once, and nobody else has them', async () => {
  const { server } = running
  const [token, ana, ben] = [await signUp(server), await signUp(server), await signUp(server)]
  // Reassigned by next below, so that the later lines speak to the current room.
  let dm = await host(server, randomCampaign(), { token })
  const first = await join(server, dm, 'ana', {}, ana)
  await note(first, 'The DM cheats.')
  await leave(dm, first)
  await note(await join(server, dm, 'ana'), 'A guest was here.')
  // The table is an argument and therefore read before the call closes the room it comes from.
  const next = async (table: CampaignTable) => {
    await server.call('closeCloudRoom', dm)
    dm = await host(server, table, { token })
  }
  await next(await readWhole(server, dm))
  expect(await privately(await join(server, dm, 'ben', {}, ben))).toEqual([])
  const other = await join(server, dm, 'ana', { name: "ana's player" })
  expect(await privately(other)).toEqual([])
  // Frees Ana again, as the stranger who took her still has the seat.
  await release(false)(dm, other)
  const back = await join(server, dm, 'ana', {}, ana)
  // The list has to match exactly: the note appears once despite the copy, and the guest's note,
  // written for the same character, isn't in it.
  expect(await privately(back)).toEqual(['The DM cheats.'])
  await note(back, 'Still.')
  // Player notes are hidden from the DM too, though they travel to the next room in the table the
  // DM reads.
  expect(await privately(dm)).toEqual([])
  await next(await readWhole(server, dm))
  const again = await join(server, dm, 'ana', {}, ana)
  expect(await privately(again)).toEqual(['The DM cheats.', 'Still.'])
  await leave(dm, again)
  expect(await privately(await join(server, dm, 'ana', {}, ben))).toEqual([])
})

test.each(['a guest', 'an account'])(
  '%s brings private notes and what they read of ended sessions along to the next DM, whose room begins while the old one runs',
  async (who) => {
    const { server } = running
    const dm = await host(server, randomCampaign())
    const token = who === 'an account' ? await signUp(server) : undefined
    const ana = await join(server, dm, 'ana', {}, token)
    await note(ana, 'The DM cheats.')
    await say(ana, 'I am the traitor.')
    await send(server, dm, [{ kind: 'session', name: 'The ford', end: false }])
    await send(server, dm, [{ kind: 'session', name: 'The ford', end: true }])
    // One answer for each report, or undefined if the seat has no reports at all. That keeps
    // having none apart from having some without the sentence.
    const endedFor = async (seat: TestSeat) =>
      (await readWhole(server, seat)).journal.reports?.map(({ snapshot }) => snapshot.includes('I am the traitor.'))
    const next = await host(server, await readWhole(server, dm))
    // Written after the table was copied to the new room. It must not turn up there, so the
    // expected list further down holds only the first note.
    await note(ana, 'Only here.')
    // Knowing the seat's id is not enough: the part after the dot has to be right as well.
    const guess = await join(server, next, 'ana', { earlier: `${ana.seatId}.guess` })
    expect([await privately(guess), await endedFor(guess)]).toEqual([[], undefined])
    await release(false)(next, guess)
    // Several earlier tokens are joined by spaces. The first one here fits nothing and must not
    // keep the second from being recognised.
    const earlier = `${guess.seatId}.none ${ana.token}`
    const back = await join(server, next, 'ana', token ? {} : { earlier }, token)
    expect([await privately(back), await endedFor(back)]).toEqual([['The DM cheats.'], await endedFor(ana)])
    // The new DM sees that there was private talk, without its text in the list, and finds the
    // sentence in the report. The player's note is not among it.
    expect([await privately(next), await endedFor(next)]).toEqual([['Said in an ended session'], [true]])
  },
)

test.each(['a guest', 'an account'])('%s decides whether private notes come along to another DM', async (who) => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const player = who === 'an account' ? await signUp(server) : undefined
  // The token is handed on only after the note is written. It is a let because the token of a
  // later seat is appended below.
  let { token: earlier } = await join(server, dm, 'ana', {}, player).then(async (ana) => {
    await note(ana, 'The DM cheats.')
    return ana
  })
  const next = await signUp(server)
  // Hosts with another account than the first room, whose table is read afresh each time. The
  // first room stays open throughout.
  const begin = async () => host(server, await readWhole(server, dm), { token: next })
  const sitDown = (room: TestSeat, notes: string) => join(server, room, 'ana', { earlier, notes }, player)

  const first = await begin()
  // With 'ask' the join is refused as long as the player hasn't decided. 'leave' then seats them
  // without the notes, and a second room is needed to try 'bring'.
  await expect(sitDown(first, 'ask')).rejects.toThrow(notesElsewhere)
  expect(await privately(await sitDown(first, 'leave'))).toEqual([])
  await server.call('closeCloudRoom', first)
  const second = await begin()
  const ana = await sitDown(second, 'bring')
  expect(await privately(ana)).toEqual(['The DM cheats.'])
  // Whoever corrects their name has answered already.
  await server.call('actOnCloudSeat', { ...ana, action: 'rename', name: 'Ana', earlier, notes: 'ask' })
  await server.call('closeCloudRoom', second)
  // From one room to the next of the same DM, nobody is asked.
  earlier += ` ${ana.token}`
  // The third room has the same host as the second, in which the player said 'bring'. With that
  // seat's token in the list, 'ask' goes through and the notes are there.
  expect(await privately(await sitDown(await begin(), 'ask'))).toEqual(['The DM cheats.'])
})

test.each([
  ['the same room', ['I am the traitor.', 'The DM cheats.', 'Still.']],
  // Between two rooms, only the DM has what was said privately.
  ['the next one', ['The DM cheats.', 'Still.']],
])('a guest who mistyped their name reads in %s all that is theirs once it is corrected', async (where, all) => {
  const { server } = running
  let dm = await host(server, randomCampaign())
  const zoe = await join(server, dm, 'ana', { name: 'Zoë' })
  await say(zoe, 'I am the traitor.')
  await note(zoe, 'The DM cheats.')
  // In the same room the old seat only has to be given up. Otherwise the table is read first, then
  // the room closed and another one hosted from it.
  if (where === 'the same room') await leave(dm, zoe)
  else {
    const table = await readWhole(server, dm)
    await server.call('closeCloudRoom', dm)
    dm = await host(server, table)
  }
  const mistyped = await join(server, dm, 'ana', { name: 'Zeo' })
  await note(mistyped, 'Still.')
  const rename = (name: string, earlier: string) =>
    server.call('actOnCloudSeat', { ...mistyped, action: 'rename', name, earlier })
  // The right name with a guessed token changes nothing; the next rename has a different name but
  // the true token, and brings everything. For a correction it is the token that decides.
  await rename('Zoe', `${zoe.seatId}.guess`)
  expect(await privately(mistyped)).toEqual(['Still.'])
  await rename('Ana’s player', zoe.token)
  expect(await privately(mistyped)).toEqual(all)
  expect((await read(server, dm)).seats.map(({ name }) => name)).toContain('Ana’s player')
})

test('what a player wrote who left before seats kept it stays private, too', async () => {
  const { server, db } = running
  const dm = await host(server, randomCampaign())
  const first = await join(server, dm, 'ana')
  await say(first, 'I am leaving.')
  await note(first, 'The DM cheats.')
  await leave(dm, first)
  // Writes to the store directly to take the seatId off messages and entries. Without it nothing
  // tells whose they were, so the next player of the character gets none of them.
  await new OpenRooms(db).change(dm.code, (room) => ({
    ...room,
    table: {
      ...room.table,
      notes: room.table.notes.map(({ seatId: _, ...written }) => written),
      journal: { ...room.table.journal, entries: room.table.journal.entries?.map(({ seatId: _, ...entry }) => entry) },
    },
  }))
  expect(await privately(await join(server, dm, 'ana'))).toEqual([])
})

type Beginning = (dm: TestSeat, token: string) => Promise<TestSeat>
const openAgain: Beginning = async (dm, token) => {
  const { server } = running
  await server.call('closeCloudRoom', dm)
  // The account was signed up for this test and has hosted one room, so the first entry is that
  // room. Its revision is asked for after closing and handed to resume.
  const [room] = (await server.ask('library', { token })).answer.members
  await server.ask('resume', { token, body: { code: dm.code, reopen: true, revision: room?.room_revision } })
  // Going live yields a new sessionId. The returned seat keeps the DM's other credentials and
  // replaces this one, so callers must go on with it and not with the old seat.
  const { sessionId = '' } = await server.call('setCloudRoomMode', { ...dm, live: true })
  return { ...dm, sessionId }
}
/**
 * Unlike openAgain, this leaves the old room open and makes a second one from the DM's table.
 */
const beginAnew: Beginning = async (dm, token) => host(running.server, await readWhole(running.server, dm), { token })

// Each case returns the DM's seat to go on with: the same one after leaving, a new one after the
// room was opened again.
test.each([
  ['who left', async (dm: TestSeat, ana: TestSeat) => (await leave(dm, ana), dm)],
  ['whose room was closed', async (dm: TestSeat, _: TestSeat, token: string) => openAgain(dm, token)],
])('a guest %s has the own pages again on another device once the DM says who it is', async (_, goes) => {
  const { server } = running
  const token = await signUp(server)
  const first = await host(server, randomCampaign(), { token })
  const ana = await join(server, first, 'ana', { name: 'Kim' })
  await note(ana, 'The DM cheats.')
  const dm = await goes(first, ana, token)
  // Sits down, is released with the DM's answer, and comes back with the first seat's token and
  // perhaps the invitation. The release at the end frees the character for the next call, so the
  // calls have to run one after another.
  const reads = async (name: string, isSamePlayer: boolean, isInvited = true) => {
    const before = await join(server, dm, 'ana', { name })
    await release(isSamePlayer)(dm, before)
    const invitation = isInvited ? await invitationFor(dm, before) : undefined
    const back = await join(server, dm, 'ana', { name, invitation, earlier: before.token })
    const found = await privately(back)
    await release(false)(dm, back)
    return found
  }
  // Each attempt lacks one thing: the right name, the DM's yes, or the invitation. The one below
  // has all three and finds the notes.
  expect([await reads('Gus', true), await reads('Kim', false), await reads('Kim', true, false)]).toEqual([[], [], []])
  expect(await reads('Kim', true)).toEqual(['The DM cheats.'])
})

test.each([
  ['closed and opened again', openAgain],
  ['made anew from the DM’s copy', beginAnew],
])('in a room that was %s, only the DM reads what was private before', async (_, begin) => {
  const { server } = running
  const token = await signUp(server)
  const dm = await host(server, randomCampaign(), { token })
  await join(server, dm, 'ana')
  const ben = await join(server, dm, 'ben')
  await say(dm, 'Ana is the traitor.')
  await say(ben, 'Trust nobody.', { to: 'player', purseId: 'ben', recipientId: 'ana' })
  const dmAgain = await begin(dm, token)
  for (const character of ['ana', 'ben']) expect(await privately(await join(server, dmAgain, character))).toEqual([])
  // The DM keeps both messages, including the one that Ben's player sent to Ana's and not to the
  // DM.
  expect(await privately(dmAgain)).toHaveLength(2)
})

test.each([true, false])(
  'whoever plays another character takes their own notes along: an account %s',
  async (isMember) => {
    const { server } = running
    const dm = await host(server, randomCampaign())
    const token = isMember ? await signUp(server) : undefined
    const first = await join(server, dm, 'ana', {}, token)
    await note(first, 'The miller lies.')
    await leave(dm, first)
    // A guest is known by the token of the earlier seat, an account by itself, so it passes no
    // earlier token.
    const next = await join(server, dm, 'ben', isMember ? {} : { earlier: first.token }, token)
    await note(next, 'So does his wife.', 'ben')
    expect(await privately(next)).toEqual(['The miller lies.', 'So does his wife.'])
    // The note about the miller was written as Ana but went along with its author. Whoever plays
    // Ana next doesn't get it.
    expect(await privately(await join(server, dm, 'ana', { name: 'Next' }))).toEqual([])
  },
)

test.each([true, false])(
  'whose character is removed has their own notes, also as the next one: an account %s',
  async (isMember) => {
    const { server } = running
    const table = randomCampaign()
    // A character added for this test, so that it can be removed without touching the ones that
    // the other joins need.
    const dora = purse({ id: 'dora', name: 'Dora' })
    const dm = await host(server, { ...table, purses: [...table.purses, dora] })
    const token = isMember ? await signUp(server) : undefined
    const player = await join(server, dm, 'dora', {}, token)
    await note(player, 'Half a year.', 'dora')
    const before = (await readWhole(server, dm)).purses.find(({ id }) => id === 'dora')
    // The patch states the character as it was and null for what comes after, which removes it.
    const changes = [{ store: 'purses', id: 'dora', before, after: null }]
    await send(server, dm, [{ kind: 'patch', id: randomUUID(), changes }])
    // The seat outlives its character and still reads its own notes, before any change of seat.
    expect(await privately(player)).toEqual(['Half a year.'])

    await leave(dm, player)
    expect(await privately(await join(server, dm, 'ben'))).toEqual([])
    const next = await join(server, dm, 'ana', isMember ? {} : { earlier: player.token }, token)
    expect(await privately(next)).toEqual(['Half a year.'])
  },
)

test.each([
  ['a guest', 'remains', 'ana'],
  ['an account', 'remains', 'ana'],
  ['an account', 'is gone', 'dora'],
])(
  '%s whose last character %s has their notes and evenings also as the next one in a new room',
  async (who, _, last) => {
    const { server } = running
    const table = randomCampaign()
    const dm = await host(server, { ...table, purses: [...table.purses, purse({ id: 'dora', name: 'Dora' })] })
    const token = who === 'an account' ? await signUp(server) : undefined
    const first = await join(server, dm, last, {}, token)
    await note(first, 'The miller lies.', last)
    for (const end of [false, true]) await send(server, dm, [{ kind: 'session', name: 'The ford', end }])
    const left = await readWhole(server, dm)
    await server.call('closeCloudRoom', dm)
    // Dora is filtered out in all three cases. That takes the last character away only from
    // whoever played her; for Ana's players she was merely a bystander.
    const next = await host(server, { ...left, purses: left.purses.filter(({ id }) => id !== 'dora') })
    const seen = async (seat: TestSeat) => [
      await privately(seat),
      (await readWhole(server, seat)).journal.reports?.map(({ name }) => name) ?? [],
    ]
    const back = await join(server, next, 'ben', token ? {} : { earlier: first.token }, token)
    expect(await seen(back)).toEqual([['The miller lies.'], ['The ford']])
    // The counterpart: a stranger who takes Ana gets neither notes nor reports, even where the
    // notes were written as Ana.
    expect(await seen(await join(server, next, 'ana', { name: 'Next' }))).toEqual([[], []])
  },
)

test('who plays two characters finds each one’s notes with that one in a new room', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const [ana, ben] = [await join(server, dm, 'ana', { name: 'Zoe' }), await join(server, dm, 'ben', { name: 'Zoe' })]
  await note(ana, 'The miller lies.')
  await note(ben, 'So does his wife.', 'ben')
  const table = await readWhole(server, dm)
  await server.call('closeCloudRoom', dm)
  const next = await host(server, table)
  // Both seats present both tokens, as one browser would. Each still gets only the notes of its
  // own character, so nothing is doubled or swapped.
  const earlier = `${ana.token} ${ben.token}`
  const seats = [await join(server, next, 'ana', { earlier }), await join(server, next, 'ben', { earlier })]
  expect(await Promise.all(seats.map(privately))).toEqual([['The miller lies.'], ['So does his wife.']])
})

test('a campaign that has a new room each week loses nobody’s notes', async () => {
  const { server } = running
  const token = await signUp(server)
  let table: CampaignTable = randomCampaign()
  // Each text starts with its index and is filled up to 11,000 characters, 275,000 in all. The
  // comparison thus notices a lost, cut or reordered note.
  const texts = Array.from({ length: 25 }, (_, index) => `${index}`.padEnd(11_000, '.'))
  for (const week of [1, 2, 3]) {
    const dm = await host(server, table)
    const ana = await join(server, dm, 'ana', {}, token)
    // Written in the first week only. In the second and third, the notes have to come out of the
    // table of the room before.
    if (week === 1) for (const text of texts) await note(ana, text)
    expect(await privately(ana)).toEqual(texts)
    table = await readWhole(server, dm)
    await server.call('closeCloudRoom', dm)
  }
})

test('what a player brings along from a room of their own neither replaces a page nor fills the campaign', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ben = await join(server, dm, 'ben')
  const chronicle = { kind: 'journal-note', id: randomUUID(), title: 'Ours', text: 'We met.', purseId: 'ben' }
  await send(server, ben, [{ ...chronicle, visibility: 'party' }])

  const { journal, ...campaign } = randomCampaign()
  const page = {
    title: 'Mine',
    text: 'x'.repeat(12_000),
    visibility: 'player',
    purseId: 'ana',
    authorId: 'ana',
  } as const
  // Ninety-nine new ids and, as the last one, the id of Ben's page in the other room, so that one
  // of the hundred collides with it.
  const ids = [...Array.from({ length: 99 }, (_, index) => `page${index}`), chronicle.id]
  const entries = ids.map((id, at) => ({ ...page, id, at, reportIds: [] }))
  // The entries are put into the hosted table directly instead of being written one by one.
  const own = await host(server, { ...campaign, journal: { ...journal, entries } })
  const there = await join(server, own, 'ana')
  await leave(own, there)
  await server.call('closeCloudRoom', own)

  const ana = await join(server, dm, 'ana', { earlier: there.token })
  // Of the hundred pages with 12,000 characters each, 41 come along, 492,000 characters. The rest
  // is left behind, and the join itself still succeeds.
  expect(await privately(ana)).toHaveLength(41)
  const { table } = await read(server, ben)
  // The array has to match in length too: Ben sees one entry, with its old text, so the page with
  // the same id hasn't replaced it.
  expect((table as CampaignTable).journal.entries).toMatchObject([{ text: 'We met.' }])
})

// The columns after the title give the name of whoever takes Ana in the new room and the notes
// that the old browser then reads as Ben. If the name is that of the author, the notes are taken
// to be with Ana already; under another name they follow the token.
test.each([
  ['whoever borrows a guest’s browser reads nothing of theirs as another character', 'Zoe', []],
  ['a guest whose character somebody else plays by now has their notes as another one', 'Gus', ['The miller lies.']],
])('in a new room, %s', async (_, player, notes) => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ana = await join(server, dm, 'ana', { name: 'Zoe' })
  await note(ana, 'The miller lies.')
  const table = await readWhole(server, dm)
  await server.call('closeCloudRoom', dm)
  const next = await host(server, table)
  // If Zoe sits at another device, this browser suggests her name: as her character is taken, it doesn't ask for one.
  await join(server, next, 'ana', { name: player })
  expect(await privately(await join(server, next, 'ben', { name: 'Zoe', earlier: ana.token }))).toEqual(notes)
})

test('each device of a seat hears how far the others have read, and nobody else does', async () => {
  const { server } = running
  const dm = await host(server, randomCampaign())
  const ana = await join(server, dm, 'ana')
  const share = (seat: TestSeat, marks: ReadMarks) => server.call('shareCloudReadMarks', { ...seat, marks })
  await share(ana, { party: { at: 7, ids: ['a'] }, dm: { at: 3, ids: ['c'] } })
  const both = { party: { at: 7, ids: ['a', 'b'] }, dm: { at: 9, ids: ['d'] } }
  // For the party both marks stand at 7, so their ids are united to a and b. For the DM, 9 is
  // later than 3 and replaces it, so c is gone.
  expect(await share(ana, { party: { at: 7, ids: ['b'] }, dm: { at: 9, ids: ['d'] } })).toEqual(both)
  // A mark at 2 is older than the one at 9 and changes nothing, and the party's mark stays though
  // it wasn't sent. A device that lags behind can't set the others back.
  expect(await share(ana, { dm: { at: 2, ids: ['old'] } })).toEqual(both)
  expect(await share(dm, {})).toEqual({})
})
