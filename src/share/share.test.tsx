/*
 * Tests the room tab by rendering RoomControls in a small router and acting as a user would, with
 * the server replaced by a fake fetch. Each test prepares what the device remembers, the published
 * room state and the answers by name, then reads the screen and the list of requests. The hooks at
 * the top give every test fresh answers and clear the state kept in modules and storage
 * afterwards. Seats, accounts and room state have to be set before openHub where the first render
 * depends on them.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { wayBackText } from '#contract/rooms/room-answers.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, holding, position, purse } from '#model/testing/campaign.ts'
import { keepValue } from '#platform/device-values.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { inHaste } from '#platform/testing/unhurried.ts'
import { toast } from '#platform/toasts.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { readInvitation } from '#rooms/client/look-up-room.ts'
import { giveJoinName } from '#rooms/join-memory.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { createCampaign, getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setActiveCampaignId } from '#storage/state/active-campaign.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { getDefaultRoomState } from '#storage/state/room-state.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { parseSearch, stringifySearch } from '#app/route-search.ts'
import { shareJoinLink } from './hand-out.ts'
import { isRoomCode, joinLinkUrl } from './invitation.ts'
import { RoomActionProvider, useRoomActions } from './room-action.tsx'
import { RoomControls } from './room-controls.tsx'

/**
 * One request as the fake server saw it: its decoded name and the data field of its JSON body,
 * undefined where there was no body.
 */
type Asked = { path: string; data: unknown }

/**
 * Keyed by the names that nameOf returns. The values are functions and looked up per request, so a
 * test can swap an answer midway and the next request gets the new one.
 */
let answers: Record<string, () => unknown>
let asked: Asked[]

/** What a path of the server is called: server functions carry their name in hexadecimal digits. */
function nameOf(path: string): string {
  // Digits “616263” decode to “abc”, and zero characters are dropped from the result. Other
  // addresses fall back to what follows “account/”, query included, so “library?brief=1” is a name
  // of its own. An address of neither kind gets an empty name.
  const digits = /_serverFn\/(\w+)/.exec(path)?.[1] ?? ''
  return digits ? Buffer.from(digits, 'hex').toString().replaceAll('\0', '') : (/account\/(.+)/.exec(path)?.[1] ?? '')
}

beforeEach(() => {
  asked = []
  answers = {
    lookupCloudRoom: () => ({
      characters: [
        { id: 'hemi', name: 'Hemi' },
        { id: 'kaito', name: 'Kaito' },
      ],
      campaignName: 'Saltmarsh',
    }),
  }
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) => {
    const name = nameOf(path)
    // Recorded before the answer is awaited, so a test can count a request whose answer is still
    // held back.
    asked.push({ path: name, data: init?.body ? JSON.parse(init.body as string).data : undefined })
    // Awaiting lets an answer be a plain value or a promise. One that rejects makes fetch itself
    // reject, as a lost connection does.
    const answer = await answers[name]?.()
    // A ready Response passes through with its status, which is how tests fake a 400 or 403;
    // anything else becomes a successful JSON answer.
    return answer instanceof Response ? answer : Response.json(answer)
  })
})
// Room state, guest session and account cache are held outside the storage, so clearing that alone
// would carry them into the next test. Storage comes last, and with it goes whatever the calls
// before it may have written.
afterEach(() => {
  act(publishNoRoom)
  setGuestSession(false)
  clearAccountSessionCache()
  localStorage.clear()
  sessionStorage.clear()
})

/**
 * Mounts RoomControls alone under /share, without the frame and tabs of SharePage. The search
 * parsing is the app's own, so invitations in the address are read as they are there. The history
 * is returned for tests that follow a second link or check the address.
 */
async function openHub(address: string) {
  const rootRoute = createRootRoute()
  const share = createRoute({ getParentRoute: () => rootRoute, path: '/share', component: RoomControls })
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree: rootRoute.addChildren([share]), history, parseSearch, stringifySearch })
  await router.load()
  render(<RouterProvider router={router as never} />)
  return history
}

const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }))
/**
 * The position of the ticked radio, or -1 when none is ticked. With the default answer 0 is Hemi
 * and 1 is Kaito. It throws where the screen has no radios at all, so an expected -1 also proves
 * that there is a choice.
 */
const chosen = () => screen.getAllByRole<HTMLInputElement>('radio').findIndex(({ checked }) => checked)

/** What the browser remembers of another room. */
function keepSeat(userId?: string, other = {}) {
  // By default a guest's seat as Kaito in K7MQ2P: an undefined userId drops out of the JSON.
  // Fields in other win over these, and the storage key takes the final code, so two calls with
  // different codes leave two seats.
  const usual = { userId, code: 'K7MQ2P', token: 't', seatId: 's', purseIds: ['kaito'], holder: 'h', at: 1 }
  const seat = { ...usual, ...other }
  const names = { character: 'Kaito', campaignName: 'Saltmarsh', inviteSession: 's1' }
  localStorage.setItem(`coinreckon.player.last-seat.v1.${seat.code}`, JSON.stringify({ ...seat, ...names }))
}

test('an invitation link says its parts in order, and a code is told from other texts', () => {
  const link = joinLinkUrl({ code: 'K7MQ2P', session: '', character: 'hemi & co', invitation: 'x' })
  // The empty session keeps its place in the address. The space becomes “+” and the ampersand
  // “%26”; left as it is, the ampersand would cut the character's id short and begin another
  // parameter.
  expect(link).toMatch(/\/share\?join=K7MQ2P&session=&character=hemi\+%26\+co&invitation=x$/)
  const session = '5224ab04-9250-4559-9d48-2601d8070986'
  // Accepted are the four-character code and the lower-case code with a whole session behind it.
  // Refused are three characters, a dot with nothing after it, a session with one digit too many
  // and a run of thirteen letters.
  expect(
    ['abc', 'K7MQ', 'k7mq2p.', `k7mq2p.${session}`, `K7MQ2P.${session}0`, 'ABCDEFGHJKLMN'].map(isRoomCode),
  ).toEqual([false, true, false, true, false, false])
  // The whole text is upper-cased here, yet the code comes back in capitals and the session in
  // small letters, so each part has its own normal form.
  expect(readInvitation(`k7mq2p.${session}`.toUpperCase())).toEqual({ code: 'K7MQ2P', sessionId: session })
})

