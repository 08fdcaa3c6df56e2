import { equal, match, ok } from 'node:assert/strict'
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { campaign } from '#model/testing/campaign.ts'
import { host, signUp } from '../play.ts'
import type { Attack, Target } from './besieged-server.ts'
import { sendBody } from './large-bodies.ts'

const signIn = '/api/account/auth/sign-in/email'

/** Opens a line that begins to ask something and hears nothing. */
function openLine({ origin }: Target, question: string, network: number, headers: string): Socket {
  const { port, hostname } = new URL(origin)
  const line = connect(Number(port), hostname).pause()
  line.on('error', () => {})
  line.write(`${question} HTTP/1.1\r\nhost: a\r\nx-forwarded-for: 203.0.113.${network}\r\n${headers}\r\n\r\n`)
  return line
}

function close(lines: readonly Socket[]): void {
  for (const line of lines) line.destroy()
}

/** What the server is made to keep for somebody: bytes that arrive, answers that nobody takes, turns in a line. */
export const hoardedMemory: Attack[] = [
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
      const lines = Array.from({ length: 8 * 130 }, (_, at) => {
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
      // Nothing of them is kept: they were told, and what they still send is let go by.
      await Promise.all(
        lines.map(async (line) => match(String(await once(line.resume(), 'data')), /too much to send|too long|busy/)),
      )
      close(lines)
    },
  },
  {
    name: 'many sign-ins at once from each of eight networks',
    async run({ server }) {
      await setTimeout(500)
      const guess = (_: unknown, at: number) =>
        server.ask('auth/sign-in/email', {
          body: { email: `nobody${at}@example.org`, password: 'wrong' },
          from: `203.0.113.${100 + (at % 8)}`,
        })
      const guesses = Promise.all(Array.from({ length: 8 * 12 }, guess))
      const start = performance.now()
      ok(await signUp(server))
      // It waits for one of each network, not for all.
      ok(performance.now() - start < 5000)
      await guesses
    },
  },
  {
    name: 'questions for a full library whose answers nobody takes',
    async run(target) {
      const { server, token } = target
      const portrait = `data:image/png;base64,${'A'.repeat(466_000)}`
      const save = (_: unknown, at: number) =>
        server.ask('character', {
          token,
          body: { name: `Hero ${at}`, description: '', portrait },
          from: '203.0.113.50',
        })
      await Promise.all(Array.from({ length: 50 }, save))
      const lines = Array.from({ length: 150 }, (_, at) =>
        openLine(target, 'GET /api/account/library', at % 8, `authorization: Bearer ${token}`),
      )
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
]
