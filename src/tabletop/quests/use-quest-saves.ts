import { randomId } from '#contract/cryptography.ts'
import { useQuestCommand } from '#shell/use-quest-command.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { QuestBody } from '#model/records/quests/quest.ts'
import { questDraftFromQuest } from '#model/rules/quests/quest-draft.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'

export type SaveQuest = (
  questId: string,
  change: (body: QuestBody) => QuestBody,
  successText: string,
) => Promise<boolean>

let last: Promise<unknown> = Promise.resolve()

/**
 * Changes a part of a quest from the map. One change waits for the other, and each begins with the quest as it is by
 * then: else the second would name a revision that the first has just replaced.
 */
export function useQuestSaves(): { busy: boolean; save: SaveQuest } {
  const { busy, run } = useQuestCommand()
  const save: SaveQuest = (questId, change, successText) => {
    const send = async () => {
      const { table } = getSnapshot()
      const quest = table && findById(campaignQuests(table), questId)
      if (!quest) return false
      const body = change(questDraftFromQuest(table, quest))
      const command = { id: randomId(), questId, revision: quest.revision, quest: body }
      return run({ kind: 'quest-save', ...command }, successText)
    }
    const sent = last.then(send)
    last = sent
    return sent
  }
  return { busy, save }
}
