/*
 * Plays whole stories of devices that leave a room and come back to it, with simulated browser
 * windows talking to one real test server. A DM's window signs up, shares the same small campaign
 * and gets a room code; other windows take that room up by the code or join it by invitation.
 * Between steps the tests cut the connection, reload a window or close the room, then look at the
 * room state, the campaigns on the device and the texts it stores. Purchases of one copper serve
 * as markers: a balance of 1999 shows where a command ended up. Order matters throughout, as a
 * window learns of what others did when it refreshes or polls.
 */
import { toast } from '#platform/toasts.ts'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { campaign, money, purse, stockLine } from '#model/testing/campaign.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'
import { shareCampaign, takeUpRoom } from '../testing/share-campaign.ts'

/**
 * One server runs for all tests in turn, so rooms and accounts of earlier tests stay on it. Tests
 * keep apart because openRoom signs up a new account on each call.
 */
let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())
// A plain event target whose location goes nowhere is enough for code that listens for events or
// navigates. A new one for each test keeps listeners of the last test from hearing the next.
beforeEach(() => {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
})

/**
 * Both purses begin with 2000 copper and a torch costs 1, so each purchase that arrives lowers a
 * balance by exactly one: 2000, 1999, 1998.
 */
const table = campaign({
  purses: [purse({ copper: 2000 }), purse({ id: 'ben', name: 'Ben', copper: 2000 })],
  stock: [stockLine({ id: 'torch', copper: 1, quantity: null })],
})

/** The DM's device, whose campaign is online. */
async function openRoom(mode: 'live' | 'turns'): Promise<TestWindow> {
  // A new account each time: two calls give two DMs who have nothing in common. A second device of
  // the same DM is opened with dm.account instead.
  const dm = await openWindow(server.app, await signUp(server))
  await shareCampaign(dm, table, mode)
  return dm
}

/**
 * A snapshot of this moment. After anything that changes the room it has to be asked for again,
 * above all for the code, which is another one once a closed room is begun anew.
 */
const state = (window: TestWindow) => window.run(({ getRoomState }) => getRoomState())
/**
 * The caller chooses the command's id, so that a test can find the same purchase again in a ledger
 * or a recovery copy.
 */
const buy = (window: TestWindow, id: string, purseId = 'ana') =>
  window.run(({ queueRoomCommand }) => queueRoomCommand({ id, kind: 'buy', stockId: 'torch', purseId, quantity: 1 }))

test('a DM who left the room online comes back to it, and plays on', async () => {
  const dm = await openRoom('live')
  const { code } = state(dm)
  const left = () => dm.run(({ findLeftRoom }) => findLeftRoom())
  // As long as the device is in its room there is nothing to come back to; the offer has to appear
  // on leaving and go away on return.
  expect(await left()).toBeUndefined()
  await dm.run(({ endSession, leaveRoomOnline }) => endSession().then(leaveRoomOnline))
  expect(state(dm).joined).toBe(false)
  expect(await left()).toMatchObject({ code })
  await takeUpRoom(dm, code)
  expect(await left()).toBeUndefined()
  // Coming back doesn't start play again. The session was ended before leaving, so the room is
  // view only until setRoomMode('live') below, and the purchase has to come after that.
  expect(state(dm)).toMatchObject({ joined: true, code, role: 'dm', viewOnly: true })
  // Still one campaign, under its old name: nothing was changed since it left, so findRoomCampaign
  // picks it by its state 'same' and the room needs no campaign of its own.
  const names = dm.run(({ getCampaignRegistry }) => getCampaignRegistry().campaigns.map(({ name }) => name))
  expect(names).toEqual(['Party overview'])
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  expect(await buy(dm, 'torch-1')).toEqual({ status: 'committed' })
  expect(money(await dm.run(({ readCampaign }) => readCampaign()), 'ana')).toBe(1999)
})

/** What the device's campaigns are called, with who is in each. */
const campaignsOf = (window: TestWindow) =>
  window.run(async ({ getCampaignRegistry, readCampaignIn }) =>
    Promise.all(
      getCampaignRegistry().campaigns.map(async ({ name, db }) => {
        // Each campaign is read from its own database, so those that aren't open count too. Names
        // are sorted within a campaign, giving 'Ana,Ben' whatever the order of the purses, while
        // the campaigns stay in the order of the registry.
        const { purses } = await readCampaignIn(db)
        return [
          name,
          purses
            .map((each) => each.name)
            .toSorted()
            .join(),
        ]
      }),
    ),
  )

