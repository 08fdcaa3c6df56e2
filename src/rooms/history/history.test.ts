/*
 * Runs the recording, loading and merging of a campaign's history against a fake room that holds
 * three linked pages and one ended session. A test first records what the room says of its
 * history, then loads through the reader mock, and judges the result by the state, the merged
 * table and the questions the mock received. The held history and the installed reader live in
 * modules that the tests share, so both are set anew before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { HistoryPage } from '#contract/rooms/history-pages.ts'
import type { AnsweredPage, HistoryAnswer, HistoryHeads } from '#contract/rooms/room-answers.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { campaign } from '#model/testing/campaign.ts'
import { clearHistory, getHistoryState, hasUnloadedHistory, subscribeHistory } from './held-history.ts'
import {
  type HistoryReader,
  installHistoryReader,
  loadAllHistory,
  loadArchivedReport,
  loadEarlierHistory,
} from './load-history.ts'
import { mergeLoadedHistory, recordRoomHistory } from './record-history.ts'

const seat = { code: 'keep', token: 'secret' }
const note = (id: string, at: number) => ({ id, at, from: 'dm', to: 'party', purseId: '', text: id }) as const
/**
 * Each `prev` names the next older page, so from head c3 the chain runs c3, c2, c1 and holds four
 * messages.
 */
const pages: Record<string, HistoryPage> = {
  c1: { cursor: 'c1', prev: null, hash: 'h1', items: [note('a', 1), note('b', 2)] },
  c2: { cursor: 'c2', prev: 'c1', hash: 'h2', items: [note('c', 3)] },
  c3: { cursor: 'c3', prev: 'c2', hash: 'h3', items: [note('d', 4)] },
}
/**
 * As the room's table names the session: `deferred`, with no text in `snapshot`. `whole` is the
 * same session as a report question answers it.
 */
const report = { id: 'evening', name: 'Evening', at: 1, snapshot: '', deferred: true } as const
const whole = { id: 'evening', name: 'Evening', at: 1, snapshot: '{}' }

/** The room answers with one page at a time, and leaves out what the device holds. */
const read = vi.fn<HistoryReader>()
const answer = async (question: Parameters<HistoryReader>[0]): Promise<HistoryAnswer> => {
  if ('report' in question) return { report: question.report, hash: 'h', value: whole }
  const page = pages[question.before]
  if (!page) return { missing: true }
  // Where the question names the page's hash as held, the page goes out without its items, and the
  // loader has to find them among its own pages.
  const { items: _, ...held } = page
  return { pages: [question.held.includes(page.hash) ? held : (page as AnsweredPage)] }
}

/**
 * Both lists have no earlier page unless a test names a head. The heads are spread last, so a test
 * can also replace the projection.
 */
function record(heads: Partial<HistoryHeads> = {}, reports: CampaignReport[] = []): void {
  const history = { projection: 'p', ledger: null, notes: null, ...heads }
  recordRoomHistory(seat, { history, table: campaign({ journal: { reports } }) })
}

beforeEach(() => {
  clearHistory()
  // The reset also drops call counts and one-time answers, which would otherwise reach into the
  // next test.
  read.mockReset().mockImplementation(answer)
  installHistoryReader(read)
})

test('a room that tells nothing of earlier pages has none, and the table stays as it is', async () => {
  const table = campaign({ notes: [note('d', 4)] })
  // Checked by identity: without a seat, the merge hands back the very table it was given.
  expect(mergeLoadedHistory(table)).toBe(table)
  recordRoomHistory(seat, { table })
  expect([hasUnloadedHistory(), await loadEarlierHistory('notes'), mergeLoadedHistory(table)]).toEqual([
    false,
    false,
    table,
  ])
})

test('pages join the messages that are there, each message once', async () => {
  record({ notes: 'c3' })
  expect(await loadEarlierHistory('notes')).toBe(true)
  // The second call finds the first one's load under way and shares its promise, so two calls add
  // one question: two in all, with the one for c3.
  const again = Promise.all([loadEarlierHistory('notes'), loadEarlierHistory('notes')])
  expect(getHistoryState().notes).toEqual({ more: true, loaded: 1, loading: true, error: null })
  expect([await again, read.mock.calls.length]).toEqual([[true, true], 2])
  const table = campaign({ notes: [{ ...note('d', 4), text: 'newer' }, note('e', 5)] })
  // Message d is in page c3 and in the table. The table's wording wins, and the loaded c comes
  // before it.
  expect(mergeLoadedHistory(table).notes.map(({ text }) => text)).toEqual(['c', 'newer', 'e'])
})

