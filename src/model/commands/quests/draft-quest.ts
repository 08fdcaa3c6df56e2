import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id, trimmed } from '../../records/fields.ts'
import {
  mostLogEntries,
  mostLogEntriesInAll,
  type Quest,
  type QuestLogEntry,
  questSchema,
} from '../../records/quests/quest.ts'
import { currentSessionStamp } from '../../rules/journal/current-session-stamp.ts'
import { questAudienceCharacters } from '../../rules/quests/quest-knowers.ts'
import { isQuestShared } from '../../rules/quests/quest-lists.ts'
import type { CommandContext } from '../command-context.ts'
import type { Terms } from '../terms.ts'

export const changedElsewhere = 'Quest changed on another device. Nothing was saved.'

/** What every change of an existing quest names: the quest, as its screen last saw it. */
export const questFields = { questId: id, revision: z.int().min(0), seenRecord: questSchema.optional() }

/** Players read it instead of the standard words. */
export const words = trimmed(0, 1000).optional()

/** Whether players also get a private message. */
export const message = z.boolean().optional()

/** A quest as it is stored, and its record to be written to. */
export function openQuest(context: CommandContext, { questId }: { questId: string }) {
  const isIt = (quest: Quest) => quest.id === questId
  const stored = context.before.journal.quests?.quests.find(isIt)
  const quest = context.draft.journal.quests?.quests.find(isIt)
  must(stored && quest, changedElsewhere)
  return { stored, quest }
}

export interface SeenQuest {
  questId: string | null
  revision: number | null
  seenRecord?: Quest | undefined
}

const questIn = ({ journal }: CampaignTable, { questId }: SeenQuest) =>
  findById(journal.quests?.quests ?? [], questId ?? '')

/**
 * What all changes of quests have in common. A quest is changed on what somebody saw of it: `part` is what the change
 * decides on, and all else may have changed meanwhile, as where the DM writes on one device and plays on another. Its
 * revision alone would tell too much, and too little where a device made several changes without a connection: it counts
 * its own.
 */
export const questChange = <Command extends SeenQuest>(part: (quest: Quest, command: Command) => unknown) => ({
  onlyDm: 'Only the DM can change quests.',
  /** A quest's words are for its players' eyes: they stay in the file. */
  describe({ kind }: { kind: string }): string {
    const change = kind.replace('quest-', '').replaceAll('-', ' ')
    return `Quest change (${change}) · text kept in recovery export`
  },
  shown(table: CampaignTable, command: Command) {
    const quest = questIn(table, command)
    return quest?.revision === command.revision ? { ...quest, log: [] } : undefined
  },
  terms(table: CampaignTable, command: Command): Terms {
    const [quest, seen] = [questIn(table, command), command.seenRecord]
    return {
      [changedElsewhere]: seen
        ? [quest && part(quest, command), part(seen, command)]
        : [quest?.revision, command.revision],
    }
  },
})

/** Adds a line to the chronicle, which takes the command's id unless it writes several. */
export function writeLog(
  context: CommandContext,
  quest: Quest,
  entry: Pick<QuestLogEntry, 'text' | 'shared' | 'kind' | 'objectiveId'>,
  entryId = context.run.command.id,
): void {
  const most = entry.kind === 'status' ? mostLogEntriesInAll : mostLogEntries
  must(quest.log.length < most, 'This quest has 500 chronicle entries. Close it and start a follow-up quest.')
  quest.log.push({
    id: entryId,
    at: context.now,
    ...currentSessionStamp(context.before.journal),
    ...entry,
  })
}

/** Ends every change of a quest. `noticed`: those who know it can see a difference. */
export function finishQuest(context: CommandContext, quest: Quest, summary: string, noticed: boolean): void {
  quest.revision += 1
  quest.editedAt = context.now
  if (noticed) quest.updatedAt = context.arrivedAt
  context.writeEvent({ dmOnly: true, summary })
}

/** Whom a quest reaches by now. */
const knowers = ({ before }: CommandContext, quest: Quest) =>
  isQuestShared(quest) ? questAudienceCharacters(before, quest).map(({ id: purseId }) => purseId) : []

const noteSuffix = (purseId: string) => `-quest-note-${purseId}`

/** Tells each character who knows a quest, in the thread with the DM. */
export function sendQuestMessage(context: CommandContext, quest: Quest, text: string): void {
  for (const purseId of knowers(context, quest))
    context.writeNote({ to: 'dm', purseId, text: `Quest · ${quest.title}: ${text}` }, noteSuffix(purseId))
}

/**
 * Takes back what such messages told of a quest that is hidden again, or of one of its objectives: whoever hasn't read
 * them yet never does. Each has the id of its line in the chronicle.
 */
export function withdrawQuestMessages(
  context: CommandContext,
  stored: Quest,
  quest: Quest,
  objectiveId?: string,
): void {
  const still = new Set(objectiveId === undefined ? knowers(context, quest) : [])
  const told = stored.log.filter((entry) => objectiveId === undefined || entry.objectiveId === objectiveId)
  for (const purseId of knowers(context, stored))
    if (!still.has(purseId))
      for (const { id: lineId } of told) context.remove('notes', derivedId(lineId, noteSuffix(purseId)))
}
