/*
 * Renders the account page in a small router and uses it as people do, by presses and keys. Its
 * `fetch` notes every call in `asked` and answers from `answers`, whose functions read `library`
 * at that moment: a test changes the account behind the page's back by changing `library`, and
 * signs it out by setting that to undefined. Device, library and notes begin anew before each
 * test, and what modules remember is cleared after it. `answers` lives on, so a test that adds or
 * replaces an entry there takes it back at its end.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { AccountLibrary, LibraryBackup, LibraryMember } from '#contract/accounts/account-operations.ts'
import { getDialog, settleDialog } from '#platform/dialogs.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { drawPictures } from '#platform/testing/draw-pictures.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { keepDeviceProof } from '#rooms/account-service/device-proofs.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { AccountPage } from './account-page.tsx'
import { shownKey } from './shown-key.ts'

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be hoisted too. True means
 * that the file was saved.
 */
const saved = vi.hoisted(() => vi.fn<(name: string, value: unknown) => Promise<boolean>>(async () => true))
vi.mock('#platform/save-file.ts', async (original) => ({ ...(await original<object>()), downloadJson: saved }))
const saveGuestSeat = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('#rooms/guest-seats.ts', async (original) => ({
  ...(await original<object>()),
  // Two seats in one campaign and one in another. The questions below name Hemi and Hrogvir but
  // not Kaito, and two seats are kept: one for each campaign.
  listGuestSeats: () => [
    { code: 'HERE', character: 'Hemi', player: 'Bea' },
    { code: 'HERE', character: 'Kaito', player: 'Bea' },
    { code: 'THERE', character: 'Hrogvir', player: 'Bea' },
  ],
  saveGuestSeat,
}))

const portrait = 'data:image/png;base64,AAAA'
/**
 * The apostrophe, the colon and the blanks in its name show up in the name of the downloaded file,
 * and `room_revision` is what a deletion has to send along.
 */
const member: LibraryMember = {
  code: 'K7MQ2P',
  name: 'Dragon’s Hoard: Part 2',
  campaignName: '',
  role: 'dm',
  seat_id: 's',
  archived: false,
  closed: false,
  viewOnly: false,
  live: true,
  updated_at: 2,
  has_recovery: false,
  room_revision: 7,
}
/**
 * All belong to the campaign of `member`, so they count towards its limit of three. `created_at`
 * decides which one has to go.
 */
const backup = (id: string, created_at: number): LibraryBackup => ({
  id,
  name: `Copy ${id}`,
  created_at,
  campaign_key: 'room:K7MQ2P',
  shared_recovery: false,
})

/**
 * Undefined while nobody is signed in.
 */
let library: AccountLibrary | undefined
/**
 * What only asks has one item, what changes something also has its body. `sent` tells them apart
 * by that.
 */
let asked: [operation: string, body?: unknown][]
const answers: Record<string, () => unknown> = {
  'auth/get-session': () => (library ? { user: { id: 'ann' } } : {}),
  'human-check': () => ({ required: false, siteKey: '' }),
  // The brief library has the same characters with empty portraits. The page has to ask for this
  // one to get the pictures.
  library: () => library,
  'library?brief=1': () =>
    library && { ...library, characters: library.characters.map((c) => ({ ...c, portrait: '' })) },
  campaign: () => ({ payload: { version: 1 } }),
  community: () => ({ games: [] }),
  profile: () => library?.profile,
}

beforeEach(async () => {
  localStorage.clear()
  await emptyDevice()
  asked = []
  library = {
    user: { id: 'ann', name: 'Ann', email: 'ann@example.org', role: 'member' },
    notices: [],
    members: [member],
    characters: [{ id: 'mira', name: 'Mira', description: 'A bard.', portrait }],
    backups: [],
    backupLimits: { perCampaign: 3 },
    hosting: { hosted: 1, limit: 2, exempt: false, atLimit: false },
    profile: {
      name: 'Ann',
      introduction: '',
      portrait: '',
      contact_email: '',
      share_contact: false,
      email_opt_in: false,
      member_since: 0,
      last_online: null,
      revision: 0,
    },
    hasRecoveryKey: true,
  }
  // An operation is all that follows `/api/account/`, with its query, so `library` and
  // `library?brief=1` have answers of their own. One without an entry, or whose answer is
  // undefined, gets an empty object.
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) => {
    const operation = path.replace(/^.*\/api\/account\//, '')
    const isQuestion = init?.body === undefined
    asked.push(isQuestion ? [operation] : [operation, JSON.parse(init.body as string)])
    return Response.json((await answers[operation]?.()) ?? {})
  })
})
// The page is unmounted first. Room, recovery key and session are kept in modules, which outlive
// it, and the next test would begin with them.
afterEach(() => {
  cleanup()
  act(publishNoRoom)
  shownKey.write(undefined)
  clearAccountSessionCache()
  saved.mockClear()
})

