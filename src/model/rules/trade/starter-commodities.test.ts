/*
 * Checks that the commodity files offered for download pass the importer, and that the JSON one
 * yields exactly the starter goods.
 */
import { expect, test } from 'vitest'
import { commodityFileTexts } from '../../../../tools/commodity-files.ts'
import { parseCommodityImport } from './commodity-import.ts'
import { starterCommodities } from './starter-commodities.ts'

test('the files to download can be imported as they are', () => {
  const files = commodityFileTexts()
  expect(parseCommodityImport(files.get('fantasy-commodities.json') ?? '')).toEqual(starterCommodities)
  // Only the named fields are compared, but the number of goods must match too.
  expect(parseCommodityImport(files.get('commodities.sample.csv') ?? '')).toMatchObject([
    { id: 'example.wheat', baseCopper: 100 },
    { id: 'example.barley', active: true },
  ])
})