test('what a DM prepared after leaving the room is kept beside what comes back from there', async () => {
  const dm = await openRoom('live')
  const { code } = state(dm)
  const leave = () => dm.run(({ leaveRoomOnline }) => leaveRoomOnline())
  const addCharacter = (name: string) =>
    dm.run(({ changeCampaign }) =>
      changeCampaign((now) => ({ ...now, purses: [...now.purses, purse({ id: name, name })] })),
    )
  // Once is enough: the returns below leave the session ended, so the later calls of leave need
  // nothing before them.
  await dm.run(({ endSession }) => endSession())
  const own = `Shared campaign · ${code}`
  await leave()
  await addCharacter('Cat')
  await takeUpRoom(dm, code)
  const first = ['Party overview (this device)', 'Ana,Ben,Cat']
  // Cat makes the left campaign 'changed', so findRoomCampaign passes it over and the room gets a
  // campaign with an id made of account and code. keepOwnChanges renames the old one in its place
  // and copies its database for the room to go on in.
  expect(await campaignsOf(dm)).toEqual([first, [own, 'Ana,Ben']])
  await leave()
  // This goes into the room's own campaign, which is now the active one. On the next return it is
  // the isCopy case: what has Dov moves to a new id, and the room keeps the old id with a fresh
  // database.
  await addCharacter('Dov')
  await takeUpRoom(dm, code)
  // The first campaign isn't renamed a second time, because forgetRoomCopy cut its tie to the room
  // when it was set apart.
  const both = [first, [`${own} (this device)`, 'Ana,Ben,Dov'], [own, 'Ana,Ben']]
  expect(await campaignsOf(dm)).toEqual(both)
  // With nothing done in between, there is nothing to keep; and what is removed comes back apart from what was kept.
  vi.stubGlobal('document', { createElement: () => ({ click() {} }) })
  // Leaving has two ways, and both have to end in state 'same' for the return to add nothing.
  // Going twice through the loop also shows that coming and going doesn't pile up campaigns.
  for (const way of [leave, () => dm.run(({ disconnectWithRecovery }) => disconnectWithRecovery())]) {
    await way()
    await takeUpRoom(dm, code)
    expect(await campaignsOf(dm)).toEqual(both)
  }
  await leave()
  // The active campaign is the room's copy. With it gone, neither of the kept ones may be taken
  // for it, although their contents once came from this room; the room gets a new campaign
  // instead.
  await dm.run(({ deleteCampaign, getActiveCampaignId }) => deleteCampaign(getActiveCampaignId()))
  await takeUpRoom(dm, code)
  expect(await campaignsOf(dm)).toEqual(both)
  await leave()
  await addCharacter('Eve')
  await takeUpRoom(dm, code)
  // The plain suffix is taken by the campaign with Dov, so this one is numbered. Both sides are
  // sorted because its place in the list isn't what is tested.
  const third = [`${own} (this device 2)`, 'Ana,Ben,Eve']
  expect((await campaignsOf(dm)).toSorted()).toEqual([...both, third].toSorted())
})

test('a device whose copy isn’t the room’s is led to the room, and keeps its own beside it', async () => {
  const dm = await openRoom('live')
  const left = (window: TestWindow) => window.run(({ findLeftRoom }) => findLeftRoom())
  const tablet = await openWindow(server.app, dm.account)
  // From here on the tablet has a campaign that came from the first room. Everything below turns
  // on that copy not being mistaken for the second room's.
  await takeUpRoom(tablet, state(dm).code)
  // The room is closed, and begun anew under the campaign's name.
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  dm.run(({ renameCampaign }) => renameCampaign('main', 'Saltmarsh'))
  // The tablet hears of the closing by asking. It then takes the same new name by hand, which
  // makes its campaign a namesake of the one in the next room.
  await tablet.run(({ refreshRoom }) => refreshRoom())
  tablet.run(({ getActiveCampaignId, renameCampaign }) => renameCampaign(getActiveCampaignId(), 'Saltmarsh'))
  expect(await left(tablet)).toBeUndefined()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  // Read after the mode changed, since the new room has a code of its own. The code from before
  // would lead nowhere here.
  const { code } = state(dm)
  expect(await left(tablet)).toMatchObject({ code })
  // Takes Ben away on the tablet alone, so that the two campaigns of one name can be told apart by
  // who is in them.
  await tablet.run(({ changeCampaign }) => changeCampaign((now) => ({ ...now, purses: now.purses.slice(0, 1) })))
  await takeUpRoom(tablet, code)
  const both = [
    ['Saltmarsh (this device)', 'Ana'],
    ['Saltmarsh', 'Ana,Ben'],
  ]
  // A campaign called like the room's is set apart even when it came from elsewhere:
  // keepOwnChanges looks at the name where the code gives no answer. Ben is back in the room's
  // copy and still missing from the tablet's own.
  expect(await campaignsOf(tablet)).toEqual(both)
  expect(await left(tablet)).toBeUndefined()

  // An older copy that is loaded after leaving isn't the room's either, whatever it is called.
  await dm.run(async ({ buildCampaignBackup, endSession, leaveRoomOnline, renameCampaign, restoreCampaignBackup }) => {
    await endSession()
    await leaveRoomOnline()
    renameCampaign('main', '')
    // Going through JSON leaves only what a backup in a file could hold, so nothing of the living
    // objects can tell where the copy came from.
    await restoreCampaignBackup(JSON.parse(JSON.stringify(await buildCampaignBackup())))
  })
  expect(await left(dm)).toMatchObject({ code })
})

