import { failureText } from '#platform/failure-text.ts'
import { answerArchive, type ArchiveQuestion } from './archive-answers.ts'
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
  question = partCollector()
  try {
    for (const part of partsOf(answerArchive(asked))) tell(part)
    tell({ end: true })
  } catch (error) {
    tell({ end: true, fault: failureText(error, '') })
  }
})