/**
 * What is passed is put right behind the path, so it may be a query as well as a hash. The second
 * route shows a word of its own, by which a test sees that the page was left. The history is given
 * back so that tests can go elsewhere and look at the address.
 */
async function openPage(hash = '') {
  const rootRoute = createRootRoute()
  const account = createRoute({ getParentRoute: () => rootRoute, path: '/account', component: AccountPage })
  const home = createRoute({ getParentRoute: () => rootRoute, path: '/', component: () => 'Elsewhere' })
  const history = createMemoryHistory({ initialEntries: [`/account${hash}`] })
  const router = createRouter({ routeTree: rootRoute.addChildren([account, home]), history })
  await router.load()
  render(<RouterProvider router={router as never} />)
  await screen.findByRole('heading', { level: 1 })
  return history
}

const chosenTab = () => screen.getByRole('tab', { selected: true }).textContent
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * Only what carried a body, which leaves out all that the page merely reads.
 */
const sent = () => asked.filter(([, body]) => body !== undefined)

describe('tabs', () => {
  test('an address opens its tab, and a press on another rewrites it without a step to go back', async () => {
    // The hash names a section, not a tab: the page has to find the tab that the section is in.
    const history = await openPage('#account-reusable-profiles')
    await screen.findByRole('heading', { name: 'My characters' })
    expect(chosenTab()).toBe('Characters')
    await userEvent.click(screen.getByRole('tab', { name: 'Backups' }))
    await waitFor(() => expect(history.location.hash).toBe('#account-backups'))
    // The history still has one entry, so the address was replaced, not added to.
    expect([chosenTab(), history.length]).toEqual(['Backups', 1])

    await userEvent.keyboard('{End}')
    expect([chosenTab(), document.activeElement?.textContent]).toEqual(['Support', 'Support'])
    // Support is the last tab, so one step further goes round to the first.
    await userEvent.keyboard('{ArrowRight}')
    expect(chosenTab()).toBe('Campaigns')
    // An address can also change while the page is open, as by a link within it.
    act(() => history.push('/account#account-recovery'))
    await waitFor(() => expect(chosenTab()).toBe('Profile'))
  })

  test('the tabs that weren’t looked at are there as well, a moment later', async () => {
    await openPage()
    await screen.findByRole('heading', { name: 'My campaigns' })
    // Asked for by id, since queries by role pass over what is hidden.
    await waitFor(() => expect(document.getElementById('account-reports')).not.toBeNull())
    expect(document.getElementById('account-panel-backups')?.hidden).toBe(true)
  })
})

test('pictures are read when a tab shows them, and stay when a campaign changes', async () => {
  const campaigns = () => userEvent.click(screen.getByRole('tab', { name: 'Campaigns' }))
  const characters = () => userEvent.click(screen.getByRole('tab', { name: 'Characters' }))
  const face = async () =>
    (await screen.findByRole('heading', { name: 'Mira' })).closest('li')?.querySelector('img')?.src
  // Keeps the operations that read the library, in their order. An empty list in `flatMap` drops
  // the others.
  const libraries = () => asked.flatMap(([operation]) => (operation.startsWith('library') ? operation : []))
  await openPage()
  await press('Dragon’s Hoard: Part 2')
  // As long as no tab shows pictures, the brief library is enough.
  expect(libraries()).toEqual(['library?brief=1'])
  await characters()
  expect(await face()).toBe(portrait)
  await campaigns()
  await press('Archive Dragon’s Hoard: Part 2')
  // The first view of the characters brought the full library. After the change the brief one is
  // read again, and not the full one a second time.
  await waitFor(() => expect(libraries()).toEqual(['library?brief=1', 'library', 'library?brief=1']))
  expect(sent()).toEqual([['archive', { code: 'K7MQ2P', archived: true }]])
  await characters()
  // The latest answer had an empty portrait for Mira, so this one was kept from the full library
  // before it.
  expect(await face()).toBe(portrait)

  // Another device has added one: its picture isn't here, and must not be saved as none.
  library?.characters.push({ id: 'tom', name: 'Tom', description: '', portrait })
  await campaigns()
  // The service's answer leaves `library` as it is, so the campaign isn't archived and its button
  // still has this name. The press is here to make the page read the library again, in which it
  // finds Tom.
  await press('Archive Dragon’s Hoard: Part 2')
  await characters()
  const tom = (await screen.findByRole('heading', { name: 'Tom' })).closest('li')
  // Tom came without a picture and none was known for him, which makes the page read the full
  // library once more.
  await waitFor(() => expect(tom?.querySelector('img')?.src).toBe(portrait))
})

test('whoever comes back to the page finds what another device did meanwhile', async () => {
  await openPage()
  await screen.findByRole('heading', { name: 'My campaigns' })
  if (library) library.members = []
  // The account has changed already, but nothing has told the page to look.
  expect(screen.queryByText('No online campaigns yet.')).toBeNull()
  fireEvent.focus(window)
  await screen.findByText('No online campaigns yet.')
})

