import { derivedId } from '../base/derived-id.ts'
import { cutText } from '../base/text.ts'
import type { TableDraft } from '../records/campaign-table.ts'
import type { ActivityEvent } from '../records/journal/activity-event.ts'
import type { CommandRun } from './command-run.ts'

/** Adds an entry to the campaign's history; its id tells the command and its place in the list. */
export function writeEvent(
  draft: TableDraft,
  { command, now }: Pick<CommandRun, 'command' | 'now'>,
  event: Pick<ActivityEvent, 'summary'> & Partial<ActivityEvent>,
): void {
  const { events } = draft.journal
  events.push({
    id: derivedId(command.id, `-event-${events.length}`),
    at: now,
    kind: 'management',
    ...event,
    summary: cutText(event.summary, 500),
  })
}
