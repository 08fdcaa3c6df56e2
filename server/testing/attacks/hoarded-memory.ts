import { equal, match, ok } from 'node:assert/strict'
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { serverFunctionPath } from '#contract/call-server.ts'
import { roomImageRef } from '#contract/rooms/room-images.ts'
import { countOf } from '#model/base/text.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { longestPause } from '../../held-bytes.ts'
import { host, send, signUp } from '../play.ts'
import type { Attack, Target } from './besieged-server.ts'
import { sendBody } from './large-bodies.ts'

const signIn = '/api/account/auth/sign-in/email'

/** Opens a line that begins to ask something and hears nothing. */
function openLine({ origin }: Target, question: string, network: number | string, headers: string): Socket {
  const { port, hostname } = new URL(origin)
  const line = connect(Number(port), hostname).pause()
  line.on('error', () => {})
  const from = typeof network === 'string' ? network : `203.0.113.${network}`
  line.write(`${question} HTTP/1.1\r\nhost: a\r\nx-forwarded-for: ${from}\r\n${headers}\r\n\r\n`)
  return line
}

function close(lines: readonly Socket[]): void {
  for (const line of lines) line.destroy()
}

/** Keeps as much as a server has for others from somebody who shares a large campaign. */
async function uploadAcross(target: Target, networkAt: (at: number) => string): Promise<void> {
  const { server, token } = target
  const begun = Buffer.alloc(1_000_000, ' ')
  const headers = `authorization: Bearer ${token}\r\ncontent-length: 1100000`
  const question = `POST ${serverFunctionPath('createCloudRoom')}`
  const lines = Array.from({ length: 300 }, (_, at) => openLine(target, question, networkAt(at), headers))
  await Promise.all(lines.map((line) => new Promise((sent) => line.write(begun, sent))))
  for (let at = 0; at < 5; at += 1) {
    await setTimeout(1000)
    for (const line of lines) line.write(' ')
  }
  const portrait = `data:image/png;base64,${'A'.repeat(900_000)}`
  const purses = Array.from({ length: 5 }, (_, at) => purse({ id: `hero-${at}`, name: `Hero ${at}`, portrait }))
  const share = () => host(server, campaign({ purses }), { token })
  // Where the machine is busy, the server may not have noticed yet that the others stand still.
  const shareAgain = () => setTimeout(longestPause).then(share)
  ok((await share().catch(shareAgain)).code)
  close(lines)
}

