import { equal, match } from 'node:assert/strict'
import { request } from 'node:http'
import { connect } from 'node:net'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { setTimeout } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { seatHeader, serverFunctionPath } from '#contract/call-server.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { host, join } from '../play.ts'
import type { Attack, Target } from './besieged-server.ts'

const attacker = '203.0.113.1'

const million = 1_000_000

/** Sends pieces as fast as they are taken, and gives what the server says; one that has heard enough may hang up. */
export function sendBody(
  { origin }: Target,
  path: string,
  pieces: readonly (string | Buffer)[],
  headers: Record<string, string> = {},
): Promise<string> {
  return new Promise((answered) => {
    const sent = request(`${origin}${path}`, { method: 'POST', headers: { 'x-forwarded-for': attacker, ...headers } })
    const giveUp = () => answered('hung up')
    // Also once everything is sent, where the pipeline no longer tells.
    sent.once('error', giveUp)
    sent.once('response', (response) => void text(response).then(answered, giveUp))
    pipeline(Readable.from(pieces, { objectMode: false }), sent).catch(giveUp)
  })
}

/** A JSON text that is mostly one tiny value. */
function filled(before: string, value: string, megabytes: number, after: string): Buffer[] {
  const many = Buffer.from(value.repeat(million / value.length))
  return [Buffer.from(before), ...Array<Buffer>(megabytes).fill(many), Buffer.from(after)]
}

/** Each has a name of its own: nothing takes longer to read. */
export function slowList(length: number): string {
  return `[${Array.from({ length }, (_, at) => `{"name${at}":0}`).join()}]`
}

const tooMany = /too much|hung up|busy|not seated/

/** What is sent in one request to take a server's time and memory. */
export const largeBodies: Attack[] = [
  {
    name: 'a batch of 16 MB without a seat',
    async run(target) {
      const seat = '{"data":{"code":"ABCDEFGH","token":"none","tabletopProtocol":34,"batchId":"a","commands":['
      const body = filled(seat, '0,', 15, '0]}}')
      match(await sendBody(target, serverFunctionPath('submitCloudBatch'), body), tooMany)
    },
  },
  {
    name: 'a batch of 16 MB of tiny values',
    async run(target) {
      const dm = await host(target.server, randomCampaign())
      const { code, token } = await join(target.server, dm, 'ana')
      const seatHeaders = { [seatHeader]: `${code} ${token}` }
      const seat = `{"data":{"code":"${code}","token":"${token}","tabletopProtocol":34,"batchId":"a","commands":[`
      const body = filled(seat, '{},', 15, '0]}}')
      match(await sendBody(target, serverFunctionPath('submitCloudBatch'), body, seatHeaders), tooMany)
    },
  },
  {
    name: 'batches that take long to read, from eight networks at once',
    async run(target) {
      const dm = await host(target.server, randomCampaign())
      const { code, token } = await join(target.server, dm, 'ana')
      const seatHeaders = { [seatHeader]: `${code} ${token}` }
      const seat = `{"data":{"code":"${code}","token":"${token}","tabletopProtocol":34,"batchId":"a","commands":[`
      const change = `{"store":"realm","id":"a","after":{"list":${slowList(170_000)}}}`
      const body = [`${seat}{"id":"a","kind":"patch","changes":[${change}]}]}}`]
      const sendFrom = (_: unknown, network: number) =>
        sendBody(target, serverFunctionPath('submitCloudBatch'), body, {
          ...seatHeaders,
          'x-forwarded-for': `203.0.113.${network}`,
        })
      for (const answer of await Promise.all(Array.from({ length: 8 }, sendFrom))) match(answer, /Only the DM|busy/)
    },
  },
  {
    name: 'a new campaign of 64 MB of tiny values',
    async run(target) {
      const authorization = `Bearer ${target.token}`
      const body = filled('{"data":{"name":"A","table":[', '[],', 63, '0]}}')
      match(await sendBody(target, serverFunctionPath('createCloudRoom'), body, { authorization }), tooMany)
    },
  },
  {
    name: 'a new campaign with 60 MB of tiny values in the text of an ended evening',
    async run(target) {
      const { journal, ...table } = randomCampaign()
      const campaign = JSON.stringify({ ...table, journal: { ...journal, reports: [] } })
      const [before = '', after = ''] = campaign.split('"reports":[')
      const opened = `{"data":{"name":"A","table":${before}"reports":[{"id":"old","name":"Old","at":1,"snapshot":"{\\"a\\":[`
      const body = filled(opened, '[],', 60, `0]}"}${after}}}`)
      const headers = { authorization: `Bearer ${target.token}` }
      match(await sendBody(target, serverFunctionPath('createCloudRoom'), body, headers), tooMany)
    },
  },
  {
    name: 'a copy of 400 kB that unpacks to 390 MB',
    async run(target) {
      const authorization = `Bearer ${target.token}`
      // Packed texts one after the other unpack to one.
      const many = gzipSync('[],'.repeat(million))
      const body = [gzipSync('{"payload":['), ...Array<Buffer>(130).fill(many), gzipSync('0]}')]
      const headers = { authorization, 'content-encoding': 'gzip' }
      match(await sendBody(target, '/api/account/backup', body, headers), tooMany)
    },
  },
  {
    name: 'uploads that are announced and never come',
    async run(target) {
      const { server, origin } = target
      const dm = await host(server, randomCampaign())
      const { port, hostname } = new URL(origin)
      const lines = Array.from({ length: 8 }, (_, index) => {
        const line = connect(Number(port), hostname)
        const from = `x-forwarded-for: 203.0.113.${index}\r\ncontent-length: 15000000`
        line.write(`POST ${serverFunctionPath('submitCloudBatch')} HTTP/1.1\r\nhost: a\r\n${from}\r\n\r\n{"data":`)
        return line
      })
      await setTimeout(100)
      const change = { ...dm, batchId: 'large', commands: [], picture: 'x'.repeat(2 * million) }
      equal((await server.call('submitCloudBatch', change)).code, dm.code)
      for (const line of lines) line.destroy()
    },
  },
]
