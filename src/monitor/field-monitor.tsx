/*
 * Keeps one snapshot of the service up to date and shows it, verdict first. useLiveReading asks
 * through askSnapshot every minute and gives back the snapshot or the fault; from these come the
 * status word, the alert and the parts below. A snapshot is checked and passed to the phone's
 * widget before the page gets it. After a failure the figures disappear, but the details stay
 * mounted and hidden, because the journal in them may hold unsaved text.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { Activity, Check, RefreshCw, ShieldCheck, WifiOff, X } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import type { OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { failureText } from '#platform/failure-text.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { ownerWidget } from '#platform/phone-bridge.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { AccountError, accountChangedEvent, accountRequest } from '#rooms/account-service/account-request.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Initial } from '#ui/icons/person.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { analyticsSnapshotIsValid } from './analytics-snapshot.ts'
import { FieldDetails } from './field-details.tsx'
import { type FieldStatus, fieldStatus, mergeSnapshots } from './field-status.ts'
import { DevelopmentTaskStatus } from './journal/development-task-status.tsx'
import { MonitoringJournal } from './journal/monitoring-journal.tsx'
import './monitor.css'
import { monitorMinutesAgo } from './monitor-text.ts'
import { FieldMonitorSummary } from './summary/field-monitor-summary.tsx'
import { useLiveReading } from './use-live-reading.ts'

const calmKey = anybodysKey('coinreckon.monitor.reduced-motion')
/**
 * Two intervals of automatic refresh, in milliseconds. At exactly 120,000 a snapshot still counts
 * as fresh.
 */
const freshFor = 120_000

/** Whether the service is well, for its owner: one word first, and everything that is known below it. */
export function FieldMonitor() {
  const [isAuto, setAuto] = useState(true)
  // Kept as text on the device, and read once, when the monitor appears. Anything but 'true',
  // nothing included, means false.
  const [isCalm, setCalm] = useState(() => readValue(calmKey) === 'true')
  const reading = useLiveReading(askSnapshot, {
    intervalMs: 60_000,
    isAuto,
    asksOnReturn: true,
    merge: mergeSnapshots,
  })
  const { answer: snapshot, fault, isBusy, answeredAt, now, refresh, startOver } = reading
  // The buttons are disabled while a request runs, which would take the focus from whoever pressed
  // one.
  const keepFocus = useKeptFocus(isBusy)
  useEffect(() => {
    // One owner's figures never stand under another account.
    window.addEventListener(accountChangedEvent, startOver)
    return () => window.removeEventListener(accountChangedEvent, startOver)
  }, [startOver])
  // Passes a boolean and not the snapshot: otherwise each new snapshot would scroll the reader
  // back to the sought place.
  useSoughtReading(snapshot !== undefined)

  const hasFailed = fault !== undefined
  const written = useWhileOwner(snapshot, fault)
  // Goes by when the service made the snapshot, not by when it arrived. One from 180 seconds ago
  // is stale, one from 60 seconds ago isn't.
  const isStale = snapshot !== undefined && now - snapshot.checkedAt > freshFor
  // The focus has to be noted before the refresh disables the button.
  const ask = () => {
    keepFocus()
    refresh()
  }
  // Sets the state for this page and the stored value for the next visit; one without the other
  // would be lost or show late.
  const chooseCalm = useCallback((wanted: boolean) => {
    setCalm(wanted)
    keepValue(calmKey, String(wanted))
  }, [])
  // The details hang on `written`, not on `snapshot`: without a snapshot they are hidden rather
  // than removed, which keeps the journal's fields and their text. FieldDetails inside hangs on
  // the snapshot itself, so no old figures are left in the hidden region.
  return (
    <section
      id="field-monitor"
      className="monitor"
      data-fantasy-theme="ironbound-dragon"
      data-tone="dark"
      data-reduced-motion={isCalm}
      aria-labelledby="owner-monitor-title"
    >
      <header className="monitor-head">
        <div>
          <p className="caps hint">COINRECKONER · PRIVATE OVERVIEW</p>
          <h2 id="owner-monitor-title" className="subheading">
            Field monitor
          </h2>
        </div>
        <p className="small hint monitor-dark">Always dark, like the website and the widget.</p>
        <span className="badge">
          <ShieldCheck className="ico" aria-hidden />
          Owner access
        </span>
        {snapshot && <Owner {...snapshot.account} />}
      </header>
      <Verdict
        {...fieldStatus({ snapshot, hasFailed, isStale })}
        hasFailed={hasFailed}
        age={snapshot && monitorMinutesAgo(snapshot.checkedAt, now)}
      />
      {hasFailed && (
        <div className="monitor-alert">
          <p role="alert">
            Last refresh failed: {faultSentence(fault)}
            {answeredAt !== undefined && ` Last good reading ${monitorMinutesAgo(answeredAt, now)}.`}
          </p>
          <Button disabled={isBusy} onClick={ask}>
            {isBusy ? 'Retrying…' : 'Retry'}
          </Button>
          <TextLink
            href="/account#account-sign-in"
            onClick={() => window.dispatchEvent(new Event('coinreckon-monitor-sign-in'))}
          >
            Open account / sign in
          </TextLink>
        </div>
      )}
      {snapshot && (
        <>
          <FieldMonitorSummary data={snapshot} now={now} />
          {snapshot.developmentStatus && <DevelopmentTaskStatus data={snapshot} now={now} />}
        </>
      )}
      {written && (
        <div
          className="monitor-details"
          hidden={!snapshot}
          role="region"
          // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- without a pointer, only arrow keys slide it
          tabIndex={0}
          aria-label="Scrollable monitoring details"
        >
          {written.schemaVersion === 2 && (
            <MonitoringJournal data={written} refresh={refresh} isCalm={isCalm} onCalm={chooseCalm} />
          )}
          {snapshot && <FieldDetails data={snapshot} now={now} />}
        </div>
      )}
      <footer className="monitor-foot">
        <Button variant="secondary" disabled={isBusy} onClick={ask}>
          <RefreshCw className="ico" aria-hidden />
          {isBusy ? 'Refreshing…' : 'Refresh overview'}
        </Button>
        <CheckboxRow label="Auto-refresh every minute" checked={isAuto} onChange={setAuto} />
      </footer>
    </section>
  )
}

