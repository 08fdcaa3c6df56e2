/*
 * Picks the parser for an unknown value by its version and kind, and refuses what matches neither
 * with one shared message. decodePlayerLink sends its unpacked JSON through here too.
 */
import { refuse } from '#model/base/refusal.ts'
import { fieldsOf } from '#model/records/lists/stored-list.ts'
import { type ActivityReport, parseActivityReport } from './activity-report.ts'
import { parsePlayerFileContent, type PlayerFile } from './player-file.ts'

export const notAPlayerFile = 'That file is not a player file or an activity report.'

/** What travels between the DM's device and a player's own. */
export function parsePlayerFile(value: unknown): PlayerFile | ActivityReport {
  // Null has no fields, so both comparisons fail and the refusal below is reached.
  const given = fieldsOf(value)
  if (given?.['version'] === 1 && given['kind'] === 'velto-table') return parsePlayerFileContent(given)
  if (given?.['version'] === 1 && given['kind'] === 'velto-bill') return parseActivityReport(given)
  refuse(notAPlayerFile)
}
