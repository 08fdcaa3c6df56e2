/*
 * Lists the problems that have ended, each folded into an Issue with its times and a button to
 * copy it. The answer is sifted in order: no object, then one that isn't ready, then a ready one
 * whose list may be empty. Only a ready one can claim that nothing ended. A footnote tells what
 * the list leaves out.
 */
import type { OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { CopyDiagnosticsButton } from '../copy-diagnostics-button.tsx'
import { resolvedCopyText } from '../diagnostic-text.ts'
import { severities } from '../severity.ts'
import { clockTime, Issue, localTime, shortSpan } from './issue.tsx'

interface ResolvedDiagnosticsProps {
  resolved: OwnerMonitorSnapshot['recentlyResolved']
  now: number
}

/** The problems that ended in the last day. */
export function ResolvedDiagnostics({ resolved, now }: ResolvedDiagnosticsProps) {
  if (!resolved) return <p className="monitor-calm">Recovery times need a server update.</p>
  // total leans on items, so it must come after it in this pattern. Where total is absent the rest
  // below comes to 0, and where complete is absent the list is taken as whole.
  const { state, errorCode, items = [], total = items.length, complete = true } = resolved
  // An unready reading stops here, so a failure is never told as a day without problems.
  if (state !== 'ready')
    return <p className="monitor-calm">Recently resolved is unavailable ({errorCode ?? 'unavailable'}).</p>
  // Counted but not listed: 5 items of a total of 8 give '3 more resolved'. A bounded scan gets
  // its own sentence even when this is 0.
  const others = total - items.length
  return (
    <>
      {items.length === 0 && <p className="monitor-calm">No problems ended in the last 24 hours.</p>}
      <ul>
        {items.map((item) => {
          // startedAt is part of the key because the same component may appear more than once.
          // Without a severity the tag reads '✓ OK', which also avoids a lookup with an undefined
          // key.
          const { component, severity, startedAt, resolvedAt, durationMs, symptom, impact, resolution } = item
          return (
            <Issue
              key={`${component} ${startedAt}`}
              mark="over"
              tag={`✓ ${severity ? severities[severity].tag : 'OK'}`}
              component={component}
              when={`${clockTime(startedAt)}–${clockTime(resolvedAt)} · ${shortSpan(durationMs)}`}
            >
              {symptom && <p>{symptom}</p>}
              {impact && <p>{impact}</p>}
              <p className="small hint">
                {resolution === 'retired' ? 'Retired (finished branch)' : 'Recovered'} · started {localTime(startedAt)}{' '}
                · resolved {localTime(resolvedAt)}
              </p>
              <CopyDiagnosticsButton label={component} text={() => resolvedCopyText(item, now)} />
            </Issue>
          )
        })}
      </ul>
      {(others > 0 || !complete) && (
        <p className="small hint">
          {others > 0 && `${others} more resolved in the last 24 hours.`}
          {!complete && ' The scan was bounded, so the list may be incomplete.'}
        </p>
      )}
    </>
  )
}
