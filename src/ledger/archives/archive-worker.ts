/*
 * Gathers a question from its parts until the end message, adds the session's text from the
 * database, and posts the answer back in parts. A closing message ends each answer and carries the
 * fault if something threw.
 */
import { failureText } from '#platform/failure-text.ts'
import { answerArchive, type ArchiveQuestion, withText } from './archive-answers.ts'
import { readTextIn } from '#storage/db/read-text.ts'
import { type Part, partCollector, partsOf } from './parts.ts'

/** Part after part, then that it was all. */
export type ArchiveMessage = Part | { end: true; fault?: string }

const tell = (message: ArchiveMessage) => postMessage(message)
let question = partCollector()

addEventListener('message', ({ data }: MessageEvent<ArchiveMessage>) => {
  if (!('end' in data)) {
    question.add(data)
    return
  }
  const asked = question.whole() as ArchiveQuestion
  // Replaced before the answer starts, so parts of a next question don't mix with this one.
  question = partCollector()
  void answer(asked)
})
postMessage('ready')

async function answer(asked: ArchiveQuestion): Promise<void> {
  try {
    const { database = '' } = asked
    const whole = await withText(asked, (record) => readTextIn(database, record))
    for (const part of partsOf(answerArchive(whole))) tell(part)
    tell({ end: true })
  } catch (error) {
    tell({ end: true, fault: failureText(error, '') })
  }
}
