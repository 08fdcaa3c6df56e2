import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { resolve } from 'node:path'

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
    const started = spawn(process.execPath, [entry], {
      env: { ...process.env, ...this.#settings },
      stdio: ['ignore', 'pipe', 'inherit'],
    })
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
