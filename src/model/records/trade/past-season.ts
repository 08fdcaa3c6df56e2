import { isRecord } from '../../base/is-record.ts'
import { listReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { day, id, time } from '../fields.ts'

/** A season that came, apart from `tradeEconomy`, so that no trade writes years of them again. */
export const pastSeasonSchema = z.strictObject({
  id,
  at: time,
  day,
  /** The number of the season that it ended. */
  epoch: z.int().min(0),
  /** The season of the year that it brought. */
  season: z.int().min(0).max(4),
  source: z.enum(['downtime', 'manual']),
  reason: z.string().max(2000),
  /** The whole market before, as proposed and as the DM let it happen: text, read only for who looks at it. */
  snapshot: z.string(),
})

export type PastSeason = z.infer<typeof pastSeasonSchema>

/** The `pastSeasons` section of the journal, oldest first. */
export const readPastSeasons = listReader(pastSeasonSchema)

/**
 * The stored journal with its seasons in sections of their own. Older versions kept them inside the trade economy, where
 * every trade wrote all of them again; a season of theirs has the whole of it as its text.
 */
export function withSeasonsApart(journal: Partial<Record<string, unknown>>): Partial<Record<string, unknown>> {
  const { tradeEconomy } = journal
  if (!isRecord(tradeEconomy) || !olderParts.some((part) => part in tradeEconomy)) return journal
  const { draws, pendingSeason: pending, history, ...economy } = tradeEconomy
  // The rolls of seasons that came are told with them.
  const open = recordsIn(draws).filter(({ epoch }) => Number(epoch) > Number(economy['epoch'] ?? 0))
  const past = recordsIn(history).map(({ quote, appliedExchanges, realm, ...season }) => ({
    ...season,
    epoch: isRecord(quote) ? quote['fromEpoch'] : undefined,
    season: isRecord(realm) ? realm['season'] : undefined,
    snapshot: JSON.stringify({ quote, appliedExchanges, realm }),
  }))
  return {
    ...journal,
    tradeEconomy: economy,
    ...((open.length > 0 || pending !== undefined) && {
      nextSeason: { draws: open, ...(pending !== undefined && { pending }) },
    }),
    ...(past.length > 0 && { pastSeasons: past }),
  }
}

const olderParts = ['draws', 'pendingSeason', 'history']

function recordsIn(list: unknown): Partial<Record<string, unknown>>[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}
