/*
 * Builds four tables in an order set by their references, then widens one that exists.
 * accountCharacter comes first because accountChange, accountRoll and characterImport all point to
 * it; user and room have to be there before any of this runs. Deleting a user row takes the
 * characters along, and each character takes its rows in the other three tables.
 */
import type { Kysely } from 'kysely'

/** Characters that people keep with their accounts, their rolls, and the requests to bring one into a campaign. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('accountCharacter')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('userId', 'text', (column) => column.notNull().references('user.id').onDelete('cascade'))
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('purseId', 'text', (column) => column.notNull())
    .addColumn('rolls', 'integer', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .addColumn('name', 'text', (column) => column.notNull())
    // The last one: lists read only what stands before it.
    .addColumn('sheet', 'text', (column) => column.notNull())
    .execute()
  // A foreign key brings no index of its own. Without this one, listing a user's characters or
  // cascading from a deleted user would scan the whole table.
  await db.schema.createIndex('accountCharacter_userId_idx').on('accountCharacter').column('userId').execute()

  // The key pair admits one row per character and request, so a second insert for the same request
  // fails instead of recording another revision.
  await db.schema
    .createTable('accountChange')
    .addColumn('characterId', 'text', (column) =>
      column.notNull().references('accountCharacter.id').onDelete('cascade'),
    )
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addPrimaryKeyConstraint('accountChange_pk', ['characterId', 'requestKey'])
    .execute()

  // Two rules hold here: a number is used once per character, and so is a request key. If request
  // "a" is stored as seq 4, it can't be stored again as seq 5, but another character may use both.
  await db.schema
    .createTable('accountRoll')
    .addColumn('characterId', 'text', (column) =>
      column.notNull().references('accountCharacter.id').onDelete('cascade'),
    )
    .addColumn('seq', 'integer', (column) => column.notNull())
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addColumn('roll', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('accountRoll_pk', ['characterId', 'seq'])
    .addUniqueConstraint('accountRoll_request_key', ['characterId', 'requestKey'])
    .execute()

  // The reference to room has no delete action, unlike the one to the character: a room can't be
  // deleted while an import still names it.
  await db.schema
    .createTable('characterImport')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('characterId', 'text', (column) =>
      column.notNull().references('accountCharacter.id').onDelete('cascade'),
    )
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addColumn('code', 'text', (column) => column.notNull().references('room.code'))
    .addColumn('purseId', 'text', (column) => column.notNull())
    .addColumn('targetRevision', 'integer', (column) => column.notNull())
    .addColumn('status', 'text', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .addUniqueConstraint('characterImport_request_key', ['characterId', 'requestKey'])
    .execute()
  await db.schema.createIndex('characterImport_code_idx').on('characterImport').column('code').execute()

  // Rooms that exist already need a value for a column that can't be null; the default gives each
  // of them 1.
  await db.schema
    .alterTable('room')
    .addColumn('manualRolls', 'integer', (column) => column.notNull().defaultTo(1))
    .execute()
}
