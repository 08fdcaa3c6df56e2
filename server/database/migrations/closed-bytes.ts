import { type Kysely, sql } from 'kysely'

/**
 * What closed campaigns take on the disk is known from now on: nobody has to look through them again. Of those that are
 * open, the sizes of files and pictures are read without the rows themselves.
 */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .alterTable('room')
    .addColumn('closedBytes', 'bigint', (column) => column.notNull().defaultTo(0))
    .execute()
  await db.schema.createIndex('mapAsset_code_bytes_idx').on('mapAsset').columns(['code', 'bytes']).execute()
  await sql`create index "roomImage_code_length_idx" on "roomImage" ("code", (octet_length("text")))`.execute(db)
  await sql`update "room" set "closedBytes" = "bytes"
    + coalesce((select sum("bytes") from "mapAsset" where "code" = "room"."code"), 0)
    + coalesce((select sum(octet_length("text")) from "roomImage" where "code" = "room"."code"), 0)
    + coalesce((select sum(octet_length("text")) from "longText" where "code" = "room"."code"), 0)
    + coalesce((select sum(octet_length("packed")) from "endedSession" where "code" = "room"."code"), 0)
    where "closed" = 1 and "bytes" > 0`.execute(db)
}
