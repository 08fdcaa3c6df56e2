/*
 * Tests the profile editor against a real test server and the directory against a stubbed answer,
 * along with the helpers for queries and clocks. Pages run in a router with a history in memory,
 * and fetch is replaced, so nothing goes over the network. The editor tests make changes
 * “elsewhere” by calling the account service directly, then let the form read again or run into a
 * conflict. Several steps wait for a visible sign of an answer, because saving earlier would send
 * an old revision.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ReactNode, useState } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { accountRequest, clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { startTestServer } from '../../server/testing/test-server.ts'
import { CommunityDirectory } from './community-directory.tsx'
import { CommunityProfileEditor } from './community-profile-editor.tsx'
import { communityDirectoryQuery } from './community-requests.ts'
import { hourInZone, localTimeInZone } from './time-zones.ts'

// The tests share one module state and one storage. Without this a session, a stubbed fetch or
// stored entries would reach the next test, though each editor test signs up anew on its own
// server.
afterEach(() => {
  vi.unstubAllGlobals()
  clearAccountSessionCache()
  localStorage.clear()
})

/**
 * The page is also the component for addresses that are not found, so “/community?game=OSR” shows
 * it without a route of its own. The router is returned for tests that move through its history.
 */
function open(Page: () => ReactNode, address = '/') {
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree: createRootRoute({ component: Page, notFoundComponent: Page }), history })
  render(<RouterProvider router={router as never} />)
  return router
}

