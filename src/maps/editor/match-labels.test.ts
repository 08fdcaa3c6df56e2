/*
 * Checks which place names are found among the lines read from a map's picture, and where their
 * anchors land.
 */
import { expect, test } from 'vitest'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { campaign } from '#model/testing/campaign.ts'
import { matchMapLabelsToLocations } from './match-labels.ts'

const region = { id: 'coast', kind: 'region', parentId: null, name: 'Küste', description: '' } as const
const city = (id: string, name: string): MarketLocation => ({ ...region, id, name, kind: 'city', parentId: 'coast' })

test('places are found by their names in a map’s picture', () => {
  const names = {
    saint: 'Saint Denis',
    twin: 'Ford',
    other: 'ford',
    tokyo: '東京',
    kyoto: '京都',
    highmoor: 'Highmoor',
    old: 'Ashford',
    new: 'New Ashford',
  }
  const locations = [region, ...Object.entries(names).map(([id, name]) => city(id, name))]
  const table = campaign({ journal: { market: { locations, currentLocationId: null } } })
  const read = (...texts: string[]) => {
    // The first line spans 100 to 300 of 1000 pixels, so a full match has its middle at 0.2. Its
    // height is (20 / 2 + 40) / 500 = 0.1.
    const lines = texts.map((text, index) => ({ text, x: 100 + index, y: -40, width: 200, size: 20 }))
    return matchMapLabelsToLocations(lines, { width: 1000, height: 500 }, table)
  }
  expect(read('SAINT-DENIS', 'saint denis')).toEqual([{ locationId: 'saint', x: 0.2, y: 0.1 }])
  expect(read('Ford', '-----', '東京', 'Kuste')).toEqual([])
  // A dot, a road and a hill beside the names, and a title that names one of them, too.
  const towns = read('Map of Highmoor', 'o Highmoor', 'New Ashford /\\ A', 'Highmoor Ashford', 'Ashfords')
  // `o Highmoor` is shorter than the title and goes first. The name fills the last 8 of 10
  // letters, so its middle is at (101 + 200 × 0.6) / 1000 = 0.221.
  expect(towns.map(({ locationId, x }) => [locationId, x.toFixed(2)])).toEqual([
    ['highmoor', '0.22'],
    ['new', '0.19'],
  ])
})
