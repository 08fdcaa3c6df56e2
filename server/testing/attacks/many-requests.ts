import { equal, ok } from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { request } from 'node:http'
import { setTimeout } from 'node:timers/promises'
import { serverFunctionPath } from '#contract/call-server.ts'
import { host, join, read, send, signUp, type TestSeat } from '../play.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { type Attack, onceLetIn } from './besieged-server.ts'
import { sendBody, slowList } from './large-bodies.ts'

const slowBody = slowList(4300)

/** What only many requests at once make expensive. */
export const manyRequests: Attack[] = [
  {
    name: 'a stranger whose requests have a password in their address',
    async run({ origin }) {
      const { port, hostname, host } = new URL(origin)
      for (let round = 0; round < 5; round += 1) {
        const path = `http://a:b@${host}${serverFunctionPath('lookupCloudRoom')}`
        const asked = request({ port, hostname, method: 'POST', path }).end('{"data":{"code":"ABCDEFGH"}}')
        await once(asked, 'response')
        await setTimeout(200)
      }
    },
  },
  {
    name: 'a player who asks for the whole campaign a hundred times at once',
    async run({ server, player }) {
      await Promise.all(Array.from({ length: 100 }, () => read(server, player)))
    },
  },
  {
    name: 'a banned player and strangers from eight networks who ask in the name of the table',
    async run({ server, player, banned }) {
      const { seatId } = player
      const seats = [banned, { ...player, token: seatId }, { ...player, token: `${seatId}.guess` }]
      const ask = (seat: TestSeat, network: number) =>
        server.call(
          'pollCloudRoom',
          { ...seat, knownRevision: 0, knownSeatId: seatId },
          { from: `203.0.113.${network}` },
        )
      const asked = Array.from({ length: 8 * 300 }, (_, at) => ask(seats[at % 3] ?? banned, at % 8))
      ok((await Promise.allSettled(asked)).every(({ status }) => status === 'rejected'))
      equal((await onceLetIn(() => read(server, player))).seatId, seatId)
    },
  },
  {
    name: 'a banned player whose requests take long to read',
    async run({ server, banned }) {
      const change = { store: 'realm', id: 'a', after: { list: JSON.parse(slowList(60_000)) as unknown } }
      const ask = () => send(server, banned, [{ kind: 'patch', changes: [change] }])
      const asked = await Promise.allSettled(Array.from({ length: 40 }, ask))
      ok(asked.every(({ status }) => status === 'rejected'))
    },
  },
  {
    name: 'three seats of a free account that ask all the time, behind the address of the table',
    async run({ server, token }) {
      const dm = await host(server, campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] }), { token })
      const seats = [dm, await join(server, dm, 'ana'), await join(server, dm, 'ben')]
      const asked = Array.from({ length: 2400 }, (_, at) => server.call('readCloudPushConfig', seats[at % 3] ?? dm))
      const refused = (await Promise.allSettled(asked)).filter(({ status }) => status === 'rejected').length
      ok(refused > 500, `${refused} were refused`)
    },
  },
  {
    name: 'a stranger who looks at one large portrait a thousand times at once',
    async run({ server, origin }) {
      const token = await signUp(server)
      const portrait = `data:image/png;base64,iVBORw0KGgo${'A'.repeat(466_001)}`
      const member = { name: 'Ann', introduction: '', contact_email: '', share_contact: false, email_opt_in: false }
      await server.ask('profile', { token, body: { ...member, portrait, revision: 0 } })
      const handle = randomUUID().slice(0, 8)
      const words = { lfg_note: '', time_zone: '', play_times: '', discord: '' }
      const body = { ...words, handle, visibility: 'public', play_role: 'dm', lfg: '', games: [], revision: 0 } as const
      await server.ask('community', { token, body })
      const { answer } = await server.ask('community/directory')
      const address = answer.profiles.find((profile) => profile.handle === handle)?.portrait
      const look = async () => {
        const seen = await fetch(`${origin}${address}`, { headers: { 'x-forwarded-for': '198.51.100.252' } })
        await seen.arrayBuffer()
        return seen.status
      }
      const seen = await Promise.all(Array.from({ length: 1000 }, look))
      ok(seen.includes(200) && seen.includes(409))
    },
  },
  {
    name: 'a stranger who sends hundreds of small bodies that take long to read',
    async run(target) {
      const headers = { 'x-forwarded-for': '198.51.100.251', 'content-length': String(slowBody.length) }
      const send = () => sendBody(target, '/api/account/auth/sign-in/email', [slowBody], headers)
      const answers = await Promise.all(Array.from({ length: 600 }, send))
      const refused = answers.filter((answer) => /Too many requests|too much to read/.test(answer)).length
      ok(refused > 100, `${refused} were refused`)
    },
  },
]
