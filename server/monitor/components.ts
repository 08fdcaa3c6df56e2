/*
 * Looks at the parts of the service and describes each trouble it finds as a fault with a
 * severity, a symptom, an impact and an action. checkComponents starts the looks together, gives
 * each a limited time, and turns a look that throws into a fault of its own, so one failure
 * doesn't cost the other results. A look that finds nothing wrong gives undefined. Background
 * work, requests and storage are read one after another over one connection, and their three
 * checks wait for that shared reading. The totals are a by-product of the database check.
 */
import { existsSync } from 'node:fs'
import { readFile, statfs } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Kysely } from 'kysely'
import type { MonitorSeverity, ServiceTotals } from '#contract/accounts/monitor-snapshot.ts'
import type { Database } from '../database/connect.ts'
import { growth } from '../database/growth.ts'
import type { Schema } from '../database/schema.ts'
import { reportFault } from '../report-fault.ts'
import { storedRooms } from '../staff/count-rooms.ts'
import { mostCampaignBytes } from '../rooms/store/changed-campaign.ts'
import { collections } from './journal.ts'
import { askInTime, patience, within } from './patience.ts'
import { halfHour, minute, readTraffic } from './traffic.ts'

/** What is wrong with a component. The texts pass through a redaction: they speak of campaigns, never of rooms. */
interface Fault {
  severity: MonitorSeverity
  symptom: string
  /**
   * The measured numbers behind the symptom, such as "3 of 200 in half an hour". For the open
   * rules it is the message of their last failure.
   */
  brief?: string
  impact: string
  action: string
  /**
   * Comes from codeOf when the check itself threw; a fault that was measured has none.
   */
  errorCode?: string
  /** When it last happened, for what isn’t so all the time. */
  lastAt?: number
  /** It couldn’t be looked at, which tells nothing of how it is. */
  isUnknown?: true
}

/**
 * A missing fault means that all is well only where isUnmeasured is missing too.
 */
export interface Component {
  name: string
  required: boolean
  checkedAt: number
  durationMs: number
  fault?: Fault
  /** Nobody measures it here. */
  isUnmeasured?: true
}

/** What the checks look at besides the database. */
export interface Surroundings {
  /** Where the server keeps its data, and where the website’s files are. */
  dataFolder: string
  website: string
  /** When this server last finished cleaning up, and since when it runs. */
  cleanedAt: number
  startedAt: number
  /** How the open rules last answered, if anybody asked. */
  rulesFault?: RulesFault
}

/** When and why the open rules didn't answer. */
export interface RulesFault {
  at: number
  message: string
}

export interface Checked {
  components: Component[]
  totals: ServiceTotals | null
}

/**
 * checkBackground allows twice this time, 20 minutes, before it calls the cleaning late, so a
 * single round that is slow raises nothing.
 */
const betweenCleanings = 10 * minute
/**
 * Reading this one file stands for the whole website; what is in it isn't looked at.
 */
const bundledPicture = 'favicon.svg'

const unmeasured = ['Cloudflare', 'GitHub', 'Android delivery'] as const

/** Looks at every component at once; whatever hangs is given up. */
export async function checkComponents(
  database: Database,
  surroundings: Surroundings,
  now: () => number,
): Promise<Checked> {
  // Set from inside the database check. It stays null unless that count ends before the result is
  // put together.
  let totals: ServiceTotals | null = null
  // One connection for all of these: with each its own, a database that hangs would soon have none left for others.
  const readings = askInTime(database, async (db) => ({
    background: await checkBackground(db, surroundings, now()),
    requests: await checkRequests(db, now()),
    storage: await checkStorage(db),
  }))
  // Times one look and turns its rejection into a fault. Without this, Promise.all below would
  // reject at the first failure and lose what the other checks found.
  const check = async (name: string, required: boolean, look: () => Promise<Fault | undefined>): Promise<Component> => {
    const began = performance.now()
    const fault = await within(patience, look()).catch((error: unknown) => {
      // The whole error goes to the fault report, while the component keeps only its code.
      reportFault(`The monitor could not check: ${name}`, error)
      return { ...unreadable(name), ...codeOf(error) }
    })
    return { name, required, checkedAt: now(), durationMs: Math.round(performance.now() - began), fault }
  }
  // The results keep this order, whichever look ends first. If the shared reading fails, each of
  // the three checks that await it gets a fault of its own, and their durations tell the wait for
  // the whole reading rather than for their part of it.
  const components = await Promise.all([
    check('Database', true, async () => {
      // Counting doubles as the test whether the database answers, so there is no fault to return
      // if it succeeds.
      totals = await askInTime(database, (db) => countTotals(db, now()))
      return undefined
    }),
    check('Website files', true, async () => {
      await readFile(join(surroundings.website, bundledPicture))
      return undefined
    }),
    check('Disk', true, () => checkDisk(surroundings.dataFolder)),
    check('Background work', true, async () => (await readings).background),
    check('Requests', true, async () => (await readings).requests),
    check('Shared storage', true, async () => (await readings).storage),
    check('Reference search', false, async () => checkRules(surroundings)),
  ])
  // What nobody measures is listed after the checks with a duration of 0 and the mark
  // isUnmeasured, because without a fault it would otherwise look healthy.
  return {
    components: [
      ...components,
      ...unmeasured.map((name) => ({
        name,
        required: false,
        checkedAt: now(),
        durationMs: 0,
        isUnmeasured: true as const,
      })),
    ],
    totals,
  }
}

