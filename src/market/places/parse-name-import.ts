import { groupBy } from '#model/base/group-by.ts'
import { isRecord } from '#model/base/is-record.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { listMark } from '#model/base/text.ts'
import { type NameImportRow, nameImportRowSchema } from '#model/records/places/name-import-row.ts'
import { normalizePlaceName } from '#model/rules/places/plan-name-import.ts'
import { delimiterOf, readDelimitedTable } from '#model/rules/places/split-delimited-text.ts'

/** From the outermost place inwards. */
export const nameImportColumns = ['region', 'city', 'town', 'area', 'shop'] as const

const depths = { region: 0, city: 1, town: 1, area: 2, shop: 3 }

export const nameImportFormats = ['txt', 'csv', 'tsv', 'json'] as const

export type NameImportFormat = 'auto' | (typeof nameImportFormats)[number]

/** The most characters that are read at a time. */
export const longestNameImport = 128_000

const rowsSchema = z.array(nameImportRowSchema).min(1).max(500)

/** "Saltmere (port, pop. 4,200) - home of the fleet". */
const aboutPlace = /^(.*?\S)\s+(?:[-–—]\s+|(?=\())(.+)$/

/**
 * Reads names that somebody pasted or loaded: a plain list, whose names are all of one kind and lie in one place, or a
 * table or JSON with a column for each kind.
 */
export function parseNameImport(
  text: string,
  kind: NameImportRow['kind'],
  parentId: string | null,
  format: NameImportFormat = 'auto',
): NameImportRow[] {
  must(text.length <= longestNameImport, 'Import up to 128,000 characters at a time.')
  // At the end, tabs are empty fields.
  const names = text.replace(/^\uFEFF/, '').trimStart()
  must(names, 'Paste names or choose a file first.')
  const isJson = format === 'json' || names.startsWith('[')
  const nameOf = (line: unknown) =>
    typeof line === 'string' && normalizePlaceName(kind === 'shop' ? line : line.replace(aboutPlace, '$1'))
  const rowsOf = (lines: readonly unknown[]) => {
    const named = groupBy([...new Set(lines)], nameOf)
    return lines.map((line, index): NameImportRow => {
      if (typeof line !== 'string') return nameImportRow(line, index + 1)
      const [, name, description] = aboutPlace.exec(line) ?? []
      // "Tower (north)" and "Tower (south)" are two.
      const isTold = kind !== 'shop' && name && named.get(nameOf(line))?.length === 1
      return { kind, parentId, path: [], ...(isTold ? { name, description } : { name: line }) }
    })
  }
  const result = rowsSchema.safeParse(
    isJson ? rowsOf(jsonArray(names)) : (tableRows(names, format) ?? rowsOf(linesOf(names))),
  )
  return result.success ? result.data : refuse('Import 1–500 rows, with each name between 1 and 160 characters.')
}

/** One line of a table: the innermost place that it names, below the others. */
function nameImportRow(row: unknown, rowNumber: number): NameImportRow {
  const fault = (sentence: string) => refuse(`Row ${rowNumber}: ${sentence}`)
  if (!isRecord(row)) return fault('use an object with region, city, town, area or shop names.')
  for (const [column, name] of Object.entries(row)) {
    if (!isColumn(column)) fault(`unknown column "${column}".`)
    if (typeof name !== 'string' && name !== null) fault('names must be text.')
  }
  const steps = nameImportColumns.flatMap((kind) => {
    const name = row[kind]
    return typeof name === 'string' && name.trim() ? [{ kind, name: name.trim() }] : []
  })
  const kinds = steps.map(({ kind }) => kind)
  if (kinds.includes('city') && kinds.includes('town')) fault('choose a city or a town, not both.')
  const last = steps.pop() ?? fault('enter at least one name.')
  // Only the last column is for shops.
  return { ...last, parentId: null, path: steps as NameImportRow['path'] }
}

function isColumn(name: string): boolean {
  return nameImportColumns.some((column) => column === name)
}

function jsonArray(text: string): unknown[] {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    refuse('The JSON file is not valid. Use an array of names or location rows.')
  }
  return Array.isArray(value) ? value : refuse('Use a JSON array.')
}

function linesOf(list: string): string[] {
  const lines = list
    .replaceAll('**', '')
    .replaceAll(listMark, '')
    .split(/[\r\n]+/)
    // Names out of chats and programs have quotes, commas and frames around them, or a heading above.
    .map((line) => line.replaceAll(/^[|\s]+|[|,\s]+$/g, '').replace(/^(["'“])(.+)["'”]$/, '$2'))
    .filter((line) => /[\p{L}\p{N}]/u.test(line) && !/^#+ |:$/.test(line))
  const isTable = lines.length > 1 && lines.every((line) => line.includes(';'))
  must(
    !isTable && !lines.some((line) => line.includes('\t')),
    'This list has several columns. Paste the names alone, or name the columns region, city, town, area and shop.',
  )
  const [first = '', ...others] = lines
  const only = first.replaceAll(/[،、，]/g, ',')
  // One comma may belong to a name.
  const isInOne = others.length === 0 && /^[^,;|]+(?:[,;|][^,;|]+){2,}$/.test(only)
  const names = isInOne ? only.split(/\s*[,;|]\s*(?:and\s+)?/) : lines
  // Of a table's single column, the heading came along.
  const isHeading = /^(?:(?:region|town|area|shop|name|place)s?|city|cities)$/i.test(names[0] ?? '')
  return isHeading && names.length > 1 ? names.slice(1) : names
}

/** Undefined for a plain list of names. */
function tableRows(text: string, format: NameImportFormat): NameImportRow[] | undefined {
  must(!text.startsWith('{'), 'Use a JSON array of names or location rows.')
  const [firstLine = ''] = text.split(/[\r\n]/, 1)
  const headings = firstLine.split(delimiterOf(firstLine)).map((heading) => heading.replaceAll('"', '').trim())
  const looksLikeTable = headings.length > 1 && headings.some((heading) => isColumn(heading.toLowerCase()))
  if (format === 'txt' || (format === 'auto' && !looksLikeTable)) return undefined
  const table = readDelimitedTable(text)
  const headers = table.headers.map((header) => header.toLowerCase())
  must(
    headers.every(isColumn),
    'Use column headers region, city, town, area and shop. Include only the columns you need.',
  )
  must(new Set(headers).size === headers.length, 'Column headers must be unique.')
  let above: NameImportRow['path'] = []
  return table.rows.map(({ number, fields }) => {
    const row = nameImportRow(Object.fromEntries(headers.map((header, place) => [header, fields[place]])), number)
    const { kind, name } = row
    // Of merged cells, the first row alone has the name.
    const [outermost = row] = row.path
    const path = [...above.filter((step) => depths[step.kind] < depths[outermost.kind]), ...row.path]
    above = kind === 'shop' ? path : [...path, { kind, name }]
    return { ...row, path }
  })
}
