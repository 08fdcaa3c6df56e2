import { once } from 'node:events'
import { buffer } from 'node:stream/consumers'
import { Worker } from 'node:worker_threads'
import { Refusal } from '#model/base/refusal.ts'
import { connectDatabase } from '../../database/connect.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { reportFault } from '../../report-fault.ts'

/**
 * What is done with whole campaigns. Each runs in a process of its own, with its own connection to the database, and
 * loads only what it needs: for a saved copy, the rules of the game would take longer than the copy. Bytes come and go
 * through the process's input and output.
 */
const jobs = {
  saveCopy: async () => (await import('./save-copy.ts')).saveCopy,
  exportRoom: async () => (await import('./pack-room.ts')).exportRoom,
  copyRoom: async () => (await import('./pack-room.ts')).copyRoom,
  restoreRoom: async () => (await import('./restore-room.ts')).restoreRoom,
}

export type Jobs = { [Name in keyof typeof jobs]: Awaited<ReturnType<(typeof jobs)[Name]>> }

export interface Job {
  databaseUrl: string
  name: keyof Jobs
  input: object
  /** Whether the input goes on with a body. */
  hasBody: boolean
}

export type JobResult = { done?: unknown } | { refused: string; status?: HttpRefusal['status'] }

async function run({ databaseUrl, name, input, hasBody }: Job): Promise<JobResult> {
  const { db } = await connectDatabase(databaseUrl)
  try {
    const job = (await jobs[name]()) as (connection: typeof db, input: object) => Promise<unknown>
    const done = await job(db, hasBody ? { ...input, body: await buffer(process.stdin) } : input)
    if (!(done instanceof Uint8Array)) return { done }
    await new Promise((written) => process.stdout.end(done, () => written(undefined)))
    return {}
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return { refused: error.message, ...(error instanceof HttpRefusal && { status: error.status }) }
  } finally {
    await db.destroy()
  }
}

/** Texts and what they are packed in count for no limit of JavaScript's, and reading them leaves no moment to look. */
const mostMemory = 4_000_000_000
const watch = `setInterval(() => process.memoryUsage.rss() > ${mostMemory} && process.kill(process.pid, 'SIGKILL'), 100)`
new Worker(watch, { eval: true }).unref()

// Without the server, nobody waits for the result.
process.once('disconnect', () => process.exit())
const [asked] = await once(process, 'message')
try {
  const result = await run(asked as Job)
  process.send?.(result, () => process.exit())
} catch (error) {
  reportFault('The work on a campaign failed', error)
  process.exit(1)
}
