/*
 * Puts together the owner’s monitor from three sources: the checks handed in, the records in the
 * database and a file beside the website. Records and file are read at the same time, each with a
 * limit, and a failure of either only leaves gaps. The verdicts on the components come from the
 * checks alone, so they are there even when the database isn’t.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OwnerMonitorSnapshot, ResolvedDiagnostics, TrafficSeries } from '#contract/accounts/monitor-snapshot.ts'
import { isRecord } from '#model/base/is-record.ts'
import type { Database } from '../database/connect.ts'
import { releaseIdentityPath } from '../pages.ts'
import { reportFault } from '../report-fault.ts'
import { readAnalytics } from '../staff/count-rooms.ts'
import type { Checked } from './components.ts'
import { nextNumber, readCollection, readHistory } from './journal.ts'
import { healthOf, overallOf } from './overall.ts'
import { askInTime, patience, within } from './patience.ts'
import { diagnosticOf, readResolved, rememberComponents } from './problems.ts'
import { readReports } from './reports.ts'
import { readMonitorSettings } from './settings.ts'
import { readDevelopment } from './tasks.ts'
import { readSeries } from './traffic.ts'

const shownEntries = 5

/**
 * Takes the place of both the series and the resolved problems; the intersection has the compiler
 * check that it fits either.
 */
const unavailable = { state: 'unavailable', errorCode: 'TIMEOUT' } as const satisfies TrafficSeries &
  ResolvedDiagnostics

/** Everything that the owner's monitor shows, also when the database can't tell its part of it. */
export async function readSnapshot(
  database: Database,
  account: { name: string; email: string },
  checked: Checked,
  website: string,
  now: number,
): Promise<OwnerMonitorSnapshot> {
  // Neither of the two rejects: the first has its own catch, and readRelease catches inside.
  // Otherwise one failure would lose the whole snapshot.
  const [kept, release] = await Promise.all([
    readKept(database, checked, now).catch((error: unknown) => {
      reportFault('The monitor’s records could not be read', error)
      return undefined
    }),
    readRelease(website),
  ])
  // Without records the time serves as the number of the snapshot, and diagnosticOf has to do
  // without what was remembered.
  const { remembered, ...records } = kept ?? {
    snapshotId: now,
    remembered: undefined,
    series: unavailable,
    recentlyResolved: unavailable,
  }
  const notConnected = { state: 'not-connected', data: null } as const
  // The records are spread last on purpose: analytics that were read replace the unavailable ones
  // given here.
  return {
    schemaVersion: 2,
    checkedAt: now,
    account: { name: account.name, email: account.email },
    overall: overallOf(checked),
    health: healthOf(checked, now),
    analytics: { state: 'unavailable', errorCode: 'NOT_COLLECTED', data: null },
    traffic: notConnected,
    usage: notConnected,
    development: notConnected,
    diagnostics: checked.components.map((component) => diagnosticOf(component, remembered?.get(component.name), now)),
    release,
    devices: [],
    ...records,
  }
}

/**
 * Missing totals are taken as the sign that the database has already failed to answer. The result
 * is then the same as after an error, but nothing is reported.
 */
async function readKept(database: Database, { components, totals }: Checked, now: number) {
  // The embedded database has one connection: it would hang again, and the page not wait for both.
  if (database.type === 'sqlite' && !totals) return undefined
  // All these steps share one transaction and one time limit. If one throws, the number and what
  // was remembered are undone as well.
  return askInTime(database, async (db) => {
    // Servers agree on the order of their snapshots, whatever their clocks say.
    const snapshotId = await nextNumber(db, 'snapshot', now)
    // This comes before the reads below, so that a problem which begins or ends with this check
    // already shows among the entries and the resolved ones.
    const remembered = await rememberComponents(db, components, now)
    const settings = await readMonitorSettings(db)
    const { entries } = await readHistory(db, { q: '', source: '' })
    const latest = await readCollection(db)
    const [report] = await readReports(db, { most: 1 })
    // Without a collection or a report its field is left out altogether, as spreading undefined
    // adds nothing.
    return {
      snapshotId,
      remembered,
      settings,
      series: await readSeries(db, now),
      recentlyResolved: await readResolved(db, now),
      developmentStatus: await readDevelopment(db, settings, now),
      recentEntries: entries.slice(0, shownEntries),
      analytics: { state: 'ready' as const, checkedAt: now, data: await readAnalytics(db) },
      ...(latest && {
        monitoring: {
          outcome: latest.outcome ?? '',
          summary: latest.summary,
          scheduledAt: latest.observedAt,
          collectedAt: latest.collectedAt,
        },
      }),
      ...(report && {
        dailyReport: { summary: report.summary, timezone: report.timezone, generatedAt: report.generatedAt },
      }),
    }
  })
}

/** The sources that this website was built from; the build leaves the file out when nobody could get them. */
async function readRelease(website: string): Promise<OwnerMonitorSnapshot['release']> {
  try {
    const identity: unknown = JSON.parse(await within(patience, readFile(join(website, releaseIdentityPath), 'utf8')))
    // The content may be any JSON. Only a text counts as a commit, and anything else gives null.
    const commit = isRecord(identity) && identity.commit
    return { data: typeof commit === 'string' ? { commit } : null }
  } catch {
    // A file that is missing, too slow or malformed gives the same answer, without a report.
    return { data: null }
  }
}
