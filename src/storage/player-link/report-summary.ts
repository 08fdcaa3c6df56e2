/*
 * Condenses an activity report into what the DM reads, and keeps the summary on display in one
 * module variable. showReportSummary and clearReportSummary replace that value and then notify, so
 * a subscriber that calls getReportSummary finds the new state.
 */
import { byCodeUnit } from '#model/base/text.ts'
import type { LoanRecord } from '#model/records/lists/loan-record.ts'
import { createListeners } from '#platform/listeners.ts'
import type { ActivityReport } from './activity-report.ts'

/** What a player's report tells the DM, purse by purse. */
export interface ReportSummary {
  who: readonly string[]
  entries: readonly { id: string; at: number; name: string; summary: string; copper: number }[]
  totals: readonly { name: string; copper: number }[]
  switchedToDm: boolean
  notes: readonly { id: string; label: string; text: string }[]
  loans: readonly LoanRecord[]
  sheets: readonly { name: string }[]
}

export function summarizeActivityReport(report: ActivityReport): ReportSummary {
  const { purses, ledger, notes = [], loans = [], sheets = [], switchedToDm } = report
  const names = new Map(purses.map(({ id, name, kind }) => [id, kind === 'party' ? `Party · ${name}` : name]))
  // Entries of the same time are ordered by id, which keeps the order the same on each run.
  const entries = ledger
    .map(({ id, at, purseId, summary, copper }) => ({ id, at, name: names.get(purseId) ?? 'Unknown', summary, copper }))
    .toSorted((a, b) => a.at - b.at || byCodeUnit(a.id, b.id))
  // Adds up by displayed name, in the order of first appearance: -500, -200 and -100 for Ana give
  // -800.
  const totals = new Map<string, number>()
  for (const { name, copper } of entries) totals.set(name, (totals.get(name) ?? 0) + copper)
  return {
    who: [...names.values()],
    entries,
    totals: [...totals].map(([name, copper]) => ({ name, copper })),
    switchedToDm,
    notes: notes.map(({ id, from, to, purseId, text }) => {
      // A purse id that the report doesn't list reads as 'Player'. The DM's note to the party
      // becomes 'Party · Dungeon master'.
      const sender = from === 'dm' ? 'Dungeon master' : (names.get(purseId) ?? 'Player')
      return { id, label: to === 'party' ? `Party · ${sender}` : sender, text }
    }),
    loans,
    sheets: sheets.map(({ name }) => ({ name: name || 'A character' })),
  }
}

const { subscribe, notify } = createListeners()
let shown: ReportSummary | null = null

export const subscribeReportSummary = subscribe

/** The report that the DM is looking at. */
export function getReportSummary(): ReportSummary | null {
  // Hands out the same object until the next show or clear, so identity tells whether anything
  // changed.
  return shown
}

export function showReportSummary(report: ActivityReport): void {
  shown = summarizeActivityReport(report)
  notify()
}

export function clearReportSummary(): void {
  shown = null
  notify()
}
