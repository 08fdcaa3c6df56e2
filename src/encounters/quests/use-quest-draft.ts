import { useState } from 'react'
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest, QuestBody } from '#model/records/quests/quest.ts'
import { mergedQuestBody, questDraftFromQuest, tidyQuestBody } from '#model/rules/quests/quest-draft.ts'

function blankQuest(giverNpcId: string | undefined): QuestBody {
  const lists = { locationIds: [], markers: [], areas: [], objectives: [] }
  return { title: '', summary: '', ...lists, ...(giverNpcId && { giverNpcId }) }
}

/**
 * The editor's own copy of a quest. What isn't edited here follows the stored one, so that a save writes only what was
 * edited; where both changed the same field, the user decides.
 */
export function useQuestDraft(table: CampaignTable, quest: Quest | undefined, giverNpcId?: string) {
  const stored = quest && questDraftFromQuest(table, quest)
  const [kept, setKept] = useState(() => {
    const start = stored ?? blankQuest(giverNpcId)
    return { base: start, draft: start }
  })
  let { base, draft } = kept
  const merged = stored && !sameParts(stored, base) ? mergedQuestBody(base, draft, stored) : undefined
  if (stored && merged) {
    base = stored
    draft = merged
    setKept({ base, draft })
  }
  return {
    draft,
    isDirty: !sameParts(draft, base),
    /** The quest changed elsewhere where it was edited here. */
    isClashing: stored !== undefined && !sameParts(stored, base),
    change: (part: Partial<QuestBody>) => setKept((last) => ({ ...last, draft: without({ ...last.draft, ...part }) })),
    decide: (prefer: 'mine' | 'theirs'): void => {
      const decided = stored && mergedQuestBody(base, draft, stored, prefer)
      if (decided) setKept({ base: stored, draft: decided })
    },
    /** The draft as it is to be stored, which it then is itself. */
    tidy: (): QuestBody => {
      const body = tidyQuestBody(draft)
      setKept({ base, draft: body })
      return body
    },
    /** This was stored; what was typed since stays. */
    settle: (body: QuestBody) => setKept((last) => ({ ...last, base: body })),
  }
}

/** Without fields that were emptied. */
function without(body: QuestBody): QuestBody {
  return Object.fromEntries(Object.entries(body).filter(([, value]) => value !== undefined && value !== false)) as never
}
