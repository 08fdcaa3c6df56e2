import { parentPort, workerData } from 'node:worker_threads'
import type { Kysely } from 'kysely'
import { Refusal } from '#model/base/refusal.ts'
import { connectDatabase } from '../../database/connect.ts'
import type { Schema } from '../../database/schema.ts'
import { HttpRefusal } from '../../http-refusal.ts'

/**
 * What is done with whole campaigns. Each runs in a thread of its own, with its own connection to the database, and
 * loads only what it needs: for a saved copy, the rules of the game would take longer than the copy.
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
  input: never
}

export type JobResult = { done: unknown } | { refused: string; status?: HttpRefusal['status'] }

async function run({ databaseUrl, name, input }: Job): Promise<JobResult> {
  const { db } = await connectDatabase(databaseUrl)
  try {
    const job: (db: Kysely<Schema>, input: never) => Promise<unknown> = await jobs[name]()
    return { done: await job(db, input) }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return { refused: error.message, ...(error instanceof HttpRefusal && { status: error.status }) }
  } finally {
    await db.destroy()
  }
}

const result = await run(workerData as Job)
const bytes = 'done' in result && result.done instanceof Uint8Array ? [result.done.buffer as ArrayBuffer] : []
parentPort?.postMessage(result, bytes)
