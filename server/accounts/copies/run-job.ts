import { fork } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { type FileHandle, open, unlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { Refusal, refuse } from '#model/base/refusal.ts'
import { HttpRefusal, refuseBusy } from '../../http-refusal.ts'
import { FewAtATime } from '../../few-at-a-time.ts'
import type { ArrivedBody } from '../../request-bodies.ts'
import type { Job, JobResult, Jobs } from './copy-jobs.ts'

/** The largest campaign there may be takes a minute on a slow machine. What takes longer ends, and the next one begins. */
const longest = 3 * 60_000

/** Whoever stops the server stops its processes with these. What takes too much time or memory has others. */
const stopping: readonly unknown[] = ['SIGHUP', 'SIGINT', 'SIGTERM']

/**
 * A campaign of many evenings takes a gigabyte while it is read: of each kind of work, one at a time. Accounts take turns,
 * and of each only one more waits.
 */
const turns = () => new FewAtATime(1, { mostWaiting: 1 })
const running: Record<keyof Jobs, FewAtATime> = {
  saveCopy: turns(),
  exportRoom: turns(),
  copyRoom: turns(),
  restoreRoom: turns(),
}

/** What is as large as a whole campaign comes as a file, which nobody else sees and which is gone when it is closed. */
type Done<Name extends keyof Jobs> =
  Awaited<ReturnType<Jobs[Name]>> extends Uint8Array ? FileHandle : Awaited<ReturnType<Jobs[Name]>>

/**
 * Works on a whole campaign without holding up anybody who plays. A process of its own can run out of memory, and the
 * server goes on. `takeBody` gives what goes along, when its turn has come.
 */
export async function runJob<Name extends keyof Jobs>(
  databaseUrl: string,
  userId: string,
  name: Name,
  input: Omit<Parameters<Jobs[Name]>[1], 'body'>,
  takeBody?: ArrivedBody['take'],
): Promise<Done<Name>> {
  const job = { databaseUrl, name, input, hasBody: takeBody !== undefined }
  const { result, output } = await running[name].run(userId, async () => resultOf(job, takeBody?.()))
  if ('refused' in result)
    throw result.status ? new HttpRefusal(result.status, result.refused) : new Refusal(result.refused)
  return (output ?? result.done) as Done<Name>
}

async function resultOf(job: Job, body: Uint8Array | undefined): Promise<{ result: JobResult; output?: FileHandle }> {
  const output = await openOutput(job.databaseUrl)
  const process = fork(new URL('copy-jobs.ts', import.meta.url), {
    execArgv: ['--max-old-space-size=4096'],
    stdio: ['pipe', output.fd, 'inherit', 'ipc'],
    timeout: longest,
    killSignal: 'SIGKILL',
  })
  let result: JobResult | undefined
  process.once('message', (message) => (result = message as JobResult))
  // It may end before it has read everything; what it says of that is the answer.
  process.stdin?.on('error', () => {})
  process.stdin?.end(body)
  process.send(job)
  const [, signal] = (await once(process, 'close')) as [number | null, NodeJS.Signals | null]
  if (result && (await output.stat()).size > 0) return { result, output }
  await output.close()
  if (!result && stopping.includes(signal)) refuseBusy()
  if (!result && signal) refuse('This campaign is too large for this server. Nothing was changed.')
  if (!result) throw new Error('The work on a campaign ended without a result.')
  return { result }
}

/**
 * Without a name, it leaves nothing behind, whatever ends this process. It lies beside an embedded database: the server may
 * write nowhere else, and the system's own folder may be a part of its memory.
 */
async function openOutput(databaseUrl: string): Promise<FileHandle> {
  const folder = databaseUrl.startsWith('file:') ? dirname(databaseUrl.slice('file:'.length)) : tmpdir()
  const path = join(folder, `coinreckoner-${randomUUID()}`)
  const file = await open(path, 'wx+', 0o600)
  await unlink(path)
  return file
}