test('a room that opens again takes nothing from a campaign that went on in another one since', async () => {
  const dm = await openRoom('live')
  const { code } = state(dm)
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  await dm.run(({ endSession }) => endSession())
  // The order is the story: the tablet learns that the session ended, leaves, opens and closes
  // another room with the same campaign, and only then adds Cat. The campaign's last room is
  // therefore not the one it returns to.
  await tablet.run(async ({ changeCampaign, leaveRoomOnline, refreshRoom, setRoomMode }) => {
    await refreshRoom()
    await leaveRoomOnline()
    await setRoomMode('live')
    await setRoomMode('local')
    await changeCampaign((now) => ({ ...now, purses: [...now.purses, purse({ id: 'cat', name: 'Cat' })] }))
  })
  await takeUpRoom(tablet, code)
  const own = `Shared campaign · ${code}`
  // The campaign already has the id that belongs to this account and code, so findRoomCampaign
  // returns it at once. That alone must not let the room write over it: keepOwnChanges moves it to
  // a new id with Cat, and the room goes on in another database.
  expect(await campaignsOf(tablet)).toEqual([
    [`${own} (this device)`, 'Ana,Ben,Cat'],
    [own, 'Ana,Ben'],
  ])
})

test('a device that slept while its room went on elsewhere is led to what it missed, also once that is closed', async () => {
  const dm = await openRoom('live')
  const { code } = state(dm)
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  // The DM's window loads anew and isn't put back in its room, so it misses both the purchase and
  // the closing until it refreshes below.
  await dm.reload()
  await buy(tablet, 'late')
  await tablet.run(({ setRoomMode }) => setRoomMode('local'))
  await dm.run(({ refreshRoom }) => refreshRoom())
  const left = (window: TestWindow) => window.run(({ findLeftRoom }) => findLeftRoom())
  // One closed room, two answers: the DM's device lacks the last purchase and is led there, while
  // the tablet closed the room itself and has everything.
  expect([await left(dm), await left(tablet)]).toMatchObject([{ code, closed: true }, undefined])
  await tablet.run(({ setRoomMode }) => setRoomMode('live'))
  expect(await left(dm)).toBeUndefined()
})

const reopenRoom = (window: TestWindow, code: string) =>
  window.run(async ({ accountRequest, keepVerifiedAccount, resumeAccountCampaign }) => {
    const { members } = await accountRequest('library')
    // A closed room opens only for someone who names its last revision, so the library is asked
    // first. This takes the first entry, which fits accounts with a single room.
    const seat = await accountRequest('resume', { code, reopen: true, revision: members[0]?.room_revision ?? 0 })
    // Has to come before the seat is taken up: takeUpSeat refuses when the seat's user isn't the
    // verified account.
    keepVerifiedAccount(seat.userId)
    await resumeAccountCampaign(seat)
  })

