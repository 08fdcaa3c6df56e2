/*
 * Lays out the readings of one snapshot: the main figures, the service checks, five titled parts
 * and a note on how to read them. Each source can be missing by itself, so a part falls back to
 * its own sentence or to figures without a value while the others go on showing theirs. Figures
 * pass through formatFigure, which is given undefined for what isn't known, so that a gap is not
 * shown as a nought. The ids of the parts are the targets of links into the monitor.
 */
import type { ReactNode } from 'react'
import type { OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { androidRelease } from '#site/site-settings.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { Changing } from './changing.tsx'
import { DevelopmentActivity } from './development-activity.tsx'
import { formatFigure } from './monitor-text.ts'
import { PlanUsage } from './plan-usage.tsx'
import { SourceAge } from './source-age.tsx'

interface FieldDetailsProps {
  data: OwnerMonitorSnapshot
  /**
   * The one moment from which the ages in all parts are reckoned.
   */
  now: number
}

/** Every reading of the service, after what is most pressing. */
export function FieldDetails({ data, now }: FieldDetailsProps) {
  const { health, analytics, traffic, usage, development, release } = data
  // Null becomes undefined, the one form of absence that Changing and Figures accept. With no
  // stats, `stats?.accounts` is undefined and the row shows a dash rather than 0.
  const stats = health.stats ?? undefined
  // Missing as long as the analytics have no data; the whole analytics part then gives way to one
  // sentence.
  const metrics = analytics.data?.metrics
  // The four figures at the top light up when they change; those in the parts below don't. The age
  // under the game analytics is reckoned from `asOf`, the moment the figures describe, while that
  // of the traffic comes from its own reading. Without release data the whole
  // `release.data?.commit.slice(0, 7)` is undefined, so the line says 'unavailable' instead of
  // failing on the missing commit.
  return (
    <>
      <dl className="monitor-figures">
        {(
          [
            ['Active accounts · 5m', stats?.active5m],
            ['Active accounts · 24h', stats?.active24h],
            ['Accounts', stats?.accounts],
            ['Stored campaigns', stats?.sharedCampaigns],
          ] as const
        ).map(([label, value]) => (
          <FactRow key={label} label={label}>
            <Changing value={value}>{formatFigure(value)}</Changing>
          </FactRow>
        ))}
      </dl>
      <ul className="monitor-checks small">
        {health.checks.map(({ name, status, durationMs }) => {
          // Anything but 'healthy' counts as not well, and its duration is then withheld: the time
          // a failed check took would look like a good result.
          const isWell = status === 'healthy'
          return (
            <li key={name}>
              <i data-ok={isWell} />
              {name} · {isWell ? `${durationMs} ms` : 'unavailable'}
            </li>
          )
        })}
      </ul>
      <div className="monitor-parts">
        <Part id="field-app-stats" title="App statistics">
          <Figures
            rows={[
              ['Cloud backups', stats?.cloudBackups],
              ['Character profiles', stats?.characterProfiles],
              ['Saved memberships', stats?.savedMemberships],
              ['Push devices', stats?.pushDevices],
            ]}
          />
        </Part>
        <Part id="field-game-analytics" title="Game analytics">
          {metrics ? (
            <>
              <Figures
                rows={[
                  ['Recorded sessions', metrics['sessions']],
                  ['Completed sessions', metrics['completedSessions']],
                  ['Player characters', metrics['playerCharacters']],
                  ['Transactions', metrics['transactionCount']],
                ]}
              />
              <p className="small hint">
                Current shared campaigns · <SourceAge reading={{ checkedAt: analytics.data?.asOf }} now={now} />
              </p>
            </>
          ) : (
            <p>Game analytics unavailable</p>
          )}
        </Part>
        <Part id="field-traffic" title="Cloudflare traffic" tag="24 hours">
          {traffic.data ? (
            <>
              <Figures
                rows={[
                  ['Worker requests', traffic.data.requests],
                  ['Worker errors', traffic.data.errors],
                ]}
              />
              <p className="small hint">
                Cloudflare sampled analytics · <SourceAge reading={traffic} now={now} />
              </p>
            </>
          ) : (
            <p>
              {traffic.state === 'not-connected'
                ? 'Not connected · A read-only Cloudflare analytics connection is needed.'
                : 'Unavailable · Cloudflare did not return a current reading.'}
            </p>
          )}
        </Part>
        <Part id="field-usage" title="Cloudflare plan usage" tag="Workers Paid allowance">
          <PlanUsage usage={usage} now={now} />
        </Part>
        <Part id="field-development" title="Development & deployments">
          <DevelopmentActivity development={development} now={now} />
        </Part>
      </div>
      <p className="small hint">
        Serving website {release.data?.commit.slice(0, 7) ?? 'unavailable'}
        {androidRelease && ` · Android ${androidRelease.version}`}
      </p>
      <Disclosure variant="inline" summary="Reading this monitor" bodyClassName="grid gap-2 max-w-200 small">
        <p>
          Account activity means signed-in check-ins, including staff, not concurrent players or guest presence. Stored
          campaigns are not necessarily active sessions. Game analytics counts accepted records in current shared
          campaigns, excluding test rooms, local saves and private backups; it is not a count of unique people or play
          time.
        </p>
        <p>
          Provider readings are cached for up to five minutes. GitHub activity covers the latest{' '}
          {development.data?.scannedRuns ?? 100} workflow runs, up to 100 open changes and the 20 most recently updated
          closed changes; local development, unsubmitted work and the development chat are not visible. While a workflow
          runs, GitHub readings refresh about every minute. Deployment workflow results are separate from the website
          version serving this request. Service checks cover the database and website assets, not global uptime.
        </p>
        <p>
          Cloudflare Worker: {health.version?.id ?? 'Version metadata unavailable'}. Android is the published download
          version; this website update does not install a phone widget.
        </p>
      </Disclosure>
    </>
  )
}

/**
 * A titled section that a link can lead to. The id must begin with 'field-', because
 * useSoughtReading in the field monitor follows no other ids to a part; with another prefix the
 * link would open the page and not scroll.
 */
function Part({ id, title, tag, children }: { id: string; title: string; tag?: string; children: ReactNode }) {
  // The title's id is derived from the section's, 'field-traffic' giving 'field-traffic-title', so
  // ids that are unique for the parts stay unique for their titles. The tag stands inside the
  // heading and is therefore part of the section's name.
  return (
    <section id={id} aria-labelledby={`${id}-title`}>
      <h3 id={`${id}-title`} className="caps">
        {title}
        {tag && <span className="badge">{tag}</span>}
      </h3>
      {children}
    </section>
  )
}

/**
 * Rows are keyed by their label, so two rows of one list can't share a label. An undefined value
 * keeps its row: the reader sees that the figure exists but isn't known.
 */
function Figures({ rows }: { rows: readonly (readonly [label: string, value: number | undefined])[] }) {
  return (
    <dl className="lines small">
      {rows.map(([label, value]) => (
        <FactRow key={label} label={label} className="figure">
          {formatFigure(value)}
        </FactRow>
      ))}
    </dl>
  )
}
