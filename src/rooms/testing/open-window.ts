import { AsyncLocalStorage } from 'node:async_hooks'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { onTestFinished, vi } from 'vitest'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { toast } from '#platform/toasts.ts'
import { PageLife } from './page-life.ts'
import type * as parts from './window-parts.ts'

/*
 * Several devices in one test, each with a storage and a window of its own. Whatever runs for a window finds that window's
 * globals, however long it waits in between.
 */

type Parts = typeof parts

interface Server {
  request: (address: string, init: RequestInit, network: object) => Response | Promise<Response>
}

/** What all windows of a device have in common. */
type Device = Pick<typeof globalThis, 'localStorage' | 'indexedDB'>

/**
 * What happens to a request: it never arrives, or its answer never does. `silent`: nobody is told of that. `late`: the
 * answer comes when nobody waits for it any more. `fault`: it is an error, though the server has done what was asked.
 * `busy`: the server has no time for it. `crowded`: others behind the same address ask for too much.
 */
export type Line = 'up' | 'cut' | 'answer lost' | 'silent' | 'late' | 'fault' | 'busy' | 'crowded'

export interface TestWindow {
  device: Device
  /** The session of the account that is signed in there. */
  account?: string
  /** A function decides for each operation, and may let something happen before it arrives. */
  line: Line | ((operation: string) => Line | Promise<Line>)
  run: <Result>(action: (parts: Parts) => Result) => Result
  /** Loads the page anew: what was only in its memory is gone. */
  reload: () => Promise<void>
  /** The page that it shows now. */
  page: PageLife
}

const names = ['localStorage', 'sessionStorage', 'indexedDB', 'fetch', 'navigator'] as const
type Globals = Pick<typeof globalThis, (typeof names)[number]>

const current = new AsyncLocalStorage<Globals>()

let isShared = false

function shareGlobals(): void {
  if (isShared) return
  isShared = true
  Object.assign(globalThis, { IDBKeyRange })
  const before = names.map((name) => [name, Object.getOwnPropertyDescriptor(globalThis, name)] as const)
  for (const name of names)
    Object.defineProperty(globalThis, name, { configurable: true, get: () => current.getStore()?.[name] })
  onTestFinished(() => {
    isShared = false
    for (const [name, own] of before) {
      if (own) Object.defineProperty(globalThis, name, own)
      else Reflect.deleteProperty(globalThis, name)
    }
  })
}

/** The name that the path of a server function was written from; other paths name what they ask for. */
function operationAt(path: string): string {
  if (!path.startsWith('/_serverFn/')) return path
  return Buffer.from(path.slice(path.lastIndexOf('/') + 1), 'hex')
    .toString()
    .replaceAll('\0', '')
}

let devices = 0

function newDevice(): Device {
  return { localStorage: new MemoryStorage() as unknown as Storage, indexedDB: new IDBFactory() }
}

/** Opens the application: on a new device, or beside another window of the same one. */
export async function openWindow(server: Server, account?: string, device = newDevice()): Promise<TestWindow> {
  shareGlobals()
  devices += 1
  const remoteAddress = `192.0.2.${devices % 250}`
  const ask = async (address: string, init: RequestInit) => {
    const line = typeof window.line === 'function' ? await window.line(operationAt(address)) : window.line
    const lost = () => Promise.reject(new TypeError('Failed to fetch'))
    if (line === 'cut') return lost()
    if (line === 'busy')
      return Response.json({ message: 'The campaign is busy. Try again in a moment.' }, { status: 409 })
    if (line === 'crowded')
      return Response.json({ message: 'Too many requests came from here. Wait a few seconds.' }, { status: 429 })
    const headers = {
      ...(init?.headers as object),
      ...(window.account && { authorization: `Bearer ${window.account}` }),
    }
    const response = await server.request(address, { ...init, headers }, { incoming: { socket: { remoteAddress } } })
    if (line === 'silent')
      return new Promise<Response>((_, fail) => {
        const { signal } = init ?? {}
        signal?.addEventListener('abort', () => fail(signal.reason as Error))
      })
    if (line === 'late') await new Promise((done) => setTimeout(done, 20_000))
    if (line === 'fault') return Response.json({ message: 'The server could not do this.' }, { status: 500 })
    return line === 'answer lost' ? lost() : response
  }
  const sessionStorage = new MemoryStorage() as unknown as Storage
  // Without locks: those of Node.js are the same for all devices.
  const navigator = { onLine: true, languages: ['en'] as readonly string[] } as Navigator
  onTestFinished(() => void vi.resetModules())
  const load = async () => {
    vi.resetModules()
    const page = new PageLife()
    const globals = { navigator, ...page.within({ ...device, sessionStorage, fetch: ask as typeof fetch }) }
    // Where a busy machine takes longer than that, an action counts as one that waits.
    vi.doMock('../client/write-lock.ts', async (original) => ({ ...(await original<object>()), userPatience: 8000 }))
    const loaded = await current.run(globals, () => import('./window-parts.ts'))
    // The test reads what any window tells.
    loaded.handToasts(toast)
    return { page, run: <Result>(action: (parts: Parts) => Result) => current.run(globals, () => action(loaded)) }
  }
  let loaded = await load()
  const window: TestWindow = {
    device,
    account,
    line: 'up',
    get page() {
      return loaded.page
    },
    run: (action) => loaded.run(action),
    async reload() {
      await end()
      loaded.page.end()
      // What it still loads would be the next page's.
      await vi.dynamicImportSettled()
      loaded = await load()
    },
  }
  const end = async () => {
    if (loaded.page.isOver) window.run(({ stopRoomPolling }) => stopRoomPolling())
    else await window.run(close)
  }
  onTestFinished(end)
  return window
}

/** A poll that is under way may find no server any more. */
function close({ withRoomWriteLock, stopRoomPolling }: Parts): Promise<void> {
  return withRoomWriteLock(async () => stopRoomPolling())
}