test('whoever deletes a character by keyboard stays in the list', async () => {
  await openPage('#account-characters')
  const name = 'Delete character Mira'
  ;(await screen.findByRole('button', { name })).focus()
  await userEvent.keyboard('{Enter}')
  // Has to come before the answer: the page reads the library again once the character is deleted.
  if (library) library.characters = []
  await answerQuestion('Remove this character from your account library?', true)
  await waitFor(() => expect(screen.queryByRole('button', { name })).toBeNull())
  // The focused button is gone with its row. Focus would fall back to the body, outside any
  // section, if the page didn't place it.
  await waitFor(() => expect(document.activeElement?.closest('section')?.id).toBe('account-reusable-profiles'))
})

test('pictures that come late bring nothing back that was deleted meanwhile', async () => {
  const character = (name: string) => ({ id: name, name, description: '', portrait })
  // Changes the library in place and gives it back, so whoever wants to keep a state has to copy
  // it.
  const keep = (...names: string[]) => Object.assign(library ?? {}, { characters: names.map(character) })
  // Takes the names from the headings in the order of the page, and leaves out those that belong
  // to no character.
  const shown = () =>
    screen.queryAllByRole('heading', { level: 3, name: /^(?:Mira|Ben|Tom)$/ }).map((h) => h.textContent)
  const remove = async (name: string) => {
    await press(`Delete character ${name}`)
    await answerQuestion('Remove this character from your account library?', true)
  }
  keep('Mira', 'Ben')
  await openPage('#account-reusable-profiles')
  await waitFor(() => expect(shown()).toEqual(['Mira', 'Ben']))

  // Another device has added Tom, whose picture isn't here.
  const early = structuredClone(keep('Mira', 'Tom'))
  let arrive = () => {}
  // Gives what the library was while it still had Mira, but not before `arrive` is called.
  const late = new Promise((done) => (arrive = () => done(early)))
  // Holds back one full library only. Later ones come from the entry itself again.
  const answer = vi.spyOn(answers, 'library').mockReturnValueOnce(late)
  // The reading after this deletion finds Tom without a picture, so the page asks for the full
  // library, which is the one held back.
  await remove('Ben')
  await waitFor(() => expect(answer).toHaveBeenCalledTimes(1))
  // Mira is deleted while that answer is still on its way, so it will name somebody who is gone.
  keep('Tom')
  await remove('Mira')
  await waitFor(() => expect(shown()).toEqual(['Tom']))
  arrive()
  // Nothing is expected to happen, so there is nothing to wait for but time: long enough for a
  // wrong answer to be shown.
  await act(async () => new Promise((done) => setTimeout(done, 20)))
  expect(shown()).toEqual(['Tom'])
  answer.mockRestore()
})

test('a part of the page that fails leaves the others', async () => {
  // React reports caught errors here, and these are meant to happen.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // The part that lists campaigns can't be drawn without a list and throws.
  if (library) library.members = undefined as never
  await openPage()
  expect((await screen.findByRole('alert')).textContent).toMatch(/^This part of the page has failed/)
  await userEvent.click(screen.getByRole('tab', { name: 'Support' }))
  await screen.findByRole('heading', { name: 'Bug reports' })
  log.mockRestore()
})

test('a part that fails leaves its neighbours, and the keyboard goes on where it was', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  if (library) library.backups = [backup('a', 1)]
  await openPage('#account-backups')
  const remove = await screen.findByRole('button', { name: 'Delete backup Copy a' })
  // The page has drawn its list by now. It fails when it reads the library again after the
  // deletion, while the keyboard is in that very part.
  if (library) library.backups = undefined as never
  await userEvent.click(remove)
  await answerQuestion('Remove this backup from your account library?', true)
  const fault = await screen.findByText(/^This part of the page has failed/)
  // The button that had the focus is gone with its part, so the message in its place takes it, and
  // the next Tab leads to what helps.
  await waitFor(() => expect(document.activeElement).toBe(fault.closest('.banner')))
  await userEvent.tab()
  expect(document.activeElement?.textContent).toBe('Reload the page')
  expect(screen.getByRole('heading', { name: 'Archived session reports' })).toBeTruthy()
  log.mockRestore()
})

