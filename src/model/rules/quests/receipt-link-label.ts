/*
 * Builds a short label from a receipt's kind and ledger lines: a title, followed by an amount if
 * that is above zero.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { cutText } from '../../base/text.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { QuestRewardLink } from '../../records/quests/quest.ts'
import { toldSummary } from '../ledger/told-summary.ts'

/** How a quest names a receipt that it links as its reward. */
export function receiptLinkLabel(
  kind: QuestRewardLink['kind'],
  lines: readonly Pick<LedgerLine, 'summary' | 'copper'>[],
): string {
  if (kind === 'loot-resolution') return 'Treasure-pool resolution'
  // A receipt without lines is allowed: it gives an empty summary and 0 copper.
  const summary = toldSummary(lines[0]?.summary ?? '')
  if (kind === 'ledger') return labelWithAmount(summary, Math.abs(lines[0]?.copper ?? 0))
  // Payments out count as 0 and don't lower the award: 100, -5 and 50 give 150.
  const received = lines.reduce((sum, line) => sum + Math.max(0, line.copper), 0)
  // `||` also catches the empty title that `: coins` leaves before its colon.
  return labelWithAmount(summary.split(':', 1)[0] || 'Encounter award', received)
}

function labelWithAmount(title: string, copper: number): string {
  const shown = cutText(title, 120)
  return copper > 0 ? `${shown} · ${formatCopper(copper)}` : shown
}
