import { BlockList } from 'node:net'
import { startApp } from '../app.ts'
import { refusalOf } from '../http-refusal.ts'
import type { RulesFault } from '../monitor/components.ts'
import type { Settings } from '../settings.ts'
import { type Effort, type Patience, setPatience, timed } from '../thread-time.ts'

/*
 * A process that works on campaigns. It can run out of memory, be ended in the middle of something or be replaced, and
 * the server goes on.
 */

/** What a worker begins with. */
export interface Starting {
  settings: Omit<Settings, 'trustedProxies' | 'tls'>
  patience: Patience
  /** Those that are played: they are read before anything is answered. */
  rooms: readonly string[]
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
  body?: Uint8Array<ArrayBuffer>
}

interface Answered {
  status: number
  headers: [string, string][]
  body: Uint8Array<ArrayBuffer>
}

export type PassedAnswer = Answered & Effort & { id: number }

/** What the server hears of it. Each ping has its pong, once it could begin with something. */
export type FromWorker = PassedAnswer | { rulesFault?: RulesFault } | 'pong'

/** A server that has just ended hears nothing any more. */
function tell(message: FromWorker): void {
  process.send?.(message, undefined, undefined, () => {})
}

async function start({ settings, patience, rooms, countsRooms }: Starting) {
  setPatience(patience)
  const worker = { countsRooms, noteRules: (rulesFault?: RulesFault) => tell({ rulesFault }) }
  const running = await startApp({ ...settings, trustedProxies: new BlockList() }, undefined, { worker })
  await running.readAhead(rooms)
  return async ({ path, address, ...init }: PassedRequest): Promise<Answered> => {
    const env = { incoming: { socket: { remoteAddress: address } } }
    const response = await running.app.fetch(new Request(`http://localhost${path}`, init), env)
    return { status: response.status, headers: [...response.headers], body: await response.bytes() }
  }
}

/** Whatever goes wrong with one request, the worker goes on: everybody would wait for the next one. */
function faultOf(error: unknown): Answered {
  const { message } = refusalOf(error, 'A worker could not answer')
  // Server functions and the account service have different names for it.
  const body = Buffer.from(JSON.stringify({ message, error: message }))
  return { status: 500, headers: [['content-type', 'application/json']], body }
}

let answering: ReturnType<typeof start> | undefined
process.on('message', (message: Starting | PassedRequest | 'ping') => {
  if (message !== 'ping' && 'settings' in message) answering = start(message)
  else
    void answering?.then(async (answer) => {
      if (message === 'ping') return tell('pong')
      const { result, ...effort } = await timed(() => answer(message).catch(faultOf))
      tell({ id: message.id, ...result, ...effort })
    })
})
// Without the server, nobody waits for an answer.
process.once('disconnect', () => process.exit())
