import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { sectionReader } from '../section-reader.ts'
import { seasonDrawSchema, seasonQuoteSchema } from './trade-season.ts'

export const nextSeasonSchema = z.strictObject({
  /** Nothing is ever rolled again: a proposal that is prepared anew comes to the same. */
  draws: z.array(seasonDrawSchema).default([]),
  /** Waits for the DM. */
  pending: seasonQuoteSchema.optional(),
})

type NextSeason = z.infer<typeof nextSeasonSchema>

const readStored = sectionReader(nextSeasonSchema)
const nothingPrepared: NextSeason = deepFreeze({ draws: [] })

/** The `nextSeason` section of the journal: what is known of the season to come, to the DM alone. */
export const readNextSeason: Reader<NextSeason> = (value) => readStored(value ?? nothingPrepared)
