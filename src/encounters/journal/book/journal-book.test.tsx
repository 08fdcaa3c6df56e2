/*
 * Plays through the journal screen against the device's own storage, and checks the links from
 * awards and the marking of new pages beside it. `open` seeds a campaign, takes a seat and renders
 * the screen at an address; `chapters`, `page` and `press` then read and work what is on it. News
 * from others is imitated by changing the stored campaign and calling showNewest, so the order in
 * `open` matters: storage, campaign, seat, then render.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { toast } from '#platform/toasts.ts'
import { handBackHalfWritten } from '#rooms/hand-back.ts'
import { journalEntryHref, journalSessionHref } from '#shell/links/journal-anchors.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { encounterAwardHref } from './encounter-award-href.ts'
import { JournalScreen } from './journal-book.tsx'
import { newPages, notePagesSeen } from './new-pages.ts'

beforeEach(emptyDevice)
// The seat is set for the whole module, not for one render, so a player's seat would otherwise
// last into the next test.
afterEach(() => setSeat(defaultSeat))

/**
 * By default a page is shared with the party and belongs to no purse; `fields` come last and so
 * override any of this.
 */
const entry = (id: string, fields: Partial<JournalEntry> = {}): JournalEntry => ({
  id,
  at: Date.UTC(2026, 0, 5, 12),
  authorId: 'local',
  purseId: '',
  visibility: 'party',
  title: `About ${id}`,
  text: '',
  reportIds: [],
  ...fields,
})
/**
 * One page for each case of access. A player seated as 'ana' may read the ford and debts, while
 * the DM is shown the ford and the plot.
 */
const entries = [
  entry('the ford #1', { text: 'It was cold.' }),
  entry('the plot', { visibility: 'dm' }),
  entry('debts', { visibility: 'player', purseId: 'ana' }),
  entry('doubts', { visibility: 'player', purseId: 'ben' }),
]
const sessions = [{ id: 'first', name: 'The first evening', startedAt: 1 }]

/**
 * Only the part of the address from '#' on is kept, put behind '/'. For an empty address indexOf
 * gives -1 and the slice is empty too, so the screen opens at plain '/'. What followCampaign
 * returns runs as the clean-up when the test is over. Waiting for the heading makes sure the
 * router has drawn the screen before a test goes on.
 */
async function open(address = '', role: 'dm' | 'player' = 'dm', written = entries) {
  await ensureDeviceCampaignReady()
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
  await changeCampaign(() => campaign({ purses, journal: { entries: written, sessions } }))
  if (role === 'player') setSeat({ ...defaultSeat, role, purseIds: ['ana'] })
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <JournalScreen dm={role === 'dm'} /> })
  const history = createMemoryHistory({ initialEntries: [`/${address.slice(address.indexOf('#'))}`] })
  const router = createRouter({ routeTree, history })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await screen.findByText('Session journal')
  return router
}

const chapters = () => within(screen.getByRole('list')).queryAllByRole('button')
/**
 * Undefined when no page is open to read, since the page to write on is a form and not an article.
 */
const page = () => screen.queryByRole('article')?.textContent
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))