test('when the room has moved on, what is loaded connects again without being fetched', async () => {
  record({ notes: 'c2' })
  await loadEarlierHistory('notes')
  await loadEarlierHistory('notes')
  // Page c3 isn't held, so nothing loaded connects with the new head. Recording it starts a load
  // by itself, which is why the test polls instead of calling one.
  record({ notes: 'c3' })
  await expect.poll(() => getHistoryState().notes).toMatchObject({ more: false, loaded: 4 })
  // The hashes stand in the order in which the pages were loaded, c2 before c1.
  expect(read.mock.calls.at(-1)?.[0]).toMatchObject({ before: 'c3', held: ['h2', 'h1'] })
  expect(read).toHaveBeenCalledTimes(3)
})

test('whoever reads in another way now loads anew, and another seat has nothing', async () => {
  record({ notes: 'c1' }, [report])
  await Promise.all([loadEarlierHistory('notes'), loadArchivedReport('evening')])
  expect(mergeLoadedHistory(campaign({ journal: { reports: [report] } })).journal.reports).toEqual([whole])
  expect(hasUnloadedHistory()).toBe(false)
  // Another projection empties the pages and the sessions though the seat is the same, while the
  // head still says that there is more.
  record({ notes: 'c1', projection: 'other' }, [report])
  expect(getHistoryState()).toMatchObject({ notes: { more: true, loaded: 0 }, reports: new Set() })

  // The seat changes while the answer is on its way. The late load then resolves to false and
  // leaves nothing with the new seat.
  const late = loadEarlierHistory('notes')
  recordRoomHistory({ ...seat, token: 'other' }, { table: campaign() })
  expect([await late, hasUnloadedHistory()]).toEqual([false, false])
})

test('everything loads step by step, and tells how far it is', async () => {
  record({ ledger: 'c3' }, [report])
  const steps = new Set<string>()
  subscribeHistory(() => {
    const { all } = getHistoryState()
    if (all) steps.add(`${all.done} of ${all.total}`)
  })
  await loadAllHistory()
  // The start counts one session and one list with more, so 0 of 2. Pages c3 and c2 each reveal
  // another one, which raises the total along with the count; c1 is the last, so only the count
  // rises, to 3 of 4, and the session makes it 4.
  expect([...steps]).toEqual(['0 of 2', '1 of 3', '2 of 4', '3 of 4', '4 of 4'])
  expect([hasUnloadedHistory(), getHistoryState().all]).toEqual([false, null])
})

test('of all ended sessions, some come along with the one before', async () => {
  const ids = ['a', 'b', 'c', 'd']
  const kept = (id: string) => ({ ...whole, id })
  read.mockImplementation(async (question) => {
    if (!('report' in question)) return { missing: true }
    // The fake room sends one further session along, so asking for a brings b, and asking for c
    // brings d.
    const next = question.next?.slice(0, 1).map(kept) ?? []
    return { report: question.report, hash: 'h', value: kept(question.report), next }
  })
  const reports = ids.map((id) => ({ ...report, id }))
  record({}, reports)
  await loadAllHistory()
  expect(read.mock.calls.map(([question]) => 'report' in question && question.report)).toEqual(['a', 'c'])
  expect(mergeLoadedHistory(campaign({ journal: { reports } })).journal.reports).toEqual(ids.map(kept))
})

test('an ended session that loads already isn’t asked for twice, and everything waits for it', async () => {
  record({}, [report])
  const first = loadArchivedReport('evening')
  // This resolves at once, without waiting for the first load, so the session still counts as
  // loading in the next line.
  await loadArchivedReport('evening')
  expect(getHistoryState().reportsLoading).toEqual(new Set(['evening']))
  await loadAllHistory()
  expect([hasUnloadedHistory(), read.mock.calls.length]).toEqual([false, 1])
  await first
})

test.each([
  ['a page that is gone', { missing: true }],
  ['a page that this window should have, and hasn’t', { pages: [{ cursor: 'c1', prev: null, hash: 'unknown' }] }],
] as const)('%s is told, and tried again', async (_, wrong) => {
  record({ notes: 'c1' }, [report])
  // The page question takes the wrong answer. That failure ends the whole load before the session
  // is asked for, so the rejection is left for the direct call below.
  read.mockResolvedValueOnce(wrong).mockRejectedValueOnce(new Error())
  const movedOn = 'The campaign changed while earlier history was loading. Try again.'
  await expect(loadAllHistory()).rejects.toThrow(movedOn)
  await expect(loadArchivedReport('evening')).rejects.toThrow()
  expect(getHistoryState()).toMatchObject({
    notes: { error: movedOn, loaded: 0 },
    reportError: 'Earlier history could not be loaded. Try again.',
    all: null,
  })
  // The one-time answers are used up, so the room answers properly again, and each new attempt
  // clears the error of its own part.
  await loadAllHistory()
  expect(getHistoryState()).toMatchObject({ notes: { error: null }, reportError: null })
})
