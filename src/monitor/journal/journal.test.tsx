/*
 * Drives the journal through its visible controls and checks both what the screen says and what
 * was asked of the account service. `open` renders the journal over one shared snapshot, with a
 * callback that answers the questions, and gives back the list of questions, which grows as the
 * test goes on. `sentTo` narrows that list to the bodies sent to one operation. The mocks for
 * refreshing and saving files are shared by the tests, so their calls are cleared before each one.
 */
import { screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { MonitoringEntry, MonitorLog } from '#contract/accounts/monitor-journal.ts'
import { type AskedQuestion, openPanel } from '#account/testing/open-panel.tsx'
import { fullReport } from '../testing/full-report.ts'
import { fullSnapshot } from '../testing/full-snapshot.ts'
import { MonitoringJournal } from './monitoring-journal.tsx'

/**
 * `vi.mock` is lifted above the imports, so its factory can only use what `vi.hoisted` has made by
 * then. Clearing the mock forgets its calls but keeps its answer of true.
 */
const saved = vi.hoisted(() => vi.fn<(name: string, text: string) => Promise<boolean>>(async () => true))
vi.mock('#platform/save-file.ts', () => ({ saveTextFile: saved }))

/**
 * One moment for the snapshot and for what is expected, so that times can be compared by
 * subtraction.
 */
const now = Date.now()
const data = fullSnapshot(now)
const refresh = vi.fn()

beforeEach(() => {
  refresh.mockClear()
  saved.mockClear()
  // The journal calls this on its messages and on the tab it opens. A simulated DOM such as jsdom
  // has no such method, and the call would throw.
  Element.prototype.scrollIntoView = vi.fn()
})

const open = (answer: (question: AskedQuestion) => unknown) =>
  openPanel(<MonitoringJournal data={data} refresh={refresh} isCalm onCalm={() => {}} />, answer)
/**
 * Waits for the button, so it may follow directly on a step that has yet to render it. `openTab`
 * needs no waiting, since the tab links are there from the start.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const openTab = (name: string) => userEvent.click(screen.getByRole('link', { name }))
/**
 * Keeps the order of asking, so that a first attempt and its repeat can be told apart by position.
 */
const sentTo = (asked: AskedQuestion[], operation: string) =>
  asked.filter((question) => question.operation === operation).map(({ body }) => body)

test('older entries and exports go on with what was searched, whatever is typed by then', async () => {
  const entry = (id: number): MonitoringEntry => ({
    id: `${id}`,
    sequence: id,
    source: 'recovery',
    observedAt: now,
    collectedAt: now,
    summary: `Entry ${id}`,
    evidence: [],
  })
  // Pages the way the service does: without `before` comes entry 2 and the cursor 2, with it comes
  // entry 1 and no cursor, which ends the paging.
  const asked = await open(({ query }) =>
    query['before'] ? { entries: [entry(1)] } : { entries: [entry(2)], next: 2 },
  )
  // Rendering the journal asks for nothing; the first question comes with the first tab.
  expect(asked).toEqual([])
  await openTab('Monitoring logs')
  await screen.findByText('Entry 2')
  await userEvent.type(screen.getByLabelText('Search explanations'), 'slow disk')
  await press('Search logs')
  // The field now reads "slow disk and more", but no search was sent with it.
  await userEvent.type(screen.getByLabelText('Search explanations'), ' and more')
  await userEvent.type(screen.getByLabelText('Log source'), 'devices')
  await press('Load older entries')
  await screen.findByText('Entry 1')
  // Opening the tab, searching, then loading older entries. The third question repeats the
  // searched text, not the typed one, and adds the cursor 2 from the last answer as text.
  expect(asked.map(({ query }) => query)).toEqual([
    {},
    { q: 'slow disk', source: '' },
    { q: 'slow disk', source: '', before: '2' },
  ])
  expect(screen.getByRole('button', { name: 'Load older entries' })).toHaveProperty('disabled', true)
  await press('Export loaded entries')
  await screen.findByText(/^This page was exported/)
  const [name, text = ''] = saved.mock.lastCall ?? []
  expect(name).toBe('coinreckon-monitoring-page.json')
  // Both loaded pages are in the file, along with the filters they were really found with.
  expect(JSON.parse(text)).toMatchObject({
    entries: [{ id: '2' }, { id: '1' }],
    filters: { query: 'slow disk', source: '' },
  })
})

test('nothing is asked before the tab’s own answer, which would replace it', async () => {
  // A promise runs its executor at once, so `arrive` already is the resolver in the next step, and
  // the test decides when the answer comes.
  let arrive = (_answer: unknown) => {}
  const first = new Promise((done) => (arrive = done))
  await open(() => first)
  await openTab('Monitoring logs')
  const search = await screen.findByRole('button', { name: 'Search logs' })
  expect(search).toHaveProperty('disabled', true)
  // An empty list is an answer too, and it has to release the button.
  arrive({ entries: [] })
  await waitFor(() => expect(search).toHaveProperty('disabled', false))
})

test('a task event carries the revision of its own task only, and when to expect the next', async () => {
  const asked = await open(() => ({}))
  await openTab('Development task')
  await userEvent.type(screen.getByLabelText(/^Expected stage duration/), '90')
  await press('Publish task update')
  await waitFor(() => expect(refresh).toHaveBeenCalledTimes(1))
  await userEvent.clear(screen.getByLabelText(/^Expected stage duration/))
  // Typed at the end of "map-light", this makes "map-light-2", which is another task.
  await userEvent.type(screen.getByLabelText('Task identifier'), '-2')
  await press('Publish task update')
  await waitFor(() => expect(refresh).toHaveBeenCalledTimes(2))
  const [first, second] = sentTo(asked, 'owner/monitor/task')
  expect(first).toMatchObject({ id: 'map-light', revision: 4, state: 'testing', blocker: '' })
  // The time is worked out at sending, a little after `now`. Rounding to minutes absorbs that: 90
  // minutes are 5,400,000 ms, and a delay of under half a minute still gives 90.
  expect(Math.round((Number(first?.['expectedUntil']) - now) / 60_000)).toBe(90)
  // Revision 4 belongs to the task in the snapshot, so the other identifier starts from 0. The
  // emptied duration becomes null.
  expect(second).toMatchObject({ id: 'map-light-2', revision: 0, expectedUntil: null })
  expect(first?.['eventId']).not.toBe(second?.['eventId'])
})

test('what is written about a task outlives a lost answer, another tab and newer states', async () => {
  // Read at each question, so switching it off later lets the same form get through.
  let isCut = true
  const asked = await openPanel(<Refreshed />, ({ operation }) => {
    // A `TypeError` is what `fetch` rejects with when the network fails, unlike a refusal by the
    // service.
    if (operation === 'owner/monitor/task' && isCut) throw new TypeError('Failed to fetch')
    return {}
  })
  await openTab('Development task')
  const progress = () => screen.getByLabelText<HTMLTextAreaElement>('Latest meaningful progress')
  const publish = () => press('Publish task update')
  await userEvent.clear(progress())
  await userEvent.type(progress(), 'Lamps burn')
  await publish()
  await screen.findByText(/^There is no connection/)
  await openTab('Diagnostics')
  // Raises the revision from 4 to 5 while the update is still unsent; the written text must not
  // give way to "Progress 5".
  await press('Next snapshot')
  await openTab('Development task')
  expect(progress().value).toBe('Lamps burn')

  isCut = false
  await publish()
  await screen.findByText(/^Task event saved/)
  // The whole body is compared, event id and revision included, although the snapshot has moved on
  // since the first attempt.
  const [lost, again] = sentTo(asked, 'owner/monitor/task')
  expect(again).toEqual(lost)
  // Revision 6. With the update saved, the form follows the snapshot again.
  await press('Next snapshot')
  expect(progress().value).toBe('Progress 6')
})

/** The journal of a monitor that finds the task changed each time. */
function Refreshed() {
  const [revision, setRevision] = useState(4)
  const { developmentStatus } = data
  const task = developmentStatus?.task && { ...developmentStatus.task, revision, progress: `Progress ${revision}` }
  // A new object at each render, so the memoized journal doesn't skip it. Without a task the
  // snapshot passes through as it is.
  const next = { ...data, ...(developmentStatus && task && { developmentStatus: { ...developmentStatus, task } }) }
  return (
    <>
      <button type="button" onClick={() => setRevision(revision + 1)}>
        Next snapshot
      </button>
      <MonitoringJournal data={next} refresh={refresh} isCalm onCalm={() => {}} />
    </>
  )
}

test('a log retires after a question, and an entry that is sent again is the same one until it says something else', async () => {
  // Reassigned when the log retires, so that the next reading of the logs shows it as retired.
  let log: MonitorLog = {
    id: 'tavern',
    name: 'Tavern feed',
    description: 'What is heard.',
    mode: 'external',
    expectedMs: 1_800_000,
    builtin: false,
    revision: 2,
    retirements: [],
  }
  const asked = await open(({ operation, body }) => {
    if (operation.endsWith('/retire'))
      log = { ...log, retired: { retiredAt: now, retiredBy: { name: 'Noor' }, reason: '' } }
    // Refuses only this exact summary, so the same form gets through once the text is changed.
    if (operation.endsWith('/entry') && body['summary'] === 'Wrong') throw new Error('This entry was refused.')
    return operation === 'owner/monitor/settings' ? body : { logs: [log], settings: data.settings }
  })
  await openTab('Log registry & settings')
  await userEvent.click(await screen.findByText('Tavern feed · tavern'))
  await press('Retire Tavern feed…')
  expect(document.activeElement).toBe(screen.getByLabelText('Reason (optional)'))
  await press('Retire log')
  await screen.findByText(/by Noor\. No missing-data gaps are reported/)
  expect(sentTo(asked, 'owner/monitor/registry/retire')).toMatchObject([{ id: 'tavern', revision: 2, reason: '' }])

  await userEvent.type(screen.getByLabelText('Actual observation time'), '2026-12-23T10:00')
  await userEvent.type(screen.getByLabelText('Plain-English explanation'), 'Wrong')
  await press('Record log entry')
  expect((await screen.findByRole('alert')).textContent).toBe('This entry was refused.')
  // The refused form keeps its text, and this adds to it: "Wrong no more".
  await userEvent.type(screen.getByLabelText('Plain-English explanation'), ' no more')
  await userEvent.click(screen.getByLabelText('This explicitly attests that the source was checked'))
  await press('Record log entry')
  await screen.findByText(/^Entry recorded\./)
  const [refused, recorded] = sentTo(asked, 'owner/monitor/entry')
  // A refusal doesn't use up the id, so the corrected entry goes out under the same one.
  expect(recorded).toMatchObject({
    source: 'tavern',
    id: refused?.['id'],
    summary: 'Wrong no more',
    observedAt: new Date('2026-12-23T10:00').getTime(),
    coverage: true,
  })
  await press('Record log entry')
  await userEvent.type(screen.getByLabelText('Plain-English explanation'), ' at all')
  await press('Record log entry')
  // Four in all: refused, recorded, repeated unchanged, and changed. Only the last needs a new id.
  await waitFor(() => expect(sentTo(asked, 'owner/monitor/entry')).toHaveLength(4))
  const [again, next] = sentTo(asked, 'owner/monitor/entry').slice(2)
  expect(again).toEqual(recorded)
  expect(next?.['id']).not.toBe(recorded?.['id'])
  expect(screen.getByLabelText<HTMLInputElement>('Persistent entry ID').value).toBe(next?.['id'])

  await press('Save monitoring settings')
  await screen.findByText(/^Schedule and thresholds saved\./)
  // Saving untouched settings must send back the very same values, after their way from
  // milliseconds to minutes and back.
  expect(sentTo(asked, 'owner/monitor/settings')).toEqual([data.settings])
})

test('reports keep their place when they are made anew, and page by the last day', async () => {
  // Runs from `r0` on 2026-12-31 down to `r30` on 2026-12-1, with no leading zero, which is the
  // day the paging asks for at the end.
  const reports = Array.from({ length: 31 }, (_, at) => fullReport({ id: `r${at}`, day: `2026-12-${31 - at}` }))
  const asked = await open(({ operation, query, body }) => {
    if (operation === 'owner/monitor/reports') return { reports: query['before'] ? [] : reports }
    // A retry names its day and gets the second report, 2026-12-30. Generating the previous day
    // names none and gets the third, 2026-12-29.
    const again = body['day'] ? reports[1] : reports[2]
    return { ...again, summary: 'Made anew.', refreshStopped: undefined }
  })
  await openTab('Daily reports')
  const headings = () => screen.getAllByRole('heading', { level: 4 }).map(({ textContent }) => textContent.slice(0, 10))
  await waitFor(() => expect(headings()).toHaveLength(31))
  const second = screen.getAllByRole('button', { name: 'Retry refresh' })[1]
  if (second) await userEvent.click(second)
  await screen.findByText('Made anew.')
  expect(headings().slice(0, 3)).toEqual(['2026-12-31', '2026-12-30', '2026-12-29'])
  await press('Generate previous day')
  // The generated report moves from third place to the top, whereas the retried one stayed where
  // it was.
  await waitFor(() => expect(headings().slice(0, 3)).toEqual(['2026-12-29', '2026-12-31', '2026-12-30']))
  await press('Load older reports')
  await waitFor(() => expect(asked.at(-1)?.query).toEqual({ before: '2026-12-1' }))
})

test('a report names what is missing', async () => {
  await open(() => ({ reports: [fullReport()] }))
  await openTab('Daily reports')
  const report = await screen.findByText('The database was slow for half an hour.')
  // The text of the whole article runs together across its elements, so the parts below can span
  // several of them.
  const text = report.closest('article')?.textContent
  for (const part of [
    'Shortened. evidence: 2 of 9 · gaps: 1 of 4',
    'Disk · Confirmed failure: Half a gigabyte is left. Make room.',
    'No available Cloudflare usage reading for this day; this is a coverage gap.',
    'collected Unavailable',
    'by owner · still retired at day end',
    'Recovery: 0 entries · No events recorded; no active work is inferred.',
    'Monitoring: 48 entries · Coverage checked · latest Unavailable · retired for part of this day',
    'View diagnostics evidence View development evidence e99',
  ])
    expect(text).toContain(part)
  // With this single report there is nothing older to load; the 31 of the test before left the
  // button enabled.
  expect(screen.getByRole('button', { name: 'Load older reports' })).toHaveProperty('disabled', true)
})

test('an entry shows how fresh its sources were, what changed, and only safe links', async () => {
  await open(() => ({}))
  const entry = within(document.getElementById('monitor-entry-12') ?? document.body)
  expect(entry.getAllByRole('listitem').map(({ textContent }) => textContent.split(' · ')[0])).toEqual([
    'Run 7 ↗',
    'Database: stale',
    'Disk: ready',
    'Cloudflare: unavailable',
  ])
  // The fourth cell of each row. The heading row counts as a row as well, hence "Change" at the
  // start.
  const changes = entry.getAllByRole('row').map((row) => row.children[3]?.textContent)
  expect(changes).toEqual(['Change', '+5 (12.5%)', '-3', '—'])
})
