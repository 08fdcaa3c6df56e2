/*
 * Takes stock of the service at each half hour of the clock and writes it to the journal.
 * `collect` looks whether the entry is there, lets `check` measure, then reads the collection
 * before and the traffic, and writes all of it as one entry. Servers that come at the same time
 * make the same id for it, and whoever finds it written stops. The one that wrote it goes on to
 * `tellOfCampaigns`, which adds entries of its own where a sentence has changed.
 */
import type { Kysely } from 'kysely'
import type { MeasurementComparison, SourceFreshness } from '#contract/accounts/monitor-journal.ts'
import type { ServiceTotals } from '#contract/accounts/monitor-snapshot.ts'
import type { Database } from '../database/connect.ts'
import type { Schema } from '../database/schema.ts'
import { hostedCampaigns } from '../rooms/memberships.ts'
import type { Checked, Component } from './components.ts'
import { collectionId, readCollection, writeEntry } from './journal.ts'
import { overallOf } from './overall.ts'
import { askInTime } from './patience.ts'
import { rememberComponents } from './problems.ts'
import { halfHour, minute, readTraffic } from './traffic.ts'

/** All servers have added what they counted by then. */
const countingTime = minute

/** Who comes later than this tells nothing of that time any more: it stays a gap. */
const latest = 6 * minute

const day = 24 * 60 * minute

/** Writes down how the service is, once for each half hour of the clock, whichever server comes first. */
export async function collect(database: Database, check: () => Promise<Checked>, now: () => number): Promise<void> {
  const began = now()
  const scheduledAt = began - (began % halfHour)
  // For the collection of 10:00 this lets through calls from 10:01 to 10:06. Calls outside that
  // time do nothing, so `collect` has to be called more often than these five minutes are long.
  if (began - scheduledAt < countingTime || began - scheduledAt > latest) return
  const id = `${collectionId}${new Date(scheduledAt).toISOString()}`
  const isThere = await askInTime(database, (db) =>
    db.selectFrom('monitorEntry').select('id').where('id', '=', id).executeTakeFirst(),
  )
  // This spares a needless `check`, but doesn't decide who writes: two servers may both get past
  // it while neither has written. What `writeEntry` gives back decides that.
  if (isThere) return
  const checked = await check()
  const overall = overallOf(checked)
  await askInTime(database, async (change) => {
    const collectedAt = now()
    // In this order as in every snapshot, or two servers might wait for each other.
    await rememberComponents(change, checked.components, collectedAt)
    const previous = await readCollection(change, scheduledAt)
    // The half hour that ended at the scheduled time: for 10:00, what was counted from 9:30 on.
    const traffic = await readTraffic(change, scheduledAt - halfHour, scheduledAt)
    // What could not be counted stays undefined here and becomes null in `compare`. A zero would
    // look like a measured fall.
    const values: Values = {
      accounts: checked.totals?.accounts,
      activeAccounts: checked.totals?.active24h,
      campaigns: checked.totals?.sharedCampaigns,
      copies: checked.totals?.cloudBackups,
      requests: traffic?.requests,
      errors: traffic?.errors,
    }
    const known = await writeEntry(
      change,
      {
        id,
        source: 'monitoring',
        observedAt: scheduledAt,
        outcome: overall.status,
        coverage: true,
        summary:
          `${overall.label}. ${overall.status === 'healthy' ? '' : overall.reason} ${inWords(checked.totals, traffic)}`
            .replace(/ +/g, ' ')
            .trim(),
        sources: Object.fromEntries(checked.components.map((component) => [component.name, freshnessOf(component)])),
        comparisons: compare(values, previous, scheduledAt),
      },
      collectedAt,
    )
    // Another server was faster, and told the rest as well.
    if (known) return
    await tellOfCampaigns(change, scheduledAt, checked.totals, collectedAt)
  })
}

function freshnessOf({ checkedAt, fault, isUnmeasured }: Component): SourceFreshness {
  if (isUnmeasured) return { state: 'not measured' }
  // The order matters: a critical fault that is also unknown is "unverified", not "failed", as
  // nobody could tell.
  const state = !fault ? 'ready' : fault.isUnknown ? 'unverified' : fault.severity === 'critical' ? 'failed' : 'warning'
  return { state, checkedAt, ...(fault?.errorCode && { errorCode: fault.errorCode }) }
}