describe('deleting an online campaign', () => {
  const [download, confirm] = [
    `Download ${member.name} before deleting it?`,
    `Delete shared campaign ${member.name} for everyone?`,
  ]

  test('keeps copies first, names what goes, and wants the code', async () => {
    // Out of order on purpose: the oldest is neither first nor last. Three are as many as a
    // campaign may have, so the copy made by the deletion has to replace Copy a, created at 1.
    if (library) library.backups = [backup('c', 3), backup('a', 1), backup('b', 2)]
    await openPage()
    await press(member.name)
    await press('Delete shared campaign')
    await answerQuestion(download, true)
    // No to this only leaves the old backup without a download. The deletion goes on to its last
    // question.
    await answerQuestion('Download the backup it replaces too?', false)
    await waitFor(() => expect(getDialog()?.options.title).toBe(confirm))
    // The dialog is read directly, since `answerQuestion` would settle it before its text and its
    // check could be looked at.
    const { options, id } = getDialog() ?? {}
    expect(options?.body).toContain('(“Copy a”); online backups are limited to 3 per campaign.')
    const check = options && 'validate' in options ? options.validate : undefined
    // The check gives a sentence where it refuses and undefined where it agrees. Small letters
    // don't count as the code.
    expect([check?.('k7mq2p'), check?.('K7MQ2P')]).toEqual(['Type K7MQ2P exactly to delete.', undefined])
    act(() => settleDialog(id ?? 0, 'K7MQ2P'))

    await screen.findByText('Shared campaign deleted. Its saved state is in Cloud backups.')
    expect(chosenTab()).toBe('Backups')
    // Every run of other signs becomes one hyphen: the colon and the blank after “Hoard” give a
    // single one.
    expect(saved.mock.calls[0]?.[0]).toMatch(/^Coinreckoner-Dragon-s-Hoard-Part-2-\d{4}-\d\d-\d\d\.json$/)
    // The revision is the one the page was shown, and `replace` is the id of the oldest backup.
    expect(sent().at(-1)).toEqual([
      'campaign',
      { action: 'delete', code: 'K7MQ2P', confirm: 'K7MQ2P', revision: 7, replace: 'a' },
    ])
  })

  test('says that it is under way, until it fails', async () => {
    const { campaign: answer } = answers
    let fail = () => {}
    // The deletion stays under way until the test calls `fail`, which has its effect from the
    // moment the service is asked.
    answers['campaign'] = () => new Promise((_, reject) => (fail = () => reject(new Error('torn'))))
    await openPage()
    await press(member.name)
    await press('Delete shared campaign')
    // Whoever wants no download is asked for the code at once.
    await answerQuestion(download, false)
    await answerQuestion(confirm, 'K7MQ2P')
    const underWay = await screen.findByText('Saving a private cloud backup, then deleting the campaign…')
    expect(underWay.closest('[role=status]')).not.toBeNull()
    fail()
    await screen.findByRole('alert')
    // The same element is emptied, not removed: the status falls silent as the alert speaks.
    expect(underWay.textContent).toBe('')
    answers['campaign'] = answer as () => unknown
  })

  test.each<[string, () => Promise<void>]>([
    ['the copy wasn’t saved', () => answerQuestion(download, true)],
    [
      'the code wasn’t given',
      async () => {
        await answerQuestion(download, false)
        await answerQuestion(confirm, false)
      },
    ],
  ])('ends where %s', async (_why, answer) => {
    // Matters to the first case. The second declines the download, so it saves nothing and ends at
    // the code.
    saved.mockResolvedValue(false)
    await openPage()
    await press(member.name)
    await press('Delete shared campaign')
    await answer()
    // The button can be pressed again once the attempt is over, so what is looked at below can't
    // change any more.
    await waitFor(() =>
      expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Delete shared campaign' }).disabled).toBe(false),
    )
    expect(getDialog()).toBeNull()
    expect(sent().filter(([, body]) => (body as { action: string }).action === 'delete')).toEqual([])
    // `mockClear` after each test forgets the calls but not this result, which would stay for the
    // tests that follow.
    saved.mockResolvedValue(true)
  })
})

test('a new recovery key comes into view, and stays until its owner has saved it', async () => {
  const theirs = library
  // Nobody is signed in until the answer to signing up puts the library in place, as the service
  // would know the account from then on.
  library = undefined
  answers['auth/sign-up/email'] = () => {
    library = theirs
    return { deviceProof: 'ann' }
  }
  answers['recovery-key'] = () => ({ key: 'K7MQ-2PXA' })
  const seen: string[] = []
  // A `function`, not an arrow: the element that is scrolled to is its `this`. Noted with it is
  // whether the tabs were there already.
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    seen.push(
      `${this.getAttribute('aria-label')} ${screen.queryByRole('tablist') ? 'in the library' : 'above the form'}`,
    )
  })
  const history = await openPage()
  await userEvent.type(await screen.findByLabelText('Display name'), 'Ann')
  // Typed with a capital, while the account has small letters. The key has to be recognised as
  // belonging to this account all the same.
  await userEvent.type(screen.getByLabelText('Email'), 'Ann@example.org')
  await userEvent.type(screen.getByLabelText('Password'), 'correct horse battery{Enter}')
  await screen.findByRole('heading', { name: 'My campaigns' })
  // The form gives way to the library after signing up, and the key moves with it. What counts is
  // that the last scroll went to where it stays.
  expect(seen.at(-1)).toBe('Recovery key in the library')

  const question = 'Save your recovery key first?'
  act(() => history.push('/'))
  await answerQuestion(question, false)
  expect(screen.queryByText('Elsewhere')).toBeNull()
  // Leaves the page and comes back after the account has changed to the given address. Gives the
  // text of the recovery key's region, or undefined where there is none.
  const goAndReturnAs = async (name: string, isAsked: boolean) => {
    act(() => history.push('/'))
    if (isAsked) await answerQuestion(question, true)
    await screen.findByText('Elsewhere')
    if (library) library.user.email = `${name}@example.org`
    act(() => history.push('/account'))
    await screen.findByRole('heading', { name: 'My campaigns' })
    return screen.queryByRole('region', { name: 'Recovery key' })?.textContent
  }
  expect(await goAndReturnAs('ann', true)).toContain('K7MQ-2PXA')
  // Agreeing to the question saved the key as a file, which is why leaving raises no question from
  // here on.
  expect(saved.mock.lastCall?.[1]).toEqual({ email: 'ann@example.org', recoveryKey: 'K7MQ-2PXA' })
  expect(await goAndReturnAs('ben', false)).toBeUndefined()
  // Ben didn't see the key, but it wasn't thrown away either: it is there again for its owner
  // until they say that it is saved.
  expect(await goAndReturnAs('ann', false)).toContain('K7MQ-2PXA')
  await press('I have saved it')
  expect(await goAndReturnAs('ann', false)).toBeUndefined()
  scroll.mockRestore()
  delete answers['auth/sign-up/email']
  delete answers['recovery-key']
})

