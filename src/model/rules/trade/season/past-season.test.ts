import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { deepFreeze } from '../../../base/frozen.ts'
import { readJournal } from '../../../records/journal/journal.ts'
import { readPastSeason } from './read-past-season.ts'

test('a trade economy of older versions gives its seasons away, and loses nothing of them', () => {
  const file = new URL('../../../testing/shelf/seasons-inside-the-trade-economy.json', import.meta.url)
  const { journal } = JSON.parse(readFileSync(file, 'utf8')) as { journal: { tradeEconomy: OlderEconomy } }
  const { history, draws, pendingSeason: pending } = journal.tradeEconomy
  const { tradeEconomy, nextSeason, pastSeasons = [] } = readJournal(deepFreeze(journal))
  expect(tradeEconomy).not.toHaveProperty('history')
  expect(nextSeason).toEqual({ draws: draws.filter(({ epoch }) => epoch === 2), pending })
  const read = pastSeasons.map((season) => readPastSeason(season))
  expect(read).toMatchObject(history.map(({ quote: { before: _, ...quote }, ...season }) => ({ ...season, quote })))
  expect(read[0]?.baseline?.exchanges[0]?.offers).toMatchObject([{ askCopper: 50 }])
})

interface OlderEconomy {
  draws: { epoch: number }[]
  pendingSeason: object
  history: { quote: { before: string } }[]
}