test('a device that closed its room is led back there once another one has prepared something in it', async () => {
  // Only the date is faked. Timers go on as usual, so requests and waiting between windows and
  // server still work.
  vi.useFakeTimers({ toFake: ['Date'] })
  try {
    const dm = await openRoom('live')
    const left = (window: TestWindow) => window.run(({ findLeftRoom }) => findLeftRoom())
    const { code } = state(dm)
    await dm.run(({ setRoomMode }) => setRoomMode('local'))
    expect(await left(dm)).toBeUndefined()

    // Four days of 86,400,000 milliseconds each pass between the closing and the other device's
    // visit.
    vi.setSystemTime(Date.now() + 4 * 86_400_000)
    const tablet = await openWindow(server.app, dm.account)
    await reopenRoom(tablet, code)
    // The reload that resumeAccountCampaign asks for changes nothing in a test, so loading anew
    // and resuming are done by hand, in this order.
    await tablet.reload()
    await tablet.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
    await tablet.run(({ setRoomMode }) => setRoomMode('local'))
    expect([await left(dm), await left(tablet)]).toMatchObject([{ code, closed: true }, undefined])
  } finally {
    // In a finally block, as a failed expectation would otherwise leave the later tests with a
    // date four days ahead.
    vi.useRealTimers()
  }
})

test('what a closed room never took stays on the device when the room opens again', async () => {
  const dm = await openRoom('live')
  const { code } = state(dm)
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  // The line is decided for each operation: sending commands fails, all else gets through. The
  // device can so hear that the room closed while its purchase is still waiting.
  dm.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(dm, 'unsent')
  await tablet.run(({ setRoomMode }) => setRoomMode('local'))
  await dm.run(({ refreshRoom }) => refreshRoom())
  expect(state(dm).joined).toBe(false)
  // Back up before the question, so that finding nothing is a real answer and not the result of a
  // cut line.
  dm.line = 'up'
  expect(await dm.run(({ findLeftRoom }) => findLeftRoom())).toBeUndefined()
  await reopenRoom(dm, code)
  // Looks at the campaigns beside the active one, because the active one now shows the room, which
  // never had the purchase.
  const left = await dm.run(async ({ getCampaignRegistry, readCampaignIn }) => {
    const { campaigns, active } = getCampaignRegistry()
    return Promise.all(campaigns.filter(({ id }) => id !== active.id).map(({ db }) => readCampaignIn(db)))
  })
  // Exactly one campaign was set aside, and the unsent torch is in it: 2000 less 1.
  expect(left.map((each) => money(each, 'ana'))).toEqual([1999])
})

test('another device goes on with the turn that was begun, and keeps aside what the room never took', async () => {
  const dm = await openRoom('turns')
  const { code } = state(dm)
  await buy(dm, 'staged')
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  // The tablet had no seat of its own here, so mergeSavedTurn takes the turn as the room holds it:
  // one command, pending and staged.
  expect(state(tablet)).toMatchObject({ joined: true, pending: 1, staged: 1 })

  // The tablet does something that doesn't arrive, and the first device takes the whole turn back.
  tablet.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(tablet, 'unsent', 'ben')
  await dm.run(({ discardPendingOnServer }) => discardPendingOnServer())
  // Another token makes isSameSeat false in mergeSavedTurn. With the same one, commands that the
  // room neither holds nor acknowledged would go on as pending; now the two that are waiting need
  // a recovery copy.
  tablet.run(({ saveRoomSeat, readRoomSeat }) => {
    const seat = readRoomSeat()
    if (seat) saveRoomSeat({ ...seat, token: 'of an earlier seat' })
  })
  await takeUpRoom(tablet, code)
  expect(state(tablet)).toMatchObject({ joined: true, pending: 0 })
  const kept = tablet.run(() =>
    Object.keys(localStorage)
      .filter((key) => key.startsWith('velto.account-recovery.v1.'))
      .map((key) => JSON.parse(localStorage.getItem(key) ?? '')),
  )
  // The whole local turn is archived in its order, with the command that had reached the room as
  // well as the one that hadn't.
  expect(kept).toMatchObject([{ code, commands: [{ id: 'staged' }, { id: 'unsent' }] }])
})

test('a turn that was taken back comes again from a recovery file, and from no device that slept meanwhile', async () => {
  const dm = await openRoom('turns')
  const { code } = state(dm)
  await buy(dm, 'regretted')
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  const file = await dm.run(async ({ readRoomSeat, discardPendingOnServer, endTurn }) => {
    // Read before the turn is taken back, since nothing would be left to write into the file
    // afterwards.
    const commands = readRoomSeat()?.pending
    await discardPendingOnServer()
    await endTurn()
    return new Blob([JSON.stringify({ code, commands })])
  })
  await tablet.run(({ pollRoom }) => pollRoom())
  // The tablet had the command in its own copy too. It has to drop it on hearing that the turn was
  // taken back, and not send it again.
  expect(state(tablet)).toMatchObject({ mine: true, pending: 0, staged: 0 })

  expect(await dm.run(({ importRecoveryFile }) => importRecoveryFile(file))).toBe(1)
  await tablet.run(({ pollRoom }) => pollRoom())
  expect(state(tablet)).toMatchObject({ pending: 1, staged: 1 })
  await dm.run(({ endTurn }) => endTurn())
  await tablet.run(({ pollRoom }) => pollRoom())
  const { ledger } = await tablet.run(({ readCampaign }) => readCampaign())
  // Imported once, it is in the ledger once, though two devices had held it.
  expect([state(tablet).pending, ledger.map(({ id }) => id)]).toEqual([0, ['regretted']])
})

