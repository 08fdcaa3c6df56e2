/*
 * Gives the owner and administrators a live view of the service's health, behind a button. Opening
 * it mounts `ServerMonitorPanel`, which reads through `useLiveReading` and derives from the
 * answer, the fault and the answer's age both a summary line and the details in `Health`. `Totals`
 * shows the counts if the answer has them. Age matters throughout: an old answer stays on screen
 * but no longer passes for the present state.
 */
import { useState } from 'react'
import type { ServiceHealth, ServiceTotals } from '#contract/accounts/monitor-snapshot.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import './server-monitor.css'
import { useLiveReading } from './use-live-reading.ts'

/** How the service is at this moment, for the owner and administrators. Nothing is read while it is closed. */
export function ServerMonitorCard() {
  // Closing unmounts the panel and drops its state, so reopening starts without the earlier answer
  // and with automatic refreshing on.
  const [isOpen, setOpen] = useState(false)
  return (
    <section className="grid gap-4 pb-12" aria-labelledby="monitor-title">
      <header className="server-head">
        <div>
          <p className="caps hint">OWNER &amp; ADMINISTRATORS</p>
          <h2 id="monitor-title" className="heading">
            Server monitoring
          </h2>
          <p className="small hint">Check live service health, account activity and shared storage totals.</p>
        </div>
        <Button
          variant="secondary"
          aria-expanded={isOpen}
          aria-controls="monitor-panel"
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? 'Close server monitor' : 'Open server monitor'}
        </Button>
      </header>
      {isOpen && <ServerMonitorPanel />}
    </section>
  )
}

/**
 * Stands outside the component, so the hook is given the same function at each render. The signal
 * is passed on, which lets a reading be aborted.
 */
const askHealth = (signal: AbortSignal) => accountRequest('monitor', undefined, signal)

function ServerMonitorPanel() {
  const [isAuto, setAuto] = useState(true)
  // `isAuto` comes from the checkbox below, while `refresh` serves the button, so a reading can
  // still be asked for by hand when the automatic ones are off.
  const { answer, fault, isBusy, answeredAt, now, refresh } = useLiveReading(askHealth, {
    intervalMs: 30_000,
    isAuto,
    asksOnReturn: false,
  })
  // The refresh button is disabled while a reading runs, and a disabled button can't hold the
  // focus for somebody at the keyboard.
  const keepFocus = useKeptFocus(isBusy)
  // The limit is twice the interval, so one late reading doesn't make the answer stale. An answer
  // exactly 60,000 ms old still counts as fresh, and one millisecond more makes it stale. Without
  // an answer nothing is stale; an answer without a time counts as taken at zero, and so as stale.
  const isStale = answer !== undefined && now - (answeredAt ?? 0) > 60_000
  return (
    <div id="monitor-panel" className="grid gap-3 justify-items-start" aria-busy={isBusy}>
      <div className="server-acts">
        <Button
          variant="secondary"
          disabled={isBusy}
          onClick={() => {
            // Must come before `refresh`, while the button is still enabled and has the focus.
            keepFocus()
            refresh()
          }}
        >
          {isBusy ? 'Checking services…' : 'Refresh server status'}
        </Button>
        <CheckboxRow label="Auto-refresh every 30 seconds" checked={isAuto} onChange={setAuto} />
      </div>
      <p role="status" className="subheading">
        {summaryOf(answer, fault, isStale)}
      </p>
      {fault !== undefined && (
        <ErrorLine>
          Monitoring is unavailable. Check your connection and sign-in permissions, then refresh. No current health
          result is available.
        </ErrorLine>
      )}
      {answer && <Health health={answer} isStale={isStale} />}
      <p className="small hint max-w-200">
        Checks run only while this panel is open and the page is visible. This is a live diagnostic snapshot, not
        continuous uptime or traffic history. CPU, memory, billing and infrastructure logs are not collected here. If
        the account service itself is down, this panel cannot load.
      </p>
    </div>
  )
}

/**
 * The order of the cases matters. A fault outranks any answer, so an earlier healthy result can't
 * hide a failed reading. Age comes next, so an old "healthy" isn't reported as passed. Only then
 * does a missing answer mean that the first check is under way.
 */