test('a campaign without a name of its own gets one before players come, and keeps the old one while none is typed', async () => {
  await openHub('/share')
  const field = await screen.findByLabelText('Name of your campaign')
  // A function, because the registry is read again after each step; first keeps the name from
  // before the typing.
  const name = () => getCampaignRegistry().active.name
  const first = name()
  await userEvent.type(field, 'Saltmarsh')
  expect(name()).toBe('Saltmarsh')
  await userEvent.clear(field)
  expect(name()).toBe(first)
  // Another campaign that is opened here has its own name.
  act(() => keepVerifiedAccount('ann'))
  // The active campaign outlives the test, so it is put back to “main” however the test ends.
  onTestFinished(() => setActiveCampaignId('main'))
  // Creating the campaign makes it the active one. Its id is the key of CampaignName, so the field
  // is mounted anew, finds a name that isn't generic and renders nothing.
  act(() => createCampaign('Goblin night'))
  expect(screen.queryByLabelText('Name of your campaign')).toBeNull()
})

// The error's name decides. After the first two nothing may be copied; after NotAllowedError the
// link has to reach the clipboard, so that the press isn't without effect.
test.each([
  ['AbortError', []],
  ['InvalidStateError', []],
  ['NotAllowedError', [expect.stringContaining('join=K7MQ2P')]],
])('a phone that ends sharing with %s copies the link only where nothing else was shown', async (name, copied) => {
  const share = () => Promise.reject(new DOMException('No.', name))
  const writeText = vi.fn<(text: string) => Promise<void>>(() => Promise.resolve())
  vi.stubGlobal('navigator', { share, clipboard: { writeText } })
  // This also takes away the fake fetch, which beforeEach puts back for the next test.
  onTestFinished(() => void vi.unstubAllGlobals())
  await shareJoinLink({ code: 'K7MQ2P', inviteSession: 's1', sessionId: '' })
  // Flattening the calls gives the copied texts in order, so an empty list means that the
  // clipboard wasn't touched at all.
  expect(writeText.mock.calls.flat()).toEqual(copied)
})

test('a hasty second press doesn’t go on to the next player’s turn', async () => {
  let skipped = 0
  function Skip() {
    const { runRoomAction } = useRoomActions()
    return <button onClick={() => void runRoomAction(() => void (skipped += 1))}>Skip this turn</button>
  }
  render(<Skip />, { wrapper: RoomActionProvider })
  // Each click has an act of its own, so the first action is over before the second press comes. A
  // count of 1 therefore shows that presses close together are refused, and not only those that
  // overlap.
  for (let presses = 0; presses < 2; presses += 1)
    await act(async () => void fireEvent.click(screen.getByRole('button')))
  expect(skipped).toBe(1)
})

