/*
 * Builds the texts of three download files from the starter goods and the import schema: all goods
 * as JSON, a two-row sample table and a JSON schema. `commodityFiles` hands the builder itself to
 * `textFiles`, not its result.
 */
import { toJSONSchema } from 'zod'
import { commodityImportColumns, commodityImportDocumentSchema } from '#model/rules/trade/commodity-import.ts'
import { starterCommodities } from '#model/rules/trade/starter-commodities.ts'
import { textFiles } from './text-files.ts'

const jsonText = (value: unknown) => `${JSON.stringify(value, undefined, 2)}\n`

/** Goods for a DM to edit and import, a table to begin one of their own, and what such a file may hold. */
export function commodityFileTexts(): ReadonlyMap<string, string> {
  // The sample rows get ids of their own, with `example` in place of `starter`.
  const example = starterCommodities.slice(0, 2).map((good) => ({ ...good, id: good.id.replace('starter', 'example') }))
  const rows = example.map((commodity) => commodityImportColumns.map((column) => cell(commodity[column])))
  const schema = {
    title: 'Coinreckoner commodity definitions, version 1',
    ...toJSONSchema(commodityImportDocumentSchema, { io: 'input' }),
  }
  return new Map([
    ['fantasy-commodities.json', jsonText({ version: 1, commodities: starterCommodities })],
    ['commodities.sample.csv', [commodityImportColumns, ...rows].map((row) => `${row.join()}\n`).join('')],
    ['commodities.schema.json', jsonText(schema)],
  ])
}

/**
 * A missing value gives an empty cell. Text with a comma or a quote is quoted and its quotes
 * doubled: `6" nail` becomes `"6"" nail"`.
 */
function cell(value: string | number | boolean = ''): string {
  const text = String(value)
  return /[",]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

export const commodityFiles = () => textFiles('download/', commodityFileTexts)