function summaryOf(health: ServiceHealth | undefined, fault: unknown, isStale: boolean): string {
  if (fault !== undefined) return 'Status unavailable'
  if (isStale) return 'Snapshot is stale — refresh to check current health'
  if (!health) return 'Checking services…'
  // Any status other than 'healthy' asks for attention, including one added to the contract later.
  return health.status === 'healthy' ? 'Service checks passed' : 'Service check needs attention'
}

/**
 * When stale, each check loses its verdict in both the text and `data-state`, whatever its status
 * was. The time of the check, the durations and the totals stay, since they describe the past
 * reading either way.
 */
function Health({ health, isStale }: { health: ServiceHealth; isStale: boolean }) {
  // `stats` and `version` may be absent, and each has a text of its own for that case; the rest of
  // the answer is shown regardless.
  const { checkedAt, durationMs, checks, stats, version } = health
  return (
    <>
      <p className="small">
        Last checked: <time dateTime={new Date(checkedAt).toISOString()}>{new Date(checkedAt).toLocaleString()}</time>.
        Server checks took {durationMs.toLocaleString()} ms.
      </p>
      <ul className="server-checks">
        {checks.map(({ name, status, durationMs: tookMs }) => (
          <li key={name} data-state={isStale ? 'stale' : status}>
            <h3 className="caps">{name}</h3>
            <strong>{isStale ? 'Stale result' : status === 'healthy' ? 'Available' : 'Check failed'}</strong>
            <span className="small hint">{tookMs.toLocaleString()} ms at last check</span>
          </li>
        ))}
      </ul>
      <p className="small hint max-w-200">
        Account authentication passed for this request. Asset health checks a bundled image; database health checks the
        aggregate queries below.
      </p>
      {stats ? <Totals stats={stats} /> : <p>Usage totals are unavailable because the database check failed.</p>}
      <Disclosure variant="inline" summary="Running release" bodyClassName="small">
        <p>Cloudflare Worker version: {version?.id ?? 'Not available in this environment'}</p>
        {version?.createdAt && <p>Version created: {new Date(version.createdAt).toLocaleString()}</p>}
      </Disclosure>
    </>
  )
}

/**
 * Pairs each key of the totals with its label, in the order shown. `as const` keeps the keys as
 * literal types, so `stats[key]` is checked against `ServiceTotals`, and a renamed field fails to
 * compile here. A new total appears only once it is listed.
 */
const totals = [
  ['accounts', 'Total accounts'],
  ['active5m', 'Members active · 5 min'],
  ['active24h', 'Members active · 24 hr'],
  ['sharedCampaigns', 'Shared campaigns'],
  ['savedMemberships', 'Saved memberships'],
  ['cloudBackups', 'Cloud backups'],
  ['characterProfiles', 'Character profiles'],
  ['pushDevices', 'Web push devices'],
  ['moderation24h', 'Moderation actions · 24 hr'],
] as const

/**
 * Expects complete totals: each listed key is formatted without a fallback, so the caller has to
 * deal with absent ones. Of the three lines on notifications only web push depends on the answer;
 * the other two are fixed text.
 */
function Totals({ stats }: { stats: ServiceTotals }) {
  return (
    <>
      <dl className="lines server-totals">
        {totals.map(([key, label]) => (
          <FactRow key={key} label={label} className="figure">
            {stats[key].toLocaleString()}
          </FactRow>
        ))}
      </dl>
      <p className="small hint max-w-200">
        Activity is approximate, based on signed-in account check-ins; it includes this administrator. Campaign totals
        include all stored shared rooms. Devices are unique web push endpoints, not confirmed deliveries.
      </p>
      <div>
        <h3 className="caps">Notification readiness</h3>
        <ul className="small">
          <li>
            Web push:{' '}
            {stats.pushConfigured ? 'server keys configured; delivery not tested' : 'keys not initialized yet'}.
          </li>
          <li>Email delivery: not enabled.</li>
          <li>Native Android push: not integrated.</li>
        </ul>
      </div>
    </>
  )
}
