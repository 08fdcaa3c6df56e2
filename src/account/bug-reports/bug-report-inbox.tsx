/*
 * Lists bug reports page by page, narrowed by inbox and status, and opens the chosen one below the
 * list. Scope, status and offset make up the request, so changing one of them reads the list
 * again. The triage form's dirty state is kept here, because choosing another report, closing one
 * or switching the inbox would throw away what was written; these go through mayDiscard first.
 */
import { ChevronRight } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { bugStatuses } from '#contract/bug-reports.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { formatDay } from '#platform/format-moment.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { useAnswer } from '#shell/use-answer.ts'
import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { BugReportDetail } from './bug-report-detail.tsx'

/**
 * The step by which the offset moves: 0, 20, 40. The request doesn't carry it, so the service has
 * to cut its pages to the same length, or reports would be repeated or skipped between pages.
 */
const pageLength = 20

interface BugReportInboxProps {
  admin: boolean
  /** Another number after each report that was sent. */
  refresh: number
}

/** The own reports; those who administer the site see everybody's as well. */
export function BugReportInbox({ admin, refresh }: BugReportInboxProps) {
  // Either 'mine' or 'all'. Without admin there is no field to change it, so it stays at the own
  // reports.
  const [scope, setScope] = useState('mine')
  const [status, setStatus] = useState('all')
  const [offset, setOffset] = useState(0)
  // The id of the open report, or an empty string where none is open.
  const [selected, setSelected] = useState('')
  const [isDirty, setDirty] = useState(false)
  const list = useRef<HTMLUListElement>(null)
  const readPage = useCallback(
    (signal: AbortSignal) =>
      accountRequest(`reports?scope=${scope}&status=${status}&offset=${offset}`, undefined, signal),
    [scope, status, offset],
  )
  const { answer, isLoading, error, reload } = useAnswer(readPage, { refresh })
  // Tells a page that is really empty from one still loading or failed. The list is empty in all
  // three cases, but "No reports on this page." may appear in the first alone.
  const isSettled = !isLoading && !error
  const reports = isSettled ? (answer?.reports ?? []) : []

  // Resolves to true without a question when nothing is unsaved, and otherwise to what the
  // administrator answers. The body is left out altogether where none is given, instead of being
  // passed as undefined.
  const mayDiscard = async (body?: string) =>
    !isDirty ||
    askConfirm({
      title: 'Discard unsaved administrator response changes?',
      ...(body !== undefined && { body }),
      tone: 'discard',
    })

  // Closes as well as opens: an empty id stands for no report. Pressing the report that is already
  // open changes nothing and asks nothing, so its draft stays.
  async function select(id: string) {
    if (id === selected || !(await mayDiscard())) return
    // Whoever closes a report goes on where it stands in the list.
    if (!id) list.current?.querySelector<HTMLElement>('[aria-current]')?.focus()
    setDirty(false)
    // Has to come after the focus is moved: with nothing selected no entry carries aria-current,
    // and the button couldn't be found by it. If the list has moved to another page meanwhile,
    // there is no such button and the focus isn't moved.
    setSelected(id)
  }

  // Starts the other inbox at its first page with nothing open, since neither the offset nor the
  // chosen report need exist there. After a refusal the scope is unchanged, so the field goes on
  // showing the old inbox.
  async function changeScope(next: string) {
    if (!(await mayDiscard('You are about to switch inbox.'))) return
    setDirty(false)
    setScope(next)
    setOffset(0)
    setSelected('')
  }

  return (
    <div className="grid gap-3">
      <h3 className="subheading">{scope === 'all' ? 'Administrator report inbox' : 'Your reports'}</h3>
      <div className="bugs-filters">
        {admin && (
          <SelectField
            label="Inbox"
            aria-label="Report inbox"
            options={{ mine: 'Your reports', all: 'All member reports' }}
            value={scope}
            onChange={(value) => void changeScope(value)}
          />
        )}
        <SelectField
          label="Status"
          aria-label="Filter reports by status"
          options={[{ value: 'all', label: 'All statuses' }, ...bugStatuses]}
          value={status}
          onChange={(value) => {
            // Asks nothing, because an open report stays open while the list above it changes.
            setStatus(value)
            // The narrowed list may be shorter: with five matches, an offset of 40 would show an
            // empty page.
            setOffset(0)
          }}
        />
        <Button variant="ghost" disabled={isLoading} onClick={reload}>
          Refresh reports
        </Button>
      </div>
      <ErrorLine>{error}</ErrorLine>
      {isLoading && <p role="status">Loading reports…</p>}
      {isSettled && reports.length === 0 && <p className="hint">No reports on this page.</p>}
      {reports.length > 0 && (
        <ul ref={list} className="border-t border-ruled">
          {reports.map(({ id, title, status: state, priority, created_at }) => (
            <li key={id}>
              <button
                type="button"
                aria-current={id === selected || undefined}
                className={clsx('bugs-report', id === selected && 'is-chosen')}
                onClick={() => void select(id)}
              >
                <span>
                  <span className="bugs-title">{title}</span>
                  <span className="small hint">
                    {state} · {priority} · {formatDay(created_at)}
                  </span>
                </span>
                <ChevronRight className="ico" aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant="secondary"
          disabled={isLoading || offset === 0}
          onClick={() => setOffset(Math.max(0, offset - pageLength))}
        >
          Previous reports
        </Button>
        <Button
          variant="secondary"
          disabled={!isSettled || !answer?.hasMore}
          onClick={() => setOffset(offset + pageLength)}
        >
          Next reports
        </Button>
      </div>
      {selected && (
        <BugReportDetail
          key={selected}
          id={selected}
          admin={admin}
          close={() => void select('')}
          saved={reload}
          isDirty={isDirty}
          onDirtyChange={setDirty}
        />
      )}
    </div>
  )
}