/**
 * Node puts codes such as ENOENT on its errors. An error without such a property, an empty code,
 * or a thrown value that is no Error gives UNKNOWN.
 */
function codeOf(error: unknown): { errorCode: string } {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  return { errorCode: code || 'UNKNOWN' }
}

/** What it means that a component’s check itself failed. */
function unreadable(name: string): Fault {
  // These names must match those that checkComponents passes, letter by letter. A component
  // renamed in one place only would fall through to the general answer at the end.
  if (name === 'Database')
    return {
      severity: 'critical',
      symptom: 'The database doesn’t answer in time, or not at all.',
      impact: 'Accounts and shared campaigns are slow or out of reach.',
      action: 'Look at the database’s log, its disk and what locks its tables.',
    }
  if (name === 'Website files')
    return {
      severity: 'critical',
      symptom: 'A picture of the website can’t be read.',
      impact: 'Visitors may get no pages.',
      action: 'Build the application again, and look whether its folder is there.',
    }
  // Reached by the disk check, for example, when statfs throws. isUnknown tells such a fault apart
  // from one that was measured.
  return {
    severity: 'warning',
    symptom: 'This couldn’t be checked.',
    impact: 'Whether it works isn’t known.',
    action: 'See to the other problems first; this is checked again by itself.',
    isUnknown: true,
  }
}

export async function countTotals(db: Kysely<Schema>, now: number): Promise<ServiceTotals> {
  // PostgreSQL's driver gives a count as a string, whatever the type says, hence Number. The
  // queries must name their count "all".
  const count = async (query: { executeTakeFirstOrThrow(): Promise<{ all: number }> }) =>
    Number((await query.executeTakeFirstOrThrow()).all)
  const all = db.fn.countAll<number>().as('all')
  // The border is excluded: who was last online exactly five minutes ago is no longer active.
  // Whoever counts for 5 minutes also counts for 24 hours.
  const active = (time: number) =>
    db
      .selectFrom('memberProfile')
      .where('lastOnline', '>', now - time)
      .select(all)
  // The inner join leaves out memberships whose room is no longer stored.
  const memberships = db.selectFrom('membership').innerJoin('room', 'room.code', 'membership.code')
  return {
    accounts: await count(db.selectFrom('user').select(all)),
    active5m: await count(active(5 * minute)),
    active24h: await count(active(24 * 60 * minute)),
    sharedCampaigns: await count(storedRooms(db).select(all)),
    savedMemberships: await count(memberships.where('testSetup', '=', '').select(all)),
    cloudBackups: await count(db.selectFrom('accountCopy').where('complete', '=', 1).select(all)),
    characterProfiles: await count(db.selectFrom('savedCharacter').select(all)),
    pushDevices: 0,
    moderation24h: await count(
      db
        .selectFrom('moderation')
        .where('createdAt', '>', now - 24 * 60 * minute)
        .select(all),
    ),
    pushConfigured: false,
  }
}

/**
 * Decimal, as disks are sold, not 1024³.
 */
const gigabyte = 1_000_000_000

/** Servers that are given their secret and a PostgreSQL database keep nothing in a folder of their own, and have none. */
const nearestFolder = (folder: string): string => (existsSync(folder) ? folder : nearestFolder(dirname(folder)))

