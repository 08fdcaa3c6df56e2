import { useCallback, useEffect, useState } from 'react'
import type {
  DailyMonitorReport,
  MonitoringEntry,
  MonitorLog,
  MonitorSettings,
} from '#contract/accounts/monitor-journal.ts'
import { failureText } from '#platform/failure-text.ts'
import { saveTextFile } from '#platform/save-file.ts'
import { useChanged } from '#platform/use-changed.ts'
import { AccountError, accountRequest } from '#rooms/account-service/account-request.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import type { MonitorTab } from './monitor-tab.ts'

interface Search {
  query: string
  source: string
}

/** What the journal has read. */
interface Kept {
  entries: MonitoringEntry[]
  /** Where the entries go on; none when these are all. */
  next: number | undefined
  /** What the entries were searched for, whatever is typed by now. */
  searched: Search
  reports: DailyMonitorReport[]
  logs: MonitorLog[]
  settings: MonitorSettings | undefined
}

export interface Journal {
  kept: Kept
  keep: (change: Partial<Kept> | ((last: Kept) => Partial<Kept>)) => void
  isBusy: boolean
  error: string
  status: string
  tell: (status: string) => void
  /** Does one thing at a time, and shows why it failed; the buttons for others rest meanwhile. */
  run: (action: () => Promise<unknown>) => Promise<void>
  /** Has the monitor read its snapshot anew. */
  refresh: () => void
}

const everything: Search = { query: '', source: '' }
const nothingPrivate = { entries: [], next: undefined, reports: [], logs: [] }

/** Hands a value out as a file that people can read. */
export function saveMonitorJson(name: string, value: unknown): Promise<boolean> {
  return saveTextFile(name, JSON.stringify(value, undefined, 2))
}

/** What the opened tab of the journal shows and does. */
export function useJournal(
  tab: MonitorTab | undefined,
  firstSettings: MonitorSettings | undefined,
  refresh: () => void,
): Journal {
  const [kept, setKept] = useState<Kept>({ ...nothingPrivate, searched: everything, settings: firstSettings })
  const [busyWith, setBusyWith] = useState(0)
  const [isRead, setRead] = useState(false)
  const [error, setError] = useState('')
  const [status, tell] = useState('')
  // What a tab opens with would otherwise replace what was searched or made meanwhile.
  const isBusy = busyWith > 0 || (isReadTab(tab) && !isRead)
  const keepFocus = useKeptFocus(isBusy)

  const keep = useCallback<Journal['keep']>(
    (change) => setKept((last) => ({ ...last, ...(typeof change === 'function' ? change(last) : change) })),
    [],
  )

  const fail = useCallback(
    (fault: unknown, fallback: string) => {
      setError(failureText(fault, fallback))
      if (fault instanceof AccountError && [401, 403].includes(fault.status)) keep(nothingPrivate)
    },
    [keep],
  )

  if (useChanged(tab)) {
    setRead(false)
    setError('')
    tell('')
  }
  useEffect(() => {
    if (!isReadTab(tab)) return undefined
    const leaving = new AbortController()
    const { signal } = leaving
    void readTab(tab, signal)
      .then(
        (found) => !signal.aborted && keep(found),
        (fault: unknown) => !signal.aborted && fail(fault, 'Monitoring unavailable.'),
      )
      .then(() => !signal.aborted && setRead(true))
    return () => leaving.abort()
  }, [tab, keep, fail])

  const run = useCallback<Journal['run']>(
    async (action) => {
      keepFocus()
      setBusyWith((count) => count + 1)
      setError('')
      tell('')
      try {
        await action()
      } catch (fault) {
        fail(fault, 'Monitoring could not be loaded.')
      } finally {
        setBusyWith((count) => count - 1)
      }
    },
    [fail, keepFocus],
  )

  return { kept, keep, isBusy, error, status, tell, run, refresh }
}

type ReadTab = 'history' | 'reports' | 'registry'

const isReadTab = (tab: MonitorTab | undefined): tab is ReadTab =>
  tab === 'history' || tab === 'reports' || tab === 'registry'

async function readTab(tab: ReadTab, signal: AbortSignal): Promise<Partial<Kept>> {
  if (tab !== 'history') return accountRequest(`owner/monitor/${tab}`, undefined, signal)
  const { entries, next } = await accountRequest('owner/monitor/history', undefined, signal)
  return { entries, next, searched: everything }
}

/** Entries of the history, the newest first, or those before where a page ended. */
export function readHistory({ query, source }: Search, before?: number) {
  const asked = new URLSearchParams({ q: query, source, ...(before !== undefined && { before: String(before) }) })
  return accountRequest(`owner/monitor/history?${asked.toString()}`)
}

export async function readLogs(): Promise<Pick<Kept, 'logs'>> {
  const { logs } = await accountRequest('owner/monitor/registry')
  return { logs }
}