/** All that a device keeps in small texts. */
const kept = (window: TestWindow) => JSON.stringify(window.device.localStorage)

test('a device that can’t keep the whole seat keeps what it has, and tries again', async () => {
  const dm = await openRoom('turns')
  const { code } = state(dm)
  const tablet = await openWindow(server.app, dm.account)
  // Gives the device a campaign that is open and has nothing to do with the room, so there is
  // something to lose if a failed attempt isn't undone.
  tablet.run(({ createCampaign, keepVerifiedAccount }) => {
    keepVerifiedAccount('ann')
    createCampaign('Another world')
  })
  const before = kept(tablet)
  const shown = tablet.run(({ getActiveCampaignId }) => getActiveCampaignId())
  const { localStorage } = tablet.device
  let room = 0
  // Each text that is written uses up one place, and at zero the write fails as in a full browser.
  // Texts become plain properties of the object, which is what kept reads.
  localStorage.setItem = (key, text) => {
    if (room === 0) throw new DOMException('', 'QuotaExceededError')
    room -= 1
    localStorage[key] = text
  }
  // Each time the browser takes one text more, until all of them fit.
  for (const fitting of [0, 1, 2, 3]) {
    room = fitting
    await expect(takeUpRoom(tablet, code)).rejects.toThrow('This browser has no space left')
    // Compared as objects, not as text, because a key that was written back may stand in another
    // place.
    expect(JSON.parse(kept(tablet))).toEqual(JSON.parse(before))
    expect(tablet.run(({ getActiveCampaignId }) => getActiveCampaignId())).toBe(shown)
  }
  // Infinity less one is still Infinity, so this attempt can't run out.
  room = Infinity
  await takeUpRoom(tablet, code)
  expect(state(tablet)).toMatchObject({ joined: true, code, role: 'dm' })
  expect((await tablet.run(({ readCampaign }) => readCampaign())).purses).toHaveLength(2)
})

test('a closed room opens again for whoever knows its last state, and for nobody else’s account', async () => {
  const dm = await openRoom('live')
  const { code } = state(dm)
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  const tablet = await openWindow(server.app, dm.account)
  const ask = (revision: number) =>
    tablet.run(({ accountRequest }) => accountRequest('resume', { code, reopen: true, revision }))
  const { members } = await tablet.run(({ accountRequest }) => accountRequest('library'))
  const revision = members[0]?.room_revision ?? 0
  const before = kept(tablet)
  // One revision behind means that this device missed something, and the server refuses to open
  // the room over it.
  await expect(ask(revision - 1)).rejects.toThrow('This campaign was changed on another device.')
  expect(kept(tablet)).toBe(before)

  const seat = await ask(revision)
  const takeUp = (userId: string) =>
    tablet.run(({ keepVerifiedAccount, resumeAccountCampaign }) => {
      keepVerifiedAccount(userId)
      return resumeAccountCampaign(seat)
    })
  // takeUpSeat compares the accounts before it reads or writes anything else, so the stored texts
  // are the same afterwards and the same seat can still be used by its owner below.
  await expect(takeUp('somebody else')).rejects.toThrow('Sign in to the account that owns this saved campaign.')
  expect(kept(tablet)).toBe(before)
  await takeUp(seat.userId)
  await tablet.reload()
  await tablet.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  expect(state(tablet)).toMatchObject({ joined: true, viewOnly: true, role: 'dm' })
})