async function checkDisk(folder: string): Promise<Fault | undefined> {
  // statfs fails for a path that doesn't exist, so the nearest parent that does is measured. The
  // blocks in bavail are those open to ordinary processes; what the file system reserves counts as
  // used.
  const { bavail, blocks, bsize } = await statfs(nearestFolder(folder))
  const free = bavail * bsize
  const share = bavail / blocks
  // Both limits must be kept. With 0.8 GB free of 4 GB the share is 20%, yet the fault is
  // critical; with 50 GB free of 1000 GB it is a warning that reads "50.0 GB free, 5% of the
  // disk".
  if (free >= gigabyte && share >= 0.1) return undefined
  return {
    severity: free < gigabyte ? 'critical' : 'warning',
    symptom: 'The disk with the server’s data is almost full.',
    brief: `${(free / gigabyte).toFixed(1)} GB free, ${Math.floor(share * 100)}% of the disk`,
    impact: 'Once it is full, nothing can be saved.',
    action: 'Make space on the disk, or give the server a larger one.',
  }
}

async function checkBackground(
  db: Kysely<Schema>,
  { cleanedAt, startedAt }: Surroundings,
  now: number,
): Promise<Fault | undefined> {
  const latest = await collections(db).select('observedAt').orderBy('observedAt', 'desc').limit(1).executeTakeFirst()
  // Collecting is late after 62 minutes: with the last collection at 10:00, that is after 11:02,
  // when those of 10:30 and 11:00 are both absent. With no collection at all, the time counts from
  // the start of the server.
  const late = [
    ...(now - cleanedAt > 2 * betweenCleanings ? ['cleaning up'] : []),
    // A server that has just started has nothing to answer for.
    ...(now - Math.max(latest?.observedAt ?? 0, startedAt) > 2 * halfHour + 2 * minute ? ['collecting'] : []),
  ]
  if (late.length === 0) return undefined
  return {
    severity: 'critical',
    symptom: `Work in the background is late: ${late.join(' and ')}.`,
    impact: 'What should be forgotten stays, or readings are missing.',
    action: 'Look at the server’s log, and start the server again if this stays.',
  }
}

async function checkRequests(db: Kysely<Schema>, now: number): Promise<Fault | undefined> {
  // Where there is no traffic to read, the defaults leave errors at 0, and the next line returns
  // before anything is divided.
  const { requests = 0, errors = 0, faultAt } = (await readTraffic(db, now - halfHour, now)) ?? {}
  if (errors === 0) return undefined
  // 3 errors in 200 requests are 1.5% and critical; 1 in 500 is 0.2% and a warning.
  const isMuch = errors / requests >= 0.01
  return {
    severity: isMuch ? 'critical' : 'warning',
    symptom: isMuch ? 'The server fails at 1% of all requests or more.' : 'The server failed at single requests.',
    brief: `${errors} of ${requests} in half an hour`,
    impact: 'Some of what people tried didn’t work.',
    action: 'The server’s log has each failure with its place in the program.',
    ...(faultAt !== undefined && { lastAt: faultAt }),
  }
}

async function checkStorage(db: Kysely<Schema>): Promise<Fault | undefined> {
  // Kysely's builders don't change, so both queries below can start from this one without
  // narrowing each other.
  const open = storedRooms(db).where('room.closed', '=', 0)
  const large = await open
    .where('room.bytes', '>', 0.9 * mostCampaignBytes)
    .select('code')
    .execute()
  // Maps have a limit of their own, so their sizes are summed for each room and held against 90%
  // of that.
  const largeMaps = await open
    .innerJoin('mapAsset', 'mapAsset.code', 'room.code')
    .groupBy('room.code')
    .having(({ fn }) => fn.sum('mapAsset.bytes'), '>', 0.9 * growth.mapAsset.bytes)
    .select('room.code')
    .execute()
  // A campaign that is close to both limits is found twice but counted once.
  const full = new Set([...large, ...largeMaps].map(({ code }) => code)).size
  if (full === 0) return undefined
  return {
    severity: 'warning',
    symptom: 'Shared campaigns have almost reached their limit.',
    brief: full === 1 ? '1 campaign' : `${full} campaigns`,
    impact: 'Soon nothing can be added to them.',
    action: 'Their DMs have to remove something, or end sessions.',
  }
}

/**
 * Sends no request itself. It passes on how the last one ended, so rules that nobody has asked yet
 * show no fault either.
 */
function checkRules({ rulesFault }: Surroundings): Fault | undefined {
  if (!rulesFault) return undefined
  return {
    severity: 'warning',
    symptom: 'The last request to Open5e failed.',
    brief: rulesFault.message,
    impact: 'Looking things up in the open rules may fail.',
    action: 'Wait: it is asked again with the next search.',
    lastAt: rulesFault.at,
  }
}
