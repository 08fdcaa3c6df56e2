import { stat } from 'node:fs/promises'
import Sqlite from 'better-sqlite3'
import { serverFunctionPath } from '#contract/call-server.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { readSettings } from '../server/settings.ts'
import { HeldSections, host, join, read, send } from '../server/testing/play.ts'
import { startTestServer } from '../server/testing/test-server.ts'
import { atEnd } from './begun.ts'
import { judged, median, middleOf, report, reportTime, type Time } from './measure.ts'

/** What a purchase in a large campaign costs the database and the other seats, and what it costs that nothing happens. */
const rounds = 20
const server = await startTestServer()
atEnd(() => server.close())
const campaign = largeCampaign()
// As large as a shared campaign may be.
const dm = await host(server, { ...campaign, ledger: campaign.ledger.slice(0, 10_000) })
const [buyer, other] = [await join(server, dm, 'purse-3'), await join(server, dm, 'purse-4')]

const file = readSettings(server.settings).databaseUrl.replace('file:', '')
const log = new Sqlite(file)
const times: Time[] = []
const written: number[] = []
const sent: number[] = []
const held = new HeldSections()
for (let round = 0; round <= rounds; round += 1) {
  log.pragma('wal_checkpoint(TRUNCATE)')
  const purchase = { kind: 'buy', stockId: `stock-${round}`, purseId: 'purse-3', quantity: 1 }
  times.push(judged(await clock(() => send(server, buyer, [purchase]))))
  written.push((await stat(`${file}-wal`)).size)

  const seen = { ...other, viewSections: held.hashes }
  const answer = await server.app.request(serverFunctionPath('readCloudRoom'), {
    method: 'POST',
    headers: { 'accept-encoding': 'gzip' },
    body: JSON.stringify({ data: seen }),
  })
  sent.push((await answer.arrayBuffer()).byteLength)
  await held.assemble(server, other, await server.call('readCloudRoom', seen))
}
log.close()

const { revision, seatId } = await read(server, other)
const poll = { ...other, knownRevision: revision, knownSeatId: seatId, viewSections: held.hashes }
const timeOf = (question: object) =>
  median(200, async () => {
    const ask = { method: 'POST', body: JSON.stringify({ data: question }) }
    await (await server.app.request(serverFunctionPath('pollCloudRoom'), ask)).text()
  })
const unchanged = await timeOf(poll)
// A page of another version is turned away before anything is read.
const refusal = await timeOf({ ...poll, tabletopProtocol: 1 })

// The first purchase opens the campaign, and the first answer is the whole of it.
const [bytesWritten, bytesSent] = [middleOf(written.slice(1)), middleOf(sent.slice(1))]
const kilobytes = (bytes: number) => `${(bytes / 1000).toFixed(0)} kB`
reportTime('a purchase', middleOf(times.slice(1)))
report('a purchase writes', kilobytes(bytesWritten), bytesWritten < 100_000)
report('a purchase sends another seat', kilobytes(bytesSent), bytesSent < 20_000)
reportTime('an unchanged room', unchanged)
const ratio = unchanged / refusal
report('so many times an answer that reads nothing', ratio.toFixed(1), ratio <= 3)
