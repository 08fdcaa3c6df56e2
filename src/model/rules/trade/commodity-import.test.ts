/*
 * Checks that JSON and several spellings of a table come out as the same goods, that faulty text
 * is refused with a fitting sentence, and that the campaign's limit holds. head and row spell out
 * the shared wheat fixture, and the table cases are variations of them.
 */
import { expect, test } from 'vitest'
import { wheat } from '../../testing/fair.ts'
import { parseCommodityImport, planCommodityImport } from './commodity-import.ts'

const head = 'id,name,unit,category,baseCopper,weight'
const row = 'wheat,Wheat,sack,provisions,30,10'

// In the semicolon case, the pattern turns a comma into a semicolon unless a 0 follows, so only
// the one in "10,0" stays, as a decimal comma.
test.each([
  ['a list', JSON.stringify([wheat])],
  ['a document', JSON.stringify({ version: 1, commodities: [wheat] })],
  ['a table', `\uFEFF${head}\r\n${row}\r\n`],
  [
    'a table from where the comma belongs to numbers',
    `${head},active,,\n${row.replace('10', '10,0')},WAHR,,`.replace(/,(?!0)/g, ';'),
  ],
  ['a table whose last fields a spreadsheet left out', `${head},active,description\n${row},TRUE`],
  ['a table with tabs', `${head},description,materialKey\n${row},,`.replaceAll(',', '\t')],
])('goods are read from %s', (_, text) => expect(parseCommodityImport(text)).toEqual([wheat]))

// Row numbers count the lines of the text, with the header as 1: after a blank third line, the
// faulty good is in row 4.
test.each([
  ['{', 'The commodity JSON is not valid.'],
  ['{"version":2,"commodities":[]}', '"version" must be'],
  [' ', 'Paste commodities or choose a JSON, CSV or TSV file first.'],
  [`${head},price\n${row},1`, 'Use unique commodity column headers: id, name, unit'],
  ['id,name\nwheat,Wheat', 'Include id, name, unit, category, baseCopper and weight columns.'],
  [`${head}\n${row},oats`, 'Row 2: expected 6 columns.'],
  [`${head}\n${row}\n\n${row.replace('30', '-3')}`, 'Row 4: baseCopper: Enter a valid amount'],
  [`${head}\n${row.replace('30', '12.5')}`, 'Row 2: baseCopper: Enter a valid amount'],
  [`${head}\n${row}.125`, 'Row 2: weight: 10.125 can mean 10,125 or 10.1250: write which.'],
  [`${head},active\n${row},yes`, 'Row 2: active must be true or false.'],
  [`${head}\n${row}\n${row}`, 'Commodity keys must be unique within the import.'],
])('%j is refused', (text, sentence) => expect(() => parseCommodityImport(text)).toThrow(sentence))

test('a campaign has at most 500 goods', () => {
  // The 500 known goods, imported again, are skipped and add nothing; a single new one would make
  // 501.
  const commodities = Array.from({ length: 500 }, (_, index) => ({ ...wheat, id: `wheat-${index}` }))
  expect(planCommodityImport({ commodities }, commodities).additions).toEqual([])
  expect(() => planCommodityImport({ commodities }, [wheat])).toThrow(
    'A campaign supports at most 500 commodity definitions.',
  )
})
