import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { BarterTrade } from '../../records/npcs/barter-trade.ts'
import { dmAnswersFor, npcOf } from '../../rules/npcs/barter/barter-table.ts'

/**
 * Whoever isn't at a room's table answers nobody: as long as they are away, the DM has to answer what players offered them,
 * and what was said to the people whom they speak for.
 */
export function askDmForAbsent(after: CampaignTable, { options }: Pick<CommandRun, 'options'>): CampaignTable {
  const { playerSeats } = options
  if (!playerSeats) return after
  const isPlayed = (purseId: string) => playerSeats.some(({ purseIds }) => purseIds.includes(purseId))
  const isAway = (askedId: string) => {
    const npc = npcOf(after, askedId)
    const playedId = npc ? npc.controllerPurseId : askedId
    return playedId !== null && !isPlayed(playedId)
  }
  // Players may offer from the party's fund, too.
  const isPlayers = (purseId: string) => isPlayed(purseId) || !dmAnswersFor(after, purseId)
  const isForDm = ({ left, right, awaitingId }: BarterTrade) =>
    isAway(awaitingId) && isPlayers(awaitingId === left.purseId ? right.purseId : left.purseId)
  const draft = createDraft(after) as TableDraft
  const { trades = [], conversations = [] } = draft.journal.world ?? {}
  const changed = [
    ...trades.filter((trade) => trade.status === 'pending' && isForDm(trade) !== Boolean(trade.asksDm)),
    ...conversations.filter((thread) => isAway(thread.npcId) !== Boolean(thread.asksDm)),
  ]
  for (const asked of changed) {
    if (asked.asksDm) delete asked.asksDm
    else asked.asksDm = true
  }
  return finishDraft(draft) as CampaignTable
}