describe('joining', () => {
  test('a link finds its room and character by itself, once', async () => {
    // The address is as untidy as one copied out of a message: “+” is a space before a lower-case
    // code, and “).” trails the character's id. All three parts still have to be understood.
    await openHub('/share?join=+k7mq2p&session=s1&character=kaito).')
    await screen.findByRole('heading', { name: 'Joining Saltmarsh' })
    expect(chosen()).toBe(1)
    // No name has been typed, so this press must end in the alert. The exact list of requests
    // below shows that no join was sent and that the room was looked up a single time.
    await press('Join room as Kaito')
    expect(screen.getByRole('alert').textContent).toBe('Enter the name the party should call you.')
    expect(asked).toEqual([{ path: 'lookupCloudRoom', data: { code: 'K7MQ2P', sessionId: 's1' } }])
  })

  test('a character that is gone, or a session that has ended, is told in place', async () => {
    // “drugis” isn't among the characters that the fake server lists. A plain link to a missing
    // character ends here without a form, where the next test, with an invitation, offers a
    // choice.
    await openHub('/share?join=K7MQ2P&character=drugis')
    await screen.findByText(/The invited character is unavailable/)
    expect(screen.queryByRole('form', { name: 'Join room' })).toBeNull()
    expect(asked).toHaveLength(1)
  })

  test('whoever is invited back chooses among the others where somebody else plays their character by now', async () => {
    // The same missing character, but with an invitation. Nobody is chosen in advance (-1), so the
    // player has to pick somebody, and picking takes the alert away.
    await openHub('/share?join=K7MQ2P&character=drugis&invitation=x')
    await screen.findByText(/^Your character isn’t free any more/)
    expect(chosen()).toBe(-1)
    await userEvent.click(screen.getByRole('radio', { name: 'Kaito' }))
    expect(screen.queryByRole('alert')).toBeNull()
  })

  test('whoever was too slow chooses among the others, and keeps the name', async () => {
    setGuestSession(true)
    const taken = 'Somebody else has just taken this character. Choose another one.'
    // The lookup still lists Hemi and only the join is refused, as when two players press at
    // nearly the same time.
    answers['joinCloudRoom'] = () => Response.json({ message: taken }, { status: 400 })
    await openHub('/share?join=K7MQ2P&session=s1')
    await userEvent.type(await screen.findByRole('textbox', { name: 'Your name' }), 'Jo')
    await press(/^Join room/)
    // Since the faked lookup keeps naming Hemi, the name can only go because the panel drops the
    // character that was refused. The choice falls to nobody rather than silently to Kaito.
    await waitFor(() => expect(screen.queryByText('Hemi')).toBeNull())
    expect(screen.getByRole('alert').textContent).toBe(taken)
    expect(chosen()).toBe(-1)
    await userEvent.click(screen.getByRole('radio', { name: 'Kaito' }))
    expect(screen.queryByRole('alert')).toBeNull()
    // What was typed survives the refusal, and the button works again once another character is
    // chosen, so a second attempt needs only that choice.
    expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Your name' }).value).toBe('Jo')
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Join room' }).disabled).toBe(false)
  })

  // Columns: the names with an earlier seat as Kaito on this device, the expected number of join
  // requests, and the verified account. The count serves as a condition as well: 0 means that the
  // question comes and is answered with no.
  test.each([
    ['only Alex has played', ['Alex'], 1, null],
    ['others have played as well', ['Alex', 'Bea'], 0, null],
    ['an account is signed in', ['Alex'], 0, 'ann'],
    ['Alex has an account by now', ['Alex'], 1, 'alex'],
  ])('where %s, Alex gets private notes by the name alone, or not', async (_, guests, joins, account) => {
    setGuestSession(true)
    giveJoinName('Alex', 'alex')
    keepVerifiedAccount(account)
    answers['joinCloudRoom'] = () => Response.json({ message: 'Not now.' }, { status: 400 })
    // Each name gets a key of its own under the same room and character. With Bea's beside it, the
    // name alone no longer settles who is playing.
    for (const guest of guests) localStorage.setItem(`coinreckon.player.earlier-seat.v1.K7MQ2P.kaito.${guest}`, 's.t')
    await openHub('/share?join=K7MQ2P&session=s1')
    // Typed in small letters although the seat is kept under “Alex”, so the match must not depend
    // on capitals.
    await userEvent.type(await screen.findByRole('textbox', { name: 'Your name' }), 'alex')
    // A double press in haste: the count at the end then also proves that one join is sent and not
    // two.
    await inHaste(() => userEvent.dblClick(screen.getByRole('button', { name: /^Join room/ })))
    expect(screen.queryByText(/^Add a letter to your name/)).toBeNull()
    // Saying no must not join under that name. The hint to add a letter follows, and the request
    // count stays at 0.
    if (!joins) await answerQuestion('Are you the alex who played here before?', false)
    await screen.findByText(joins ? 'Not now.' : /^Add a letter to your name/)
    expect(asked.filter(({ path }) => path === 'joinCloudRoom')).toHaveLength(joins)
  })

  // Here the player is seated already and renames “Alex B” to “Alex”, a name with an earlier seat
  // on this device. The last column counts the requests that change the seat.
  test.each([
    ['a guest is asked whether they are the Alex of before, whose private notes come with the name', undefined, 0],
    ['an account, whose notes need no name, is asked nothing', 'ann', 1],
  ])('with a new name, %s', async (_, userId, renames) => {
    for (const guest of ['Alex', 'Bea'])
      localStorage.setItem(`coinreckon.player.earlier-seat.v1.K7MQ2P.kaito.${guest}`, 's.t')
    const own = { code: 'K7MQ2P', token: 'own.t', seatId: 'own', role: 'player', purseIds: ['hemi'] } as const
    setGuestSession(true)
    keepVerifiedAccount(userId ?? null)
    // The userId is spread in only for the account, so the guest's seat has no such field at all
    // instead of an undefined one.
    saveRoomSeat({ ...own, ...(userId && { userId }), revision: 1, pending: [], batchId: 'b' })
    const seat = { id: 'own', name: 'Alex B', role: 'player', purseId: 'hemi', pending: 0, allowParty: false } as const
    const room = { joined: true, role: 'player', code: 'K7MQ2P', seatId: 'own', seats: [seat], lastSync: 1 } as const
    publishRoomState({ ...getDefaultRoomState(), ...room })
    await openHub('/share')
    await userEvent.click(await screen.findByRole('button', { name: 'Change name' }))
    await answerQuestion('What should the party call you?', 'Alex')
    // Only the guest gets this question. Their no leaves the name as it was, hence 0 requests,
    // while the account's change goes out at once.
    if (!userId) await answerQuestion('Are you the Alex who played here before?', false)
    await waitFor(() => expect(asked.filter(({ path }) => path === 'actOnCloudSeat')).toHaveLength(renames))
  })

  test('whoever joins where somebody else is still signed in reads whose the seat will be', async () => {
    setGuestSession(true)
    keepVerifiedAccount('ann')
    // Supplies the display name; the verified account holds only the id.
    answers['auth/get-session'] = () => ({ user: { id: 'ann', name: 'Ann' } })
    await openHub('/share?join=K7MQ2P&session=s1')
    await screen.findByText(/^Ann is signed in here/)
    // The account changes while the panel is open. The line has to go without a reload, so the
    // panel must follow the verified account and not just read it once.
    act(() => keepVerifiedAccount(null))
    expect(screen.queryByText(/is signed in here/)).toBeNull()
  })

  test('where a family shares an account, the second child reads that only one has a seat in it', async () => {
    setGuestSession(true)
    keepVerifiedAccount('ann')
    const characters = ['Hemi', 'Kaito'].map((name) => ({ id: name, name }))
    // ownId marks the character that the account plays already. The ids equal the names here, so
    // “Hemi” points to the first radio.
    answers['lookupCloudRoom'] = () => ({ characters, ownId: 'Hemi' })
    await openHub('/share?join=K7MQ2P&session=s1')
    await screen.findByText(/your private notes will be in that account/)
    // Choosing Kaito changes the notice: for Hemi the notes go into the account, for anybody else
    // the seat becomes a guest's.
    await userEvent.click(screen.getByRole('radio', { name: 'Kaito' }))
    await screen.findByText(/plays Hemi already. With another character you join as a guest/)
  })

  test('a DM who plays along in the own room gets a guest’s seat, and reads of no other', async () => {
    setGuestSession(true)
    keepVerifiedAccount('ann')
    // With isDm the lookup says that the signed-in account leads this very room, so the way back
    // as the DM appears beside the characters.
    answers['lookupCloudRoom'] = () => ({ characters: [{ id: 'hemi', name: 'Hemi' }], isDm: true })
    await openHub('/share?join=K7MQ2P&session=s1')
    await screen.findByRole('button', { name: 'Go on as the DM' })
    // getByRole throws when nothing matches, so this line is itself the check that Hemi can still
    // be chosen.
    screen.getByRole('radio', { name: 'Hemi' })
    expect(screen.queryByText(/is signed in here/)).toBeNull()
  })

  test('an account’s seat is offered to nobody else, who reads how to get it back', async () => {
    setGuestSession(true)
    // The seat belongs to the account “pat” and nobody is signed in. The player is told how to get
    // it back and can join with another character, but no button leads into the seat.
    keepSeat('pat')
    await openHub('/share?join=K7MQ2P&session=s1')
    await screen.findByText(/^You played here with an account/)
    await screen.findByRole('heading', { name: 'Joining Saltmarsh' })
    expect(screen.queryByRole('button', { name: 'Go on as Kaito' })).toBeNull()
  })

  test('whoever sat there before goes on, or reads why not and finds the character chosen', async () => {
    setGuestSession(true)
    keepSeat()
    const message = 'This browser is not seated at that table.'
    // A 403 with this text means that the seat is gone. The tests below show other refusals with
    // the same status that must not be read so.
    answers['readCloudRoom'] = () => Response.json({ message }, { status: 403 })
    // The link names a session other than the “s1” kept with the seat. The room's code is enough
    // for the seat to be offered.
    await openHub('/share?join=K7MQ2P&session=last-week')
    await press('Go on as Kaito')
    await screen.findByText('Kaito has no seat there any more. Join again.')
    await screen.findByRole('heading', { name: 'Joining Saltmarsh' })
    // The dead seat is removed from the device (0 entries), and Kaito is chosen at once (1), so
    // the player needn't look for the character again.
    expect([chosen(), localStorage.length]).toEqual([1, 0])
    // The pressed button is gone: whoever uses the keyboard goes on where it was.
    await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('tabpanel')))
  })

  // Both refusals are a 403 as well, but the seat still exists. The closed room gets the way back
  // added to its message; the restricted account gets the message alone.
  test.each([
    ['is in a closed room', 'This room is closed.', ` ${wayBackText}`],
    ['belongs to a restricted account', 'This campaign seat belongs to a restricted account.', ''],
  ])('whose seat %s isn’t told that it is gone', async (_, message, way) => {
    setGuestSession(true)
    keepSeat()
    answers['readCloudRoom'] = () => Response.json({ message }, { status: 403 })
    // The fragment holds the id of the kept seat, “s”, and starts going on without a press.
    await openHub('/share#go-on-s')
    await screen.findByText(message + way)
  })

  test('whoever said at the gate to go on needn’t say it twice', async () => {
    setGuestSession(true)
    // A purchase that was never sent waits with the seat. The message must say that it is kept, as
    // the refusal alone would suggest that it is lost.
    keepSeat(undefined, { waiting: [{ kind: 'buy', id: 'b', purseId: 'kaito', stockId: 'rope', quantity: 1 }] })
    const message = 'This browser is not seated at that table.'
    answers['readCloudRoom'] = () => Response.json({ message }, { status: 403 })
    await openHub('/share#go-on-s')
    await screen.findByText(/^Kaito has no seat there any more. Join again. What you did .* is kept here until then.$/)
    // No button has been pressed so far, so this one request comes from the fragment.
    expect(asked.map(({ path }) => path)).toEqual(['readCloudRoom'])
    await press('Join a room')
    await screen.findByRole('heading', { name: 'Joining Saltmarsh' })
    // Nobody typed a code: the lookup carries the code and the session of the seat that was just
    // lost.
    expect(asked.at(-1)?.data).toEqual({ code: 'K7MQ2P', sessionId: 's1' })
  })

  // In both cases Kaito's seat is on the device and in the invited room, yet must not be offered.
  // The first link asks for Hemi; in the second, the character id in the history state marks
  // somebody who has just given one up.
  test.each([
    ['an invitation for another character', '&character=hemi', undefined],
    ['whoever gave up one of two characters that they play here', '', { characterId: 'hemi' }],
  ])('%s is not answered with the old one', async (_, character, state) => {
    keepSeat()
    const history = await openHub('/share')
    // The link arrives after the page is open, so the way has to be set by the change of
    // invitation and not by the first render.
    act(() => history.push(`/share?join=K7MQ2P${character}`, state))
    await screen.findByRole('radio', { name: 'Hemi' })
    expect(screen.queryByRole('button', { name: 'Go on as Kaito' })).toBeNull()
  })

  test('whoever waits long for a busy server reads that an answer may still come', async () => {
    // The fake clock still moves along with real time. Were it to stand still, the polling in
    // findBy could wait for ever.
    vi.useFakeTimers({ shouldAdvanceTime: true })
    onTestFinished(() => void vi.useRealTimers())
    const { promise, resolve } = Promise.withResolvers<unknown>()
    // The normal answer is put aside before the lookup is replaced by a promise that stays open
    // until resolve is called.
    const room = answers['lookupCloudRoom']
    answers['lookupCloudRoom'] = () => promise
    await openHub('/share?join=K7MQ2P&session=s1')
    // Twenty seconds without an answer bring up the waiting text. It must not invite another try,
    // since the first request is still running.
    await act(() => vi.advanceTimersByTimeAsync(20_000))
    await screen.findByText('The server is slow to answer. Still waiting…')
    expect(screen.queryByText(/try again/)).toBeNull()
    // The late answer is still used: the characters appear and the waiting text goes.
    resolve(room?.())
    await screen.findByRole('radio', { name: 'Hemi' })
    await waitFor(() => expect(screen.queryByText(/Still waiting/)).toBeNull())
  })

  test('a character that the DM frees appears by itself', async () => {
    vi.useFakeTimers({ shouldAdvanceTime: true })
    onTestFinished(() => void vi.useRealTimers())
    const room = answers['lookupCloudRoom']
    // Every character is taken at first. The answer is exchanged further down without touching the
    // page, as when the DM releases one.
    answers['lookupCloudRoom'] = () => ({ characters: [] })
    await openHub('/share?join=K7MQ2P&session=s1')
    await screen.findByText(/^No characters are available/)
    screen.getByText(/^Did you play here with an account/)
    answers['lookupCloudRoom'] = () => room?.()
    // After fifteen seconds the open panel has asked again by itself, without a press or a reload.
    await act(() => vi.advanceTimersByTimeAsync(15_000))
    await screen.findByRole('radio', { name: 'Kaito' })
  })

  test('a typed code keeps what can be in one, and never uses a link’s session', async () => {
    await openHub('/share')
    await press('Join a room')
    // Pressed with an empty field. The single request at the end shows that neither this press nor
    // the one with half a code reached the server.
    await press('Find characters')
    expect(screen.getByRole('alert').textContent).toBe('Enter the room code from your DM.')
    // Of these characters K, 7 and M remain: the wide digit becomes a plain 7, while the
    // underscore, the space and the exclamation mark are dropped. Three characters are too few for
    // a code.
    await userEvent.type(screen.getByRole('textbox', { name: 'Room code' }), 'k_７ m!')
    await press('Find characters')
    expect(screen.getByRole('alert').textContent).toMatch(/^That isn’t the whole room code/)
    // Typed after what is already there, which completes K7MQ2P.
    await userEvent.type(screen.getByRole('textbox', { name: 'Room code' }), 'q2p')
    await press('Find characters')
    await screen.findByText('Kaito')
    // There is no sessionId in the request at all, because a code typed by hand without one names
    // only the room.
    expect(asked).toEqual([{ path: 'lookupCloudRoom', data: { code: 'K7MQ2P' } }])
  })

  test('a message with the code or the link in it, pasted for the code, is that', async () => {
    await openHub('/share')
    await press('Join a room')
    const session = '5224ab04-9250-4559-9d48-2601d8070986'
    const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Room code' })
    await userEvent.click(field)
    // The code is picked out of the sentence together with its session, and the words around it
    // are left out of the field.
    await userEvent.paste(`Join my Coinreckoner room. Code: K7MQ2P.${session}`)
    expect(field.value).toBe(`K7MQ2P.${session}`)
    const link = joinLinkUrl({ code: 'K7MQ2P', session, character: 'kaito' })
    // A pasted link needs no further press. It is followed at once, brackets and full stop
    // notwithstanding, and brings the character along, so Kaito is chosen.
    await userEvent.paste(`Come and play!\n(${link}).`)
    await screen.findByRole('heading', { name: 'Joining Saltmarsh' })
    expect(chosen()).toBe(1)
    // One request for two pastes: the first only filled the field, and the second led on by
    // itself.
    expect(asked.map(({ data }) => data)).toEqual([{ code: 'K7MQ2P', sessionId: session }])
  })

  test('a DM who is signed out finds the way back in', async () => {
    // The seat says “player” and no account is verified, which are the two conditions for the link
    // to sign in.
    act(() => setSeat({ ...defaultSeat, role: 'player' }))
    // The seat is shared by all tests, so the default returns at the end, in act because
    // components may still follow it.
    onTestFinished(() => act(() => setSeat(defaultSeat)))
    await openHub('/share')
    const signIn = screen.getByRole('link', { name: 'Are you the DM? Sign in' })
    expect(signIn.getAttribute('href')).toBe('/account')
    expect(screen.queryByText(/^You have been signed out/)).toBeNull()
  })

  test('a DM whose session ended by itself is told so', async () => {
    act(() => setSeat({ ...defaultSeat, role: 'player' }))
    onTestFinished(() => act(() => setSeat(defaultSeat)))
    // Set before the hub opens: Welcome asks hasSessionEnded while rendering and doesn't subscribe
    // to it, so a later change alone wouldn't show.
    keepValue(accountTokenKey, 'ended')
    await openHub('/share')
    await screen.findByText('You have been signed out. Sign in again to open your campaigns.')
  })

  test('the answer to a link that was left counts for nothing', async () => {
    const { promise, resolve } = Promise.withResolvers<unknown>()
    const first = answers['lookupCloudRoom']
    // Holds back the first room's answer until the second invitation has been followed.
    answers['lookupCloudRoom'] = () => promise
    const history = await openHub('/share?join=AAAA&session=s1')
    // Makes sure that the first lookup is on its way. Had it not begun, there would be no late
    // answer to ignore.
    await waitFor(() => expect(asked).toHaveLength(1))
    answers['lookupCloudRoom'] = () => ({ characters: [{ id: 'jo', name: 'Jozan' }] })
    act(() => history.push('/share?join=BBBB&session=s2'))
    await screen.findByText('Join your party')
    // The outdated answer comes in now. Kaito belongs to it, so that name must not appear among
    // the second room's characters.
    resolve(first?.())
    await screen.findByText('Jozan')
    expect(screen.queryByText('Kaito')).toBeNull()
    // The second answer has no campaignName, so the heading falls back to a general name with the
    // room's code.
    expect(screen.getByRole('heading', { name: 'Joining Shared campaign · BBBB' })).toBeTruthy()
  })
})