test('whoever loaded the page again before the recovery key was saved hears that it is gone', async () => {
  shownKey.write({ key: 'K7MQ-2PXA', email: 'Ann@example.org' })
  // The key itself isn't written to the device's storage, so a page that is loaded anew can't have
  // it.
  expect(JSON.stringify(localStorage)).not.toContain('K7MQ-2PXA')
  // The query makes this a second copy of the module, which knows nothing of the first but shares
  // the device's storage, just like a page loaded again.
  const nextPage = './shown-key.ts?later'
  const later = (await import(nextPage)) as { shownKey: typeof shownKey }
  // The page under test uses the first copy, so what the new one could still read is put there.
  shownKey.write(later.shownKey.read())
  await openPage()
  await userEvent.click(await screen.findByRole('link', { name: 'Make a new one' }))
  await waitFor(() => expect(chosenTab()).toBe('Profile'))
  expect(screen.queryByRole('region', { name: 'Recovery key' })).toBeNull()
  await press('I have saved it')
  expect(screen.queryByRole('link', { name: 'Make a new one' })).toBeNull()
  // Once the notice is dismissed, the address goes from the device as well, however it was
  // written.
  expect(JSON.stringify(localStorage).toLowerCase()).not.toContain('ann@example.org')
})

test('another window shows the same recovery key, and nobody’s after signing out', async () => {
  shownKey.write({ key: 'K7MQ-2PXA', email: 'ann@example.org' })
  // Two copies of the module act as two windows: each has its own memory, and what one writes has
  // to reach the other.
  const nextPage = './shown-key.ts?beside'
  const beside = (await import(nextPage)) as { shownKey: typeof shownKey }
  // News from another window comes a moment later, so each of these waits.
  await waitFor(() => expect(beside.shownKey.read()?.key).toBe('K7MQ-2PXA'))
  beside.shownKey.write({ key: 'NEW-KEY', email: 'ann@example.org' })
  await waitFor(() => expect(shownKey.read()?.key).toBe('NEW-KEY'))
  shownKey.write(undefined)
  await waitFor(() => expect(beside.shownKey.read()).toBeUndefined())
})

test.each([
  ['makes an account, and says whose seats they are', 'Create account', true, 2],
  ['makes an account where somebody else plays', 'Create account', false, 0],
  ['signs in on a device that may only be borrowed', 'Sign in', undefined, 0],
])('whoever %s gets a guest’s seats or not: %s, %s, %i', async (_, mode, isOwn, count) => {
  // Whoever signs up or in gets this library, and until then the page shows its form.
  const theirs = library
  library = undefined
  const enter = () => {
    library = theirs
    return { deviceProof: 'ann' }
  }
  const key = () => ({ key: 'K7MQ-2PXA' })
  Object.assign(answers, { 'auth/sign-up/email': enter, 'auth/sign-in/email': enter, 'recovery-key': key })
  // `afterEach` clears the calls of `saved` alone, and the count below has to begin at zero.
  saveGuestSeat.mockClear()
  await openPage()
  await userEvent.click((await screen.findAllByRole('button', { name: mode }))[0] as HTMLElement)
  if (isOwn !== undefined) await userEvent.type(screen.getByLabelText('Display name'), 'Ann')
  await userEvent.type(screen.getByLabelText('Email'), 'ann@example.org')
  await userEvent.type(screen.getByLabelText('Password'), 'correct horse battery{Enter}')
  // Signing in raises no such question, and with `isOwn` undefined none is answered here. An
  // unexpected one would leave the seats unsaved and the count at zero.
  if (isOwn !== undefined) await answerQuestion('Keep Bea’s seat as Hemi and Hrogvir in this account?', isOwn)
  await screen.findByRole('heading', { name: 'My campaigns' })
  expect(saveGuestSeat).toHaveBeenCalledTimes(count)
  delete answers['auth/sign-up/email']
  delete answers['auth/sign-in/email']
  delete answers['recovery-key']
})

