import { createDraft, finishDraft } from '../../base/draft.ts'
import { goneFrom } from '../../base/gone-from.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'

/**
 * What a character was told goes with the character, as does what it still asked for: nobody could read or grant it any
 * more. What its player wrote for themselves stays theirs: they may play somebody else next.
 */
export function forgetOwnWords(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const gone = goneFrom(before.purses, after.purses)
  if (gone.size === 0) return after
  const { loans, journal } = after
  const isOpen = ({ status, purseId }: { status: string; purseId: string }) => status === 'pending' && gone.has(purseId)
  const isToldThem = ({ purseId }: { purseId: string }) => gone.has(purseId)
  if (!loans.some(isOpen) && !journal.requests.some(isOpen) && !journal.news?.some(isToldThem)) return after

  const draft = createDraft(after) as TableDraft
  if (loans.some(isOpen)) draft.loans = loans.filter((loan) => !isOpen(loan))
  if (journal.requests.some(isOpen)) draft.journal.requests = journal.requests.filter((request) => !isOpen(request))
  if (journal.news?.some(isToldThem)) draft.journal.news = journal.news.filter((entry) => !isToldThem(entry))
  return finishDraft(draft) as CampaignTable
}