test('whoever resumes sooner than the gate knows who signed in only waits for it', async () => {
  const dm = await openRoom('live')
  const phone = await openWindow(server.app, dm.account)
  await phone.run(async ({ accountRequest, keepVerifiedAccount, resumeMember }) => {
    const { members, user } = await accountRequest('library')
    // Not awaited yet: it waits for an account that the next line makes known after 50
    // milliseconds. Awaited here, it would hold up the very timer it needs.
    const resuming = resumeMember(members[0] as (typeof members)[0])
    setTimeout(() => keepVerifiedAccount(user.id), 50)
    await resuming
  })
  expect(phone.run(({ readRoomSeat }) => readRoomSeat())).toMatchObject({ code: state(dm).code, role: 'dm' })
})

test('a player who goes on as the DM of another room doesn’t come back as the player', async () => {
  const [dm, host] = [await openRoom('live'), await openRoom('live')]
  const { code, inviteSession } = state(host)
  const window = await openWindow(server.app, dm.account)
  // This device is signed in as one DM and sits as a player in the other's room, so it has two
  // claims to a seat at once.
  await window.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Ana' }))
  await takeUpRoom(window, state(dm).code)
  expect(state(window)).toMatchObject({ joined: true, role: 'dm', code: state(dm).code })
  // A player's seat left in the session would take the next page load back to the other room;
  // takeUpSeat forgets it once the DM's campaign is selected.
  expect(window.run(() => sessionStorage.getItem('coinreckon.player.reconnect.v1'))).toBeNull()
})

test('who has an account sits at two tables, goes over and comes back', async () => {
  const [dm, host] = [await openRoom('live'), await openRoom('live')]
  const own = state(dm)
  const { code, inviteSession } = state(host)
  // The account is made known first, and as the owner of the main campaign, so that the window can
  // go to another table and still find its own as DM.
  await dm.run(async ({ accountRequest, joinRoom, keepVerifiedAccount }) => {
    const { user } = await accountRequest('library')
    keepVerifiedAccount(user.id)
    localStorage.setItem('velto.owner.main', user.id)
    await joinRoom(`${code}.${inviteSession}`, { purseId: 'ben', name: 'Ben' })
  })
  expect(state(dm)).toMatchObject({ joined: true, role: 'player', code })
  expect(await buy(dm, 'there', 'ben')).toEqual({ status: 'committed' })
  // The own table plays on meanwhile.
  const guest = await openWindow(server.app)
  await guest.run(({ joinRoom }) => joinRoom(`${own.code}.${own.inviteSession}`, { purseId: 'ana', name: 'Ana' }))
  expect(await buy(guest, 'home')).toEqual({ status: 'committed' })

  // Now everything is cut, so the purchase waits on the device and going back has to work without
  // an answer from the server.
  dm.line = 'cut'
  expect(await buy(dm, 'on the way', 'ben')).toMatchObject({ status: 'pending' })
  await dm.run(({ goBackAsDm }) => goBackAsDm())
  dm.line = 'up'
  await dm.reload()
  await dm.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  expect(state(dm)).toMatchObject({ joined: true, role: 'dm', code: own.code })
  const moneyOf = async (window: TestWindow, id: string) =>
    money(await window.run(({ readCampaign }) => readCampaign()), id)
  // Ana's 1999 is what the guest bought at this table meanwhile. Ben's 2000 shows that nothing
  // from the other table got into it, neither the committed purchase nor the waiting one.
  expect([await moneyOf(dm, 'ana'), await moneyOf(dm, 'ben')]).toEqual([1999, 2000])

  const [seat] = dm.run(({ listLastSeats }) => listLastSeats())
  if (seat) await dm.run(({ goOnInRoom }) => goOnInRoom(seat))
  expect(state(dm)).toMatchObject({ joined: true, role: 'player', code })
  // Ben has paid twice, for the purchase that was committed and the one that was cut off. It is
  // polled because the waiting one is sent on its own after the return.
  await expect.poll(async () => [await moneyOf(dm, 'ana'), await moneyOf(dm, 'ben')]).toEqual([0, 1998])
  await expect.poll(() => state(dm).pending).toBe(0)

  // Another tab takes the seat: this one would go on at the own table, in the same chat.
  const next = await openWindow(server.app, dm.account, dm.device)
  if (seat) await next.run(({ goOnInRoom }) => goOnInRoom(seat))
  await dm.run(({ pollRoom }) => pollRoom())
  await expect
    .poll(() => toast.getToasts())
    .toContainEqual(
      expect.objectContaining({
        title: 'You went on with this character in another tab.',
        description: expect.stringContaining('you run yourself'),
      }),
    )
  // Toasts are shared by all windows of the file, so they are cleared before the next test looks
  // at them.
  toast.dismiss()
})