test('whoever signs in where a guest plays is asked whose the seat is before the account keeps it', async () => {
  // In a room, the question is about the seat there: Hemi alone is named, and not Hrogvir, who
  // sits in another campaign.
  publishRoomState({ joined: true, code: 'HERE' })
  await openPage()
  await press('Keep this campaign in my account')
  await answerQuestion('Keep Bea’s seat as Hemi in this account?', false)
  // No means that nothing at all is sent, not that the campaign is kept without the seat.
  expect(sent()).toEqual([])
})

test.each([
  ['nothing saved', [], 1],
  ['a cloud backup', [backup('a', 1)], 0],
])(
  'on a new device, whoever has %s reads where a campaign may be, and begins a first one only without any other',
  async (_, backups, offers) => {
    setSeat({ ...defaultSeat, role: 'player' })
    if (library) Object.assign(library, { members: [], backups })
    await openPage()
    await screen.findByText(/^Made one on another device\?/)
    // One link with nothing saved, none beside a backup, since that may hold the campaign somebody
    // is looking for.
    expect(screen.queryAllByRole('link', { name: 'Start your first campaign' })).toHaveLength(offers)
  },
)

test('whoever makes an account on the way to a friend’s table is led there, not to a campaign of their own', async () => {
  setSeat({ ...defaultSeat, role: 'player' })
  if (library) Object.assign(library, { members: [], backups: [] })
  const invitation = '/share?join=K7MQ2P&session=evening'
  // `URLSearchParams` writes the invitation's own signs as `%3F` and `%26`. Otherwise
  // `session=evening` would be read as a part of this address and be lost from the way back.
  await openPage(`?${new URLSearchParams({ from: invitation }).toString()}`)
  const back = await screen.findByRole('link', { name: 'Back to the invitation' })
  expect(back.getAttribute('href')).toBe(invitation)
  // With no campaigns and no backups, a player would be offered this link, as the test before
  // shows. The invitation goes first.
  expect(screen.queryByRole('link', { name: 'Start your first campaign' })).toBeNull()
})

test('a DM in a room hears how to leave it before a copy can be restored', async () => {
  if (library) library.backups = [backup('a', 1)]
  // The role matters here: it is a DM, but of a shared room and not of a local campaign.
  act(() => publishRoomState({ joined: true, role: 'dm', code: 'K7MQ2P' }))
  await openPage('#account-backups')
  await press('Restore as new')
  const sentence = 'Open a local DM campaign before restoring a backup. Your current campaign will be kept.'
  expect((await screen.findByRole('alert')).textContent).toBe(sentence)
  expect(screen.getByRole('link', { name: 'Open Multiplayer' }).getAttribute('href')).toBe('/share?tab=room')
})

test('whoever wants to report a bug without being signed in is led to what it takes', async () => {
  library = undefined
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView')
  await openPage('#bug-reports')
  const heading = await screen.findByRole('heading', { name: 'Bug reports' })
  // `contexts` holds the element of each call. The section has to be among them, though other
  // things may be scrolled to as well.
  await waitFor(() => expect(scroll.mock.contexts).toContain(heading.closest('section')))
})

test('whoever played with an account, and is asked on a new phone to sign in, isn’t offered another one', async () => {
  library = undefined
  await openPage('#account-sign-in')
  await screen.findByRole('heading', { name: 'Good to see you again' })
})

test('a device shows that people have signed in there before; until then, they begin with an account', async () => {
  const theirs = library
  // Three people in turn on one device, of whom the third is the first one again.
  for (const [index, deviceProof] of ['ann', 'ben', 'ann'].entries()) {
    library = undefined
    answers['auth/sign-in/email'] = () => {
      library = theirs
      return { deviceProof }
    }
    await openPage()
    // From the second round on, the device has a proof that somebody signed in there, so the page
    // greets them instead of offering an account.
    await screen.findByRole('heading', { name: index ? 'Good to see you again' : 'A home for your adventures' })
    if (index === 0) await press('Sign in')
    await userEvent.type(await screen.findByLabelText('Email'), 'ann@example.org')
    await userEvent.type(screen.getByLabelText('Password'), 'x{Enter}')
    await screen.findByRole('heading', { name: 'My campaigns' })
    // Ends the page and its session but leaves the device's storage, where the proofs are.
    cleanup()
    clearAccountSessionCache()
  }
  delete answers['auth/sign-in/email']
  // Each signing in sends the proofs gathered before it, the newest first: none, then Ann's, then
  // Ben's before Ann's.
  const shown = [{ deviceProofs: [] }, { deviceProofs: ['ann'] }, { deviceProofs: ['ben', 'ann'] }]
  expect(sent().map(([, body]) => body)).toMatchObject(shown)
})