function inWords(totals: ServiceTotals | null, traffic: { requests: number; errors: number } | undefined): string {
  const stored = totals
    ? `Accounts: ${totals.accounts}, of which ${totals.active24h} were active within a day. Stored campaigns: ${totals.sharedCampaigns}.`
    : 'Accounts and campaigns could not be counted.'
  const answered = traffic
    ? `Requests in the last half hour: ${traffic.requests}, of which ${traffic.errors} failed.`
    : 'No server counted requests in the last half hour.'
  return `${stored} ${answered}`
}

/**
 * The keys are stored with each comparison, and the next collection finds its previous value by
 * them. Under a changed key, the first collection afterwards has nothing to compare with.
 */
const measures = {
  accounts: { label: 'Accounts', kind: 'total', unit: 'accounts' },
  activeAccounts: { label: 'Active accounts', kind: 'activity', unit: 'accounts', windowMs: day },
  campaigns: { label: 'Stored campaigns', kind: 'total', unit: 'campaigns' },
  copies: { label: 'Cloud backups', kind: 'total', unit: 'backups' },
  requests: { label: 'Requests', kind: 'activity', unit: 'requests', windowMs: halfHour },
  errors: { label: 'Errors', kind: 'activity', unit: 'requests', windowMs: halfHour },
} as const

/**
 * Made from `measures`, so a measure added there doesn't compile until `collect` gives it a value.
 */
type Values = { [Key in keyof typeof measures]: number | undefined }

/** Each value beside that of the collection before. */
function compare(
  values: Values,
  before: { observedAt: number; comparisons?: MeasurementComparison[] } | undefined,
  scheduledAt: number,
): MeasurementComparison[] {
  // Exactly one half hour apart is as it should be. At 10:00, a collection before that is from
  // 9:00 means that the one of 9:30 is missing.
  const missed = before && scheduledAt - before.observedAt > halfHour
  return Object.entries(measures).map(([key, measure]) => {
    const current = values[key as keyof Values] ?? null
    const previous = before?.comparisons?.find((comparison) => comparison.key === key)?.current ?? null
    const change = current === null || previous === null ? null : current - previous
    // From 40 to 50 the change is 10, which is 25 percent. From 0 to 5 the change is 5 but there
    // is no percentage, as nothing can be divided by zero.
    const percent = change === null || !previous ? null : (change / previous) * 100
    // The first reason that applies is told. Missing collections come last: the difference is
    // still worked out then, but spans more than one half hour.
    const reason = !before
      ? 'This is the first collection.'
      : previous === null
        ? 'The collection before has no value.'
        : current === null
          ? 'It could not be measured.'
          : missed && 'Collections in between are missing.'
    return { key, ...measure, previous, current, change, percent, ...(reason && { reason }) }
  })
}

/** Two logs that tell only what changed since they last told of it. */
async function tellOfCampaigns(change: Kysely<Schema>, scheduledAt: number, totals: ServiceTotals | null, now: number) {
  // Without totals nothing is told, so a count that failed doesn't pass for a change.
  if (!totals) return
  // Gives one row for each member who leads at least `hostedCampaigns` open campaigns, so the
  // number of rows is the number of members. Test setups and the owner don't count.
  const hosts = await change
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .innerJoin('user', 'user.id', 'seat.userId')
    .select('user.id')
    .where('seat.role', '=', 'dm')
    .where('room.closed', '=', 0)
    .where('room.testSetup', '=', '')
    .where('user.role', '!=', 'owner')
    .groupBy('user.id')
    .having(({ fn }) => fn.countAll(), '>=', hostedCampaigns)
    .execute()
  // The sentences themselves are compared with the last ones told. Anything in them that differs
  // each time, such as a clock time, would make an entry at every collection.
  const told = {
    multiplayer: `Stored shared campaigns: ${totals.sharedCampaigns}.`,
    'campaign-limit': `Members who may host no further campaign: ${hosts.length}.`,
  }
  for (const [source, summary] of Object.entries(told)) {
    const last = await change
      .selectFrom('monitorEntry')
      .select('summary')
      .where('source', '=', source)
      .orderBy('observedAt', 'desc')
      .limit(1)
      .executeTakeFirst()
    // Where a source has no entry yet, `last` is undefined, which equals no sentence, so the first
    // one is written.
    if (last?.summary === summary) continue
    const id = `${source}-${new Date(scheduledAt).toISOString()}`
    await writeEntry(change, { id, source, observedAt: scheduledAt, outcome: 'changed', summary }, now)
  }
}
