/*
 * Shows how far the hosting plan's allowances are used, or why no reading can be shown.
 * `PlanUsage` decides between the two, then hands the metrics to `UsageMeters`, which turns each
 * into rows with `usageCells`. Failure is handled at two levels: the whole reading may be missing,
 * or one metric may be unavailable while the others still show their figures.
 */
import type {
  OwnerMonitorSnapshot,
  PlanUsage as PlanUsageData,
  UsageMetric,
} from '#contract/accounts/monitor-snapshot.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { formatShare, formatUsageAmount, monitorMinutesAgo, ordinal } from './monitor-text.ts'

type Usage = OwnerMonitorSnapshot['usage']

/**
 * Goes from the most specific reason to the general one. A code without a sentence of its own is
 * quoted, as in "(E5)"; with no code the brackets are left out too.
 */
export function usageUnavailableText(usage: Usage): string {
  if (!usage) return 'Not provided by this server version.'
  const { state, errorCode } = usage
  if (state === 'not-connected') return 'Not connected · a read-only Cloudflare analytics connection is needed.'
  if (errorCode === 'NOT_COLLECTED') return 'Unavailable · the first hourly reading has not been collected yet.'
  if (errorCode === 'STALE_READING') return 'Unavailable · the last hourly reading is more than two hours old.'
  return `Unavailable · Cloudflare did not return a usage reading${errorCode ? ` (${errorCode})` : ''}.`
}

/** How much of the hosting plan is used. */
export function PlanUsage({ usage, now }: { usage: Usage; now: number }) {
  // A reading marked ready but without data is treated as unavailable as well.
  if (usage?.state !== 'ready' || !usage.data) return <strong>{usageUnavailableText(usage)}</strong>
  const { windows, allowancesVerifiedOn } = usage.data
  // The month's window may be absent: the label then reads "the month", the renewal day is left
  // out and the elapsed share becomes a dash.
  const { label = 'the month', elapsedPercent, renewalDay, basis } = windows?.month ?? {}
  // The label continues a sentence here, so its first letter is lowered; "Month to date" would
  // become "month to date".
  const phrase = label.charAt(0).toLowerCase() + label.slice(1)
  const cycle = basis === 'billing-cycle' ? 'billing cycle' : 'month'
  const age = usage.checkedAt ? `checked ${monitorMinutesAgo(usage.checkedAt, now)}` : 'check time unavailable'
  return (
    <>
      <UsageMeters data={usage.data} />
      <p className="small hint">
        Account-wide, UTC. Included usage resets on your Cloudflare billing renewal day
        {renewalDay !== undefined && ` (the ${ordinal(renewalDay)} of each month)`}. Today and 7 days compare with the
        monthly allowance divided by the days in this billing cycle (daily share) and seven daily shares (weekly share);{' '}
        {phrase} compares with the full allowance, {formatShare(elapsedPercent)} of the {cycle} has elapsed. Allowances
        verified {allowancesVerifiedOn} · {age} · collected hourly
      </p>
    </>
  )
}

function UsageMeters({ data: { metrics, windows } }: { data: PlanUsageData }) {
  return (
    <div className="monitor-usage">
      {metrics.map((metric) => {
        const { key, label, level, state, errorCode } = metric
        // Any level but 'ok' gets the mark, which makes the warning readable without colour.
        const isPressing = level !== 'ok'
        return (
          <section key={key} aria-label={label}>
            <h4 className="small" data-level={level}>
              {isPressing && '! '}
              {label}
            </h4>
            {state === 'ready' ? (
              <dl className="lines small">
                {usageCells(metric, windows?.month?.label).map(([window, amount, share]) => (
                  <FactRow key={window} label={window} className="figure">
                    {amount} ({share})
                  </FactRow>
                ))}
              </dl>
            ) : (
              <p className="small hint">Unavailable ({errorCode ?? 'unavailable'}); not counted as zero.</p>
            )}
          </section>
        )
      })}
    </div>
  )
}

/** What is stored counts as it is; everything else within a day, a week and a month. */
function usageCells(metric: UsageMetric, monthLabel = 'Month'): [window: string, amount: string, share: string][] {
  // Windows and their figures may be absent. An absent one gives a dash for amount and share, so a
  // gap isn't mistaken for no use.
  const { unit, current, allowance, day, week, month, monthlyAllowance } = metric
  const amount = (value: number | undefined) => formatUsageAmount(value, unit)
  // Bytes are a level, not a flow, so they get a single row against `allowance`. The other units
  // get three rows, of which only the month names its allowance, from `monthlyAllowance`.
  if (unit === 'bytes')
    return [['Now', amount(current?.value), `${formatShare(current?.percent)} of ${amount(allowance)} included`]]
  return [
    ['Today', amount(day?.value), `${formatShare(day?.percent)} of daily share`],
    ['7 days', amount(week?.value), `${formatShare(week?.percent)} of weekly share`],
    [monthLabel, amount(month?.value), `${formatShare(month?.percent)} of ${amount(monthlyAllowance)}`],
  ]
}
