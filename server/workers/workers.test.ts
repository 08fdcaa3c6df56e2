/*
 * Starts one real server process with its workers for the whole run, on a temporary data folder
 * and with a rules service that hangs on whatever it is asked. Most tests host a campaign of their
 * own there and play it over HTTP, so they share the process but no room. The last two do without
 * that server: they build a `WorkerProcess` directly, one that can't begin and one that is halted,
 * and look at what `ask` gives when it ends.
 */
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join as joinPath } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { readSettings } from '../settings.ts'
import { host, join, read, send } from '../testing/play.ts'
import { type RulesService, startRulesService } from '../testing/rules-service.ts'
import { ServerProcess } from '../testing/server-process.ts'
import { askThrough } from '../testing/test-server.ts'
import { WorkerProcess } from './worker-process.ts'

let folder = ''
let running: ServerProcess
let rules: RulesService
/**
 * `running` is read at each call, not here: it has no value until `beforeAll` is through.
 */
const server = askThrough((path, init) => fetch(`${running.origin}${path}`, init))

beforeAll(async () => {
  folder = await mkdtemp(joinPath(tmpdir(), 'coinreckoner-'))
  rules = await startRulesService(() => ({ does: 'hang' }))
  running = new ServerProcess({ DATA_DIR: folder, VITE_OPEN_RULES_ORIGIN: rules.origin })
  await running.start()
})
afterAll(async () => {
  // The process works in the folder, so it has to be gone before the folder is.
  await running.kill()
  rules.close()
  await rm(folder, { recursive: true })
})

test('a campaign with all the pictures that it may have reaches a worker whole, and its table plays on', async () => {
  // The lengths go from 1,000,000 down to 999,804 letters in steps of four, so no two pictures are
  // the same and each is still whole base64. All fifty make about 50 MB.
  const portrait = (index: number) => `data:image/png;base64,${'A'.repeat(1_000_000 - 4 * index)}`
  const purses = Array.from({ length: 50 }, (_, index) =>
    purse({ id: `hero-${index}`, name: `Hero ${index}`, portrait: portrait(index) }),
  )
  const dm = await host(server, campaign({ purses }))
  const player = await join(server, dm, 'hero-1')
  await send(server, player, [{ kind: 'message', to: 'party', purseId: 'hero-1', text: 'Here we are.' }])
  const { table } = await read(server, dm)
  expect(table).toMatchObject({ notes: [{ text: 'Here we are.' }] })
  expect((table as { purses: unknown[] }).purses).toHaveLength(50)
})

test('a table of thirteen acts at once, and nobody hears that the campaign is busy', async () => {
  const ids = Array.from({ length: 13 }, (_, index) => `hero-${index}`)
  const dm = await host(server, campaign({ purses: ids.map((id) => purse({ id, name: id })) }))
  const players = await Promise.all(ids.map(async (purseId) => ({ purseId, seat: await join(server, dm, purseId) })))
  const act = ({ purseId, seat }: (typeof players)[number]) => {
    const say = (text: string) => send(server, seat, [{ kind: 'message', to: 'party', purseId, text }])
    // Every roll names revision 0, although the other seats change the campaign at the same
    // moment. Keys of their own keep the rolls apart.
    const roll = { ...seat, purseId, requestKey: randomUUID(), revision: 0, kind: 'custom', formula: '1d20' } as const
    return [say('Go!'), server.call('rollCampaignCharacter', roll), say('Now!')]
  }
  await Promise.all(players.flatMap(act))
  // Thirteen seats send three things each, 39 at once. The two messages of each seat make the 26
  // notes.
  expect((await read(server, dm)).table).toMatchObject({ notes: { length: 26 } })
})

test('whoever searches the rules while their service says nothing plays on', async () => {
  const dm = await host(server, campaign())
  const query = { campaign: dm, kind: 'spells', edition: 'srd-2014', query: 'invis', page: 1 } as const
  // `Workers` does two things at a time for one line, so three searches would fill the line of
  // this seat if its message had to wait there too.
  const searches = Promise.allSettled([1, 2, 3].map(() => server.call('searchScopedOpen5e', query)))
  // Without this, the message could be through before any search hangs, and the test would show
  // nothing.
  await expect.poll(() => rules.asked).not.toEqual([])
  const first = await Promise.race([
    searches,
    send(server, dm, [{ kind: 'message', to: 'party', purseId: 'ana', text: 'On!' }]),
  ])
  // Had the searches ended first, `first` would be their list of results, which has no `code`.
  expect(first).toMatchObject({ code: dm.code })
})

test('a page from before an update, which shows its seat in no header, plays on', async () => {
  const dm = await host(server, campaign())
  // Passes on the body alone, so no header can tell whose seat it is.
  const older = askThrough((path, { body }) => fetch(`${running.origin}${path}`, { method: 'POST', body }))
  const { table } = await read(older, dm)
  expect(table).toMatchObject({ purses: campaign().purses })
})

test('what comes from a worker is packed, and its headers say each thing once', async () => {
  const dm = await host(server, campaign())
  let headers = new Headers()
  const watched = askThrough(async (path, init) => {
    const response = await fetch(`${running.origin}${path}`, init)
    headers = response.headers
    return response
  })
  await read(watched, dm)
  // `Headers` joins what comes twice with a comma, so a doubled `vary` would read longer than
  // this.
  expect(Object.fromEntries(headers)).toMatchObject({ 'content-encoding': 'gzip', vary: 'Origin, Accept-Encoding' })
})

test('nobody is to blame for a worker that can’t begin, as while an update is being installed', async () => {
  // `/dev/null` is no folder, so no database can be opened below it and the worker ends before its
  // first pong.
  const { trustedProxies: _, ...settings } = readSettings({ DATA_DIR: folder, DATABASE_URL: 'file:/dev/null/none.db' })
  const patience = { atMost: 8000, copies: Infinity }
  const worker = new WorkerProcess({ settings, patience, rooms: [], countsRooms: false }, () => {})
  const request = { method: 'GET', path: '/api/account/human-check', headers: [], address: '192.0.2.1' }
  await expect(worker.ask(request)).rejects.toThrow('The campaign is busy.')
  // By now the process has ended, and whoever asks it hears the same as the one who was waiting
  // when it did.
  await expect(worker.ask(request)).rejects.toThrow('The campaign is busy.')
})

test('a worker that was halted is ended as one that hangs, so that nobody waits for it any longer', async () => {
  // The worker's look for silence has to be set up on the false clock. All other timers stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  let halt = () => false
  // `WorkerProcess` keeps its process private, so it is taken from the channel on which Node
  // announces new ones.
  const note = (message: unknown) => {
    halt = () => (message as { process: ChildProcess }).process.kill('SIGSTOP')
  }
  subscribe('child_process', note)
  try {
    const { trustedProxies: _, ...settings } = readSettings({ DATA_DIR: folder })
    const patience = { atMost: 8000, copies: Infinity }
    const worker = new WorkerProcess({ settings, patience, rooms: [], countsRooms: false }, () => {})
    // One that ends before its first pong counts as stopped, and `ask` would refuse instead of
    // giving nothing.
    await worker.begun
    expect(halt()).toBe(true)
    const answer = worker.ask({ method: 'GET', path: '/api/account/human-check', headers: [], address: '192.0.2.1' })
    // Two looks, 30,000 ms apart: the first marks the worker as silent, the second finds it still
    // so and kills it.
    vi.advanceTimersByTime(60_000)
    expect(await answer).toBe(undefined)
  } finally {
    unsubscribe('child_process', note)
    vi.useRealTimers()
  }
})
