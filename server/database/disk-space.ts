import { statfsSync } from 'node:fs'
import { dirname } from 'node:path'
import { type Kysely, sql, SqliteAdapter } from 'kysely'
import { HttpRefusal } from '../http-refusal.ts'
import { reportFault } from '../report-fault.ts'
import type { Schema } from './schema.ts'

/*
 * An embedded database on a full disk can't write any more, and every table stops. So what is large isn't taken in while
 * little is left: that is for the small writes of those who play. PostgreSQL has a disk of its own, which we can't see.
 */

const least = 500_000_000
const leastForLog = 100_000_000
/** An evening must end, as long as it can. */
export const leastForSessions = least / 10

/** Refuses something large while the disk is nearly full. Devices keep what waits, and send it again. */
export async function assertDiskSpace(db: Kysely<Schema>, needed = least): Promise<void> {
  if (!(db.getExecutor().adapter instanceof SqliteAdapter)) return
  const { rows } = await sql<{ file: string; unused: number }>`
    select "file", "freelist_count" * "page_size" as "unused"
    from pragma_database_list, pragma_freelist_count, pragma_page_size where "name" = 'main'`.execute(db)
  const { file = '', unused = 0 } = rows[0] ?? {}
  const { bavail, bsize } = statfsSync(dirname(file))
  const free = bavail * bsize
  // The file never gets shorter: what was deleted makes room in it. All that is written still goes through a log beside it.
  if (free + unused >= needed && free >= Math.min(needed, leastForLog)) return
  // People may not know whom to tell.
  reportFault('Something large was refused', Object.assign(new Error('Little room is left'), { code: 'ENOSPC' }))
  throw new HttpRefusal(
    429,
    'This server’s disk is nearly full, so it takes in nothing large for now. Try again later, or tell whoever runs it; nothing was changed.',
  )
}
