/*
 * Mounts the character page in a router of its own and checks which sheet it opens, what becomes
 * of unsaved writing, and what it shows when the account can't be read. A player's seat and a
 * campaign with Ana, Ben and a party purse are set up before each test; tests then change seat,
 * campaign, account or room as they need and call `visit`. To come back to the page, a test calls
 * `leave` and visits again, so whatever carries over was kept outside the components. Answers of
 * the account come from a stubbed `fetch`.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { getDefaultRoomState } from '#storage/state/room-state.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CharacterWorkspace } from './character-workspace.tsx'

beforeEach(async () => {
  // Emptying has to come before the seat and the campaign are written, so that each test begins
  // from the same state whatever the one before it left.
  await emptyDevice()
  sessionStorage.clear()
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'ben'] })
  // The id is the name in lower case, so 'Ana' becomes `ana`, which is what the seat's `purseIds`
  // refer to. The sheet gets the name as well, because purse and sheet each carry one.
  const people = ['Ana', 'Ben'].map((name) =>
    purse({ id: name.toLowerCase(), name, sheet: { ...blankCharacterSheet(), name } }),
  )
  await changeCampaign(() => campaign({ purses: [...people, purse({ id: 'fund', name: 'Fund', kind: 'party' })] }))
  // `followCampaign` runs at once; what it returns is handed on as the clean-up for the end of the
  // test.
  onTestFinished(followCampaign())
})

/**
 * Resolves once `isReady` does. The −1 HP button is the default sign that a sheet is open, so
 * tests that expect the list, a message or a retry must pass a wait of their own. The history is
 * handed back for tests that go back a page.
 */
async function visit(address: string, isReady = () => screen.findByRole('button', { name: '−1 HP' })) {
  const rootRoute = createRootRoute()
  const route = createRoute({ getParentRoute: () => rootRoute, path: '/characters', component: CharacterWorkspace })
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree: rootRoute.addChildren([route]), history })
  // The cast lets this small router through the type of the `router` prop; it changes nothing at
  // run time.
  const { unmount } = render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await isReady()
  leave = unmount
  return history
}
/**
 * Unmounts the page of the latest visit that became ready. `visit` can assign it although it is
 * declared further down, because the whole module is evaluated before a test runs.
 */
let leave = () => {}
/**
 * `getByRole` throws unless exactly one heading of this level is there, so this also checks that a
 * single sheet is open.
 */
const shown = () => screen.getByRole('heading', { level: 2 }).textContent
/**
 * The option is matched by its value or its full text, so a label with a suffix has to be given
 * whole.
 */
const choose = (name: string) => userEvent.selectOptions(screen.getByLabelText('Choose character'), name)

test('the address says whose sheet is open, else the window’s last choice, else it is the first one', async () => {
  await visit('/characters')
  expect(shown()).toBe(screen.getByLabelText<HTMLSelectElement>('Choose character').options[1]?.text)
  await choose('Ben')
  expect(shown()).toBe('Ben')
  leave()
  await visit('/characters')
  // Nothing in the address names Ben here, and the page was unmounted, so the choice must have
  // been remembered.
  expect(shown()).toBe('Ben')
  leave()
  // `%3A` is an encoded colon: the id asked for is `party:ana`.
  await visit('/characters?id=party%3Aana')
  expect(shown()).toBe('Ana')
  leave()
  await visit('/characters?id=party%3Anobody')
  // An id that matches nobody falls back to the remembered choice. That it is Ben and not Ana also
  // shows that opening Ana by address didn't replace that choice.
  expect(shown()).toBe('Ben')
})

