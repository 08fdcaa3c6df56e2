import { answerArchive, type ArchiveQuestion } from './archive-answers.ts'
import { type Part, partsOf } from './parts.ts'

/** Part after part, then how it ended. */
export type ArchiveMessage = Part | { end: 'answered' } | { end: 'failed'; fault: string }

const tell = (message: ArchiveMessage) => postMessage(message)

addEventListener('message', ({ data }: MessageEvent<ArchiveQuestion>) => {
  try {
    for (const part of partsOf(answerArchive(data))) tell(part)
    tell({ end: 'answered' })
  } catch (error) {
    tell({ end: 'failed', fault: error instanceof Error ? error.message : '' })
  }
})
