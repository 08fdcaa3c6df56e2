import { createDraft, finishDraft } from '../../base/draft.ts'
import { goneFrom } from '../../base/gone-from.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import { atRest } from '../../commands/npcs/barter-attempt.ts'
import { withoutPictures } from '../../commands/npcs/settle-barter.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { BarterTrade } from '../../records/npcs/barter-trade.ts'
import type { NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'

/** Offers to somebody who is gone, or by them, end by themselves: nobody is left to answer. */
export function endOffers(after: CampaignTable, { before, now }: CommandRun): CampaignTable {
  const gone = goneFrom(before.purses, after.purses)
  const { trades = [], npcBarter } = after.journal.world ?? {}
  const isOver = ({ status, left, right }: BarterTrade) =>
    status === 'pending' && (gone.has(left.purseId) || gone.has(right.purseId))
  const isLost = ({ status, npcId, purseId }: NpcBarterAttempt) =>
    ['queued', 'confirm', 'countered'].includes(status) && (gone.has(npcId) || gone.has(purseId))
  if (gone.size === 0 || !(trades.some(isOver) || npcBarter?.attempts.some(isLost))) return after
  const draft = createDraft(after) as TableDraft
  const { world } = draft.journal
  if (!world) return after
  const ended = (revision: number) => ({ status: 'cancelled' as const, decidedAt: now, revision: revision + 1 })
  for (const [place, trade] of trades.entries())
    if (isOver(trade))
      world.trades[place] = {
        ...trade,
        ...ended(trade.revision),
        left: withoutPictures(trade.left),
        right: withoutPictures(trade.right),
      }
  for (const [place, attempt] of npcBarter?.attempts.entries() ?? [])
    if (isLost(attempt) && world.npcBarter)
      world.npcBarter.attempts[place] = atRest({ ...attempt, ...ended(attempt.revision) })
  return finishDraft(draft) as CampaignTable
}