/**
 * Waits for the button to appear. A name given as a string has to match in full, which keeps “Save
 * member profile” and “Save community profile” apart.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

// Two rounds. First only the note is written here, so hiding the profile elsewhere wins. Then the
// visibility is chosen here, and it holds against both values from elsewhere.
test('what is written stays when the profile changes elsewhere, but nobody hidden there is shown again', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  // Hands each request straight to the server's app, so the editor and the calls made in the test
  // work on the same data.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => server.app.request(address, init))
  const signUp = { email: 'ann@example.org', password: 'correct horse battery', name: 'Ann' }
  await accountRequest('auth/sign-up/email', signUp)
  // Reads the profile right before saving, so it sends the current revision and is not refused
  // itself.
  const saveElsewhere = async (visibility: 'off' | 'public') =>
    accountRequest('community', { ...(await accountRequest('community')), handle: 'ann', visibility })
  await saveElsewhere('public')

  // Stands in for the account page: its button raises the revision, which makes the editor read
  // the profile again.
  open(function Account() {
    const [revision, setRevision] = useState(0)
    return (
      <>
        <CommunityProfileEditor profileRevision={revision} />
        <button type="button" onClick={() => setRevision(revision + 1)}>
          Save member profile
        </button>
      </>
    )
  })
  const note = await screen.findByRole('textbox', { name: 'Looking-for-group note' })
  // Finds the radio button only once it is checked, so awaiting it means that the merged state has
  // reached the form.
  const visibility = (name: string) => screen.findByRole('radio', { name, checked: true })
  const write = (text: string) => fireEvent.change(note, { target: { value: text } })
  write('Two seats.')
  await saveElsewhere('off')
  await press('Save member profile')
  // Without this wait the save could leave with the revision from before the change elsewhere and
  // be refused.
  await visibility('Nobody (hidden)')
  await press('Save community profile')
  await screen.findByText('Community profile saved. It is hidden.')
  // Both sides are kept: hidden as elsewhere, with the note as written here.
  expect(await accountRequest('community')).toMatchObject({ visibility: 'off', lfg_note: 'Two seats.' })

  // Chosen here, it holds, whatever happens elsewhere.
  await saveElsewhere('public')
  await press('Save member profile')
  await visibility('Everyone, including search engines')
  await userEvent.click(screen.getByRole('radio', { name: 'Nobody (hidden)' }))
  // First the other device agrees with the choice, then it contradicts it. After “off” the stored
  // state equals the draft, so in the second pass only the remembered choice keeps the profile
  // hidden.
  for (const elsewhere of ['off', 'public'] as const) {
    await saveElsewhere(elsewhere)
    // Watched only after the save elsewhere, so the one request waited for is the read that the
    // button sets off.
    const asked = vi.spyOn(server.app, 'request')
    await press('Save member profile')
    await waitFor(() => expect(asked).toHaveResolved())
    asked.mockRestore()
  }
  // Until the last answer has arrived, the form is a stale one.
  await waitFor(async () => {
    // Pressed again until it works: a save from a stale form is refused, but it makes the editor
    // read again, so a later attempt carries the newer revision.
    await press('Save community profile')
    expect(await accountRequest('community')).toMatchObject({ visibility: 'off' })
  })
})

// Covers the way through a conflict: the refusal is shown, the newer state is read, and the next
// save goes through with the text written here.
test('what was refused for a newer state can be saved over it', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => server.app.request(address, init))
  await accountRequest('auth/sign-up/email', {
    email: 'ann@example.org',
    password: 'correct horse battery',
    name: 'Ann',
  })
  // The revision given here doesn't change, so after the first read only a refused save can make
  // the editor read again.
  open(() => <CommunityProfileEditor profileRevision={0} />)
  const note = await screen.findByRole('textbox', { name: 'Looking-for-group note' })
  // Saved after the form has loaded, so the form now holds an older revision than the server.
  await accountRequest('community', { ...(await accountRequest('community')), lfg_note: 'Written elsewhere.' })
  fireEvent.change(note, { target: { value: 'Written here.' } })
  await press('Save community profile')
  expect((await screen.findByRole('alert')).textContent).toMatch(/nothing was saved/)
  // The read that follows the refusal may still be under way at the first press. The limit of 500
  // ms ends a vain attempt early, so there is time for another.
  await waitFor(async () => {
    await press('Save community profile')
    await screen.findByText('Community profile saved. It is hidden.', {}, { timeout: 500 })
  })
  expect(await accountRequest('community')).toMatchObject({ lfg_note: 'Written here.' })
})

test('an empty answer leaves the rest of the page alone', async () => {
  // An object without games is what fetchOwnCommunityProfile refuses. The message then takes the
  // place of the form, and the text beside it has to stay.
  vi.stubGlobal('fetch', async () => Response.json({}))
  open(() => (
    <>
      <CommunityProfileEditor profileRevision={0} />
      <p>Recovery key</p>
    </>
  ))
  await screen.findByText('Could not load your community profile.')
  screen.getByText('Recovery key')
})

// Goes through the directory's states in one run: a failure, an empty list, two pages, a search
// without matches, a step back and an address that holds a search. The variables declared first
// steer the stubbed answers and are changed between the steps.
test('the directory asks for the first profiles, and for the next page', async () => {
  const asked: string[] = []
  let total = 0
  let isBroken = true
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname, search, searchParams } = new URL(address, 'http://localhost')
    // Requests for anything else get an empty answer and are not noted, so the list holds the
    // directory's queries alone.
    if (!pathname.endsWith('/community/directory')) return Response.json({})
    asked.push(search)
    if (isBroken) return Response.json({ error: 'Out for a walk.' }, { status: 500 })
    // Any filter by game finds nothing, whatever the total is.
    const found = searchParams.has('game') ? 0 : total
    // The first page sends no offset; Number turns the null into 0.
    const offset = Number(searchParams.get('offset'))
    // Pages of two: with a total of 3, offset 0 gives members 0 and 1, and offset 2 gives member 2
    // alone.
    const profiles = Array.from({ length: Math.min(2, found - offset) }, (_, place) => ({
      handle: `member-${offset + place}`,
      name: `Member ${offset + place}`,
      portrait: '',
      play_role: '',
      lfg: '',
      lfg_note: '',
      games: [],
      time_zone: 'Nowhere',
    }))
    return Response.json({ profiles, total: found, signedIn: false })
  })
  open(CommunityDirectory)
  const heading = (name: string) => screen.queryByRole('heading', { name })
  // Which parts are on the page at this moment. Nothing here waits, so each use follows an awaited
  // text that shows the page is ready.
  const parts = () => ({
    first: heading('Be the first table listed') !== null,
    few: heading('Be one of the first tables listed') !== null,
    filters: screen.queryByRole('form', { name: 'Filter profiles' }) !== null,
    own: screen.queryByText('Your profile') !== null,
  })

  expect((await screen.findByRole('alert')).textContent).toContain('Out for a walk.')
  expect(parts()).toEqual({ first: false, few: false, filters: false, own: true })
  isBroken = false
  await press('Try again')
  await screen.findByText(/No one has listed a profile .* Members-only profiles appear after you sign in\./)
  expect(parts()).toEqual({ first: true, few: false, filters: false, own: false })
  // The failed request and its repetition both ask for the plain directory.
  expect(asked).toEqual(['', ''])

  total = 3
  // Clears what the first page has drawn, so that the queries below find the parts of the second
  // one alone.
  document.body.replaceChildren()
  const router = open(CommunityDirectory)
  await screen.findByText('3 profiles · Sign in to also see members-only profiles.')
  expect(parts()).toEqual({ first: false, few: false, filters: true, own: true })
  await press('Show more')
  await screen.findByRole('heading', { name: 'Member 2' })
  expect(screen.getAllByRole('heading', { name: /Member/ })).toHaveLength(3)
  // With all three members shown there is no further page to ask for.
  expect(screen.queryByRole('button', { name: 'Show more' })).toBeNull()
  fireEvent.change(screen.getByLabelText('Game'), { target: { value: ' OSR' } })
  await press('Search')
  await screen.findByText(/^No profiles match yet\./)
  expect(parts()).toMatchObject({ first: false, filters: true })
  // Skips the two requests of the first page. The blank in front of the game is sent as typed, and
  // URLSearchParams writes it as a plus sign.
  expect(asked.slice(2)).toEqual(['', '?offset=2', '?game=+OSR'])

  // Back, and a page that is opened with a search, show what they say.
  act(() => router.history.back())
  await screen.findByText(/^3 profiles/)
  expect(screen.getAllByRole('heading', { name: /Member/ })).toHaveLength(3)
  const game = () => screen.getByLabelText<HTMLInputElement>('Game').value
  expect(game()).toBe('')
  document.body.replaceChildren()
  open(CommunityDirectory, '/community?game=OSR')
  await screen.findByText(/^No profiles match yet\./)
  // The address fills the field as well as the request.
  expect([game(), asked.at(-1)]).toEqual(['OSR', '?game=OSR'])
  await press('Search')
  // Searching again with the same words sends a new request instead of keeping the old answer.
  expect(asked.slice(-2)).toEqual(['?game=OSR', '?game=OSR'])
})

test('a query holds what is set, in the order in which it was set', () => {
  // An empty role and an offset of 0 count as not set, so not even the question mark remains.
  expect(communityDirectoryQuery({ role: '', offset: 0 })).toBe('')
  expect(communityDirectoryQuery({ tz: 'Asia/Tokyo', role: 'dm', game: 'D&D', offset: 24 })).toBe(
    '?tz=Asia%2FTokyo&role=dm&game=D%26D&offset=24',
  )
})

test('clocks elsewhere', () => {
  // Months count from 0, so this is 3 July, 18:45 UTC. Tokyo is nine hours ahead, which makes it
  // 3:45 on Saturday the 4th.
  const at = Date.UTC(2026, 6, 3, 18, 45)
  expect(localTimeInZone('Asia/Tokyo', at)).toMatch(/^Sat,? 0?3:45/)
  // 3:45 is 3.75 hours. The difference at - at is 0, midnight UTC at the start of the epoch: a
  // time of 0 must count as given, and midnight has to be hour 0.
  expect([hourInZone('Asia/Tokyo', at), hourInZone('UTC', at - at)]).toEqual([3.75, 0])
  // An unknown or empty zone gives an empty text or undefined instead of throwing, which ZoneClock
  // relies on to draw nothing.
  expect([localTimeInZone('Nowhere', at), localTimeInZone('', at), hourInZone('Nowhere', at)]).toEqual([
    '',
    '',
    undefined,
  ])
})
