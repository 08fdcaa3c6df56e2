/*
 * Reads goods from text and plans how they join a campaign's catalogue. parseCommodityImport picks
 * JSON or a table by the first character, and both ways end in commoditySchema.
 * planCommodityImport then parts the goods into new ones and ones already there; it returns a plan
 * and writes nothing. One fault refuses the whole import, so a part of it never gets through.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { readMoney } from '../../base/money/read-money.ts'
import { readNumber } from '../../base/money/read-number.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { allDistinct } from '../../records/fields.ts'
import { type Commodity, commoditySchema } from '../../records/trade/commodity.ts'
import type { TradeEconomy } from '../../records/trade/trade-economy.ts'
import { readDelimitedTable } from '../places/split-delimited-text.ts'
import { commodityCatalogueFingerprint } from './trade-fingerprints.ts'

/** The most characters that are read at a time. */
export const longestCommodityImport = 512_000

/**
 * Serves twice: it bounds a single import, and also the catalogue once the additions are counted
 * in.
 */
const mostCommodities = 500
const listSchema = z.array(commoditySchema).min(1).max(mostCommodities)

/** Goods as a JSON file carries them. */
export const commodityImportDocumentSchema = z.strictObject({ version: z.literal(1), commodities: listSchema })

const neededColumns = ['id', 'name', 'unit', 'category', 'baseCopper', 'weight'] as const
export const commodityImportColumns = [...neededColumns, 'description', 'active', 'materialKey'] as const

/** What an import adds. It changes no good that is there. */
export interface CommodityImportPlan {
  /** The goods that it was planned against. */
  before: string
  additions: Commodity[]
  /** Those that are there already, just as they are. */
  skipped: Commodity[]
}

/** Reads goods from JSON, or from a table with a column for each of their fields. */
export function parseCommodityImport(text: string): Commodity[] {
  must(text.length <= longestCommodityImport, 'Import at most 512,000 characters at a time.')
  // At the end, tabs are empty fields.
  const content = text.replace(/^\uFEFF/, '').trimStart()
  must(content, 'Paste commodities or choose a JSON, CSV or TSV file first.')
  const commodities = /^[[{]/.test(content) ? jsonCommodities(content) : tableCommodities(content)
  assertDistinct(commodities)
  return commodities
}

export function planCommodityImport(
  economy: Pick<TradeEconomy, 'commodities'>,
  commodities: readonly Commodity[],
): CommodityImportPlan {
  // The caller may pass goods that didn't come from parseCommodityImport, so their number, fields
  // and ids are checked again here. Without that, two new goods with one id would both land in
  // additions.
  const imported = parseOrRefuse(listSchema, commodities)
  assertDistinct(imported)
  const known = new Map(economy.commodities.map((commodity) => [commodity.id, commodity]))
  const [additions, skipped]: [Commodity[], Commodity[]] = [[], []]
  for (const commodity of imported) {
    const existing = known.get(commodity.id)
    must(
      !existing || sameCanonical(existing, commodity),
      `Commodity key "${commodity.id}" already has a different definition. Keep the existing good or choose a new key before importing.`,
    )
    ;(existing ? skipped : additions).push(commodity)
  }
  // Skipped goods don't count: with 500 known, importing those same 500 passes, while one new good
  // makes 501 and is refused.
  must(
    known.size + additions.length <= mostCommodities,
    `A campaign supports at most ${mostCommodities} commodity definitions.`,
  )
  return { before: commodityCatalogueFingerprint(economy), additions, skipped }
}

function assertDistinct(commodities: readonly Commodity[]): void {
  must(allDistinct(commodities.map(({ id }) => id)), 'Commodity keys must be unique within the import.')
}

function jsonCommodities(text: string): Commodity[] {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    refuse('The commodity JSON is not valid.')
  }
  // An object must be the versioned document, whose strict schema refuses other keys, so a single
  // good outside a list isn't accepted.
  if (!Array.isArray(value)) return parseOrRefuse(commodityImportDocumentSchema, value).commodities
  return parseOrRefuse(listSchema, value)
}

function tableCommodities(text: string): Commodity[] {
  const { delimiter, headers, rows } = readDelimitedTable(text)
  const isColumn = (header: string) => commodityImportColumns.some((column) => column === header)
  // Headers become the keys of each good, so a repeated one would silently overwrite the column
  // before it.
  must(
    headers.every(isColumn) && allDistinct(headers),
    `Use unique commodity column headers: ${commodityImportColumns.join(', ')}.`,
  )
  must(
    neededColumns.every((column) => headers.includes(column)),
    'Include id, name, unit, category, baseCopper and weight columns.',
  )
  must(rows.length > 0 && rows.length <= mostCommodities, `Import 1–${mostCommodities} commodities at a time.`)
  return rows.map(({ number, fields }) => {
    // This throws, so the lines below a check run only once the value has been read.
    const fault = (sentence: string) => refuse(`Row ${number}: ${sentence}`)
    const {
      active = '',
      materialKey,
      ...row
    } = Object.fromEntries(headers.map((header, place) => [header, fields[place] ?? '']))
    // A table with semicolons comes from where a comma parts no thousands; with four digits behind it, it never does.
    const written = delimiter === ';' ? row['weight']?.replace(/,\d{3}$/, '$&0') : row['weight']
    // In a table with semicolons, "10,125" arrives here as "10,1250", which no longer looks like
    // thousands; in a table with commas, "10.125" is refused as unclear.
    const { number: weight, fault: unclear } = readNumber(written ?? '', { step: 'any' })
    if (unclear) fault(`weight: ${unclear}`)
    const { copper, fault: doubt } = readMoney(row['baseCopper'] ?? '', 'cp')
    if (doubt) fault(`baseCopper: ${doubt}`)
    // An empty or absent flag means active. The check below compares with undefined because false
    // is a valid answer.
    const isActive = active === '' || readFlag(active)
    if (isActive === undefined) fault('active must be true or false.')
    // An empty materialKey is left out instead of kept as an empty string, so the good equals one
    // that never had the field.
    const commodity = {
      ...row,
      baseCopper: copper,
      weight,
      active: isActive,
      ...(materialKey && { materialKey }),
    }
    // With safeParse instead of parseOrRefuse, the first issue can be reported together with its
    // row number.
    const read = commoditySchema.safeParse(commodity)
    return read.success ? read.data : fault(read.error.issues[0]?.message ?? 'this is no commodity.')
  })
}

/** What spreadsheets make of "true" and "false" when they save a table, in their users' language. */
const flags = {
  true: 'true wahr vrai vero verdadero verdadeiro waar sant sand sann tosi prawda pravda igaz adevărat doğru истина істина αληθης',
  false:
    'false falsch faux falso onwaar falskt falsk usann epätosi fałsz nepravda hamis fals yanliş ложь хибність ψευδης',
}

function readFlag(text: string): boolean | undefined {
  // Whole words are compared in lower case: "WAHR" gives true, "Falsk" gives false, and "yes",
  // which is in neither list, gives undefined.
  const isOneOf = (words: string) => words.split(' ').includes(text.toLowerCase())
  return isOneOf(flags.true) || (isOneOf(flags.false) ? false : undefined)
}
