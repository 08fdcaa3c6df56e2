import { breathe } from '#contract/breathe.ts'
import { readText } from '#storage/db/report-snapshots.ts'
import { campaignDatabaseName } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import type { ArchiveAnswers, ArchiveQuestion } from './archive-answers.ts'
import type { ArchiveMessage } from './archive-worker.ts'
// oxlint-disable-next-line import/default -- the build answers with the file's address
import workerUrl from './archive-worker.ts?worker&url'
import { partCollector, partsOf } from './parts.ts'

interface Job {
  /** Made when its turn comes: it may hold megabytes of text. */
  question: () => ArchiveQuestion
  isWanted: () => boolean
  done: (answer: unknown) => void
  fail: (error: unknown) => void
}

const waiting: Job[] = []
let isBusy = false

interface Asking<Name extends keyof ArchiveAnswers> {
  given: () => Parameters<ArchiveAnswers[Name]>[0]
  /** Nobody may want it any more when its turn comes: it is never answered then. */
  isWanted?: (() => boolean) | undefined
  /** Somebody waits for this very answer: it comes before everything that only fills a list. */
  isUrgent?: boolean
}

/** Asks something of an ended session. They are read one at a time, in the order of asking. */
export function askArchive<Name extends keyof ArchiveAnswers>(
  name: Name,
  { given, isWanted = () => true, isUrgent = false }: Asking<Name>,
): Promise<ReturnType<ArchiveAnswers[Name]>> {
  return new Promise((done, fail) => {
    const job: Job = {
      question: () => ({ name, given: given(), database: campaignDatabaseName() }),
      isWanted,
      done: done as Job['done'],
      fail,
    }
    if (isUrgent) waiting.unshift(job)
    else waiting.push(job)
    if (!isBusy) void work()
  })
}

async function work(): Promise<void> {
  isBusy = true
  clearTimeout(rest)
  for (let job = waiting.shift(); job; job = waiting.shift()) {
    await breathe()
    if (job.isWanted()) await answer(job).then(job.done, job.fail)
  }
  isBusy = false
  rest = setTimeout(dismissReader, restMs)
}

/** A worker keeps the memory that the last session took. */
const restMs = 30_000
let rest: ReturnType<typeof setTimeout> | undefined
let reader: Worker | undefined
/** Without a connection, a device may lack the worker's file; the page has the same in its own. */
let hasWorker = typeof Worker !== 'undefined'

function dismissReader(): void {
  reader?.terminate()
  reader = undefined
}

async function answer(job: Job): Promise<unknown> {
  const question = job.question()
  if (hasWorker) {
    const answered = await answerBeside(isGuestSession() ? await withOwnText(question) : question)
    if (answered) return answered.answer
    dismissReader()
    hasWorker = false
  }
  return (await import('./archive-answers.ts')).answerArchive(await withOwnText(question))
}

async function withOwnText(question: ArchiveQuestion): Promise<ArchiveQuestion> {
  return (await import('./archive-answers.ts')).withText(question, readText)
}

/** Undefined where there is no worker to answer. */
async function answerBeside(question: ArchiveQuestion): Promise<{ answer: unknown } | undefined> {
  // The first campaign screen has no room for what only ended sessions need.
  const starting = async () => (await import('#platform/start-worker.ts')).startWorker(workerUrl)
  const worker = (reader ??= await starting().catch(() => undefined))
  if (!worker) return undefined
  const parts = partCollector()
  const answered = new Promise<{ answer: unknown } | undefined>((done, fail) => {
    worker.onerror = () => done(undefined)
    worker.onmessage = ({ data }: MessageEvent<ArchiveMessage>) => {
      if (!('end' in data)) parts.add(data)
      else if (data.fault === undefined) done({ answer: parts.whole() })
      else fail(new Error(data.fault))
    }
  })
  for (const part of partsOf(question)) {
    worker.postMessage(part satisfies ArchiveMessage)
    if (part.isMore) await breathe()
  }
  worker.postMessage({ end: true } satisfies ArchiveMessage)
  return answered
}
