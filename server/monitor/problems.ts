/*
 * Keeps the history of components’ problems: a row in monitorProblem is open while its resolvedAt
 * is null, and monitorCheck holds when each component last succeeded. After a check,
 * rememberComponents compares the components with the open rows and begins, follows or ends a
 * problem; beginnings and ends also go into the log. What it returns is handed to diagnosticOf,
 * which joins it with the fresh check, while readResolved reads the rows that were closed.
 */
import { randomUUID } from 'node:crypto'
import type { Kysely } from 'kysely'
import type { MonitorDiagnostic, ResolvedDiagnostics } from '#contract/accounts/monitor-snapshot.ts'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import type { Schema } from '../database/schema.ts'
import type { Component } from './components.ts'
import { writeEntry } from './journal.ts'
import type { BuiltinLog } from './logs.ts'

type Problem = Schema['monitorProblem']

const day = 24 * 60 * 60_000
const shownResolved = 20

/** The log that tells when a component’s problem began. */
const logOf: Partial<Record<string, BuiltinLog>> = { Requests: 'performance', 'Shared storage': 'room-storage' }

/**
 * The sources that begin can write to: its default and both values of logOf. A new value there
 * doesn’t appear here by itself.
 */
export const faultLogs: readonly BuiltinLog[] = ['diagnostics', 'performance', 'room-storage']

/** What is remembered of a component: since when it has a problem, and when it last had none. */
interface Remembered {
  /**
   * Undefined while no problem is open.
   */
  startedAt?: number
  succeededAt?: number
}

/** Remembers which problems began and which are over, whoever looked; gives what is known of each component. */
export async function rememberComponents(
  change: Kysely<Schema>,
  components: readonly Component[],
  now: number,
): Promise<Map<string, Remembered>> {
  // Who only couldn't look has learnt nothing.
  const looked = components.filter(({ isUnmeasured, fault }) => !isUnmeasured && !fault?.isUnknown)
  const well = looked.filter(({ fault }) => !fault)
  // An insert without any rows would not be valid SQL.
  if (well.length > 0)
    await change
      .insertInto('monitorCheck')
      .values(well.map(({ name }) => ({ component: name, succeededAt: now })))
      .onConflict((conflict) => conflict.column('component').doUpdateSet({ succeededAt: now }))
      .execute()
  const open = await change.selectFrom('monitorProblem').selectAll().where('resolvedAt', 'is', null).execute()
  for (const component of looked) {
    const known = open.find((problem) => problem.component === component.name)
    if (component.fault && !known) await begin(change, component, now)
    else if (component.fault && known) await follow(change, known, component)
    else if (known) await end(change, known, now)
  }
  const succeeded = await change.selectFrom('monitorCheck').selectAll().execute()
  // Read again, since the loop has opened and closed rows. Components that weren’t looked at are
  // found here too, with the problem and the success they had before.
  const lasting = await change.selectFrom('monitorProblem').selectAll().where('resolvedAt', 'is', null).execute()
  return new Map(
    components.map(({ name }) => [
      name,
      {
        startedAt: lasting.find(({ component }) => component === name)?.startedAt,
        succeededAt: succeeded.find(({ component }) => component === name)?.succeededAt,
      },
    ]),
  )
}

/**
 * The texts as they are stored: a symptom “No answer” with the brief “timeout” becomes “No answer
 * (timeout)”. As follow compares this joined text, a new brief alone counts as a change.
 */
function textsOf({ fault }: Component) {
  const { severity = 'info', symptom = '', brief, impact = '', action = '' } = fault ?? {}
  return { severity, symptom: redactMonitorText(brief ? `${symptom} (${brief})` : symptom), impact, action }
}

async function begin(change: Kysely<Schema>, component: Component, now: number): Promise<void> {
  const problem: Problem = {
    id: `problem-${randomUUID()}`,
    component: component.name,
    ...textsOf(component),
    startedAt: now,
    resolvedAt: null,
  }
  // On a conflict nothing is inserted and no row comes back, which is how the slower server learns
  // that it must not write a log entry.
  const added = await change
    .insertInto('monitorProblem')
    .values(problem)
    .onConflict((conflict) => conflict.doNothing())
    .returning('id')
    .executeTakeFirst()
  // Another server was faster.
  if (!added) return
  const source = logOf[component.name] ?? 'diagnostics'
  const summary = `${component.name}: ${problem.symptom}`
  // The entry shares the problem’s id, and end adds “-end” to it, so both entries of a problem can
  // be told from its row.
  await writeEntry(change, { id: problem.id, source, observedAt: now, outcome: problem.severity, summary }, now)
}

