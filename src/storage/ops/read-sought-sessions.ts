import { learnLines, unreadSessions } from '#model/commands/money/recorded-lines.ts'
import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { recordOfText } from '#model/rules/journal/deferred-report.ts'
import { sessionTallies } from '#model/rules/treasure/fairness/loot-tally.ts'
import { wholeReport, withReceipts } from '../db/report-snapshots.ts'

/** Whether a command asks for something of ended sessions: nothing can be said of it before they are read. */
export function seeksSessions(table: CampaignTable, command: Command): boolean {
  const definition = commandDefinition(command)
  return Boolean(
    definition?.readsArchives?.(command) ||
    definition?.findsLines?.(command, table) ||
    command.kind === 'quest-link-reward',
  )
}

/** Learns what a command asks of ended sessions, inside its transaction; hardly any command asks for something. */
export async function readSoughtSessions(
  table: CampaignTable,
  command: Command,
  transaction: IDBTransaction,
): Promise<CampaignTable> {
  const meta = transaction.objectStore('meta')
  const definition = commandDefinition(command)
  if (definition?.readsArchives?.(command))
    for (const report of table.journal.reports ?? []) {
      if (recordOfText(report) === undefined || sessionTallies.known(report)) continue
      sessionTallies.readKeptElsewhere(report, (await wholeReport(report, meta)).snapshot)
    }
  const sought = definition?.findsLines?.(command, table)
  for (const report of sought ? unreadSessions(table, sought) : [])
    if (sought) learnLines(report, (await wholeReport(report, meta)).snapshot, sought)
  return command.kind === 'quest-link-reward' ? withReceipts(meta, table, [command.link]) : table
}
