/*
 * Tests the history components against the real history state, with a fake reader in place of the
 * room. Before each test the state is filled anew and the reader installed; a question then hangs
 * until the test lets it go, so the loading texts can be checked before the answer comes. Whether
 * the answer is a failure is decided at that moment, through a flag that the tests switch.
 */
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test } from 'vitest'
import type { HistoryAnswer } from '#contract/rooms/room-answers.ts'
import { campaign } from '#model/testing/campaign.ts'
import { clearHistory } from '#rooms/history/held-history.ts'
import { installHistoryReader } from '#rooms/history/load-history.ts'
import { recordRoomHistory } from '#rooms/history/record-history.ts'
import { ArchivedSessionLoader } from './archived-session-loader.tsx'
import { CampaignHistoryNote } from './campaign-history-note.tsx'
import { EarlierEntriesLoader, HistorySearchNote, LedgerCoverageNote } from './earlier-entries.tsx'

/** Two pages of earlier lines, and an ended session. */
function openRoom(): void {
  // The held history outlives a test, so it is emptied before the room is recorded.
  clearHistory()
  const report = { id: 'evening', name: 'Evening', at: 1, snapshot: '', deferred: true } as const
  const history = { projection: 'p', ledger: '2', notes: null }
  recordRoomHistory({ code: 'keep', token: 't' }, { history, table: campaign({ journal: { reports: [report] } }) })
}

/**
 * Releases the question that waits now. A new question replaces it, so a test must answer one
 * before the next is asked.
 */
let answerNow = () => {}
let isBroken = false

beforeEach(() => {
  isBroken = false
  openRoom()
  installHistoryReader(async (question): Promise<HistoryAnswer> => {
    await new Promise<void>((done) => (answerNow = done))
    // Read after the wait: a test can break a question that has already been asked.
    if (isBroken) throw new Error('The line is down.')
    if ('report' in question)
      return { report: 'evening', hash: 'h', value: { id: 'evening', name: '', at: 1, snapshot: '{}' } }
    const { before } = question
    // The page at '2' points on to '1', and the page at '1' to none, which makes two pages in all.
    return { pages: [{ cursor: before, prev: before === '2' ? '1' : null, hash: before, items: [] }] }
  })
})

/**
 * Within `act`, what follows from the answer is drawn before the next expectation.
 */
const answer = () => act(async () => answerNow())
const button = (name: string) => screen.getByRole('button', { name })

test('earlier entries load page by page, for as long as there are any', async () => {
  render(<EarlierEntriesLoader list="ledger" />)
  const group = screen.getByRole('group', { name: 'Earlier ledger entries' })
  // One round for each of the two pages; the second finds the same offer as the first.
  for (const _ of ['2', '1']) {
    expect(within(group).getByRole('status').textContent).toMatch(/^Earlier entries are kept online/)
    await userEvent.click(button('Load earlier entries'))
    expect(button('Loading earlier entries…').hasAttribute('disabled')).toBe(true)
    await answer()
  }
  // After the last page there is nothing more to load and no error, so the whole group goes.
  expect(group.isConnected).toBe(false)
})

test('a search brings all that it could find, until the line breaks', async () => {
  const { rerender } = render(<HistorySearchNote list="ledger" active={false} />)
  expect(screen.queryByRole('status')).toBeNull()
  rerender(<HistorySearchNote list="ledger" active />)
  expect(screen.getByRole('status').textContent).toBe('Searching earlier entries…')
  // Nobody presses anything between the two pages: the first answer leads to the next question by
  // itself, which then fails.
  await answer()
  expect(screen.getByRole('status').textContent).toBe('Searching earlier entries…')
  isBroken = true
  await answer()
  expect(screen.getByRole('status').textContent).toBe('The line is down.')
})

test('a sum says from when on it counts, and without any line there is only the way to earlier ones', () => {
  // The earliest line is as old as the session, so the sum lacks nothing and no note is drawn.
  const { rerender } = render(<LedgerCoverageNote since={5} ledger={[{ at: 5 }, { at: 9 }]} />)
  expect(screen.queryByRole('group')).toBeNull()
  // The lines are out of order on purpose: 6 is the earliest, and it is later than 5.
  rerender(<LedgerCoverageNote since={5} ledger={[{ at: 9 }, { at: 6 }]} />)
  expect(screen.getByRole('status').textContent).toContain(new Date(6).getFullYear())
  // Without `since` the sum stands for all play, and the words "of this session" must be missing.
  rerender(<LedgerCoverageNote ledger={[{ at: 9 }, { at: 6 }]} />)
  expect(screen.getByRole('status').textContent).toMatch(/Earlier entries are kept online\.$/)
  // No line means an earliest time of Infinity, so the note stays, but without a date to tell.
  rerender(<LedgerCoverageNote since={5} ledger={[]} />)
  expect([screen.queryByRole('status'), button('Load earlier entries')]).toEqual([null, expect.anything()])
})

test('the whole history loads step by step, and a session by itself', async () => {
  render(
    <>
      <CampaignHistoryNote what="Totals" />
      <ArchivedSessionLoader id="evening" name="Evening" />
    </>,
  )
  const note = screen.getByRole('group', { name: 'Campaign history' })
  expect(note.textContent).toMatch(/^Totals include the history loaded on this device/)
  isBroken = true
  await userEvent.click(button('Load this session'))
  await answer()
  // Two alerts, because the note and the session's loader both show the same report error.
  expect(screen.getAllByRole('alert').map(({ textContent }) => textContent)).toEqual(Array(2).fill('The line is down.'))
  isBroken = false
  await userEvent.click(button('Load all history'))
  // The total begins with one page and one session; it grows to 3 when the first page turns out to
  // have another before it.
  for (const step of ['0 of 2', '1 of 3', '2 of 3']) {
    expect(within(note).getByRole('status').textContent).toContain(step)
    await answer()
  }
  await waitFor(() => expect(note.isConnected).toBe(false))
})

test('a session that was asked for loads by itself, and can be tried again', async () => {
  isBroken = true
  render(<ArchivedSessionLoader id="evening" name="Evening" isAskedFor />)
  // No press was needed: the effect has started the load by the time `render` returns.
  expect(button('Loading this session…').hasAttribute('disabled')).toBe(true)
  await answer()
  expect(screen.getByRole('alert').textContent).toBe('The line is down.')
  // The failure doesn't start the effect again, so another try is left to the button.
  expect(button('Load this session').hasAttribute('disabled')).toBe(false)
})

test('what is still on its way to the room shows how far it is, and can’t be loaded yet', () => {
  clearHistory()
  const report = (id: string) => ({ id, name: id, at: 1, snapshot: '', deferred: true }) as const
  // Both sessions count towards the total of 2, and the awaited one is not yet done.
  const reports = [report('here'), { ...report('coming'), awaited: true as const }]
  recordRoomHistory({ code: 'keep', token: 't' }, { table: campaign({ journal: { reports } }) })
  render(
    <>
      <CampaignHistoryNote />
      <ArchivedSessionLoader id="coming" name="coming" />
    </>,
  )
  const bar = screen.getByRole('progressbar', { name: 'Ended sessions in the room: 1 of 2' })
  expect(bar.getAttribute('aria-valuenow')).toBe('1')
  // The awaited session offers no button of its own, while the other one can still be loaded.
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual(['Load all history'])
  expect(screen.getByText('This session is still on its way to the room.')).toBeTruthy()
})
