import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { remembered } from '../../base/remembered.ts'
import { z } from '../../base/schema.ts'
import { between, copper, day, id, periodDays, storedId, time, trimmed } from '../fields.ts'
import { sectionReader, withKnownParts } from '../section-reader.ts'

const trainingCategories = ['martial', 'academic', 'profession'] as const

const hours = between(1, 24)
const nameThen = z.string().max(160)
/** Hours are kept as whole minutes. */
const minutes = copper

/** How much of a day of downtime counts, and how much of it is a day of training. */
export const downtimeSettingsSchema = z.object({
  hoursPerDay: hours.default(16),
  trainingHoursPerDay: hours.default(8),
})

/** An approved downtime, with the hours that each character had in it. */
export const downtimeWindowSchema = z.object({
  id,
  name: z.string().max(100),
  fromDay: day,
  days: periodDays,
  /** As they were then: later settings don't change it. */
  settings: downtimeSettingsSchema,
  budgets: z.array(z.object({ purseId: storedId, totalMinutes: minutes, committedMinutes: minutes })),
})

/** Hours that a character spends with one of the world's people; the DM decides, and the request stays for ever. */
export const trainingRequestSchema = z.object({
  id,
  windowId: id,
  /** In a paid lesson the pupil, and the NPC is the teacher. */
  trainerId: id,
  npcId: id,
  trainerName: nameThen,
  npcName: nameThen,
  category: z.enum(trainingCategories),
  topic: trimmed(1, 160),
  description: z.string().max(4000),
  className: trimmed(0, 120),
  minutes: minutes.min(1),
  trainingHoursPerDay: hours,
  status: z.enum(['pending', 'approved', 'denied', 'cancelled']),
  at: time,
  decidedAt: time.optional(),
  reviewNote: z.string().max(4000).default(''),
  /** Says when it was, if it happened before it was recorded. */
  historicalContext: trimmed(1, 4000).optional(),
  lessonOrderId: id.optional(),
  feeCopper: copper.optional(),
})

export type DowntimeSettings = z.infer<typeof downtimeSettingsSchema>
export type DowntimeWindow = z.infer<typeof downtimeWindowSchema>
export type TrainingRequest = z.infer<typeof trainingRequestSchema>

/** How a player's copy names an NPC whom the player can't meet any more. */
export const unavailableNpc = 'Unavailable NPC'

/** The DM began a count anew, usually for a reward. */
const trainingResetSchema = z.object({
  id,
  trainerId: id,
  npcId: id,
  category: z.enum(trainingCategories),
  topic: z.string().max(160),
  requestIds: z.array(id),
  at: time,
  note: trimmed(1, 4000),
})

export const downtimeActivitiesSchema = z.strictObject({
  settings: downtimeSettingsSchema.prefault({}),
  windows: z.array(downtimeWindowSchema).default([]),
  requests: z.array(trainingRequestSchema).default([]),
  resets: z.array(trainingResetSchema).default([]),
  /** Only in a player's copy: days wait for the DM, and nobody gets hours meanwhile. */
  resting: z.literal(true).optional(),
})

export type DowntimeActivities = z.infer<typeof downtimeActivitiesSchema>

const readParts = sectionReader(downtimeActivitiesSchema)
const readStored = remembered((stored: object) => readParts(withKnownParts(downtimeActivitiesSchema, stored)))

/** Activities to be written to, with the usual hours. */
export function emptyDowntimeActivities(): DowntimeActivities {
  return { settings: { hoursPerDay: 16, trainingHoursPerDay: 8 }, windows: [], requests: [], resets: [] }
}

const noActivities = deepFreeze(emptyDowntimeActivities())

/** The `downtimeActivities` section of the journal; an absent one has no hours to spend. */
export const parseDowntimeActivities: Reader<DowntimeActivities> = (value = noActivities) =>
  typeof value === 'object' && value !== null ? readStored(value) : readParts(value)