test('the seats of a guest who makes an account are the account’s, and found on another device', async () => {
  const hosts = [await openRoom('live'), await openRoom('live'), await openRoom('live')]
  // Leaves out the first room, where the player was called Ben; the other two were joined as Ana.
  const [, ...own] = hosts.map((host) => state(host).code)
  const guest = await openWindow(server.app)
  guest.run(({ renameCampaign }) => renameCampaign('main', 'The guest’s own campaign'))
  for (const [index, name] of ['Ben', 'Ana', 'Ana'].entries()) {
    const { code, inviteSession } = state(hosts[index] as TestWindow)
    await guest.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name }))
  }
  // Signing up comes after the joining, so all three seats were taken as a guest and none belongs
  // to the account by itself.
  guest.account = await signUp(server)
  const seats = guest.run(({ listGuestSeats }) => listGuestSeats())
  // Ben is somebody else who had the device.
  expect(seats.map(({ code }) => code).toSorted()).toEqual(own.toSorted())
  for (const seat of seats) await guest.run(({ saveGuestSeat }) => saveGuestSeat(seat))
  // Nobody else finds them on this device any more.
  expect(guest.run(({ listLastSeats }) => listLastSeats())).toMatchObject([{ player: 'Ben' }])
  const phone = await openWindow(server.app, guest.account)
  const { members } = await phone.run(({ accountRequest }) => accountRequest('library'))
  // A phone that has stored nothing can know these only from the server, so both seats really went
  // to the account.
  expect(members.map(({ name }) => name).toSorted()).toEqual(own.map(sharedCampaignLabel).toSorted())
})

test('what somebody wrote without a connection is sent before they go over to another table', async () => {
  const [first, second] = [await openRoom('live'), await openRoom('live')]
  const player = await openWindow(server.app)
  const goTo = (host: TestWindow) => {
    const { code, inviteSession } = state(host)
    return player.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Ana' }))
  }
  await goTo(first)
  // Has to be read before going to the second table, when the state is that of another room and
  // seat.
  const { code, seatId } = state(player)
  const command = {
    id: 'late',
    kind: 'message',
    from: 'player',
    to: 'party',
    purseId: 'ana',
    text: 'I am late',
  } as const
  // Puts the message among the waiting ones directly, as if it had been written while nothing
  // could be sent.
  player.run(({ saveOutbox }) =>
    saveOutbox({ accountId: '', code, seatId, sessionId: '' }, [
      { command, thread: 'party', at: 1, status: 'waiting' },
    ]),
  )
  await goTo(second)
  await first.run(({ pollRoom }) => pollRoom())
  const { notes } = await first.run(({ readCampaign }) => readCampaign())
  // The list has exactly one entry: the message was delivered to the first table, though the
  // player was already on the way to the second.
  expect(notes.map(({ text }) => text)).toEqual(['I am late'])
})

test('two players of one phone both find their way back, and what one had to send goes out with the other', async () => {
  const host = await openRoom('live')
  const { code, inviteSession } = state(host)
  const phone = await openWindow(server.app)
  const join = (purseId: string, name: string) =>
    phone.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId, name }))
  await join('ana', 'Bea')
  phone.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(phone, 'left')
  // The purchase is still unsent when the page loads anew, so it has to outlast the reload in what
  // the device stores.
  await phone.reload()
  phone.line = 'up'
  await join('ben', 'Cal')
  const seats = phone.run(({ listLastSeats }) => listLastSeats())
  expect(seats).toMatchObject([
    { character: 'Ben', player: 'Cal' },
    { character: 'Ana', player: 'Bea' },
  ])
  // Cal's arrival sent what Bea had left waiting. The seats are in order of use, the latest first,
  // which is why Ana is taken from second place below.
  expect(seats.flatMap(({ waiting = [] }) => waiting)).toEqual([])
  const [, ana] = seats
  if (ana) await phone.run(({ goOnInRoom }) => goOnInRoom(ana))
  expect(money(await phone.run(({ readCampaign }) => readCampaign()), 'ana')).toBe(1999)
})

test('who takes another character isn’t offered the one that the DM released', async () => {
  const dm = await openRoom('live')
  const phone = await openWindow(server.app)
  const { code, inviteSession } = state(dm)
  const join = (purseId: string) =>
    phone.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId, name: 'Kim' }))
  await join('ana')
  const { seatId } = state(phone)
  await phone.reload()
  await dm.run(({ seatAction }) => seatAction('release', seatId))
  await join('ben')
  // The match also fixes the length: Ana's released seat is gone from the list, not merely further
  // down.
  expect(phone.run(({ listLastSeats }) => listLastSeats())).toMatchObject([{ purseIds: ['ben'] }])
})

