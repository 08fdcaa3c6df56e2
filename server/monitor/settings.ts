/*
 * Keeps the monitor’s settings as JSON in a single row, and falls back to the defaults as a whole
 * when that row is absent or its content no longer passes the schema.
 */
import type { Kysely } from 'kysely'
import { type MonitorSettings, monitorSettingsInput } from '#contract/accounts/monitor-journal.ts'
import type { Schema } from '../database/schema.ts'
import { minute } from './traffic.ts'

const atFirst: MonitorSettings = {
  timezone: 'UTC',
  reportTime: '07:00',
  heartbeatMs: 15 * minute,
  progressMs: 30 * minute,
  deviceFreshMs: 60 * minute,
}

export async function readMonitorSettings(db: Kysely<Schema>): Promise<MonitorSettings> {
  // Without a row “null” is parsed, which leads to the defaults. Text that is no JSON would throw.
  const saved = await db.selectFrom('monitorSettings').select('settings').executeTakeFirst()
  // Whoever updates Node.js gets other time zones: one that is gone must not stop everything.
  const read = monitorSettingsInput.safeParse(JSON.parse(saved?.settings ?? 'null'))
  return read.success ? read.data : atFirst
}

export async function saveMonitorSettings(db: Kysely<Schema>, given: MonitorSettings): Promise<MonitorSettings> {
  const settings = JSON.stringify(given)
  // The place is fixed, so saving again overwrites the same row.
  await db
    .insertInto('monitorSettings')
    .values({ place: 1, settings })
    .onConflict((conflict) => conflict.column('place').doUpdateSet({ settings }))
    .execute()
  return given
}