/**
 * The last snapshot, also after a failure, for the journal: a minute without a connection must not take what somebody is
 * writing there, nor the end of a session. Whoever is no longer the owner finds nothing.
 */
function useWhileOwner(snapshot: OwnerMonitorSnapshot | undefined, fault: unknown): OwnerMonitorSnapshot | undefined {
  const [last, setLast] = useState(snapshot)
  // Other faults, such as 401 or 500, say nothing about the role and leave the last snapshot in
  // place.
  const isRefused = fault instanceof AccountError && fault.status === 403
  const kept = snapshot ?? (isRefused ? undefined : last)
  // Set while rendering, so the next render starts from the right value; without the comparison it
  // would render without end. A refusal stores undefined as well: after a 403, a later 500 can't
  // bring the old snapshot back.
  if (kept !== last) setLast(kept)
  return kept
}

/**
 * The order matters: analytics that can't be used make this throw before the widget hears of the
 * snapshot. The widget isn't waited for, and its failure is swallowed, so it can neither delay nor
 * fail the reading. A request given up meanwhile no longer reaches it.
 */
async function askSnapshot(signal: AbortSignal): Promise<OwnerMonitorSnapshot> {
  const snapshot = await accountRequest('owner/monitor?include=widget-data', undefined, signal)
  // Called for what it throws; the result isn't needed. Missing analytics are no fault and skip
  // the check.
  if (snapshot.analytics.data) analyticsSnapshotIsValid(snapshot.analytics.data)
  // The widget on the phone's home screen shows the same. It has to find out by itself what it can't use.
  if (!signal.aborted)
    ownerWidget()
      ?.sync({ expectedToken: readValue(accountTokenKey) ?? '', snapshot })
      .catch(() => {})
  return snapshot
}

/** Most sentences bring their own full stop. */
function faultSentence(fault: unknown): string {
  // Each browser has words of its own for a missing connection, and none of them help.
  const isOffline = fault instanceof TypeError
  // fetch rejects with a TypeError when there is no connection. Its text is withheld here, which
  // leaves the fallback sentence.
  const text = failureText(
    isOffline ? undefined : fault,
    'Owner monitoring could not be reached. Check connectivity and retry.',
  )
  // 'No' becomes 'No.', while 'Try again?' stays as it is; another sentence may follow it in the
  // alert.
  return /[.!?]$/.test(text) ? text : `${text}.`
}

function Owner({ name, email }: OwnerMonitorSnapshot['account']) {
  return (
    <p className="monitor-owner">
      <Initial name={name} className="who--small" />
      <span>
        <strong>{name}</strong> <span className="hint">{email} · Signed in</span>
      </span>
    </p>
  )
}

interface VerdictProps extends FieldStatus {
  /** How old the snapshot is; none without one. */
  age: string | undefined
  hasFailed: boolean
}

/**
 * Used only when there is a snapshot. The marks are hidden from screen readers, as the word beside
 * them says the same.
 */
const marks = {
  green: <Check className="ico" aria-hidden />,
  yellow: <b aria-hidden>!</b>,
  red: <X className="ico" aria-hidden />,
}

/**
 * A missing age stands for a missing snapshot: the colour is then 'none' and an icon tells a
 * failed request from one that is still awaited. As a status region it is read out when the word
 * changes.
 */
function Verdict({ word, color, headline, age, hasFailed }: VerdictProps) {
  const Waiting = hasFailed ? WifiOff : Activity
  return (
    <div className="monitor-verdict" role="status" data-color={age === undefined ? 'none' : color}>
      <span className="monitor-mark">{age === undefined ? <Waiting className="ico" aria-hidden /> : marks[color]}</span>
      <div>
        <strong data-testid="field-status-word">{word}</strong>
        <p>
          {headline} <span className="hint">{age}</span>
        </p>
      </div>
    </div>
  )
}

/** Links lead to single readings, which come later than the page and push away whatever stands below them. */
function useSoughtReading(isShown: boolean) {
  const router = useRouter()
  const hash = useLocation({ select: (location) => location.hash })
  useEffect(() => {
    // Before the first snapshot the parts aren't on the page, and there is nothing to scroll to.
    if (!isShown) return undefined
    const follow = () => {
      // Read from the router at the moment of the call, so that the event finds the newest place
      // even before this component has rendered again. 'field-monitor' is the whole section and
      // would match the pattern too, hence the exception; 'field-traffic' is followed.
      const place = router.latestLocation.hash
      if (place !== 'field-monitor' && /^(?:field-|home-screen-widget$)/.test(place))
        document.getElementById(place)?.scrollIntoView({ block: 'start' })
    }
    follow()
    // Following a link to the same place again leaves the hash as it was and doesn't run the
    // effect; the event makes it scroll all the same.
    window.addEventListener('coinreckon-monitor-destination', follow)
    return () => window.removeEventListener('coinreckon-monitor-destination', follow)
  }, [isShown, hash, router])
}