describe('an invitation that finds somebody in a room', () => {
  // Seats the user in room AAAA, with the given number of actions still to be sent.
  const sit = (pending = 0) =>
    publishRoomState({ ...getDefaultRoomState(), joined: true, code: 'AAAA', lastSync: 1, live: true, pending })

  test('leads nowhere when it is the same one', async () => {
    sit()
    // The code in small letters means the room they are in already. Afterwards the address has
    // lost the invitation but kept the tab.
    const history = await openHub('/share?join=aaaa&session=s1&tab=room')
    await press('Stay in this room')
    await waitFor(() => expect(history.location.search).toBe('?tab=room'))
    expect(screen.queryByText(/already connected/)).toBeNull()
  })

  test('leads over from a room that its server has lost', async () => {
    const error = 'This server was set back to a time before you took your seat.'
    // lastSync 0 with an error is a room that can't be reached. Waiting for it to recover would
    // trap the user, so switching has to be possible.
    publishRoomState({ ...getDefaultRoomState(), joined: true, code: 'AAAA', lastSync: 0, error })
    await openHub('/share?join=BBBB')
    const goOver = await screen.findByRole<HTMLButtonElement>('button', { name: 'Switch rooms…' })
    expect(goOver.disabled).toBe(false)
  })

  test('costs a guest who sits in both neither seat', async () => {
    sit()
    // A second seat, in the invited room. Switching then leads to going on there as Kaito instead
    // of joining anew.
    keepSeat()
    await openHub('/share?join=K7MQ2P')
    await screen.findByText(/Your place in this one stays yours\.$/)
    await press('Switch rooms')
    await screen.findByRole('button', { name: 'Go on as Kaito' })
    // Neither seeing the invitation nor switching sends anything, so both seats are as they were
    // until somebody goes on.
    expect(asked).toEqual([])
  })

  test('asks which room to use, but not while something waits to be sent', async () => {
    // One action waits, so switching is disabled and the dialog says why.
    sit(1)
    await openHub('/share?join=BBBB')
    const dialog = await screen.findByRole('alertdialog', { name: 'Invitation to a different room' })
    expect(dialog.textContent).toContain('Stay here to submit or resolve pending actions before switching.')
    const goOver = screen.getByRole<HTMLButtonElement>('button', { name: 'Switch rooms…' })
    expect(goOver.disabled).toBe(true)
    // Escape must not close the dialog: the question needs an answer by one of its buttons.
    await userEvent.keyboard('{Escape}')
    expect(dialog.isConnected).toBe(true)
    // Publishes the same room with nothing waiting. The button found earlier is enabled in place,
    // so the dialog wasn't built anew.
    act(() => sit())
    expect(goOver.disabled).toBe(false)
  })
})