/** What the server is made to keep for somebody: bytes that arrive, answers that nobody takes, turns in a line. */
export const hoardedMemory: Attack[] = [
  ...[1, 4].map((networks) => ({
    name: `requests with hundreds of headers that never end, from ${countOf(networks, 'address', 'addresses')}`,
    async run(target: Target) {
      const headers = Array.from({ length: 980 }, (_, at) => `h${at}:${at}\r\n`)
      const lines: Socket[] = []
      for (let round = 0; round < 60; round += 1) {
        for (let at = 0; at < 200; at += 1)
          lines.push(openLine(target, `POST ${signIn}`, at % networks, `${headers.join('')}content-length: 9`))
        await setTimeout(200)
      }
      await setTimeout(2000)
      close(lines)
    },
  })),
  {
    name: 'uploads that never end from all networks of one line at home',
    run: (target) => uploadAcross(target, (at) => `2001:db8:1:${(at % 256).toString(16)}::1`),
  },
  {
    name: 'uploads that never end from three hundred lines',
    run: (target) => uploadAcross(target, (at) => `2001:db8:${at.toString(16)}::1`),
  },
  {
    name: 'strangers whose bodies come in pieces of a byte',
    async run(target) {
      const pieces = Buffer.from('1\r\nx\r\n'.repeat(950_000))
      const lines = Array.from({ length: 8 }, (_, network) =>
        openLine(target, `POST ${signIn}`, network, 'transfer-encoding: chunked'),
      )
      for (const line of lines) line.write(pieces)
      await setTimeout(3000)
      close(lines)
    },
  },
  {
    name: 'uploads of strangers from eight networks that never end',
    async run(target) {
      const begun = Buffer.alloc(950_000, ' ')
      const lines = Array.from({ length: 8 * 60 }, (_, at) => {
        const line = openLine(target, `POST ${signIn}`, at % 8, 'content-length: 990000')
        line.write(begun)
        return line
      })
      for (let at = 0; at < 3; at += 1) {
        await setTimeout(1000)
        for (const line of lines) line.write(' ')
      }
      const { server, token } = target
      const dm = await host(server, campaign(), { token })
      const change = { ...dm, batchId: 'large', commands: [], picture: 'x'.repeat(2_000_000) }
      equal((await server.call('submitCloudBatch', change)).code, dm.code)
      // Nothing of them is kept: they are told, or the line is closed.
      const open = lines.filter((line) => !line.destroyed)
      await Promise.all(open.map((line) => Promise.race([once(line.resume(), 'data'), once(line, 'close')])))
      close(lines)
    },
  },
  {
    name: 'many sign-ins at once from each of eight networks',
    async run({ server }) {
      await setTimeout(500)
      let guessed = 0
      const guess = async (_: unknown, at: number) => {
        const body = { email: `nobody${at}@example.org`, password: 'wrong' }
        await server.ask('auth/sign-in/email', { body, from: `203.0.113.${100 + (at % 8)}` })
        guessed += 1
      }
      const guesses = Promise.all(Array.from({ length: 8 * 12 }, guess))
      ok(await signUp(server))
      // It waited for one or two of each network, not for all.
      ok(guessed < 30, `${guessed} came before`)
      await guesses
    },
  },
  {
    name: 'questions for a full library whose answers nobody takes',
    async run(target) {
      const { server, token } = target
      const portrait = `data:image/png;base64,iVBORw0KGgo${'A'.repeat(466_001)}`
      const save = (_: unknown, at: number) =>
        server.ask('character', {
          token,
          body: { name: `Hero ${at}`, description: '', portrait },
          from: '203.0.113.50',
        })
      await Promise.all(Array.from({ length: 50 }, save))
      // However it is written, it is the same session.
      const written = (at: number) =>
        'bearer'.replaceAll(/./g, (letter, place: number) => (at & (1 << place) ? letter.toUpperCase() : letter))
      const lines = Array.from({ length: 150 }, (_, at) =>
        openLine(target, 'GET /api/account/library', at % 8, `authorization: ${written(at)} ${token}`),
      )
      await setTimeout(3000)
      close(lines)
    },
  },
  {
    name: 'hundreds of backups that are read at once and that nobody takes',
    async run(target) {
      const { server, token } = target
      const { realm, ...lists } = campaign()
      const library = { books: [], articles: [], lexicon: [], notes: [randomBytes(6_000_000).toString('base64')] }
      const payload = { kind: 'velto', version: 2, exportedAt: 1, ...lists, ...library, settings: realm }
      equal(
        (await server.ask('backup', { token, body: { name: 'Coast', payload, campaignKey: 'device:a' } })).status,
        200,
      )
      const { answer } = await server.ask('library', { token })
      const asked = JSON.stringify({ id: answer.backups[0]?.id })
      const headers = `authorization: Bearer ${token}\r\ncontent-length: ${asked.length}`
      const lines = Array.from({ length: 500 }, (_, at) => {
        const line = openLine(target, 'POST /api/account/read-backup', at % 8, headers)
        line.write(asked)
        return line
      })
      await setTimeout(3000)
      close(lines)
    },
  },
  {
    name: 'an account that has many campaigns copied at once',
    async run(target) {
      const { server, token } = target
      const dm = await host(server, campaign(), { token })
      const copy = (by: string, code: string, network: number) =>
        sendBody(target, '/api/account/campaign', [JSON.stringify({ action: 'export', code })], {
          authorization: `Bearer ${by}`,
          'x-forwarded-for': `203.0.113.${network}`,
        })
      const many = Promise.all(Array.from({ length: 30 }, (_, at) => copy(token, dm.code, at)))
      const other = await signUp(server)
      const own = await host(server, campaign(), { token: other })
      match(await copy(other, own.code, 200), /"kind":"velto"/)
      ok((await many).some((answer) => answer.includes('busy')))
    },
  },
  {
    name: 'a hundred maps with the same large picture, read in one piece',
    async run({ server }) {
      const image = `data:image/png;base64,${'A'.repeat(12_000_000)}`
      const map = { name: 'Coast', locationId: null, visible: true, anchors: [], markers: [] }
      const withMaps = (count: number, picture: string) => {
        const maps = Array.from({ length: count }, (_, at) => ({ ...map, id: `map-${at}`, image: picture }))
        return campaign({ journal: { world: { ...emptyWorld(), maps } } })
      }
      const ref = roomImageRef(createHash('sha256').update(image).digest('hex'))
      const dm = await host(server, withMaps(1, image))
      await send(server, dm, [diffToPatch(withMaps(1, ref), withMaps(100, ref))])
      const whole = () => server.call('readCloudRoom', { ...dm, tabletopProtocol: 3 })
      for (const { table } of await Promise.all([whole(), whole(), whole()]))
        ok(JSON.stringify(table).length < 70_000_000)
    },
  },
]
