import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { resolve } from 'node:path'
import type { Readable } from 'node:stream'

/** Starts a server that ends with whoever started it, even if that is killed: nobody else would stop it. */
export function spawnServer(entry: string, settings: Record<string, string>): ChildProcess & { stdout: Readable } {
  const endWithParent = 'data:text/javascript,process.once("disconnect", () => process.exit())'
  const server = spawn(process.execPath, ['--import', endWithParent, entry], {
    env: { ...process.env, ...settings },
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
  })
  return server as typeof server & { stdout: Readable }
}

/** A server that can be killed in the middle of its work, and started again on the same data. */
export class ServerProcess {
  origin = ''
  readonly #settings: Record<string, string>
  #process: ChildProcess | undefined

  constructor(settings: Record<string, string>) {
    this.#settings = settings
  }

  async start(): Promise<void> {
    const entry = resolve(import.meta.dirname, 'serve-app.ts')
    const started = spawnServer(entry, this.#settings)
    this.#process = started
    const [port] = (await once(started.stdout, 'data')) as [Buffer]
    this.origin = `http://127.0.0.1:${port.toString().trim()}`
  }

  async kill(): Promise<void> {
    const running = this.#process
    if (!running || running.exitCode !== null || running.signalCode !== null) return
    running.kill('SIGKILL')
    await once(running, 'exit')
  }
}
