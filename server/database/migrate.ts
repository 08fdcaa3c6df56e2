import { createHash } from 'node:crypto'
import { type Kysely, sql } from 'kysely'
import { DEFAULT_MIGRATION_TABLE, type Migration, Migrator } from 'kysely/migration'
import { SettingFault } from '../settings.ts'
import type { MigratorOf } from './half-update.ts'
import * as accountCharacters from './migrations/account-characters.ts'
import * as accounts from './migrations/accounts.ts'
import * as characterRolls from './migrations/character-rolls.ts'
import * as encounters from './migrations/encounters.ts'
import * as encounterSaves from './migrations/encounter-saves.ts'
import * as endedSessions from './migrations/ended-sessions.ts'
import * as goneRecords from './migrations/gone-records.ts'
import * as mapAssets from './migrations/map-assets.ts'
import * as mapPings from './migrations/map-pings.ts'
import * as readMarks from './migrations/read-marks.ts'
import * as roomImages from './migrations/room-images.ts'
import * as rooms from './migrations/rooms.ts'
import * as accountCopies from './migrations/account-copies.ts'
import * as bugReports from './migrations/bug-reports.ts'
import * as staff from './migrations/staff.ts'
import * as community from './migrations/community.ts'
import * as monitor from './migrations/monitor.ts'
import * as boundedTables from './migrations/bounded-tables.ts'
import * as testRooms from './migrations/test-rooms.ts'
import * as closedBytes from './migrations/closed-bytes.ts'
import * as interruptedTurns from './migrations/interrupted-turns.ts'
import * as hiddenFights from './migrations/hidden-fights.ts'

/** Every change of the database, by name: they run in this order, each once. Names never change. */
const migrations: Record<string, Migration> = {
  '001-accounts': accounts,
  '002-rooms': rooms,
  '003-character-rolls': characterRolls,
  '004-gone-records': goneRecords,
  '005-room-images': roomImages,
  '006-ended-sessions': endedSessions,
  '007-map-assets': mapAssets,
  '008-account-characters': accountCharacters,
  '009-encounters': encounters,
  '010-test-rooms': testRooms,
  '011-account-copies': accountCopies,
  '012-bug-reports': bugReports,
  '013-staff': staff,
  '014-community': community,
  '015-monitor': monitor,
  '016-encounter-saves': encounterSaves,
  '017-map-pings': mapPings,
  '018-bounded-tables': boundedTables,
  '019-closed-bytes': closedBytes,
  '020-interrupted-turns': interruptedTurns,
  '021-hidden-fights': hiddenFights,
  '022-read-marks': readMarks,
}

/** Brings the database up to date before the server answers anybody. */
export async function migrateDatabase<S>(db: Kysely<S>, all: Record<string, Migration> = migrations): Promise<void> {
  const migratorOf: MigratorOf = (some) => new Migrator({ db: some, provider: { getMigrations: async () => all } })
  const { error } = await migratorOf(db).migrateToLatest()
  if (!error) return
  // Even their list may be what could not be made.
  const names = sql<{ name: string }>`select "name" from ${sql.table(DEFAULT_MIGRATION_TABLE)}`
  const { rows: done } = await names.execute(db).catch(() => ({ rows: [] }))
  if (done.some(({ name }) => !(name in all)))
    throw new SettingFault(
      'A later version of Coinreckoner has changed this data. Start that version again, or restore the backup from before the update.',
    )
  const { removeHalfUpdate } = await import('./half-update.ts')
  if (!(await removeHalfUpdate(db, migratorOf))) throw error
  const again = await migratorOf(db).migrateToLatest()
  if (again.error) throw again.error
}

/**
 * Tells this data from any other, for devices whose seats are in it: from when it was made, which stays when its secret is
 * lost or an earlier copy is restored.
 */
export async function readDataName<S>(db: Kysely<S>): Promise<string> {
  const first = sql<{
    timestamp: string
  }>`select min("timestamp") as "timestamp" from ${sql.table(DEFAULT_MIGRATION_TABLE)}`
  const { rows } = await first.execute(db)
  return createHash('sha256').update(String(rows[0]?.timestamp)).digest('base64url').slice(0, 16)
}
