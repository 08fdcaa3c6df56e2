import { derivedId } from '../base/derived-id.ts'
import { cutText } from '../base/text.ts'
import type { TableDraft } from '../records/campaign-table.ts'
import type { ActivityEvent } from '../records/journal/activity-event.ts'
import type { CommandRun } from './command-run.ts'

/**
 * Adds an entry to the campaign's history; its id tells the command and its place among what that wrote. Of what the DM does,
 * players read what is about one of their characters or is said to be `forParty`.
 */
export function writeEvent(
  draft: TableDraft,
  run: CommandRun,
  event: Pick<ActivityEvent, 'summary'> & Partial<ActivityEvent>,
): void {
  const { command, now, actor, written } = run
  const { dmOnly, purseId } = event
  // Were all counted in one, ids would tell players how many are hidden.
  const about = dmOnly ? 'dm-' : purseId ? `${purseId}-` : ''
  const place = written.get(about) ?? 0
  written.set(about, place + 1)
  draft.journal.events.push({
    id: derivedId(command.id, `-event-${about}${place}`),
    at: now,
    kind: 'management',
    ...(actor.role === 'player' && !purseId && !dmOnly && { forParty: true }),
    ...event,
    summary: cutText(event.summary, 500),
  })
}