test('a DM who plays at another table finds the way back while that one can’t be reached', async () => {
  // Marks the device's main campaign as the account's own, which the way back as the DM leads to.
  localStorage.setItem('velto.owner.main', 'ann')
  setGuestSession(true)
  keepVerifiedAccount('ann')
  const error = 'The room could not be reached.'
  // The player's room is joined but out of reach. The button has to work all the same, since it
  // doesn't need that room.
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'player', code: 'AAAA', lastSync: 0, error })
  await openHub('/share')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Go back as the DM' }).disabled).toBe(false)
})

// The guest sits in AAAA. led is the room that the device's own campaign leads, and played the one
// where the account has a seat. The hint appears only when both are other rooms; if either is
// AAAA, the account can't take this seat.
test.each([
  ['another DM’s room', 'BBBB', 'BBBB', 1],
  ['their own room', 'AAAA', 'BBBB', 0],
  ['a room where their account plays somebody else', 'BBBB', 'AAAA', 0],
])(
  'a DM who plays as a guest in %s is sent to My account only where it can keep that seat',
  async (_, led, played, times) => {
    localStorage.setItem('velto.owner.main', 'ann')
    keepVerifiedAccount('ann')
    keepSeat('ann', { code: played, seatId: 'other' })
    const seat = { token: 't', seatId: 's', purseIds: [], revision: 1, pending: [], batchId: 'b' } as const
    // Stored for the main campaign by name and before the guest session starts. The guest's seat
    // is saved after that without a name, so the two don't replace each other.
    saveRoomSeat({ ...seat, code: led, role: 'dm' }, 'main')
    setGuestSession(true)
    saveRoomSeat({ ...seat, code: 'AAAA', role: 'player' })
    publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'player', code: 'AAAA', lastSync: 1, live: true })
    await openHub('/share')
    // Waits until the joined room is on screen. Without this, a count of 0 could pass simply
    // because nothing had been rendered.
    await screen.findByRole('button', { name: 'Leave room' })
    expect(screen.queryAllByText(/You still play as a guest here/)).toHaveLength(times)
  },
)

