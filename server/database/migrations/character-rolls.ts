/*
 * Stores rolls per campaign code, with a separate row in rollCount that holds one number for each
 * code. Rolls are numbered across the whole campaign, not per purse.
 */
import type { Kysely } from 'kysely'

/** What was rolled from characters' sheets in shared campaigns. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('rollCount')
    .addColumn('code', 'text', (column) => column.primaryKey().references('room.code'))
    .addColumn('rolls', 'integer', (column) => column.notNull())
    .execute()
  await db.schema
    .createTable('characterRoll')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('seq', 'integer', (column) => column.notNull())
    .addColumn('purseId', 'text', (column) => column.notNull())
    .addColumn('seatId', 'text', (column) => column.notNull())
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addColumn('roll', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('characterRoll_pk', ['code', 'seq'])
    .addUniqueConstraint('characterRoll_request_key', ['code', 'purseId', 'seatId', 'requestKey'])
    .execute()
  // The primary key orders by seq within a campaign. If purse A has seq 1 and 3 and purse B has 2,
  // this index reads A's two rolls in order without touching B's.
  await db.schema
    .createIndex('characterRoll_purseId_seq_idx')
    .on('characterRoll')
    .columns(['code', 'purseId', 'seq'])
    .execute()
}
