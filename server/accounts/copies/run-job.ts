import { fork } from 'node:child_process'
import { once } from 'node:events'
import { buffer } from 'node:stream/consumers'
import { Refusal, refuse } from '#model/base/refusal.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { OneAtATime } from '../../rooms/store/one-at-a-time.ts'
import type { Job, JobResult, Jobs } from './copy-jobs.ts'

/** The largest campaign there may be takes a minute on a slow machine. What takes longer ends, and the next one begins. */
const longest = 3 * 60_000

/** A campaign of many evenings takes a gigabyte while it is read: of each kind of work, one at a time. */
const running = new OneAtATime()

type Done<Name extends keyof Jobs> = Awaited<ReturnType<Jobs[Name]>>

/**
 * Works on a whole campaign without holding up anybody who plays. A process of its own can run out of memory, and the
 * server goes on.
 */
export async function runJob<Name extends keyof Jobs>(
  databaseUrl: string,
  name: Name,
  { body, ...input }: Parameters<Jobs[Name]>[1] & { body?: Uint8Array },
): Promise<Done<Name>> {
  const job = { databaseUrl, name, input, hasBody: body !== undefined }
  const { result, bytes } = await running.run(name, () => resultOf(job, body))
  if (!('refused' in result)) return (bytes.length > 0 ? bytes : result.done) as Done<Name>
  throw result.status ? new HttpRefusal(result.status, result.refused) : new Refusal(result.refused)
}

async function resultOf(job: Job, body: Uint8Array | undefined): Promise<{ result: JobResult; bytes: Uint8Array }> {
  const process = fork(new URL('copy-jobs.ts', import.meta.url), {
    execArgv: ['--max-old-space-size=4096'],
    stdio: ['pipe', 'pipe', 'inherit', 'ipc'],
    timeout: longest,
    killSignal: 'SIGKILL',
  })
  let result: JobResult | undefined
  process.once('message', (message) => (result = message as JobResult))
  // It may end before it has read everything; what it says of that is the answer.
  process.stdin?.on('error', () => {})
  process.stdin?.end(body)
  process.send(job)
  const [bytes, [, signal]] = await Promise.all([
    process.stdout ? buffer(process.stdout) : new Uint8Array(),
    once(process, 'close'),
  ])
  if (!result && signal) refuse('This campaign is too large for this server. Nothing was changed.')
  if (!result) throw new Error('The work on a campaign ended without a result.')
  return { result, bytes }
}