test.each([
  [500, 'The account database is full.', true],
  [401, 'Sign in to your account first.', false],
])('an account’s failure with status %i is told: %s', async (status, error, isTold) => {
  keepVerifiedAccount('kim')
  // Every request gets the same failure, whichever address it goes to.
  vi.stubGlobal('fetch', async () => Response.json({ error }, { status }))
  await visit('/characters')
  // The button is enabled again when loading has ended. Without this wait, the check for 401 would
  // pass simply because no answer had come yet.
  await waitFor(() =>
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Refresh character list' }).disabled).toBe(false),
  )
  expect(screen.queryByText(error) !== null).toBe(isTold)
  // Characters of the campaign stay available although the account's can't be read.
  expect(screen.getByRole('option', { name: 'Ben' })).toBeDefined()
  leave()
  // Whoever asks for a character of the account gets nobody else's instead, as long as it may still be there.
  const outcome = isTold ? 'Retry character sheet' : '−1 HP'
  // `mira` has no `party:` prefix, so no character of the campaign answers to it. With 500 the
  // wait ends at the retry button, with 401 at a sheet that opened instead.
  await visit('/characters?id=mira', () => screen.findByRole('button', { name: outcome }))
  keepVerifiedAccount(null)
  vi.unstubAllGlobals()
})

test('another character asks for what isn’t saved', async () => {
  await visit('/characters')
  await userEvent.click(screen.getByRole('button', { name: 'Details' }))
  await userEvent.type(screen.getByLabelText('Character notes'), 'Owes Ben')
  await choose('Ben')
  await answerQuestion('Discard unsaved changes and switch characters?', false)
  // A refusal keeps both the sheet and the text typed into it.
  expect(screen.getByLabelText<HTMLTextAreaElement>('Character notes').value).toBe('Owes Ben')
  // The question has to come again, since the first refusal settles nothing for later choices.
  await choose('Ben')
  await answerQuestion('Discard unsaved changes and switch characters?', true)
  await waitFor(() => expect(shown()).toBe('Ben'))
})

test('the own sheet comes first, and stays open with what its player writes, whatever others do', async () => {
  // Ana stands before Ben in the campaign but isn't this player's, so opening Ben shows that the
  // own sheet counts for more than the order.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ben'] })
  const sheetOf = (name: string) => ({ ...blankCharacterSheet(), name })
  const aldric = purse({ id: 'aldric', name: 'Aldric', control: 'npc', sheet: sheetOf('Aldric') })
  // Edits the purses and waits for the newest state inside `act`, so that React has rendered the
  // change before the next expectation reads the page.
  const change = (edit: (purses: readonly Purse[]) => readonly Purse[]) =>
    act(async () => {
      await changeCampaign((table) => ({ ...table, purses: edit(table.purses) }))
      await showNewest()
    })
  await visit('/characters')
  expect(shown()).toBe('Ben')
  await userEvent.click(screen.getByRole('button', { name: 'Details' }))
  await userEvent.type(screen.getByLabelText('Character notes'), 'Owes Ana')
  // Looks the field up anew at each call, since a change of the campaign may have rendered another
  // element.
  const notes = () => screen.getByLabelText<HTMLTextAreaElement>('Character notes').value

  const renamed = purse({ id: 'ben', name: 'Zed', sheet: sheetOf('Zed') })
  // Ben changes name and place at once: Aldric moves in front, and Ben is now Zed. The open sheet
  // has to be followed by its id, as position and name would both miss it.
  await change((purses) => [aldric, ...purses.map((each) => (each.id === 'ben' ? renamed : each))])
  expect([shown(), notes()]).toEqual(['Zed', 'Owes Ana'])
  // The DM gives somebody else to this player, too.
  await act(async () => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'ben'] }))
  expect([shown(), notes()]).toEqual(['Zed', 'Owes Ana'])

  // The purse is gone altogether, yet the sheet stays because it holds unsaved text.
  await change((purses) => purses.filter(({ id }) => id !== 'ben'))
  expect([shown(), notes()]).toEqual(['Zed', 'Owes Ana'])
  await userEvent.click(screen.getByRole('button', { name: 'Copy what you wrote' }))
  // The copy begins with the name, followed by the one field that was written in. The name is the
  // newer one, Zed.
  expect(await navigator.clipboard.readText()).toBe('Zed\nNotes: Owes Ana')
  await choose('Ana')
  await answerQuestion('Discard unsaved changes and switch characters?', true)
  await waitFor(() => expect(shown()).toBe('Ana'))
  // Nothing is unsaved this time, so the sheet gives way to a message. Aldric is still in the
  // campaign but isn't opened in Ana's place.
  await change((purses) => purses.filter(({ id }) => id !== 'ana'))
  screen.getByText('Ana isn’t here any more. Choose another character to go on.')
})

