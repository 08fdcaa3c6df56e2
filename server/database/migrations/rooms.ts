/*
 * Creates the tables in the order that their references need: room before seat and membership,
 * seat before seatDraft and unsentTurn. Membership also refers to user, which must be there
 * already. The campaign's code ties most of the tables together, often without a foreign key, and
 * revisions tell how recent a row is. No column has a default, so an insert must give every value
 * that can't be null.
 */
import type { Kysely } from 'kysely'

/** Shared campaigns: who sits at each table, what was done there, and the campaign itself record by record. */
export async function up(db: Kysely<unknown>): Promise<void> {
  // A second insert at the same place fails, so servers that start together can't each leave a
  // fingerprint of their own there.
  await db.schema
    .createTable('serverSecret')
    .addColumn('place', 'integer', (column) => column.primaryKey())
    .addColumn('fingerprint', 'text', (column) => column.notNull())
    .execute()

  // The seat in turnSeatId is not a foreign key: seats refer to their room, so the room has to be
  // written first, before any seat exists.
  await db.schema
    .createTable('room')
    .addColumn('code', 'text', (column) => column.primaryKey())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('campaignName', 'text', (column) => column.notNull())
    .addColumn('live', 'integer', (column) => column.notNull())
    .addColumn('viewOnly', 'integer', (column) => column.notNull())
    .addColumn('closed', 'integer', (column) => column.notNull())
    .addColumn('encounterActive', 'integer', (column) => column.notNull())
    .addColumn('turn', 'integer', (column) => column.notNull())
    .addColumn('turnSeatId', 'text', (column) => column.notNull())
    .addColumn('sessionId', 'text', (column) => column.notNull())
    .addColumn('playSession', 'text', (column) => column.notNull())
    .addColumn('playedSince', 'integer', (column) => column.notNull())
    .addColumn('origin', 'text', (column) => column.notNull())
    .addColumn('bytes', 'integer', (column) => column.notNull())
    .addColumn('cleanedAt', 'integer', (column) => column.notNull())
    .execute()

  // Here userId has no foreign key, unlike in membership, so deleting an account neither removes
  // the seat nor empties the column. The place isn't unique either: the database accepts two seats
  // of one room with the same number.
  await db.schema
    .createTable('seat')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('code', 'text', (column) => column.notNull().references('room.code'))
    .addColumn('place', 'integer', (column) => column.notNull())
    .addColumn('role', 'text', (column) => column.notNull())
    .addColumn('name', 'text', (column) => column.notNull())
    .addColumn('purseId', 'text', (column) => column.notNull())
    .addColumn('allowParty', 'integer', (column) => column.notNull())
    .addColumn('userId', 'text')
    .addColumn('status', 'text', (column) => column.notNull())
    .addColumn('version', 'integer', (column) => column.notNull())
    .addColumn('invited', 'integer', (column) => column.notNull())
    .addColumn('called', 'integer', (column) => column.notNull())
    .addColumn('since', 'bigint', (column) => column.notNull())
    .execute()
  await db.schema.createIndex('seat_code_idx').on('seat').column('code').execute()
  await db.schema.createIndex('seat_userId_idx').on('seat').column('userId').execute()

  // The seat is the key, so it has one draft at most, and a newer one must replace it. The code
  // repeats what the seat's row says, which lets a room's drafts be found without a join.
  await db.schema
    .createTable('seatDraft')
    .addColumn('seatId', 'text', (column) => column.primaryKey().references('seat.id'))
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('commands', 'text', (column) => column.notNull())
    .execute()
  await db.schema.createIndex('seatDraft_code_idx').on('seatDraft').column('code').execute()
  // These rows have ids of their own, so several turns of one seat can wait here side by side,
  // told apart by takenAt.
  await db.schema
    .createTable('unsentTurn')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('seatId', 'text', (column) => column.notNull().references('seat.id'))
    .addColumn('takenAt', 'bigint', (column) => column.notNull())
    .addColumn('commands', 'text', (column) => column.notNull())
    .execute()
  await db.schema.createIndex('unsentTurn_seatId_idx').on('unsentTurn').column('seatId').execute()

  // A batch that is sent again meets the row of its first time, and the hash can tell whether it
  // still has the same content.
  await db.schema
    .createTable('batchReceipt')
    .addColumn('seatId', 'text', (column) => column.notNull())
    .addColumn('batchId', 'text', (column) => column.notNull())
    .addColumn('hash', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('batchReceipt_pk', ['seatId', 'batchId'])
    .execute()
  // Command ids are unique within a campaign, not within a seat: if two seats send the same id,
  // the second insert fails, and seatId tells whose the first was.
  await db.schema
    .createTable('commandReceipt')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('commandId', 'text', (column) => column.notNull())
    .addColumn('seatId', 'text', (column) => column.notNull())
    .addColumn('hash', 'text', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addPrimaryKeyConstraint('commandReceipt_pk', ['code', 'commandId'])
    .execute()
  // The key begins with the code and doesn't help to find one seat's receipts. Here they lie in
  // order of revision, so those up to 40, say, are one range.
  await db.schema
    .createIndex('commandReceipt_seatId_revision_idx')
    .on('commandReceipt')
    .columns(['seatId', 'revision'])
    .execute()

  // The store is part of the key, so two stores of a campaign may use the same id.
  await db.schema
    .createTable('campaignRecord')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('store', 'text', (column) => column.notNull())
    .addColumn('id', 'text', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('body', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('campaignRecord_pk', ['code', 'store', 'id'])
    .execute()
  // Finds what changed in a campaign after a given revision: for 12, the rows with that code from
  // 13 on, without reading the others.
  await db.schema
    .createIndex('campaignRecord_code_revision_idx')
    .on('campaignRecord')
    .columns(['code', 'revision'])
    .execute()
  // The same text under the same hash is kept once for a campaign, however many records name it.
  // Before a row is deleted, no record may need it any longer.
  await db.schema
    .createTable('longText')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('hash', 'text', (column) => column.notNull())
    .addColumn('text', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('longText_pk', ['code', 'hash'])
    .execute()

  // Deleting an account takes its memberships along. The reference to room has no such rule, so
  // where foreign keys are enforced, a room's memberships must go before the room.
  await db.schema
    .createTable('membership')
    .addColumn('userId', 'text', (column) => column.notNull().references('user.id').onDelete('cascade'))
    .addColumn('code', 'text', (column) => column.notNull().references('room.code'))
    .addColumn('name', 'text', (column) => column.notNull())
    .addColumn('archived', 'integer', (column) => column.notNull())
    .addColumn('updatedAt', 'bigint', (column) => column.notNull())
    .addPrimaryKeyConstraint('membership_pk', ['userId', 'code'])
    .execute()
}