test.each([
  ['an account', { userId: 'ann' }, 1],
  ['a guest', {}, 0],
])('%s has a way to a campaign of their own that gives no seat up, or none', async (_, owner, ways) => {
  setGuestSession(true)
  // The two rows differ in the userId of the seat and the verified account. With both, the seat
  // can be found again through the account, so leaving for another campaign costs nothing.
  const seat = { code: 'AAAA', token: 't', seatId: 's', role: 'player', purseIds: ['ana'], ...owner } as const
  saveRoomSeat({ ...seat, revision: 1, pending: [], batchId: 'b' })
  if (ways > 0) keepVerifiedAccount('ann')
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'player', code: 'AAAA', lastSync: 1, live: true })
  await openHub('/share')
  await screen.findByRole('button', { name: 'Leave room' })
  expect(screen.queryAllByRole('button', { name: 'Open a campaign of your own' })).toHaveLength(ways)
})

/**
 * A sheet with a class and an attack, the one in the table below that leaves the DM nothing to
 * allow. Adding a second level to it is enough to bring the button back.
 */
const armed = {
  ...blankCharacterSheet(),
  classes: 'Fighter',
  attacks: [{ name: 'Dagger', bonus: 5, damage: '1d4+3', notes: '' }],
}
test.each([
  ['who has just been added', blankCharacterSheet(), 1],
  ['who is half filled in', { ...blankCharacterSheet(), classes: 'Fighter' }, 1],
  ['with a new level', { ...armed, milestoneLevel: 2 }, 1],
  ['with nothing to write', armed, 0],
])('the DM is told whose player can’t fill in the sheet of a character %s', async (_, sheet, times) => {
  await changeCampaign(() => campaign({ purses: [purse({ sheet })] }))
  // followCampaign returns the function that ends it, which is handed straight to the cleanup. It
  // starts after the campaign is written, so the ledger shown is this one.
  onTestFinished(followCampaign())
  // The purseId ties the player to the character Ana, and “Ana · Player” appears only once both
  // have been read. The tests below use the same seat and wait for the same text.
  const seat = { id: 's', name: 'Jo', role: 'player', pending: 0, allowParty: false, purseId: 'ana' } as const
  const room = { joined: true, role: 'dm', code: 'AAAA', live: true, lastSync: 1, seats: [seat] } as const
  publishRoomState({ ...getDefaultRoomState(), ...room })
  await openHub('/share')
  await screen.findByText('Ana · Player')
  expect(screen.queryAllByRole('button', { name: 'Allow character editing' })).toHaveLength(times)
})

