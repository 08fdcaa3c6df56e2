import { parentPort, workerData } from 'node:worker_threads'
import type { Kysely } from 'kysely'
import { Refusal } from '#model/base/refusal.ts'
import { connectDatabase } from '../../database/connect.ts'
import type { Schema } from '../../database/schema.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { copyRoom, exportRoom } from './pack-room.ts'
import { restoreRoom } from './restore-room.ts'
import { saveCopy } from './save-copy.ts'

/** What is done with whole campaigns. Each runs in a thread of its own, with its own connection to the database. */
const jobs = { saveCopy, exportRoom, copyRoom, restoreRoom }

export type Jobs = typeof jobs

export interface Job {
  databaseUrl: string
  name: keyof Jobs
  input: never
}

export type JobResult = { done: unknown } | { refused: string; status?: HttpRefusal['status'] }

async function run({ databaseUrl, name, input }: Job): Promise<JobResult> {
  const { db } = await connectDatabase(databaseUrl)
  const job: (db: Kysely<Schema>, input: never) => Promise<unknown> = jobs[name]
  try {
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
