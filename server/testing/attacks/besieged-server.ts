import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join as joinPath } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { createPostgres } from '../create-postgres.ts'
import { host, join, signUp, type TestSeat } from '../play.ts'
import { ServerProcess } from '../server-process.ts'
import { askAt, type AskedServer } from '../test-server.ts'
import type { PlayingTable } from './playing-table.ts'

/** What one sender does to a server, and how it shows that the server bore it; it throws when it didn't. */
export interface Attack {
  name: string
  run(target: Target): Promise<void>
}

export interface Target {
  /** Where it listens on this machine. */
  origin: string
  /** Asks it as a page does, each question from the network that it names (`from`). */
  server: AskedServer
  /** The session of somebody with a fresh account. */
  token: string
  /** Somebody at the table who wants it to end. */
  player: TestSeat
  /** Somebody whom its DM has banned, and who still has what their device kept. */
  banned: TestSeat
}

/** Whoever asked for too much in the attack before is let in again after ten seconds at most. */
export async function onceLetIn<T>(ask: () => Promise<T>): Promise<T> {
  for (const start = Date.now(); ; await setTimeout(500)) {
    try {
      return await ask()
    } catch (error) {
      if (!/Too many requests/.test(String(error)) || Date.now() > start + 15_000) throw error
    }
  }
}

/** The small machine that people rent for a hobby. */
const heap = '--max-old-space-size=512'

/** A process with a database of its own that somebody wants down, and a table of five that plays on it. */
export class BesiegedServer implements Target {
  readonly server = askAt(() => this.origin)
  token = ''
  player!: TestSeat
  banned!: TestSeat
  readonly #process: ServerProcess
  readonly #clean: () => Promise<void>
  #seats: PlayingTable['seats'] = []
  #table: Worker | undefined

  private constructor(process: ServerProcess, clean: () => Promise<void>) {
    this.#process = process
    this.#clean = clean
  }

  static async start(database: string): Promise<BesiegedServer> {
    const folder = await mkdtemp(joinPath(tmpdir(), 'coinreckoner-'))
    const own = database === 'postgres' ? await createPostgres(process.env.TEST_DATABASE_URL ?? '') : undefined
    const settings = { DATA_DIR: folder, TRUSTED_PROXY: '127.0.0.1', NODE_OPTIONS: heap }
    const besieged = new BesiegedServer(
      new ServerProcess({ ...settings, ...(own && { DATABASE_URL: own.url }) }),
      async () => {
        await own?.drop()
        await rm(folder, { recursive: true })
      },
    )
    try {
      await besieged.#process.start()
      await besieged.#sitDown()
      return besieged
    } catch (error) {
      await besieged.close()
      throw error
    }
  }

  get origin(): string {
    return this.#process.origin
  }

  async #sitDown(): Promise<void> {
    const campaign = largeCampaign()
    // As large as there is room for what is said meanwhile: each player has a share of it for an hour.
    const dm = await host(this.server, { ...campaign, ledger: campaign.ledger.slice(0, 4000) })
    const sit = async (purseId: string) => ({ purseId, seat: await join(this.server, dm, purseId) })
    const players = [await sit('purse-1'), await sit('purse-2'), await sit('purse-3'), await sit('purse-4')]
    this.#seats = [{ purseId: 'purse-1', seat: dm }, ...players]
    this.player = (await sit('purse-5')).seat
    this.banned = (await sit('purse-6')).seat
    await this.server.call('actOnCloudSeat', { ...dm, action: 'ban', seatId: this.banned.seatId })
  }

  /** Lets the table play while the attack lasts and a moment longer; gives the longest time that anybody waited. */
  async bear(attack: Attack): Promise<number> {
    this.token = await signUp(this.server)
    this.#table ??= await this.#beginTable()
    const table = this.#table
    const played = once(table, 'message') as Promise<[number]>
    table.postMessage({ playAt: this.origin })
    const [[longest]] = await Promise.all([played, attack.run(this).finally(() => table.postMessage('stop'))])
    return longest
  }

  async #beginTable(): Promise<Worker> {
    const workerData: PlayingTable = { origin: this.origin, seats: this.#seats }
    const table = new Worker(new URL('playing-table.ts', import.meta.url), { workerData })
    // The next attack isn't the fault of one that broke the table's game.
    table.once('error', () => (this.#table = undefined))
    await once(table, 'message')
    return table
  }

  /** What was stored meanwhile must not bring it down again. */
  async restart(): Promise<void> {
    await this.#process.kill()
    await this.#process.start()
  }

  async close(): Promise<void> {
    await this.#table?.terminate()
    await this.#process.kill()
    await this.#clean()
  }
}
