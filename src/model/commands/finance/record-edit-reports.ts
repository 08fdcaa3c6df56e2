import { derivedId } from '../../base/derived-id.ts'
import { current } from '../../base/draft.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import type { EditReport } from '../../records/journal/edit-report.ts'
import { lastTalkOf } from '../../records/journal/last-talk.ts'
import { isTakenBack } from '../../rules/characters/plan-xp-award.ts'
import type { CommandContext } from '../command-context.ts'
import { endEditing } from '../end-editing.ts'

/**
 * Closes a play session: players' editing ends with a report, the campaign as it stands is kept whole, and the next
 * session begins with an empty ledger, chat and history, and with nothing rolled.
 */
export function recordEditReports(context: CommandContext, reportId: string, name: string): void {
  const { draft, now } = context
  const { journal } = draft
  for (const report of closeEditing(context, reportId)) journal.editReports = [...(journal.editReports ?? []), report]
  const snapshot = JSON.stringify(snapshotOf(current(draft) as TableDraft))
  journal.reports = [...(journal.reports ?? []), { id: reportId, name, at: now, snapshot }]
  // Where nobody said anything, there may still be something to read in the one before.
  if (draft.notes.length > 0) journal.lastTalk = lastTalkOf(reportId, draft.notes, context.before.journal.lastTalk)
  const takenBack = journal.events.filter(isTakenBack).map(({ id }) => id)
  if (takenBack.length > 0) journal.takenBackAwards = [...(journal.takenBackAwards ?? []), ...takenBack]
  draft.ledger = []
  draft.notes = []
  journal.events = []
  delete journal.editReports
  for (const { id, rolls } of context.before.purses) {
    const purse = rolls?.length ? context.find('purses', id) : undefined
    if (purse) purse.rolls = []
  }
}

function closeEditing(context: CommandContext, reportId: string): EditReport[] {
  const editing = context.before.purses.filter((purse) => purse.editingAllowed)
  return editing.flatMap(({ id }) => {
    const purse = context.find('purses', id)
    return purse ? [endEditing(context, purse, derivedId(reportId, `:${id}`))] : []
  })
}

/**
 * Reports never nest, and past seasons and what players have yet to hear are no part of an evening. What players wrote to
 * each other is told without its words.
 */
function snapshotOf(table: TableDraft) {
  const { reports: _, pastSeasons: _past, nextSeason: _next, news: _news, lastTalk: _talk, ...journal } = table.journal
  const privately = table.notes
    .filter((note) => note.to === 'player')
    .map(({ id, at, writtenAt = at, purseId }) => ({
      id: derivedId(id, ':private'),
      at: writtenAt,
      kind: 'management',
      summary: 'Private message sent between player characters',
      purseId,
    }))
  return { ...table, journal: { ...journal, events: [...journal.events, ...privately] } }
}
