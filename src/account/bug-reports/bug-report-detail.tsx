/*
 * Loads one bug report and shows it with its history and, for an administrator, the triage form. A
 * save sends the triage draft with the revision of the report on screen, settles the draft, reads
 * the report again and lets the inbox do the same through saved. Whether the draft is dirty is
 * kept by the parent and passed back in, because both the reload here and the inbox ask before
 * they discard it.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { BugReportDetails } from '#contract/accounts/reports-operations.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import type { Draft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { useAnswer } from '#shell/use-answer.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { BugReportTriage, type Triage } from './bug-report-triage.tsx'
import { DeviceDetailList } from './device-details.tsx'

interface BugReportDetailProps {
  id: string
  admin: boolean
  close: () => void
  /** The inbox shows what has changed. */
  saved: () => void
  /** What an administrator has written isn't saved yet. */
  isDirty: boolean
  /**
   * Handed on to the triage form, which also calls it with false when it goes away.
   */
  onDirtyChange: (isDirty: boolean) => void
}

/**
 * The inbox gives this a key equal to the id, so another report starts with fresh state, and the
 * focus on mount happens again.
 */
export function BugReportDetail({ id, admin, close, saved, isDirty, onDirtyChange }: BugReportDetailProps) {
  const read = useCallback((signal: AbortSignal) => accountRequest('reports/detail', { id }, signal), [id])
  const { answer, isLoading, error, reload } = useAnswer(read)
  // Undefined while loading and after an error, so that nobody reads or saves against an outdated
  // answer. Content, form and history go away meanwhile, and the form is mounted anew with the
  // values of the report that arrives.
  const report = isLoading || error ? undefined : answer
  const { isBusy: isSaving, fault, setFault, carryOut } = useAction()
  const [status, setStatus] = useState('')
  const region = useRef<HTMLElement>(null)
  // It stands below the whole list in which it was chosen.
  useEffect(() => region.current?.focus(), [])
  // Runs again whenever a load ends, since the region grows once the report is in it. With
  // 'nearest' the page moves no further than it has to.
  useEffect(() => {
    if (!isLoading) region.current?.scrollIntoView({ block: 'nearest' })
  }, [isLoading])

  // The fault of the last save is cleared first, because the outcome line shows it wherever there
  // is no load error. The status stays, so that "Report updated." outlives the reload that follows
  // a save.
  function loadAgain() {
    setFault('')
    reload()
  }

  // Asks only where something is unsaved; a refusal leaves the draft and the messages as they
  // were. Unlike loadAgain it clears the status, which would speak of an earlier save.
  async function reloadReport() {
    const title = 'Discard unsaved response changes and reload this report?'
    if (isDirty && !(await askConfirm({ title, tone: 'discard' }))) return
    setStatus('')
    loadAgain()
  }

  async function save(edit: Draft<Triage>) {
    // A second press during a save does nothing. Without a loaded report there is no revision to
    // send.
    if (!report || isSaving) return
    await carryOut(async () => {
      setStatus('')
      // The revision is the one that came with the report on screen. In the tests, changing report
      // "a" sends its id, status "planned", priority "normal", response "Next week" and revision
      // 7.
      await accountRequest('reports/update', { id, ...edit.draft, revision: report.revision })
      // Reached only once the update was accepted: a rejected request leaves the callback at the
      // line above, so the draft isn't settled and the inbox isn't read again.
      edit.settle()
      setStatus('Report updated.')
      // The form is made anew with the report, and would take the focus away with it.
      region.current?.focus({ preventScroll: true })
      // The next save needs the revision that this reading brings.
      loadAgain()
      saved()
    })
  }

  return (
    <section ref={region} tabIndex={-1} aria-label="Report details" data-tone="paper" className="sheet grid gap-4">
      <div className="flex flex-wrap gap-2">
        <Button variant="secondary" onClick={close}>
          Close report
        </Button>
        <Button variant="ghost" disabled={isSaving} onClick={() => void reloadReport()}>
          Reload report
        </Button>
      </div>
      <Outcome isBusy={isLoading || isSaving} error={error || fault}>
        {status}
      </Outcome>
      {isLoading && <p role="status">Loading report…</p>}
      {report && <ReportContent report={report} />}
      {report && admin && (
        <BugReportTriage
          report={report}
          isSaving={isSaving}
          save={(edit) => void save(edit)}
          onDirtyChange={onDirtyChange}
        />
      )}
      {report && report.history.length > 0 && (
        <Disclosure variant="inline" summary="Recent update history">
          <ul className="grid gap-3">
            {report.history.map(({ created_at, status: state, priority, response }) => (
              <li key={created_at}>
                <p className="small hint">
                  {formatMoment(created_at)} · {state} · {priority}
                </p>
                <p className="whitespace-pre-line wrap-anywhere">{response || 'No response provided.'}</p>
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
    </section>
  )
}

/**
 * Shows what the reporter sent, and the response. Steps or an expected result left empty are
 * dropped together with their heading, while an empty response and missing device details get a
 * sentence of their own.
 */
function ReportContent({ report }: { report: BugReportDetails }) {
  const { id, title, area, status, priority, created_at, updated_at, diagnostics } = report
  const texts = [
    ['What went wrong', report.description],
    ['Steps to reproduce', report.steps],
    ['Expected result', report.expected],
  ] as const
  return (
    <>
      <div>
        <h4 className="subheading wrap-anywhere">{title}</h4>
        <p className="small hint wrap-anywhere">Reference: {id}</p>
        <p className="small">
          {area} · {status} · {priority}
        </p>
        <p className="small hint">
          Submitted {formatMoment(created_at)} · Updated {formatMoment(updated_at)}
        </p>
      </div>
      {texts.map(
        ([heading, text]) =>
          text && (
            <div key={heading}>
              <h5 className="font-semibold">{heading}</h5>
              <p className="whitespace-pre-line wrap-anywhere">{text}</p>
            </div>
          ),
      )}
      <Disclosure variant="inline" summary="Submitted device details">
        {Object.keys(diagnostics).length > 0 ? (
          <DeviceDetailList details={diagnostics} />
        ) : (
          <p>No device details included.</p>
        )}
      </Disclosure>
      <div>
        <h5 className="font-semibold">Response</h5>
        <p className="whitespace-pre-line wrap-anywhere">{report.response || 'No response yet.'}</p>
      </div>
    </>
  )
}
