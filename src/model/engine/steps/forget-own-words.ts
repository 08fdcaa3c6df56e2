import { createDraft, finishDraft } from '../../base/draft.ts'
import { goneFrom } from '../../base/gone-from.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'

interface Words {
  purseId: string
  /** Who asked, where that is another one. */
  askedBy?: string | undefined
  /** None where nobody decides on it. */
  status?: string
}

/** What was told, and the requests that nothing else ends. */
const lists: readonly ((table: CampaignTable | TableDraft) => readonly Words[] | undefined)[] = [
  ({ journal }) => journal.news,
  ({ journal }) => journal.requests,
  ({ journal }) => journal.fleet?.boarding,
  ({ journal }) => journal.world?.moveRequests,
  ({ loans }) => loans,
]

/**
 * What a character was told goes with the character, as does what it still asked for: nobody could read or grant it any
 * more. What its player wrote for themselves stays theirs: they may play somebody else next.
 */
export function forgetOwnWords(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const gone = goneFrom(before.purses, after.purses)
  const isOver = ({ purseId, askedBy = purseId, status = 'pending' }: Words) =>
    status === 'pending' && (gone.has(purseId) || gone.has(askedBy))
  const changed = gone.size > 0 ? lists.filter((listIn) => listIn(after)?.some(isOver)) : []
  if (changed.length === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const listIn of changed) {
    const [known = [], list] = [listIn(after), listIn(draft) as Words[]]
    for (const [place, words] of [...known.entries()].toReversed()) if (isOver(words)) list.splice(place, 1)
  }
  return finishDraft(draft) as CampaignTable
}