test('whoever is signed in isn’t asked to sign in because the line is down', async () => {
  await openPage()
  await screen.findByRole('heading', { name: 'My campaigns' })
  cleanup()
  // Otherwise the page could go by the session that it remembers and wouldn't notice that the line
  // is down.
  clearAccountSessionCache()
  const service = fetch
  // `fetch` rejects with a `TypeError` when no answer comes at all, which is something else than
  // an answer that refuses.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await openPage()
  await screen.findByText(/You’re still signed in/)
  // No answer doesn't mean signed out, so nobody may be asked for a password.
  expect(screen.queryByLabelText('Password')).toBeNull()
  vi.stubGlobal('fetch', service)
  await press('Try again')
  await screen.findByRole('heading', { name: 'My campaigns' })
})

test.each([
  ['ann', 'here'],
  ['ben', 'here'],
  ['ann', 'in another window'],
])('a session that ends while forms are open: %s signs in %s', async (who, where) => {
  const service = fetch
  await openPage('#account-profile')
  const introduction = () => screen.findByLabelText<HTMLTextAreaElement>('Introduction')
  await userEvent.type(await introduction(), 'Brews tea.')
  const title = await screen.findByLabelText<HTMLInputElement>('Bug title')
  // This form lies in a tab that isn't shown, so its value is set without clicking into it. It has
  // to outlast the sign-in as well as the one in view.
  fireEvent.change(title, { target: { value: 'The kettle leaks' } })

  // Only what is saved: a hidden tab that still loads would end the session before the press.
  const refusal = () => Response.json({ error: 'Sign in to your account first.' }, { status: 401 })
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) => (init?.body ? refusal() : service(path, init)))
  await press('Save member profile')
  const card = await screen.findByRole('region', { name: 'Good to see you again' })
  expect(screen.queryByRole('tab')).toBeNull()
  expect(within(card).getByLabelText<HTMLInputElement>('Email').value).toBe('ann@example.org')
  // The address is filled in already, so the password is all that is left to type. The keys
  // pressed below rely on this focus.
  await waitFor(() => expect(document.activeElement).toBe(within(card).getByLabelText('Password')))

  vi.stubGlobal('fetch', service)
  // Decides who is there afterwards: the same person, or somebody else on the same device.
  if (library) library.user.id = who
  const isHere = where === 'here'
  // Signing in has no entry in `answers`, so it gets an empty object. The library was there all
  // along, and the session is found again.
  if (isHere) await userEvent.keyboard('x{Enter}')
  else fireEvent(window, new StorageEvent('storage', { key: accountTokenKey, newValue: 'new' }))
  await screen.findByRole('tab', { name: 'Profile', selected: true })
  expect(screen.queryByText('Sign in to your account first.')).toBeNull()
  const isBack = who === 'ann'
  // What was written comes back to the one who wrote it. Anybody else finds empty forms.
  expect((await introduction()).value).toBe(isBack ? 'Brews tea.' : '')
  const later = await screen.findByLabelText<HTMLInputElement>('Bug title')
  expect(later.value).toBe(isBack ? 'The kettle leaks' : '')
  // The notice is for those who signed in here and have their forms back. Whoever did so in
  // another window, or as somebody else, doesn't get it.
  expect(screen.queryByText(/^You are signed in again/) !== null).toBe(isBack && isHere)
  expect(screen.queryByText('Could not save profile.')).toBeNull()
  await press('Save member profile')
  // The notice has done its work once they save again.
  expect(screen.queryByText(/^You are signed in again/)).toBeNull()
})

