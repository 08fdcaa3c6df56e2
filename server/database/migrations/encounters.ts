/*
 * Creates encounters and, after them, the rolls that refer to them. An encounter can point to a
 * user, to a room, or to both, and the table itself demands neither. Deleting the user removes the
 * encounter and with it the rolls; a room can't be deleted while an encounter names it.
 */
import type { Kysely } from 'kysely'

/** Encounters that accounts keep for themselves or for the campaigns that they run, and what was rolled in them. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('encounter')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('userId', 'text', (column) => column.references('user.id').onDelete('cascade'))
    .addColumn('code', 'text', (column) => column.references('room.code'))
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('status', 'text', (column) => column.notNull())
    .addColumn('updatedAt', 'bigint', (column) => column.notNull())
    .addColumn('name', 'text', (column) => column.notNull())
    .addColumn('award', 'text', (column) => column.notNull())
    // The last one: lists read only what stands before it.
    .addColumn('body', 'text', (column) => column.notNull())
    .execute()
  await db.schema.createIndex('encounter_userId_idx').on('encounter').column('userId').execute()
  // With code first, it serves both a campaign's whole list and the part of it in one status, but
  // not a search by status alone.
  await db.schema.createIndex('encounter_code_status_idx').on('encounter').columns(['code', 'status']).execute()

  // seq counts within one encounter. The unique request key makes a repeated request fail on
  // insert even when it comes with a new seq.
  await db.schema
    .createTable('encounterRoll')
    .addColumn('encounterId', 'text', (column) => column.notNull().references('encounter.id').onDelete('cascade'))
    .addColumn('seq', 'integer', (column) => column.notNull())
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addColumn('roll', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('encounterRoll_pk', ['encounterId', 'seq'])
    .addUniqueConstraint('encounterRoll_request_key', ['encounterId', 'requestKey'])
    .execute()
}
