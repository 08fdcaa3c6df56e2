import { Worker } from 'node:worker_threads'
import { Refusal } from '#model/base/refusal.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { OneAtATime } from '../../rooms/store/one-at-a-time.ts'
import type { Job, JobResult, Jobs } from './copy-jobs.ts'

/** A campaign of many evenings takes a gigabyte while it is read: of each kind of work, one at a time. */
const running = new OneAtATime()

type Done<Name extends keyof Jobs> = Awaited<ReturnType<Jobs[Name]>>

/** Works on a whole campaign without holding up anybody who plays. Bytes that go in are gone here. */
export async function runJob<Name extends keyof Jobs>(
  databaseUrl: string,
  name: Name,
  input: Parameters<Jobs[Name]>[1],
): Promise<Done<Name>> {
  const result = await running.run(name, () => resultOf({ databaseUrl, name, input: input as never }))
  if ('done' in result) return result.done as Done<Name>
  throw result.status ? new HttpRefusal(result.status, result.refused) : new Refusal(result.refused)
}

function resultOf(job: Job): Promise<JobResult> {
  const { promise, resolve, reject } = Promise.withResolvers<JobResult>()
  const { body } = job.input as { body?: Uint8Array<ArrayBuffer> }
  const worker = new Worker(new URL('copy-jobs.ts', import.meta.url), {
    workerData: job,
    transferList: body ? [body.buffer] : [],
    // The largest campaign must fit, whatever the server itself may take.
    resourceLimits: { maxOldGenerationSizeMb: 4096 },
  })
  worker.once('message', resolve)
  worker.once('error', reject)
  worker.once('exit', () => reject(new Error('The work on a campaign ended without a result.')))
  return promise
}
