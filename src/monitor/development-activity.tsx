/*
 * Draws the development part of the monitor from one reading: active workflows, open changes, the
 * latest deployment and, when the reading has them, recent events. Without data it gives one
 * sentence and no counts, so a missing reading can't pass for a quiet one. Lists are cut short for
 * display, while the counts come from the full lists. The caller's `now` is handed down, so the
 * ages are all reckoned from one moment.
 */
import type { DevelopmentEvent, OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { countOf } from '#model/base/text.ts'
import { sourceRepository } from '#site/site-settings.ts'
import { monitorMinutesAgo } from './monitor-text.ts'
import { OutsideLink } from './outside-link.tsx'
import { SourceAge } from './source-age.tsx'

interface DevelopmentActivityProps {
  development: OwnerMonitorSnapshot['development']
  now: number
}

/**
 * Makes identifiers readable: 'timed_out' is shown as 'timed out'.
 */
const spaced = (text: string) => text.replaceAll('_', ' ')

/** What is being worked on, as the sources' host tells it. */
export function DevelopmentActivity({ development, now }: DevelopmentActivityProps) {
  const { data, state } = development
  if (!data) {
    // Without data, any state other than 'not-connected' reads as unavailable.
    const why = state === 'not-connected' ? 'Not connected' : 'Unavailable'
    return <p>{why} · Development activity cannot be confirmed.</p>
  }
  const { active, openPulls, latestDeployment, events } = data
  // Three workflows are listed; from the fourth on a link leads to the rest, if a repository is
  // set. Exactly 100 open changes are printed as '100+', because the reading stops there and the
  // true number may be higher; 99 is printed as it is. A deployment that has no conclusion shows
  // its status instead.
  return (
    <div className="monitor-activity">
      <div>
        <p>
          {active.length === 0 && 'No active workflows in recent activity'}
          {active.length > 0 && `${countOf(active.length, 'active workflow')} in recent activity`}
        </p>
        <ul>
          {active.slice(0, 3).map(({ id, name, url, branch, commit, status }) => (
            <li key={id}>
              <OutsideLink className="monitor-line" href={url}>
                <strong>{name}</strong>
                <small className="hint">
                  {branch}
                  {commit && ` · ${commit.slice(0, 7)}`}
                </small>
                <span>{spaced(status)}</span>
              </OutsideLink>
            </li>
          ))}
        </ul>
        {active.length > 3 && sourceRepository && (
          <OutsideLink className="link" href={`${sourceRepository}/actions`}>
            View all workflow activity
          </OutsideLink>
        )}
        <p>
          {countOf(openPulls.length === 100 ? '100+' : openPulls.length, 'open change')} ·{' '}
          <SourceAge reading={development} now={now} />
        </p>
        <ul>
          {openPulls.slice(0, 2).map(({ number, title, url, draft }) => (
            <li key={number}>
              <OutsideLink className="monitor-line" href={url}>
                #{number} {title}
                {draft && ' · draft'}
              </OutsideLink>
            </li>
          ))}
        </ul>
        {latestDeployment && (
          <OutsideLink className="monitor-line" href={latestDeployment.url}>
            <strong>Latest website deployment {latestDeployment.commit.slice(0, 7)}</strong>
            <span>
              {spaced(latestDeployment.conclusion || latestDeployment.status)}
              {latestDeployment.unaudited && ' · live, unaudited'}
            </span>
          </OutsideLink>
        )}
      </div>
      {events && <RecentActivity events={events} now={now} />}
    </div>
  )
}

/**
 * 'active' and 'attention' share a mark, so the word is what tells them apart.
 */
const eventStates = {
  ok: ['✓', 'Succeeded'],
  active: ['!', 'In progress'],
  attention: ['!', 'Needs attention'],
  fail: ['✕', 'Failed'],
} as const

/**
 * An empty list keeps its heading and says so in a sentence; a reading without events doesn't get
 * here at all.
 */
function RecentActivity({ events, now }: { events: readonly DevelopmentEvent[]; now: number }) {
  return (
    <div>
      <h4 id="field-activity" className="caps hint">
        Recent GitHub activity
      </h4>
      {events.length === 0 && <p>No recent workflow runs or pull request changes.</p>}
      <ol>
        {events.map(({ id, state, url, text, title, kind, at }) => {
          // The symbol is hidden from screen readers, which get the word instead.
          const [symbol, word] = eventStates[state]
          return (
            <li key={id} data-state={state}>
              <OutsideLink className="monitor-line" href={url}>
                <span className="monitor-event-mark">
                  <span aria-hidden>{symbol}</span>
                  <span className="read-aloud">{word}:</span>
                </span>
                <span>
                  {text}
                  {title && kind.startsWith('pr-') && ` · ${title}`}
                </span>
                <small className="hint">{monitorMinutesAgo(at, now)}</small>
              </OutsideLink>
            </li>
          )
        })}
      </ol>
    </div>
  )
}
