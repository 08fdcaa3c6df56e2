import { BlockList } from 'node:net'
import { type RunningApp, startApp } from '../app.ts'
import { refusalOf } from '../http-refusal.ts'
import type { RulesFault } from '../monitor/components.ts'
import { bytesOf } from '../send-answer.ts'
import type { Settings } from '../settings.ts'
import { type Effort, type Patience, setPatience, timed } from '../thread-time.ts'

/*
 * A process that works on campaigns. It can run out of memory, be ended in the middle of something or be replaced, and
 * the server goes on.
 */

/** What a worker begins with. */
export interface Starting {
  settings: Omit<Settings, 'trustedProxies' | 'tls'>
  patience: Patience & {
    /** For how many milliseconds it may work without ever being free for something else: then it does what nobody ends. */
    hangs: number
  }
  /** Those that are played: they are read before anybody waits for them. */
  rooms: readonly string[]
  /** Whether nobody else answers until then. */
  isAwaited: boolean
  /** One of them sums up the shared campaigns for the site's owner. */
  countsRooms: boolean
}

/** A request as a worker gets it. */
export interface PassedRequest {
  id: number
  method: string
  path: string
  headers: [string, string][]
  /** The network address that it comes from. */
  address: string
  body?: Uint8Array
}

export interface PassedAnswer extends Effort {
  id: number
  status: number
  headers: [string, string][]
  body: Uint8Array
}

async function answer({ app }: RunningApp, request: PassedRequest): Promise<PassedAnswer> {
  const { id, method, path, headers, address, body } = request
  const work = async () => {
    const init = { method, headers, body: body as Uint8Array<ArrayBuffer> | undefined }
    const passed = new Request(`http://localhost${path}`, init)
    const response = await app.fetch(passed, { incoming: { socket: { remoteAddress: address } } })
    return { status: response.status, headers: [...response.headers], body: await bytesOf(response) }
  }
  const { result, ...effort } = await timed(() => work().catch(faultOf))
  return { id, ...result, ...effort }
}

/** Whatever goes wrong with one request, the worker goes on: everybody would wait for the next one. */
function faultOf(error: unknown): Pick<PassedAnswer, 'status' | 'headers' | 'body'> {
  const { message } = refusalOf(error, 'A worker could not answer')
  return {
    status: 500,
    headers: [['content-type', 'application/json']],
    // Server functions and the account service have different names for it.
    body: Buffer.from(JSON.stringify({ message, error: message })),
  }
}

/** A server that has just ended hears nothing any more. */
function tell(message: unknown): void {
  process.send?.(message, undefined, undefined, () => {})
}

let running: Promise<RunningApp> | undefined
process.on('message', (message) => {
  if (running)
    return void running.then(async (app) => {
      if (message === 'ping') return tell(message)
      tell(await answer(app, message as PassedRequest))
    })
  const { settings, patience, rooms, isAwaited, countsRooms } = message as Starting
  setPatience(patience)
  const worker = { countsRooms, noteRules: (rulesFault?: RulesFault) => tell({ rulesFault }) }
  const begin = async () => {
    const app = await startApp({ ...settings, trustedProxies: new BlockList() }, undefined, { worker })
    await app.readAhead(rooms, isAwaited)
    return app
  }
  running = begin()
})
// Without the server, nobody waits for an answer.
process.once('disconnect', () => process.exit())
