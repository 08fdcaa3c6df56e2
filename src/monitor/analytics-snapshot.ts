/*
 * Turns an analytics snapshot into titled groups of labelled text. A fixed table sets the order,
 * the labels and which totals are money; `analyticsSnapshotIsValid` checks the snapshot's own
 * fields, then looks up each metric of that table, and returns the finished groups, not a yes or
 * no. Metrics that the table doesn't list are passed over silently.
 */
import type { GameAnalyticsSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'

/** By title; each metric has its label, and `copper` where it is money. */
const analyticsMetricGroups: readonly [string, readonly (readonly [key: string, label: string, unit?: 'copper'])[]][] =
  [
    [
      'Recorded finances',
      [
        ['spentCopper', 'Purchase and outgoing payment spending', 'copper'],
        ['purchaseCopper', 'Purchase spending', 'copper'],
        ['paymentCopper', 'Outgoing payment spending', 'copper'],
        ['salesCopper', 'Sale proceeds', 'copper'],
        ['loanCopper', 'Loan proceeds', 'copper'],
        ['debtCopper', 'Current principal and interest owed', 'copper'],
        ['purchaseCount', 'Purchases'],
        ['paymentCount', 'Outgoing payments'],
        ['saleCount', 'Sales'],
        ['transactionCount', 'Recorded non-transfer transactions'],
        ['unclassifiedCount', 'Unclassified transactions'],
      ],
    ],
    [
      'Current campaign assets',
      [
        ['playerCharacters', 'Player characters'],
        ['npcCharacters', 'NPC characters'],
        ['partyFunds', 'Party fund wallets'],
        ['inventoryQuantity', 'Inventory quantity, including properties'],
        ['inventoryValueCopper', 'Recorded inventory value', 'copper'],
      ],
    ],
    [
      'Session and downtime records',
      [
        ['sessions', 'Recorded sessions'],
        ['completedSessions', 'Completed sessions'],
        ['appliedDowntimeDays', 'Approved and applied downtime days'],
      ],
    ],
  ]

interface AnalyticsGroup {
  title: string
  /**
   * `value` is finished text, so sums have to be made from the snapshot itself.
   */
  metrics: { key: string; label: string; value: string }[]
}

/** The totals as they are shown. One wrong value refuses all of them: the others would look complete. */
export function analyticsSnapshotIsValid(snapshot: GameAnalyticsSnapshot): AnalyticsGroup[] {
  // A safe integer can still be no date: dates end at 8.64e15 milliseconds, safe integers only
  // near 9.007e15, so 8.7e15 passes the one check and fails the other. No shared campaigns at all
  // is a valid answer.
  const { version, scope, asOf, sharedCampaigns } = snapshot
  must(
    version === 1 &&
      scope === 'current-shared-campaigns' &&
      Number.isSafeInteger(asOf) &&
      asOf > 0 &&
      !Number.isNaN(new Date(asOf).getTime()) &&
      Number.isSafeInteger(sharedCampaigns) &&
      sharedCampaigns >= 0,
    'This analytics snapshot is unavailable or uses an unsupported format.',
  )
  // The wider type admits that a total, or the whole object, may be missing, so that this ends in
  // the refusal below and not in a type error.
  const metrics: Partial<Record<string, number>> | undefined = snapshot.metrics
  return analyticsMetricGroups.map(([title, rows]) => ({
    title,
    metrics: rows.map(([key, label, unit]) => {
      // Zero and negative totals pass; what is missing, fractional or too large to be exact does
      // not.
      const value = metrics?.[key]
      must(
        value !== undefined && Number.isSafeInteger(value),
        'This analytics snapshot contains an unavailable or inexact total.',
      )
      // Plain counts follow the locale of the runtime: 12345 reads 12,345 in American English.
      return { key, label, value: unit === 'copper' ? formatCopper(value) : value.toLocaleString() }
    }),
  }))
}