describe('signing out', () => {
  const key = 'velto.cloud.v2.account-ann-K7MQ2P'

  test('waits for what the room doesn’t have yet', async () => {
    localStorage.setItem(key, '{}')
    // An action that is still pending would be lost with the seat, so signing out has to wait for
    // it.
    const seat = { code: 'K7MQ2P', token: 'secret', role: 'dm', pending: [{ id: 'c', kind: 'restock' }] }
    localStorage.setItem('velto.cloud.v2.main', JSON.stringify(seat))
    await openPage()
    await press('Sign out')
    const alert = await screen.findByRole('alert')
    expect(alert.textContent).toBe('Submit or resolve your pending campaign actions before signing out.')
    // The refusal comes before anything is done: the service wasn't asked, and the account's seat
    // is still on the device.
    expect([sent(), localStorage.getItem(key)]).toEqual([[], '{}'])
  })

  test('takes the account’s seats off the device', async () => {
    localStorage.setItem(key, '{}')
    // With this proof, the device counts as one where somebody has signed in before, so the form
    // asks for a password and doesn't offer a new account.
    keepDeviceProof('ann')
    await openPage()
    await press('Sign out')
    await screen.findByText('Signed out. Your device campaign copies remain on this device.')
    expect(localStorage.getItem(key)).toBeNull()
    const card = await screen.findByRole('region', { name: 'Good to see you again' })
    expect(within(card).getByLabelText('Password')).toBeTruthy()
  })

  test.each(['here', 'in another window'])(
    '%s leaves the next one no address, and nothing that was open',
    async (where) => {
      const theirs = library
      library = undefined
      // This test signs in through the form, so that there is a typed address which could be left
      // behind.
      answers['auth/sign-in/email'] = () => {
        library = theirs
        return { deviceProof: 'ann' }
      }
      await openPage('#account-profile')
      await press('Sign in')
      await userEvent.type(await screen.findByLabelText('Email'), 'ann@example.org')
      await userEvent.type(screen.getByLabelText('Password'), 'x{Enter}')
      await screen.findByLabelText('Introduction')
      if (where === 'here') await press('Sign out')
      else {
        // The session is gone for the service first. Then the event tells this window that the
        // token was removed, as browsers do when another one has changed the storage.
        library = undefined
        fireEvent(window, new StorageEvent('storage', { key: accountTokenKey, newValue: null }))
      }
      // Unlike after a session that merely ended, where the address is filled in for its owner.
      expect((await screen.findByLabelText<HTMLInputElement>('Email')).value).toBe('')
      expect(screen.queryByLabelText('Introduction')).toBeNull()
      delete answers['auth/sign-in/email']
    },
  )

  test('lets no late answer show the account again', async () => {
    await openPage()
    await screen.findByRole('heading', { name: 'My campaigns' })
    const late = Promise.withResolvers<unknown>()
    // Holds back the next reading alone, which the focus below sets off.
    const answer = vi.spyOn(answers, 'library?brief=1').mockReturnValueOnce(late.promise)
    fireEvent.focus(window)
    await waitFor(() => expect(answer).toHaveBeenCalledTimes(1))
    await press('Sign out')
    await screen.findByText(/^Signed out/)
    // The answer arrives after signing out, with the whole account in it.
    late.resolve(library)
    await act(async () => new Promise((done) => setTimeout(done, 20)))
    expect(screen.queryByTestId('account-name')).toBeNull()
    answer.mockRestore()
  })
})

test('a portrait may be a large photo, and what was written isn’t lost by editing another', async () => {
  drawPictures()
  await openPage('#account-characters')
  const form = await screen.findByRole('form', { name: 'Save a character profile' })
  const photo = new File([new Uint8Array(4_000_000)], 'face.jpg', { type: 'image/jpeg' })
  await userEvent.upload(within(form).getByLabelText('Portrait'), photo)
  await screen.findByAltText('Selected portrait')
  await press('Edit')
  // No keeps the form as it was, with the chosen portrait. The same press with yes then replaces
  // it by Mira's profile.
  await answerQuestion('Discard unsaved profile changes?', false)
  expect(screen.getByAltText('Selected portrait')).toBeTruthy()
  await press('Edit')
  await answerQuestion('Discard unsaved profile changes?', true)
  const editing = await screen.findByRole('form', { name: 'Edit character profile' })
  expect(within(editing).getByLabelText<HTMLInputElement>('Character name').value).toBe('Mira')
  // The form is filled anew elsewhere on the page than where the press was, so the focus goes
  // along.
  expect(document.activeElement).toBe(editing)
})

test('nothing is written into a profile while it is being saved: the form begins anew afterwards', async () => {
  let arrive = () => {}
  // The profile stays under way until `arrive` is called.
  const saving = new Promise<void>((done) => (arrive = done))
  answers['character'] = () => saving.then(() => ({}))
  await openPage('#account-characters')
  const field = await screen.findByLabelText<HTMLInputElement>('Character name')
  await userEvent.type(field, 'Tom')
  await press('Save profile')
  await userEvent.type(field, ' Tully')
  await press('Edit')
  // Neither the keys nor the press on Edit had an effect while the profile was being saved.
  expect(field.value).toBe('Tom')
  arrive()
  await waitFor(() => expect(field.value).toBe(''))
  // The same field takes text again, so the form was emptied and opened, not left locked.
  await userEvent.type(field, 'Ben')
  expect(field.value).toBe('Ben')
  await screen.findByText('Character profile saved.')
  delete answers['character']
})

test('whoever makes a sheet of a profile is led to that sheet', async () => {
  answers['sheets/save'] = () => ({ id: 'full-mira' })
  await openPage('#account-characters')
  await press('Create full sheet from profile')
  await screen.findByText(/^Mira now has a full character sheet/)
  const way = screen.getByRole('link', { name: 'Open character sheets & rolls' })
  // The id comes from the service's answer, not from the profile, whose own id is `mira`.
  expect(way.getAttribute('href')).toBe('/characters?id=full-mira')
  delete answers['sheets/save']
})