test.each([true, false])(
  'who slept while their room closed finds in the next one what they had begun (account: %s)',
  async (hasAccount) => {
    const dm = await openRoom('live')
    const phone = await openWindow(server.app, hasAccount ? await signUp(server) : undefined)
    if (hasAccount)
      await phone.run(async ({ accountRequest, keepVerifiedAccount }) =>
        keepVerifiedAccount((await accountRequest('library')).user.id),
      )
    // Asks for the code and invitation on each call, so that the second join goes to the new room
    // and not the closed one.
    const join = (name: string) => {
      const { code, inviteSession } = state(dm)
      return phone.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name }))
    }
    await join('Kim')
    // Kept from the first room, because both the draft's key and the recovery expected below go by
    // the old code.
    const { code, seatId } = state(phone)
    phone.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
    await buy(phone, 'unsent')
    const draft = [{ name: 'text', is: 'A lantern on the far bank', isNew: true }]
    phone.device.localStorage.setItem(`coinreckon.draft.v1.${code}/${seatId}/journal/new/1`, JSON.stringify(draft))
    await phone.reload()
    phone.line = 'up'
    await dm.run(({ setRoomMode }) => setRoomMode('local').then(() => setRoomMode('live')))
    // A phone writes names otherwise a week later.
    await join('kim')
    // One seat and not two: the new room's has taken the place of the closed one's, although the
    // name is written differently.
    expect(phone.run(({ listLastSeats }) => listLastSeats())).toMatchObject([{ code: state(dm).code }])
    expect(state(phone).recoveries).toMatchObject([{ code, pending: 1 }])
    await expect
      .poll(() => toast.getToasts())
      .toContainEqual(expect.objectContaining({ description: 'A lantern on the far bank' }))
    toast.dismiss()
  },
)

test('an account’s seat closes with its session, and waits for the same account', async () => {
  const host = await openRoom('live')
  const { code, inviteSession } = state(host)
  const phone = await openWindow(server.app, await signUp(server))
  const id = (await phone.run(({ accountRequest }) => accountRequest('library'))).user.id
  phone.run(({ keepVerifiedAccount }) => keepVerifiedAccount(id))
  await phone.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Ana' }))
  // With the account that took the seat still signed in, this has to do nothing.
  await phone.run(({ leaveForeignSeat }) => leaveForeignSeat())
  expect(state(phone).joined).toBe(true)
  // First nobody is signed in, then somebody else. The seat is left in the first round; the second
  // shows that another account isn't offered it either.
  for (const next of [null, 'ben']) {
    phone.run(({ keepVerifiedAccount }) => keepVerifiedAccount(next))
    await phone.run(({ leaveForeignSeat }) => leaveForeignSeat())
    expect([state(phone).joined, phone.run(({ listLastSeats }) => listLastSeats())]).toEqual([false, []])
  }
  phone.run(({ keepVerifiedAccount }) => keepVerifiedAccount(id))
  expect(phone.run(({ listLastSeats }) => listLastSeats())).toMatchObject([{ character: 'Ana' }])
})

test('a player’s unsent actions are never left behind', async () => {
  const dm = await openRoom('live')
  const { code, inviteSession } = state(dm)
  const ana = await openWindow(server.app, await signUp(server))
  await ana.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Ana' }))
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(ana, 'unsent')
  // A made-up seat is enough, as each refusal below comes before takeUpSeat asks the server for
  // the room.
  const other = { userId: 'ann', code: 'OTHER', token: 't', seatId: 's', name: '' }
  const go = (seat: typeof other) => ana.run(({ resumeAccountCampaign }) => resumeAccountCampaign(seat))
  await expect(go(other)).rejects.toThrow('Sign in to the account that owns')
  ana.run(({ keepVerifiedAccount }) => keepVerifiedAccount('ann'))
  // The account fits now, so the next check decides: one action is pending and the code is another
  // room's.
  await expect(go(other)).rejects.toThrow('Submit or resolve your pending actions')
  // Same room, but a player with pending actions may go on only with the same seat and token, and
  // both differ here.
  await expect(go({ ...other, code })).rejects.toThrow('Export your unsynced player changes')
  expect(state(ana)).toMatchObject({ joined: true, pending: 1 })
})