describe('the book', () => {
  test('holds what a player may read, and says no more of the rest than that it is unavailable', async () => {
    await open(journalEntryHref('the plot'), 'player')
    expect(screen.getByRole('alert').textContent).toBe(
      'This journal entry is unavailable in your current campaign access.',
    )
    // Pages are numbered among those the player may read: debts is third in the campaign but 02
    // here, so the numbers don't give away that a page was left out.
    expect(chapters().map(({ textContent }) => textContent)).toEqual([
      expect.stringMatching(/^01About the ford/),
      expect.stringMatching(/^02About debts/),
    ])
    expect(document.body.textContent).not.toMatch(/plot|doubts/)
    expect(page()).toBeUndefined()
    await press(/debts/)
    expect(page()).toMatch(/About debts.*Page 2/)
  })

  test('opens at the page that an address names, and stays there while others are found', async () => {
    const router = await open(journalEntryHref('the ford #1'))
    expect(page()).toContain('It was cold.')
    expect(document.activeElement).toBe(screen.getByRole('article'))
    // The query is in capitals while the title has 'plot' in small letters. Opening the page found
    // must leave the query as typed.
    await userEvent.type(screen.getByRole('searchbox'), 'PLOT')
    await press(/plot/)
    expect(screen.getByRole('searchbox')).toHaveProperty('value', 'PLOT')
    expect(page()).toContain('About the plot')
    await act(() => router.navigate({ to: '/', hash: journalEntryHref('the ford #1').split('#')[1] ?? '' }))
    // The search for PLOT would hide the ford. An address that names a page other than the
    // selected one clears the filter, so both of the DM's chapters are back.
    expect([page(), chapters().length]).toEqual([expect.stringContaining('It was cold.'), 2])
  })

  // Puts `written` followed by one more page in place of the stored entries, then has the screen
  // catch up. Passing nothing makes the news the only page.
  const hearNews = async (written: JournalEntry[] = []) => {
    await changeCampaign((table) => ({ ...table, journal: { ...table.journal, entries: [...written, entry('news')] } }))
    await act(showNewest)
    await screen.findByRole('button', { name: /news/ })
  }

  test('leaves a page open while somebody else writes the next one', async () => {
    await open()
    // Without an address the last page the DM can read opens. After the news that is no longer the
    // last one, so the book must have remembered which page was being read.
    expect(page()).toContain('About the plot')
    await hearNews(entries)
    expect(page()).toContain('About the plot')
  })

  test('turns from an empty page to the first news, unless somebody is at it', async () => {
    await open('', 'player', [])
    await hearNews()
    expect(page()).toContain('About news')
  })

  test('begins with an empty page, keeps what is on it, and shows it once it is saved', async () => {
    await open('', 'player', [])
    screen.getByText('Your story begins here.')
    const write = (name: string, text: string) => userEvent.type(screen.getByRole('textbox', { name }), text)
    // Typing puts the focus in the title, which marks the page as begun. That is why the news that
    // follows doesn't turn the book away from it.
    await write('Journal entry title', 'We left at dawn')
    await hearNews()
    await write('Journal entry text', 'Four of us.')
    // As when the DM releases the seat.
    act(handBackHalfWritten)
    // The title and the text are handed back with a blank line between them. The draft itself
    // stays on the page, so it can still be saved below.
    expect(toast.getToasts()).toMatchObject([{ description: 'We left at dawn\n\nFour of us.' }])
    toast.dismiss()
    await press('Save note')
    await screen.findByRole('heading', { name: 'We left at dawn' })
    // The news came first and is page 1, so the saved note is page 2 and stands at index 1 in the
    // stored entries.
    expect(page()).toContain('Page 2')
    expect((await readCampaign()).journal.entries?.[1]).toMatchObject({ visibility: 'player', purseId: 'ana' })
  })

  test('asks players who share a device whose private page it is, before each one', async () => {
    await open('', 'player', [])
    // The seat changes after the screen is drawn, from one character to two, and from then on the
    // writer has to be asked for.
    act(() => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'ben'] }))
    // Two rounds show that the answer isn't carried over: after Ben's page is saved, the choice
    // must be empty again before Ana's.
    for (const writer of ['Ben', 'Ana']) {
      await press('Write an entry')
      const asked = await screen.findByRole('combobox', { name: 'Written by' })
      expect(asked).toHaveProperty('validity.valueMissing', true)
      await userEvent.type(screen.getByRole('textbox', { name: 'Journal entry title' }), `Of ${writer}`)
      await userEvent.selectOptions(asked, writer)
      await press('Save note')
      await screen.findByRole('heading', { name: `Of ${writer}` })
      expect(page()).toContain(` · ${writer}`)
    }
    const written = (await readCampaign()).journal.entries?.map(({ title, purseId }) => [title, purseId])
    expect(written).toEqual([
      ['Of Ben', 'ben'],
      ['Of Ana', 'ana'],
    ])
  })

  test('tells of an evening, and leads back to the page beneath', async () => {
    // The address names a session and no page, so the last page Ana may read, debts, lies beneath
    // the dialog.
    await open(journalSessionHref('first'), 'player')
    const dialog = await screen.findByRole('dialog', { name: 'Recorded session' })
    await within(dialog).findByText('Your characters')
    await userEvent.click(within(dialog).getByRole('link', { name: 'Return to journal entry' }))
    expect(screen.queryByRole('dialog')).toBeNull()
    expect(page()).toContain('About debts')
  })

  test('has a recap of what was played though nobody had started a session', async () => {
    // The address comes before the report it names. The report is the only one, so its evening
    // runs from 0, and the coins found at 5 fall before its end at 9. Their 500 copper are told as
    // 5 gp.
    await open(journalSessionHref('play'), 'player')
    const found = { id: 'found', purseId: 'ana', shopId: null, copper: 500, at: 5, summary: 'Found coins' }
    const snapshot = JSON.stringify(campaign({ ledger: [found] }))
    const reports = [{ id: 'play', name: 'Harbour', at: 9, snapshot }]
    await changeCampaign((table) => ({ ...table, journal: { ...table.journal, reports } }))
    await act(showNewest)
    await press('Recap')
    await screen.findByText('Found coins: 5 gp to Ana.')
  })
})

describe('an award is linked', () => {
  // The two places a DM may be: in a joined room with a code, or at their own device without one.
  // Each case below takes one of them, and some change a single field.
  const online = { role: 'dm', joined: true, roomRole: 'dm', code: 'ABCD', ownedDevice: false } as const
  const home = { ...online, joined: false, code: '', ownedDevice: true } as const
  const awarded = (id: string, code: string, receiptId = 'r') =>
    ({ id, code, status: 'awarded', award: { receiptId } }) as const

  test.each([
    ['at home', awarded('local-1', 'device'), home, '/encounters?encounter=local-1'],
    ['in its room', awarded('e 1', 'ABCD'), online, '/encounters?encounter=e%201'],
    ['not from a room to a device', awarded('local-1', 'device'), online, undefined],
    ['not from a device to a room', awarded('e', 'ABCD'), home, undefined],
    ['not from another room', awarded('e', 'WXYZ'), online, undefined],
    ['not to somebody else’s device', awarded('local-1', 'device'), { ...home, ownedDevice: false }, undefined],
    ['not for players', awarded('e', 'ABCD'), { ...online, role: 'player' } as const, undefined],
    ['not once it was awarded anew', awarded('e', 'ABCD', 'r2'), online, undefined],
  ])('%s', (_, encounter, access, href) => {
    // The receipt here is 'r' throughout, so only the case awarded with 'r2' differs in its
    // receipt.
    const provenance = { kind: 'encounter-loot', encounterId: encounter.id, receiptId: 'r' } as const
    expect(encounterAwardHref(provenance, encounter, access)).toBe(href)
  })
})

test('what a player wrote for everybody is new until the DM has the journal open', async () => {
  const written = [...entries, entry('the toll', { purseId: 'ana' })]
  // None of these entries is both shared and a character's, so an empty list is kept. That still
  // counts as having looked, where nothing kept at all would make newPages return undefined.
  notePagesSeen(entries)
  expect(newPages(written)?.map(({ id }) => id)).toEqual(['the toll'])
  await open('', 'dm', written)
  expect(newPages(written)).toEqual([])
})
