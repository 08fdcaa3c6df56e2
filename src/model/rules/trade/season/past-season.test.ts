/*
 * Reads a stored campaign of the older form and checks that its seasons come out of the trade
 * economy complete.
 */
import { expect, test } from 'vitest'
import { readJournal } from '../../../records/journal/journal.ts'
import older from '../../../testing/shelf/seasons-inside-the-trade-economy.json' with { type: 'json' }
import { readPastSeason } from './read-past-season.ts'

test('a trade economy of older versions gives its seasons away, and loses nothing of them', () => {
  const { history, draws, pendingSeason: pending } = older.journal.tradeEconomy
  const { tradeEconomy, nextSeason, pastSeasons = [] } = readJournal(older.journal)
  expect(tradeEconomy).not.toHaveProperty('history')
  // Only the rolls for the coming epoch move to the next season.
  expect(nextSeason).toEqual({ draws: draws.filter(({ epoch }) => epoch === 2), pending })
  const read = pastSeasons.map((season) => readPastSeason(season))
  // The quote's fingerprint is taken off, since a season that is read back has none.
  expect(read).toMatchObject(history.map(({ quote: { before: _, ...quote }, ...season }) => ({ ...season, quote })))
  expect(read[0]?.baseline?.exchanges[0]?.offers).toMatchObject([{ askCopper: 50 }])
})