test('whoever looked at their familiar’s sheet comes back to their own', async () => {
  // The owl isn't among the seat's `purseIds`, which is what sets it apart from Ben, whose choice
  // is remembered in the first test.
  const owl = purse({ id: 'owl', name: 'Owl', control: 'npc', sheet: { ...blankCharacterSheet(), name: 'Owl' } })
  await changeCampaign((table) => ({ ...table, purses: [owl, ...table.purses] }))
  await showNewest()
  await visit('/characters')
  await choose('Owl')
  expect(shown()).toBe('Owl')
  leave()
  await visit('/characters')
  // Ana comes back although the owl was both chosen last and put first in the list.
  expect(shown()).toBe('Ana')
})

test('where somebody has no seat, the account’s character who plays comes before one that was only made later', async () => {
  // With no purse in the seat and none in the campaign, only the account can supply a sheet.
  setSeat({ ...defaultSeat, role: 'player', purseIds: [] })
  await changeCampaign(() => campaign({}))
  keepVerifiedAccount('kim')
  onTestFinished(() => keepVerifiedAccount(null))
  // One text serves as campaign code and purse id; an empty one makes a character that plays
  // nowhere.
  const character = (id: string, code: string) => ({
    id,
    body: { name: id },
    revision: 1,
    campaign_code: code,
    purse_id: code,
  })
  const campaigns = [{ code: 'ABCD', name: 'Friday', role: 'player', purses: [] }]
  // Copy comes first in the list but has no campaign, so picking simply the first would open the
  // wrong one.
  const characters = [character('Copy', ''), character('Mira', 'ABCD')]
  const { coins } = purse({})
  const played = { code: 'ABCD', role: 'player', permissions: {}, coins, holdings: [], rests: {} }
  const detail = {
    ...characters[1],
    body: blankCharacterSheet(),
    editable: true,
    assignmentError: '',
    campaign: played,
  }
  // The address ending in `/sheets` gets the list, and any other gets Mira's details. As even a
  // request for Copy would be answered with Mira, the value of the select is what tells who was
  // chosen.
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json(url.endsWith('/sheets') ? { userId: 'kim', campaigns, characters } : detail),
  )
  onTestFinished(() => void vi.unstubAllGlobals())
  await visit('/characters', () => screen.findByRole('option', { name: 'Copy' }))
  expect(screen.getByLabelText<HTMLSelectElement>('Choose character').value).toBe('Mira')
  await screen.findByText('Friday · LEVEL 1 · 2014')
})

test('whoever plays here and looked at another character of their account comes back to their own', async () => {
  keepVerifiedAccount('kim')
  onTestFinished(() => keepVerifiedAccount(null))
  // Shares the name Ben with a character of the campaign, so the suffix 'my account' is what tells
  // the two options apart.
  const mira = {
    id: 'mira',
    body: { ...blankCharacterSheet(), name: 'Ben' },
    revision: 1,
    campaign_code: '',
    purse_id: '',
  }
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json(
      url.endsWith('/sheets')
        ? { userId: 'kim', campaigns: [], characters: [mira] }
        : { ...mira, editable: true, assignmentError: '' },
    ),
  )
  onTestFinished(() => void vi.unstubAllGlobals())
  await visit('/characters')
  await screen.findByRole('option', { name: 'Ben · my account' })
  await choose('Ben · my account')
  await screen.findByText('my account · LEVEL 1 · 2014')
  leave()
  await visit('/characters')
  // Waits until the account's characters are listed again. Before that, Ana would be selected for
  // want of the other, and the check would prove nothing.
  await screen.findByRole('option', { name: 'Ben · my account' })
  expect(screen.getByLabelText<HTMLSelectElement>('Choose character').value).toBe('party:ana')
})

