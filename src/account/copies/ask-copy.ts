import { Refusal, refuse } from '#model/base/refusal.ts'
import { startWorker } from '#platform/start-worker.ts'
import type { CopyTasks } from './copy-tasks.ts'
import type { CopyAnswer, CopyQuestion } from './copy-worker.ts'
// oxlint-disable-next-line import/default -- the build answers with the file's address
import workerUrl from './copy-worker.ts?worker&url'

const cantOpen = 'The copy could not be opened here. Check your connection and try again.'

type TaskAnswer<Name extends keyof CopyTasks> = Awaited<ReturnType<CopyTasks[Name]>>

/** Has a worker do something with a copy. It ends with its answer, since it keeps the memory that a large one took. */
export async function askCopy<Name extends keyof CopyTasks>(
  name: Name,
  given: Parameters<CopyTasks[Name]>[0],
): Promise<TaskAnswer<Name>> {
  const worker = await startWorker(workerUrl).catch(() => refuse(cantOpen))
  try {
    return await new Promise<TaskAnswer<Name>>((done, fail) => {
      worker.onerror = () => fail(new Refusal(cantOpen))
      worker.onmessage = ({ data }: MessageEvent<CopyAnswer>) => {
        if ('fault' in data) fail(new Refusal(data.fault))
        else done(data.answer as TaskAnswer<Name>)
      }
      worker.postMessage({ name, given } satisfies CopyQuestion<Name>)
    })
  } finally {
    worker.terminate()
  }
}
