import { equal, match, ok, rejects } from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { historyProtocol } from '#contract/rooms/room-answers.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { host, join, read, send, signUp, type TestSeat } from '../play.ts'
import type { Attack, Target } from './besieged-server.ts'

const million = 1_000_000

/** Something that needs no turn, with as much in it as a request may carry. */
const largeWish = (megabytes: number, purseId = 'ana') => ({
  kind: 'message',
  to: 'party',
  purseId,
  text: 'x',
  more: 'x'.repeat(megabytes * million),
})

const stage = ({ server }: Target, seat: TestSeat, wish: object) => send(server, seat, [wish], { stage: true })

/** What is asked several times at once is in memory as often. */
function atOnce<T>(ask: () => Promise<T>): Promise<T[]> {
  return Promise.all(Array.from({ length: 5 }, ask))
}

/**
 * Whoever asks too often hears so, and goes on later. While others hoard the server's memory, whoever has most there may
 * lose the line, too.
 */
async function patiently<T>(ask: () => Promise<T>): Promise<T> {
  try {
    return await ask()
  } catch (error) {
    if (!(error instanceof Error && /Too many requests|busy|fetch failed/.test(error.message))) throw error
    await setTimeout(1000)
    return patiently(ask)
  }
}

/** What is stored bit by bit, and read at once: it would bring a server down again after each start. */
export const fullStores: Attack[] = [
  {
    name: 'large turns that are taken back again and again',
    async run(target) {
      const { server } = target
      const token = await signUp(server)
      const dm = await host(server, campaign(), { token, turns: true })
      const ana = await join(server, dm, 'ana')
      await rejects(
        patiently(() => stage(target, dm, largeWish(14))),
        /holds as much as one can/,
      )
      const give = (seatId: string) => server.call('actOnCloudSeat', { ...dm, action: 'start', seatId })
      for (let round = 0; round < 10; round += 1) {
        const wish = { ...largeWish(7), id: randomUUID() }
        await patiently(() => stage(target, dm, wish))
        await patiently(() => give(ana.seatId))
        await patiently(() => give(dm.seatId))
      }
      for (const { answer } of await atOnce(() => server.ask('library', { token })))
        equal(answer.members.find(({ code }) => code === dm.code)?.has_recovery, true)
      const records = await server.ask('recovery-records', { token, body: { code: dm.code } })
      equal(records.answer.records.length, 1)
      await server.call('closeCloudRoom', dm)
    },
  },
  {
    name: 'large turns of many seats at once',
    async run(target) {
      const { server } = target
      const token = await signUp(server)
      const purses = Array.from({ length: 20 }, (_, index) => purse({ id: `p${index}`, name: `P${index}` }))
      const dm = await host(server, campaign({ purses: [purse(), ...purses] }), { token, turns: true })
      for (const { id } of purses) {
        const seat = await patiently(() => join(server, dm, id))
        await patiently(() => stage(target, seat, largeWish(7, id)))
      }
      // It was never their turn.
      ok((await patiently(() => read(server, dm))).seats.every(({ pending }) => pending === 0))
    },
  },
  {
    name: 'archived sessions of 15 MB each, packed into next to nothing',
    async run(target) {
      const { server } = target
      const token = await signUp(server)
      const reports = Array.from({ length: 10 }, (_, at) => ({
        id: `s${at}`,
        name: 'Evening',
        at,
        snapshot: '',
        awaited: true as const,
        seatIds: ['earlier'],
      }))
      const dm = await host(server, campaign({ journal: { reports } }), { token })
      const deliver = (report: string, text: string) =>
        server.call('sendCloudSession', { ...dm, report, packed: gzipSync(text).toString('base64') })
      await rejects(deliver('s0', `{"a":"${'x'.repeat(million)}"}`), /holds no campaign/)
      for (const { id } of reports.slice(1)) {
        const table = { ...campaign(), handouts: [id, 'x'.repeat(15 * million)] }
        equal((await deliver(id, JSON.stringify(table))).kept, true)
      }
      const { answer } = await server.ask('records', { token })
      equal(answer.reports.length, 10)
      const whole = (report: string) =>
        server.call('readCloudRoomHistory', {
          code: dm.code,
          token: dm.token,
          tabletopProtocol: historyProtocol,
          report,
        })
      for (const read of await Promise.all(['s1', 's2', 's3'].map(whole))) ok('value' in read)
    },
  },
  {
    name: 'closed campaigns full of names of archived sessions',
    async run({ server }) {
      const token = await signUp(server)
      const reportsOf = (round: number) =>
        Array.from({ length: 1000 }, (_, at) => ({
          id: `s${round}-${at}`,
          name: 'Evening',
          at,
          snapshot: '',
          seatIds: ['earlier'],
          error: 'x'.repeat(3800),
        }))
      for (let round = 0; round < 20; round += 1) {
        const table = campaign({ purses: [purse({ name: `Ana ${round}` })], journal: { reports: reportsOf(round) } })
        const dm = await host(server, table, { token })
        await server.call('closeCloudRoom', dm)
      }
      for (const { answer } of await atOnce(() => server.ask('records', { token })))
        ok(answer.reports.length > 1000 && answer.reports.length <= 3000)
    },
  },
  {
    name: 'sixty large characters that wait for one DM',
    async run({ server }) {
      const [owner, player] = [await signUp(server), await signUp(server)]
      const dm = await host(server, campaign(), { token: owner })
      await join(server, dm, 'ana', {}, player)
      const spell = { name: 'Wish', level: 9, prepared: true, description: 'x'.repeat(12_000), formula: '', source: '' }
      const sheet = { ...blankCharacterSheet(), spells: Array.from({ length: 100 }, () => spell) }
      const refusals: string[] = []
      for (let index = 0; index < 60; index += 1) {
        const saved = await server.ask('sheets/save', { token: player, body: { sheet, requestKey: randomUUID() } })
        const body = { requestKey: randomUUID(), id: saved.answer.id, code: dm.code, purseId: 'ana', revision: 0 }
        const { answer } = await server.ask('sheets/assign', { token: player, body })
        if ('error' in answer) refusals.push(String(answer.error))
      }
      equal(refusals.length, 10, refusals[0])
      match(refusals[0] ?? '', /wait for this campaign’s DM already/)
      const read = () => server.ask('sheets/imports', { token: owner, body: { code: dm.code } })
      for (const { answer } of await atOnce(read)) ok(answer.requests.length < 5)
    },
  },
]
