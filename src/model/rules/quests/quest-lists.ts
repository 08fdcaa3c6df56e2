import { compareNames } from '../../base/compare-names.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Quest, QuestObjective } from '../../records/quests/quest.ts'

export function campaignQuests({ journal }: Pick<CampaignTable, 'journal'>): readonly Quest[] {
  return journal.quests?.quests ?? []
}

/** Whether players can know of it. */
export function isQuestShared({ audience }: Pick<Quest, 'audience'>): boolean {
  return audience.kind !== 'none'
}

const lastChange = ({ updatedAt, editedAt = 0 }: Quest) => Math.max(updatedAt, editedAt)

/** Main quests first, then whatever changed last. */
export function compareQuests(a: Quest, b: Quest): number {
  return (
    Number(b.main ?? false) - Number(a.main ?? false) || lastChange(b) - lastChange(a) || compareNames(a.title, b.title)
  )
}

const questBuckets = ['play', 'drafts', 'done', 'failed', 'archived'] as const

export type QuestBucket = (typeof questBuckets)[number]

/** The one list that a quest stands in. */
export function questBucket(quest: Quest): QuestBucket {
  if (quest.archived) return 'archived'
  if (quest.status !== 'active') return quest.status === 'completed' ? 'done' : 'failed'
  return isQuestShared(quest) ? 'play' : 'drafts'
}

export function groupQuests(table: Pick<CampaignTable, 'journal'>): Record<QuestBucket, Quest[]> {
  const groups: Record<QuestBucket, Quest[]> = {
    play: [],
    drafts: [],
    done: [],
    failed: [],
    archived: [],
  }
  for (const quest of campaignQuests(table).toSorted(compareQuests)) groups[questBucket(quest)].push(quest)
  return groups
}

/** The unarchived quests that an NPC gave, as far as the viewer's role knows them. */
export function questsGivenBy(
  table: Pick<CampaignTable, 'journal'>,
  npcId: string,
  { role }: Pick<Actor, 'role'>,
): Quest[] {
  return campaignQuests(table)
    .filter((quest) => quest.giverNpcId === npcId && !quest.archived && (role === 'dm' || isQuestShared(quest)))
    .toSorted(compareQuests)
}

/** The objective that comes next: the first open one that players know. */
export function nextOpenObjective({ objectives }: Pick<Quest, 'objectives'>): QuestObjective | undefined {
  return objectives.find(({ state, hidden }) => state === 'open' && !hidden)
}

/** How much is done of what has to be. */
export function questProgress({ objectives }: Pick<Quest, 'objectives'>): {
  done: number
  total: number
} {
  const needed = objectives.filter(({ hidden, optional }) => !hidden && !optional)
  return {
    done: needed.filter(({ state }) => state === 'done').length,
    total: needed.length,
  }
}

/** What players read last about a quest. */
export function latestSharedNote({ log }: Pick<Quest, 'log'>): string {
  return log.findLast(({ shared }) => shared)?.text ?? 'New quest'
}

export interface QuestUpdate {
  quest: Quest
  isNew: boolean
}

/**
 * What changed since `previous`, which tells each quest's last update. At the first look nothing is news. Quests that are
 * gone stay in memory: one that comes back is no new quest.
 */
export function diffQuestUpdates(
  previous: ReadonlyMap<string, number> | undefined,
  quests: readonly Quest[],
): { next: ReadonlyMap<string, number>; changed: QuestUpdate[] } {
  // Another window of the device may bring back an older state for a moment: what was told stays told.
  const latest = ({ id, updatedAt }: Quest) => Math.max(updatedAt, previous?.get(id) ?? updatedAt)
  const next = new Map([...(previous ?? []), ...quests.map((quest) => [quest.id, latest(quest)] as const)])
  const changed = quests.flatMap((quest) => {
    const seen = previous?.get(quest.id)
    const isNews = previous && !quest.archived && (seen === undefined || quest.updatedAt > seen)
    return isNews ? { quest, isNew: seen === undefined } : []
  })
  return { next, changed }
}