test('the account’s character that the address names takes its place once the account is known', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ error: 'Not now.' }, { status: 503 }))
  onTestFinished(() => void vi.unstubAllGlobals())
  // No account is known yet, so nobody answers to `mira` and a sheet of the campaign opens, as the
  // default wait requires.
  await visit('/characters?id=mira')
  onTestFinished(() => keepVerifiedAccount(null))
  act(() => keepVerifiedAccount('kim'))
  // A 503 leaves open whether the character exists, so the sheet shown until now has to make way
  // for the offer to try again.
  await screen.findByRole('button', { name: 'Retry character sheet' })
})

test('the sheet’s tools lead to the other characters, far below it', async () => {
  await visit('/characters')
  await userEvent.click(screen.getByRole('button', { name: 'Sheet tools' }))
  await userEvent.click(screen.getByRole('button', { name: /^My characters/ }))
  await waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('Choose character')))
})

test('whoever has lost the own character in a room is led to its free ones, and not to another sheet', async () => {
  // No purse has the id `dead`, so the seat points to a character that is no longer there.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['dead'] })
  await changeCampaign((table) => ({
    ...table,
    purses: table.purses.map((each) => ({ ...each, control: 'npc' as const })),
  }))
  publishRoomState({ joined: true, code: 'ABCD' })
  onTestFinished(() => publishRoomState(getDefaultRoomState()))
  await visit('/characters', () => screen.findByText('Your character isn’t in the campaign any more.'))
  // The message alone isn't enough: neither Ana's nor Ben's sheet may be open along with it.
  expect(screen.queryByRole('button', { name: '−1 HP' })).toBeNull()
})

test('the DM of a shared campaign finds its characters without the account, too', async () => {
  setSeat(defaultSeat)
  setRoomLink({ joined: true, code: 'ABCD', mine: true, live: true, who: '' })
  onTestFinished(() => setRoomLink())
  // The list is awaited by its button for a new character, since no sheet with −1 HP opens here.
  await visit('/characters', () => screen.findByRole('button', { name: 'Create character' }))
  await screen.findByRole('link', { name: /^Ana/ })
  // Whoever folded a group still finds who is in it.
  await userEvent.click(screen.getByRole('button', { name: /^In party/ }))
  expect(screen.queryByRole('link', { name: /^Ana/ })).toBeNull()
  // For the DM this label belongs to a text field that filters the list, not to a select as for
  // players.
  await userEvent.type(screen.getByLabelText('Choose character'), 'an')
  screen.getByRole('link', { name: /^Ana/ })
})

test('the DM chooses from a list of everybody, and comes back to it', async () => {
  setSeat(defaultSeat)
  const history = await visit('/characters', () => screen.findByRole('link', { name: /^Ana/ }))
  await userEvent.type(screen.getByLabelText('Choose character'), 'be')
  expect(screen.queryByRole('link', { name: /^Ana/ })).toBeNull()
  await userEvent.click(screen.getByRole('link', { name: /^Ben/ }))
  await screen.findByRole('button', { name: '−1 HP' })
  expect(shown()).toBe('Ben')
  // Opening a sheet moves the focus to the main region, so the keyboard begins at the top of the
  // new screen.
  expect(document.activeElement).toBe(screen.getByRole('main'))
  await userEvent.click(screen.getByRole('link', { name: '← Character sheets' }))
  await screen.findByRole('link', { name: /^Ana/ })
  // Each of several begins with its name, though the one before has none yet.
  for (const name of ['New adventurer', 'New adventurer 2']) {
    await userEvent.click(await screen.findByRole('button', { name: 'Create character' }))
    // Finding the field by its value and comparing it with the focused element checks the
    // suggested name and the focus in one go.
    expect(await screen.findByDisplayValue(name)).toBe(document.activeElement)
    act(() => history.back())
  }
  await userEvent.click(await screen.findByRole('link', { name: /^Ben/ }))
  leave()
  // Whoever only wants dice goes on with the sheet that was open last.
  await visit('/characters#dice')
  expect(shown()).toBe('Ben')
})
