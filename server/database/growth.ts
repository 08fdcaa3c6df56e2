import { type Kysely, type RawBuilder, sql } from 'kysely'
import { must } from '#model/base/refusal.ts'
import type { Schema } from './schema.ts'

/** An owner has room for so many rows, or for so many bytes in them. What is too much is refused. */
interface Allowance {
  rows: number
  bytes?: number
  /** How large a row is. */
  size?: RawBuilder<number>
  /** What is full, and what to do about it. */
  full: string
}

/** Of each owner the newest rows are kept, by a number that rises: nobody asks for older ones. */
interface Newest {
  newest: number
  by: string
}

const million = 1_000_000

const counted = 'what a network asks for is counted, and this is forgotten with time'
const single = 'one for each account or room'
const ofStaff = 'only the staff and the server itself write it'
const daily = 'an account writes a few a day'

/**
 * What keeps each table from growing without end: one free account must neither fill the disk nor make a process read more
 * than it has memory for. The type check asks here for every new table; a sentence says what else bounds one.
 */
export const growth = {
  user: counted,
  session: counted,
  requestCount: counted,
  wrongGuess: counted,
  account: single,
  recoveryKey: single,
  memberProfile: single,
  deskShortcuts: single,
  communityProfile: single,
  communityReport: daily,
  bugReport: daily,
  bugReportUpdate: ofStaff,
  moderation: ofStaff,

  savedCharacter: {
    rows: 50,
    bytes: 8 * million,
    size: sql`octet_length("portrait")`,
    full: 'Your library has space for 50 characters with 8 MB of portraits. Delete one first, or choose smaller portraits.',
  },
  accountCharacter: { rows: 100, full: 'Your account has space for 100 character sheets.' },
  accountChange: { newest: 1000, by: 'revision' },
  accountRoll: { newest: 100_000, by: 'seq' },
  characterImport: {
    rows: 50,
    full: 'Fifty characters wait for this campaign’s DM already. Ask again when some of them are decided; nothing was changed.',
    newest: 100,
    by: 'createdAt',
  },
  encounter: {
    // Years of evenings with a few fights each.
    rows: 1000,
    bytes: 200 * million,
    size: sql`octet_length("body")`,
    full: 'There is no space left for encounters here. Delete old ones first: what they gave stays with those who received it.',
  },
  encounterRoll: { newest: 100_000, by: 'seq' },
  encounterSave: { newest: 1000, by: 'revision' },

  accountCopy: {
    rows: 300,
    full: 'Your account has space for 300 backups. Delete some that you no longer need, then try again; nothing was changed.',
  },
  accountCopyPart: 'the campaigns and copies of an account have room for 9 GB: rooms/store/space-of-account.ts',
  accountCopyMedia: 'with its copy',
  restoredRoom: 'with its room',

  room: 'an account hosts two, and all its campaigns and copies have room for 9 GB: rooms/store/space-of-account.ts',
  membership: 'with its room',
  seat: 'those that were left are forgotten: rooms/forget-seats.ts',
  seatDraft: {
    rows: 10_000,
    bytes: 24 * million,
    size: sql`octet_length("commands")`,
    full: 'Too much waits in this campaign for the end of turns. End your turn first, or ask the others to end theirs; nothing was changed.',
  },
  unsentTurn: 'a seat or an account keeps the newest: rooms/unsent-turns.ts',
  unsentCommand: 'with its turn',
  batchReceipt: { newest: 100_000, by: 'revision' },
  commandReceipt: { newest: 100_000, by: 'revision' },
  campaignRecord: 'a campaign has a limit: rooms/store/changed-campaign.ts',
  longText: 'with its campaign',
  roomImage: {
    rows: 10_000,
    bytes: 500 * million,
    size: sql`octet_length("text")`,
    full: 'The map pictures of this campaign are too large for the server. Those that you replaced make space in some minutes; nothing was changed.',
  },
  mapAsset: {
    rows: 20_000,
    // A hundred maps of the largest size, and as much again for what players see.
    bytes: 4000 * million,
    size: sql`"bytes" + octet_length("manifest")`,
    full: 'The maps of this campaign are too large for the server. Remove some that you no longer need, then try again.',
  },
  mapAssetPart: 'a file has as many as it was announced with',
  mapPing: 'a few for each seat, and for seconds',
  readMarks: 'one for each seat, of limited length',
  endedSession: 'a campaign has a limit for them: rooms/store/ended-sessions.ts',
  rollCount: single,
  characterRoll: { newest: 500_000, by: 'seq' },
  roomTotals: single,
  sessionMoney: 'with its ended session',

  serverSecret: ofStaff,
  siteSettings: ofStaff,
  monitorCounter: ofStaff,
  monitorMinute: ofStaff,
  monitorCheck: ofStaff,
  monitorProblem: ofStaff,
  monitorEntry: ofStaff,
  monitorLog: ofStaff,
  monitorRetirement: ofStaff,
  monitorSettings: ofStaff,
  monitorTaskEvent: ofStaff,
  monitorReport: ofStaff,
  widgetSession: ofStaff,
} as const satisfies Record<keyof Schema, Allowance | Newest | string>

