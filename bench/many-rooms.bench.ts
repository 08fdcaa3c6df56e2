/*
 * Measures a running test server in two ways: how many polls with nothing new it answers a second,
 * and how much heap a hundred large rooms take. For both, one campaign is hosted and joined
 * through the server, then copied inside the database. The bench connects to the server's own
 * database and reads the secret in its data folder, so it can make seat tokens for copies that
 * nobody joined. The polls come first, then the rooms are opened in a service of the bench's own,
 * and either half reports one figure.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { sql } from 'kysely'
import { serverFunctionPath } from '#contract/call-server.ts'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { purse } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { connectDatabase } from '../server/database/connect.ts'
import { keyedHash } from '../server/keyed-hash.ts'
import { seatToken } from '../server/rooms/credentials.ts'
import { roomAnswer } from '../server/rooms/room-answer.ts'
import { startRooms } from '../server/rooms/room-service.ts'
import { readServerSecret } from '../server/secret.ts'
import { readSettings } from '../server/settings.ts'
import { host, join, read } from '../server/testing/play.ts'
import { startTestServer } from '../server/testing/test-server.ts'
import { report } from './measure.ts'

const seconds = 5
const atOnce = 50
const memoryBudget = 800_000_000

/** What one server bears: a thousand tables that ask whether anything is new, and a hundred campaigns of years of play. */
const server = await startTestServer()
const settings = readSettings(server.settings)
const { db } = await connectDatabase(settings.databaseUrl)

const secret = await readServerSecret(settings.dataFolder)

/** A campaign that a party of five plays, and as many others like it as there shall be; gives their codes. */
async function openRooms(table: CampaignTable, count: number): Promise<string[]> {
  const dm = await host(server, table)
  const players = table.purses.filter(({ id }) => /^(?:ana|ben|cleo|dan|purse-[1-4])$/.test(id))
  for (const { id } of players) await read(server, await join(server, dm, id))
  // The copies' codes are the first code with a number behind it: a count of 1000 gives the
  // endings 0 to 998, and the hosted room itself is the thousandth.
  const codes = Array.from({ length: count - 1 }, (_, index) => `${dm.code}${index}`)
  await db.transaction().execute(async (transaction) => {
    for (const name of ['room', 'seat', 'campaignRecord'] as const) {
      // One row is read just for the names of its columns, so the copy takes over whatever columns
      // a table has.
      const [row = {}] = await transaction.selectFrom(name).selectAll().where('code', '=', dm.code).limit(1).execute()
      const columns = Object.keys(row).map((column) => sql.ref(column))
      for (const code of codes) {
        const values = Object.keys(row).map((column) => {
          if (column === 'code') return sql.lit(code)
          // A seat's id gets the new code appended, so that the copies of one seat differ from
          // each other; the other columns are taken as they are.
          return name === 'seat' && column === 'id' ? sql`"id" || ${sql.lit(code)}` : sql.ref(column)
        })
        const copies = sql`select ${sql.join(values)} from ${sql.table(name)} where "code" = ${dm.code}`
        await sql`insert into ${sql.table(name)} (${sql.join(columns)}) ${copies}`.execute(transaction)
      }
    }
  })
  return [dm.code, ...codes]
}

const small = randomCampaign()
/**
 * Dan's purse is added before hosting, because a seat is joined for each purse that the pattern in
 * openRooms finds.
 */
const codes = await openRooms({ ...small, purses: [...small.purses, purse({ id: 'dan', name: 'Dan' })] }, 1000)
const seats = await db
  .selectFrom('seat')
  .innerJoin('room', 'room.code', 'seat.code')
  .select(['seat.id', 'seat.code', 'seat.version', 'room.revision'])
  .where('seat.code', 'in', codes)
  .execute()
const hash = keyedHash(secret)
const polls = seats.map((seat, index) => {
  const { code, id, revision } = seat
  const data = { code, token: seatToken(hash, seat), tabletopProtocol, knownRevision: revision, knownSeatId: id }
  // Each seat asks from an address of its own: the one at index 1234 comes from 10.0.4.234.
  const remoteAddress = `10.0.${Math.floor(index / 250)}.${index % 250}`
  return { body: JSON.stringify({ data }), network: { incoming: { socket: { remoteAddress } } } }
})
let answered = 0
const end = performance.now() + seconds * 1000
async function ask(first: number): Promise<void> {
  // Fifty of these loops share the seats by stepping fifty at a time: the one that starts at 3
  // asks for 3, 53, 103 and so on, and begins again after the last seat. The time is looked at
  // only before a request, so one under way is still finished and counted.
  for (let index = first; performance.now() < end; index += atOnce) {
    const { body, network } = polls[index % polls.length] ?? {}
    const answer = await server.app.request(serverFunctionPath('pollCloudRoom'), { method: 'POST', body }, network)
    if (!(await answer.text()).startsWith('{"unchanged":true')) throw new Error('A poll was refused.')
    answered += 1
  }
}
await Promise.all(Array.from({ length: atOnce }, (_, index) => ask(index)))
report(
  `unchanged polls a second, ${codes.length} rooms with ${seats.length / codes.length} seats`,
  (answered / seconds).toFixed(0),
)

setFlagsFromString('--expose-gc')
/**
 * A context made after the flag was set has the collector as a global, which the one already
 * running doesn't get.
 */
const collectGarbage = runInNewContext('gc') as () => void
function memory(): number {
  collectGarbage()
  return process.memoryUsage().heapUsed
}
const campaign = largeCampaign()
// As large as a shared campaign may be.
const large = await openRooms({ ...campaign, ledger: campaign.ledger.slice(0, 10_000) }, 100)
const service = startRooms(db, hash)
/**
 * Taken once the service runs but before it has read a room, so the difference is what opening the
 * rooms adds.
 */
const before = memory()
for (const code of large) {
  const room = await service.rooms.read(code, 0)
  // Every seat is answered once, so whatever the service keeps for single seats counts, too. The
  // budget of 800 MB leaves 8 MB for each of the hundred rooms.
  for (const seat of room.seats) await roomAnswer(service, room, seat, { tabletopProtocol })
}
const used = memory() - before
report(`the memory of ${large.length} open large rooms`, `${(used / 1_000_000).toFixed(0)} MB`, used < memoryBudget)
await db.destroy()
