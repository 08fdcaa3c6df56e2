/*
 * Shows how much of each plan allowance is used, as a bar with a mark for how far the billing
 * cycle has run. usageGauges reduces the metrics to one percentage or a reason for its absence,
 * and GaugeReading draws either. A metric that can't be read keeps its row, so it isn't mistaken
 * for one at 0%.
 */
import type { CSSProperties } from 'react'
import type { OwnerMonitorSnapshot, UsageMetric } from '#contract/accounts/monitor-snapshot.ts'
import { formatShare } from '../monitor-text.ts'

type Usage = OwnerMonitorSnapshot['usage']

/**
 * percent and unavailable can both be undefined: a metric may be ready and still have no share.
 * GaugeReading then says 'no reading'.
 */
interface Gauge extends Pick<UsageMetric, 'key' | 'label' | 'level'> {
  percent: number | undefined
  /** Why there is no reading. */
  unavailable: string | undefined
}

function usageGauges(usage: Usage): Gauge[] {
  if (usage?.state !== 'ready' || !usage.data) return []
  return usage.data.metrics.map(({ key, label, level, state, unit, current, month, errorCode }) => {
    const isReady = state === 'ready'
    // Metrics in bytes are read from current, all others from their figure for the month.
    const share = unit === 'bytes' ? current : month
    // The last ?? in percent turns null into undefined, the one value GaugeReading tests for. A
    // percent of 0 passes through as a real reading.
    return {
      key,
      label,
      level,
      percent: (isReady ? share?.percent : undefined) ?? undefined,
      unavailable: isReady ? undefined : (errorCode ?? 'unavailable'),
    }
  })
}

/**
 * Keeps bar and mark inside the track: 130 is drawn at 100 and −5 at 0. The written share isn't
 * clamped, so overuse can still be read.
 */
const withinBar = (percent: number) => Math.min(100, Math.max(0, percent))

export function UsageGauges({ usage }: { usage: Usage }) {
  const gauges = usageGauges(usage)
  if (gauges.length === 0) return <p className="monitor-calm">Plan usage unavailable; details below.</p>
  // Without it, both the marks and the note that explains them are left out. The storage gauge
  // never gets a mark, even when it is known.
  const elapsed = usage?.data?.windows?.month?.elapsedPercent
  return (
    <>
      <ul>
        {gauges.map((gauge) => (
          <li key={gauge.key} className="monitor-gauge" data-level={gauge.level}>
            <span>{gauge.label}</span>
            <GaugeReading gauge={gauge} elapsed={gauge.key === 'd1StorageBytes' ? undefined : elapsed} />
          </li>
        ))}
      </ul>
      {elapsed !== undefined && (
        <p className="small hint">
          The line marks {formatShare(elapsed)} of the billing cycle elapsed; 80% or more of an allowance turns amber.
        </p>
      )}
    </>
  )
}

function GaugeReading({ gauge, elapsed }: { gauge: Gauge; elapsed: number | undefined }) {
  const { label, percent, unavailable } = gauge
  // Tests for undefined, not for falsehood, so 0% still draws a meter.
  if (percent === undefined) return <span className="hint">Unavailable ({unavailable ?? 'no reading'})</span>
  const share = formatShare(percent)
  return (
    <>
      <span
        className="monitor-gauge-bar"
        role="meter"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.min(100, Math.round(percent))}
        aria-label={`${label} ${share} used`}
        style={{ '--at': `${withinBar(percent)}%` } as CSSProperties}
      >
        {elapsed !== undefined && <b style={{ left: `${withinBar(elapsed)}%` }} />}
      </span>
      <strong>{share}</strong>
    </>
  )
}
