/*
 * Keeps the editable copy of a quest while it is being written, on top of the shared draft hook.
 * Changes are merged into the last draft, and the tidied body is put back into it before it is
 * returned for storing.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest, QuestBody } from '#model/records/quests/quest.ts'
import { questDraftFromQuest, tidyQuestBody } from '#model/rules/quests/quest-draft.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { inputsFor } from '#ui/controls/inputs-for.ts'

function blankQuest(giverNpcId: string | undefined): QuestBody {
  const lists = { locationIds: [], markers: [], areas: [], objectives: [] }
  return { title: '', summary: '', ...lists, ...(giverNpcId && { giverNpcId }) }
}

/** The editor's own copy of a quest. */
export function useQuestDraft(table: CampaignTable, quest: Quest | undefined, giverNpcId?: string) {
  const edit = useDraft({
    form: `quest/${quest?.id ?? 'new'}`,
    subject: 'quest',
    stored: quest && questDraftFromQuest(table, quest),
    blank: () => blankQuest(giverNpcId),
  })
  const { draft, setDraft } = edit
  // Merged into the last draft rather than the one of this render, so two changes in one event
  // both stay.
  const change = (part: Partial<QuestBody>) => setDraft((last) => without({ ...last, ...part }))
  return {
    ...edit,
    ...inputsFor(draft, change),
    change,
    /** The draft as it is to be stored, which it then is itself. */
    tidy: (): QuestBody => {
      const body = tidyQuestBody(draft, quest)
      setDraft(body)
      return body
    },
  }
}

/** Without fields that were emptied. */
function without(body: QuestBody): QuestBody {
  // Only undefined and false are dropped; empty text and empty lists stay.
  return Object.fromEntries(Object.entries(body).filter(([, value]) => value !== undefined && value !== false)) as never
}
