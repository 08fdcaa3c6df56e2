import { cutText } from '../../base/text.ts'
import type { SessionRecap } from './session-recap.ts'

export const nothingRecordedText = 'Nothing recorded'

const entryPrefix = 'recap:'

/** The recap as the DM shares it with the party: at most as long as a journal entry may be. */
export function recapText({ name, sections }: SessionRecap): string {
  const parts = sections.map(({ title, lines }) => [title, ...lines.map((line) => `- ${line}`)].join('\n'))
  return cutText([name, ...(parts.length > 0 ? parts : [`${nothingRecordedText}.`])].join('\n\n'), 12_000)
}

export function recapTitle(sessionName: string): string {
  return cutText(`Recap: ${sessionName}`, 100)
}

/** One session has one shared recap: sharing it again finds the entry that is there. */
export function recapEntryId(sessionId: string): string {
  return cutText(entryPrefix + sessionId, 150)
}

export function isRecapEntryId(id: string): boolean {
  return id.startsWith(entryPrefix)
}