// The last column is the label of the one button expected, or empty for none.
test.each([
  ['has only coins while the sheet is filled in', { editingAllowed: true }, [], 'Allow coins and items'],
  ['may still write their own coins', { permissions: { coins: true } }, [], 'Lock them again'],
  ['carries something by now', { editingAllowed: true }, [holding()], ''],
])('the DM has a way to open or lock what a character owns who %s', async (_, fields, holdings, way) => {
  await changeCampaign(() => campaign({ purses: [purse({ sheet: armed, ...fields })], holdings }))
  onTestFinished(followCampaign())
  const seat = { id: 's', name: 'Jo', role: 'player', pending: 0, allowParty: false, purseId: 'ana' } as const
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'dm', live: true, lastSync: 1, seats: [seat] })
  await openHub('/share')
  await screen.findByText('Ana · Player')
  const ways = screen.queryAllByRole('button', { name: /^(?:Allow coins and items|Lock them again)$/ })
  // Joining the labels checks number and wording at once: two buttons would give a longer text and
  // fail.
  expect(ways.map(({ textContent }) => textContent).join('')).toBe(way)
})

test.each([
  ['missed the last evening', { inParty: false }, 1],
  ['was left behind in a town', { inParty: false, locationId: 'port' }, 1],
  ['is with the party', {}, 0],
])('the DM has a way to take a character along who %s, once somebody plays them', async (_, place, ways) => {
  const world = { ...emptyWorld(), characterPositions: [position(place)] }
  // Bo has no player. The expected count of 1 therefore also shows that the button is offered for
  // Ana alone.
  await changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'bo', name: 'Bo' })], journal: { world } }))
  onTestFinished(followCampaign())
  const seat = { id: 's', name: 'Jo', role: 'player', pending: 0, allowParty: false, purseId: 'ana' } as const
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'dm', live: true, lastSync: 1, seats: [seat] })
  await openHub('/share')
  await screen.findByText('Ana · Player')
  expect(screen.queryAllByRole('button', { name: 'Take them along' })).toHaveLength(ways)
})

test.each([
  ['gets an invitation of their own', false],
  ['gets none between sessions, which would lead nowhere', true],
])('whoever goes on with a character on a new phone %s', async (_, viewOnly) => {
  // The DM's own seat; spreading defaultSeat supplies the role.
  saveRoomSeat({ code: 'AAAA', token: 't', seatId: 'd', revision: 0, pending: [], batchId: 'b', ...defaultSeat })
  const seat = { id: 'a', name: 'Jo', role: 'player', pending: 0, allowParty: false, purseId: 'ana' } as const
  const room = { joined: true, role: 'dm', code: 'AAAA', live: true, lastSync: 1, seats: [seat] } as const
  // The invitation stands in the room state from the start, because the fake server answers the
  // release with null and publishes nothing.
  const departed = [{ id: 'a', name: 'Jo', status: 'released', invitation: 'a.secret' }]
  publishRoomState({ ...getDefaultRoomState(), ...room, departed, viewOnly })
  answers['actOnCloudSeat'] = () => null
  await openHub('/share')
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const info = vi.spyOn(toast, 'info')
  await userEvent.click(await screen.findByRole('button', { name: 'Release Jo' }))
  await press('The same player')
  // The link carries the character and the invitation, so that the same player gets this seat
  // back. Between sessions no link is copied and a message speaks of later instead.
  const [given, told] = [/character=ana&invitation=a\.secret$/, /^When play resumes/]
  await waitFor(() => expect((viewOnly ? info : writeText).mock.lastCall?.[0]).toMatch(viewOnly ? told : given))
})

test('the DM frees all characters at once where players come with other devices, but for those who are back', async () => {
  saveRoomSeat({ code: 'AAAA', token: 't', seatId: 'd', revision: 0, pending: [], batchId: 'b', ...defaultSeat })
  const player = { role: 'player', pending: 0, allowParty: false } as const
  const seats = ['a', 'back', 'b'].map((id) => ({ ...player, id, name: id }))
  const room = { joined: true, role: 'dm', code: 'AAAA', live: true, lastSync: 1 } as const
  // Publishes the whole room again with a changed number of waiting actions for one player. The
  // other three stay the same.
  const show = (pending: number) => {
    const busy = { ...player, id: 'busy', name: 'busy', pending }
    publishRoomState({ ...getDefaultRoomState(), ...room, seats: [busy, ...seats] })
  }
  // While the question is being opened nobody has anything waiting, so all four can be released.
  show(0)
  answers['actOnCloudSeat'] = () => null
  await openHub('/share')
  await userEvent.click(await screen.findByRole('button', { name: 'Release all characters' }))
  // Somebody plays on while the DM reads.
  act(() => show(1))
  // Takes “back” out of the choice. “busy” isn't touched here: having an action waiting by now is
  // what must keep that seat.
  await userEvent.click(await screen.findByRole('checkbox', { name: 'back' }))
  await press('The same players')
  const released = () => asked.flatMap(({ path, data }) => (path === 'actOnCloudSeat' ? data : []))
  // The list must match in length as well as in content, so exactly two releases go out, one after
  // the other, and neither “busy” nor “back” is among them.
  await waitFor(() =>
    expect(released()).toMatchObject([
      { action: 'release', seatId: 'a', isSamePlayer: true },
      { action: 'release', seatId: 'b', isSamePlayer: true },
    ]),
  )
})

// The link belongs to the room card's hint for a ledger without a player character. One purse is
// enough to take it away, even though nobody has sat down.
test.each([
  ['while there is nobody to play', [], 1],
  ['no more once somebody can join', [purse()], 0],
])('the host of a room is led to the characters %s', async (_, purses, times) => {
  await changeCampaign(() => campaign({ purses }))
  onTestFinished(followCampaign())
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'dm', live: true, lastSync: 1 })
  await openHub('/share')
  await waitFor(() => expect(screen.queryAllByRole('link', { name: 'Add characters' })).toHaveLength(times))
})

// Start times in milliseconds: none, the present, and 1, which lies decades back. The last stands
// for a session that nobody ended, so the next one is offered instead of a first.
test.each([
  ['a session, too, while none runs', [], 'Start a session'],
  ['no other one while one runs', [Date.now()], undefined],
  ['the next one where the last was never ended', [1], 'Start the next session'],
])('the host of a room is told to start %s', async (_, starts, way) => {
  const sessions = starts.map((startedAt) => ({ id: 's', name: 'Session 1', startedAt, startLedgerIds: [] }))
  await changeCampaign(() => campaign({ purses: [purse()], journal: { sessions } }))
  onTestFinished(followCampaign())
  const seat = { id: 's', name: 'Jo', role: 'player', pending: 0, allowParty: false, purseId: 'ana' } as const
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'dm', live: true, lastSync: 1, seats: [seat] })
  await openHub('/share')
  await screen.findByText('Ana · Player')
  // Undefined stands for no button. Two matching buttons would make the query throw, so at most
  // one can be on offer.
  expect(screen.queryByRole('button', { name: /^Start/ })?.textContent).toBe(way)
})

