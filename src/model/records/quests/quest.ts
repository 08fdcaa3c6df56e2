import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { factionId, maxRenownChange } from '../factions/faction.ts'
import { day, fraction, id, storedId, time, trimmed } from '../fields.ts'
import { sectionReader } from '../section-reader.ts'

export const mostQuests = 300
export const mostObjectives = 30
export const mostLogEntries = 500
/** A full chronicle still tells how the quest ended, and that it was taken up again. */
export const mostLogEntriesInAll = 2 * mostLogEntries
export const mostRewardLinks = 20
export const mostRenownRewards = 10

const flag = z.boolean().optional()

/** A pin of a map, or a record that is pinned there. */
const questMarkerSchema = z.strictObject({ mapId: id, markerId: id })

export type QuestMarker = z.infer<typeof questMarkerSchema>

const someCharacters = z.array(storedId).min(1).max(20)

/** Who knows of a quest. */
export const questAudienceSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('none') }),
  z.strictObject({ kind: z.literal('party') }),
  z.strictObject({ kind: z.literal('characters'), purseIds: someCharacters }),
])

export type QuestAudience = z.infer<typeof questAudienceSchema>

/** A circle on a map: somewhere in there it is. */
const questAreaSchema = z.strictObject({
  x: fraction,
  y: fraction,
  id,
  mapId: id,
  /** A share of the image's width. */
  r: z.number().positive().max(2),
  label: trimmed(0, 120).optional(),
  objectiveId: id.optional(),
})

export type QuestArea = z.infer<typeof questAreaSchema>

const objectiveFields = {
  id,
  text: trimmed(1, 200),
  hidden: flag,
  optional: flag,
  locationId: id.optional(),
  marker: questMarkerSchema.optional(),
}

export const objectiveStates = ['open', 'done', 'failed'] as const

const questObjectiveSchema = z.object({
  ...objectiveFields,
  state: z.enum(objectiveStates),
  /** When its state last changed, and in which session. */
  changedAt: time.optional(),
  sessionId: id.optional(),
})

export type QuestObjective = z.infer<typeof questObjectiveSchema>
export type ObjectiveState = QuestObjective['state']

/** What the DM writes in the quest's form; all else comes of what is done with the quest. */
const bodyFields = {
  title: trimmed(1, 100),
  main: flag,
  summary: z.string().max(2000),
  giverNpcId: id.optional(),
  locationIds: z.array(id).max(10).default([]),
  markers: z.array(questMarkerSchema).max(10).default([]),
  areas: z.array(questAreaSchema).max(30).default([]),
  rewardText: z.string().max(300).optional(),
  dmNotes: dmOnly(z.string().max(4000).optional()),
}

export const questBodySchema = z.strictObject({
  ...bodyFields,
  objectives: z.array(z.strictObject(objectiveFields)).max(mostObjectives),
})

export type QuestBody = z.infer<typeof questBodySchema>

/** A receipt that was paid elsewhere: an encounter's award, a line of the ledger, or a division of the treasure pool. */
export const rewardLinkFields = {
  kind: z.enum(['encounter-award', 'ledger', 'loot-resolution']),
  id: storedId,
}

const questRewardLinkSchema = z.object({
  ...rewardLinkFields,
  label: z.string().max(160).optional(),
  at: time.optional(),
})

export type QuestRewardLink = z.infer<typeof questRewardLinkSchema>

export const questRenownRewardSchema = z.strictObject({
  factionId,
  delta: z.int().min(-maxRenownChange).max(maxRenownChange).refine(Boolean, 'Choose a change other than 0.'),
  target: z.discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('party') }),
    z.strictObject({ kind: z.literal('characters'), purseIds: someCharacters }),
  ]),
})

export type QuestRenownReward = z.infer<typeof questRenownRewardSchema>

/** One line of the quest's chronicle. Lines are never edited. */
const questLogEntrySchema = z.object({
  id,
  at: time,
  sessionId: id.optional(),
  day: day.optional(),
  text: trimmed(1, 1000),
  /** Players who know the quest may read it. */
  shared: z.boolean(),
  kind: z.enum(['entry', 'revealed', 'objective', 'status']).optional(),
  objectiveId: id.optional(),
})

export type QuestLogEntry = z.infer<typeof questLogEntrySchema>

export const questStatuses = ['active', 'completed', 'failed'] as const

export const questSchema = z.object({
  id,
  ...bodyFields,
  status: z.enum(questStatuses),
  audience: questAudienceSchema,
  objectives: z.array(questObjectiveSchema).max(mostObjectives),
  rewardLinks: z.array(questRewardLinkSchema).max(mostRewardLinks).default([]),
  giverFactionId: factionId.optional(),
  renownRewards: z.array(questRenownRewardSchema).max(mostRenownRewards).optional(),
  renownAppliedAt: time.optional(),
  /** The places of the rewards that came to nothing: their faction was deleted, or they reached nobody. */
  renownSkipped: dmOnly(z.array(z.int().min(0)).max(mostRenownRewards).optional()),
  log: z.array(questLogEntrySchema).max(mostLogEntriesInAll).default([]),
  createdAt: time,
  /** The last change that those who know the quest can notice. */
  updatedAt: time,
  /** The last change of any kind. */
  editedAt: dmOnly(time.optional()),
  revision: z.int().min(0),
  /** When players first learned of it; hiding it again takes nothing back. */
  revealedAt: time.optional(),
  closedAt: time.optional(),
  archived: flag,
})

export type Quest = z.infer<typeof questSchema>

export const questsSchema = z.strictObject({ quests: z.array(questSchema).max(mostQuests) })

const readStoredQuests = sectionReader(questsSchema)

const noQuests = deepFreeze({ quests: [] as Quest[] })

/** The `quests` section of the journal; an absent one has none. */
export const readQuests: Reader<{ quests: Quest[] }> = (value) => readStoredQuests(value ?? noQuests)