/** A problem may get worse, and is the same one still. */
async function follow(change: Kysely<Schema>, known: Problem, component: Component): Promise<void> {
  const texts = textsOf(component)
  // A change of impact or action alone is not written. The start stays as it was in either case,
  // so the duration runs on.
  if (known.severity === texts.severity && known.symptom === texts.symptom) return
  await change.updateTable('monitorProblem').set(texts).where('id', '=', known.id).execute()
}

async function end(change: Kysely<Schema>, { id, component, startedAt }: Problem, now: number): Promise<void> {
  // The row must still be open at the moment of the update. Of two servers that see the recovery,
  // only the one that gets the id back writes the entry.
  const ended = await change
    .updateTable('monitorProblem')
    .set({ resolvedAt: now })
    .where('id', '=', id)
    .where('resolvedAt', 'is', null)
    .returning('id')
    .executeTakeFirst()
  if (!ended) return
  // Rounded to the nearest minute: 29 seconds give 0 and read as “less than a minute”, 90 seconds
  // give 2.
  const minutes = Math.round((now - startedAt) / 60_000)
  const summary = `${component}: it works again, after ${minutes === 0 ? 'less than a minute' : `${minutes} min`}.`
  const entry = { id: `${id}-end`, source: 'recovery', observedAt: now, outcome: 'recovered', summary }
  await writeEntry(change, entry, now)
}

/** What ended within a day, the latest first. */
export async function readResolved(db: Kysely<Schema>, now: number): Promise<ResolvedDiagnostics> {
  // Open problems drop out by themselves, as a comparison with null is never true in SQL. The
  // count and the list both build on this query, so the total includes what the limit cuts off.
  const recent = db.selectFrom('monitorProblem').where('resolvedAt', '>', now - day)
  const { total } = await recent.select(({ fn }) => fn.countAll<number>().as('total')).executeTakeFirstOrThrow()
  // The id settles the order of problems that ended at the same moment.
  const rows = await recent.selectAll().orderBy('resolvedAt', 'desc').orderBy('id').limit(shownResolved).execute()
  const items = rows.map(({ component, severity, symptom, impact, startedAt, resolvedAt }) => {
    const times = { startedAt, resolvedAt: resolvedAt ?? now, durationMs: (resolvedAt ?? now) - startedAt }
    return { component, severity, symptom, impact, resolution: 'recovered' as const, ...times }
  })
  return { state: 'ready', items, total, complete: true }
}

/** A component as the owner reads of it. */
export function diagnosticOf(component: Component, remembered: Remembered | undefined, now: number): MonitorDiagnostic {
  const { name, required, checkedAt, fault, isUnmeasured } = component
  const common = {
    component: name,
    required,
    latestCheckAt: checkedAt,
    lastSuccessAt: fault ? remembered?.succeededAt : checkedAt,
    coverageLimit: false,
    confirmedFailure: false,
  }
  // This comes before the question of a fault, so that a component nobody measured is never shown
  // as healthy. It gets no times either.
  if (isUnmeasured)
    return {
      component: name,
      required,
      severity: 'info',
      color: 'yellow',
      state: 'Not measured',
      coverageLimit: true,
      confirmedFailure: false,
      symptom: 'This server doesn’t measure it.',
    }
  if (!fault) return { ...common, color: 'green', state: 'healthy', symptom: 'It works.' }
  const { severity, symptom, brief, impact, action, errorCode, lastAt, isUnknown } = fault
  // Without a remembered start, as when the records couldn’t be read, the problem counts from this
  // check. A start ahead of this server’s clock gives a duration of 0, not a negative one.
  const startedAt = remembered?.startedAt ?? checkedAt
  return {
    ...common,
    severity,
    color: severity === 'critical' ? 'red' : 'yellow',
    state: isUnknown ? 'unverified' : severity === 'critical' ? 'failed' : 'warning',
    confirmedFailure: severity === 'critical',
    symptom,
    brief,
    impact,
    action,
    errorCode,
    lastAt,
    firstOccurredAt: startedAt,
    durationMs: Math.max(0, now - startedAt),
  }
}
