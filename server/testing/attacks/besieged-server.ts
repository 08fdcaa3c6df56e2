import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join as joinPath } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { createPostgres } from '../create-postgres.ts'
import { host, join, read, send, signUp, type TestSeat } from '../play.ts'
import { ServerProcess } from '../server-process.ts'
import { type AskedServer, askThrough } from '../test-server.ts'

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
}

/** The small machine that people rent for a hobby. */
const heap = '--max-old-space-size=512'

/** A process with a database of its own that somebody wants down, and a table of five that plays on it. */
export class BesiegedServer implements Target {
  readonly server = askThrough((path, init, { from = '192.0.2.1' }) =>
    fetch(`${this.origin}${path}`, { ...init, headers: { ...init.headers, 'x-forwarded-for': from } }),
  )
  token = ''
  player!: TestSeat
  readonly #process: ServerProcess
  readonly #clean: () => Promise<void>
  #seats: readonly { seat: TestSeat; purseId: string }[] = []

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
    // Nearly as large as a shared campaign may be: there is room for what is said meanwhile.
    const dm = await host(this.server, { ...campaign, ledger: campaign.ledger.slice(0, 8000) })
    const sit = async (purseId: string) => ({ purseId, seat: await join(this.server, dm, purseId) })
    const players = [await sit('purse-1'), await sit('purse-2'), await sit('purse-3'), await sit('purse-4')]
    this.#seats = [{ purseId: 'purse-1', seat: dm }, ...players]
    this.player = (await sit('purse-5')).seat
  }

  /** Lets the table play while the attack lasts and a moment longer; gives the longest time that anybody waited. */
  async bear(attack: Attack): Promise<number> {
    this.token = await signUp(this.server)
    let isOver = false
    let longest = 0
    const inTime = async <T>(asked: Promise<T>) => {
      const start = performance.now()
      const answer = await asked
      longest = Math.max(longest, performance.now() - start)
      return answer
    }
    const play = async ({ seat, purseId }: { seat: TestSeat; purseId: string }) => {
      let { revision, seatId } = await read(this.server, seat)
      // One network may ask a hundred times a second, and the attack may come from here, too.
      for (let isLast = false; !isLast; await setTimeout(500)) {
        isLast = isOver
        const poll = { ...seat, tabletopProtocol, knownRevision: revision, knownSeatId: seatId }
        ;({ revision, seatId } = await inTime(this.server.call('pollCloudRoom', poll)))
        const note = { kind: 'message', to: 'party', purseId, text: 'My turn!' }
        ;({ revision } = await inTime(send(this.server, seat, [note])))
      }
    }
    const playing = Promise.all(this.#seats.map(play))
    await Promise.all([playing, attack.run(this).finally(() => (isOver = true))])
    return longest
  }

  /** What was stored meanwhile must not bring it down again. */
  async restart(): Promise<void> {
    await this.#process.kill()
    await this.#process.start()
  }

  async close(): Promise<void> {
    await this.#process.kill()
    await this.#clean()
  }
}
