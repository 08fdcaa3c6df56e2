import { listReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { told } from '../who-reads.ts'
import { id, time } from '../fields.ts'

/**
 * What others did to a purse's coins, goods, property, renown or experience, where nothing else that lasts tells its
 * players: the history forgets when a session ends, and what somebody gave away isn't theirs to look at.
 */
export const newsSchema = z.object({
  id,
  at: time,
  /** Whose they are: whoever acts for this purse reads it. Older news of the party's fund went to each character. */
  purseId: id,
  /** The property that it is about. */
  propertyId: id.optional(),
  /** The shop where what it is about was ordered. */
  shopId: told(id.optional()),
  /** It is about coins that moved. */
  money: z.literal(true).optional(),
  /** It is about goods that came or went. */
  goods: told(z.literal(true).optional()),
  /** It is about what a character learned. */
  experience: told(z.literal(true).optional()),
  /** It is about where a character is. */
  place: told(z.literal(true).optional()),
  /** The faction that thinks otherwise of somebody now. */
  factionId: told(id.optional()),
  /** Of the world's people, whom it is about. */
  npcId: told(id.optional()),
  /** It is about an offer to trade. What is about none of these is about the treasure pool. */
  offer: told(z.literal(true).optional()),
  text: z.string().min(1).max(1500),
  /** The first of those that it took in: whoever has read them hears only what came since. */
  since: told(id.optional()),
  /** What else there is to it. */
  lines: z.array(z.string().max(500)).max(50).optional(),
})

export type News = z.infer<typeof newsSchema>

export const readNews = listReader(newsSchema)