test('the DM can remove what a player wrote for everybody, however short', async () => {
  saveRoomSeat({ code: 'AAAA', token: 't', seatId: 's', revision: 0, pending: [], batchId: 'b', ...defaultSeat })
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'dm', code: 'AAAA', live: true, lastSync: 1 })
  // No purse has the id “gone”, so the entry is labelled as that of a removed character.
  const short = { purseId: 'gone', count: 1, bytes: 300 }
  // The same size twice, once shared and once private. Only the shared part may get a button,
  // which the list with a single label proves.
  const shares = ['shared', 'private'].map((part) => ({ ...short, part }))
  answers['readCloudRoomSize'] = () => ({ bytes: 9000, limit: 90_000, stores: [], shares })
  await openHub('/share')
  await userEvent.click(await screen.findByRole('button', { name: /^Campaign size/ }))
  const buttons = await screen.findAllByRole('button', { name: /^Remove/ })
  expect(buttons.map((button) => button.getAttribute('aria-label'))).toEqual([
    'Remove 1 journal entry for the party of A removed character',
  ])
})

test('a player’s seats in two rooms of one campaign, as after another DM led it, are told apart by their dates', async () => {
  // The month counts from zero, so 4 is May. The older seat is stored first, yet the newer is
  // expected on top: the order comes from the dates.
  keepSeat(undefined, { at: Number(new Date(2026, 4, 2)) })
  keepSeat(undefined, { code: 'AAAA', seatId: 't', at: Number(new Date(2026, 4, 9)) })
  await openHub('/share')
  const seats = await screen.findAllByText(/^Saltmarsh · last played /)
  expect(seats.map(({ textContent }) => /May \d/.exec(textContent)?.[0])).toEqual(['May 9', 'May 2'])
})

test('whoever has lost the only seat at another table reads why', async () => {
  setGuestSession(true)
  const seat = { code: 'AAAA', token: 't', seatId: 's', role: 'player', purseIds: ['ana'], userId: 'ann' } as const
  saveRoomSeat({ ...seat, revision: 1, pending: [], batchId: 'b' })
  keepVerifiedAccount('ann')
  // A guest's seat in another room and the only one kept. It goes with the refusal, so the reason
  // has to be shown somewhere that outlasts the list.
  keepSeat()
  publishRoomState({ ...getDefaultRoomState(), joined: true, role: 'player', code: 'AAAA', lastSync: 1, live: true })
  answers['readCloudRoom'] = () =>
    Response.json({ message: 'This browser is not seated at that table.' }, { status: 403 })
  await openHub('/share')
  await press('Go on as Kaito')
  await screen.findByText('Kaito has no seat there any more. Join again.')
})

describe('a campaign goes online', () => {
  const hosting = { hosted: 1, limit: 2, exempt: false, atLimit: false }
  const saved = [{ name: 'Saltmarsh', code: 'AAAA', role: 'dm', archived: false }]
  // Builds the account's answer from the common parts and what a row changes, so each row names
  // only what matters to it.
  const library = (part: object) => () =>
    ({ user: { id: 'ann' }, members: [], hosting, ...part }) as unknown as AccountLibrary
  const signedIn = () => ({ user: { id: 'ann' } })
  // Rejects as fetch does without a connection. It serves both for an account that can't be
  // checked and for a room that can't be created.
  const fail = () => Promise.reject(new TypeError('Failed to fetch'))

  // The last word says when the room may be created: at once on opening the panel, only after
  // ticking the box for a separate room, or not at all.
  test.each<[string, Record<string, () => unknown>, string]>([
    [
      'at once from an account that only plays elsewhere',
      { 'auth/get-session': signedIn, 'library?brief=1': library({ members: [{ ...saved[0], role: 'player' }] }) },
      'at once',
    ],
    [
      'as a copy beside others',
      { 'auth/get-session': signedIn, 'library?brief=1': library({ members: saved }) },
      'when ticked',
    ],
    ['from an account that couldn’t be checked', { 'auth/get-session': fail }, 'when ticked'],
    [
      'not beyond the limit',
      { 'auth/get-session': signedIn, 'library?brief=1': library({ hosting: { ...hosting, atLimit: true } }) },
      'never',
    ],
    ['not without an account', { 'auth/get-session': () => ({}) }, 'never'],
  ])('%s', async (_, account, when) => {
    await emptyDevice()
    // Replaces the default answers, so a request that the row doesn't name has no prepared answer.
    answers = account
    await openHub('/share')
    // Creating fails on purpose. The user stays on the start panel, where the button and the
    // requests can still be examined.
    answers['createCloudRoom'] = fail
    await press('Start a room')
    // Before the check is over the button's state says nothing yet, so the expectations wait for
    // its text to go.
    await waitFor(() => expect(screen.queryByText('Checking your saved campaigns…')).toBeNull())
    const isAsked = () => asked.some(({ path }) => path === 'createCloudRoom')
    if (when === 'at once') await waitFor(() => expect(isAsked()).toBe(true))
    const create = await screen.findByRole<HTMLButtonElement>('button', { name: 'Create room' })
    // Where the room was tried at once, the failed attempt leaves the button enabled for another.
    // In all other cases it is disabled and nothing has been sent.
    expect([create.disabled, isAsked()]).toEqual(when === 'at once' ? [false, true] : [true, false])
    const box = screen.queryByRole('checkbox', { name: /Create a separate room/ })
    expect(box !== null).toBe(when === 'when ticked')
    // Without a box the case is decided. With one, ticking it must be enough to enable the button.
    if (!box) return
    await userEvent.click(box)
    expect(create.disabled).toBe(false)
  })
})