type Growth = typeof growth
type TablesWith<Bound> = { [Table in keyof Growth]: Growth[Table] extends Bound ? Table : never }[keyof Growth]

/** The column that names whose rows they are, and who that is. */
type Owner = Readonly<Record<string, string>>

function rowsOf(owner: Owner): RawBuilder<boolean> {
  const isIts = Object.entries(owner).map(([column, value]) => sql`${sql.ref(column)} = ${value}`)
  return sql`${sql.join(isIts, sql` and `)}`
}

interface Addition {
  /** How many rows, and how large they are together. */
  rows?: number
  bytes?: number
  /** The row that the new one takes the place of. */
  besides?: Owner
}

/** Refuses new rows where their owner has no room for them. */
export async function assertSpace(
  db: Kysely<Schema>,
  table: TablesWith<{ rows: number }>,
  owner: Owner,
  { rows: newRows = 1, bytes: newBytes = 0, besides = {} }: Addition = {},
): Promise<void> {
  const { rows, bytes = Infinity, size = sql`0`, full }: Allowance = growth[table]
  const isOther = Object.entries(besides).map(([column, value]) => sql`and ${sql.ref(column)} <> ${value}`)
  const found = await sql<{ count: number | string; total: number | string | null }>`
    select count(*) as "count", sum(${size}) as "total" from ${sql.table(table)}
    where ${rowsOf(owner)} ${sql.join(isOther, sql` `)}`.execute(db)
  const { count = 0, total = 0 } = found.rows[0] ?? {}
  must(Number(count) + newRows <= rows && Number(total) + newBytes <= bytes, full)
}

/** Counting costs more than a row that stays a while longer. */
const oftenEnough = 1 / 200

/** Deletes what an owner has of a table beyond the newest rows, now and then. */
export async function forgetOldest(
  db: Kysely<Schema>,
  table: TablesWith<{ newest: number }>,
  owner: Owner,
): Promise<void> {
  if (Math.random() > oftenEnough) return
  const { newest, by }: Newest = growth[table]
  const [name, isIts, place] = [sql.table(table), rowsOf(owner), sql.ref(by)]
  await sql`delete from ${name} where ${isIts} and ${place} <= (
    select ${place} from ${name} where ${isIts} order by ${place} desc limit 1 offset ${newest})`.execute(db)
}

/** The first rows of a list that go together into so many bytes: one at least, however large it is. */
export function firstThatFit<Row extends { bytes: number }>(rows: readonly Row[], most: number): Row[] {
  let total = 0
  const end = rows.findIndex(({ bytes }) => (total += Number(bytes)) > most)
  return rows.slice(0, end < 0 ? rows.length : Math.max(1, end))
}
