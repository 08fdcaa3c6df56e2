import { listReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { id, time } from '../fields.ts'

/**
 * What the DM did that concerns one character, where nothing else that lasts tells its player: the history forgets when a
 * session ends, and what somebody gave away isn't theirs to look at.
 */
const newsSchema = z.object({
  id,
  at: time,
  /** The character whose player reads it. */
  purseId: id,
  /** The property that it is about. */
  propertyId: id.optional(),
  /** It is about coins that moved; what is about neither is about the treasure pool. */
  money: z.literal(true).optional(),
  text: z.string().min(1).max(1500),
  /** What else there is to it. */
  lines: z.array(z.string().max(500)).max(50).optional(),
})

export type News = z.infer<typeof newsSchema>

export const readNews = listReader(newsSchema)
