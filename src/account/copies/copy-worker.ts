/*
 * Does the slow work on copies inside a worker: each message names a task, and its answer or the
 * text of its failure is posted back.
 */
import { failureText } from '#platform/failure-text.ts'
import { type CopyTasks, copyTasks } from './copy-tasks.ts'

export interface CopyQuestion<Name extends keyof CopyTasks = keyof CopyTasks> {
  name: Name
  given: Parameters<CopyTasks[Name]>[0]
}

export type CopyAnswer = { answer: unknown } | { fault: string }

addEventListener('message', ({ data: { name, given } }: MessageEvent<CopyQuestion>) => {
  const tell = (message: CopyAnswer) => postMessage(message)
  const task = copyTasks[name] as (given: unknown) => Promise<unknown>
  task(given).then(
    (answer) => tell({ answer }),
    (error: unknown) => tell({ fault: failureText(error, '') }),
  )
})
// Sent once the listener above is in place.
postMessage('ready')
