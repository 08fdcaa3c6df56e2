import { must } from '../../base/refusal.ts'
import { countOf } from '../../base/text.ts'

type Delimiter = ',' | ';' | '\t'

const delimiters: readonly Delimiter[] = ['\t', ',', ';']

/** What separates a table's fields. Where the comma belongs to numbers, spreadsheets put a semicolon between them. */
export function delimiterOf(firstLine: string): Delimiter {
  return delimiters.find((sign) => firstLine.includes(sign)) ?? ','
}

interface TableRow {
  /** As spreadsheets count, blank rows too: the first one is 1. */
  number: number
  fields: string[]
}

interface DelimitedTable {
  delimiter: Delimiter
  headers: string[]
  /** Each with as many fields as there are headers. */
  rows: TableRow[]
}

/**
 * A CSV or TSV text whose first line names its columns. Spreadsheets write empty columns at the end of all rows, or
 * leave out what is empty at the end of some.
 */
export function readDelimitedTable(text: string): DelimitedTable {
  const delimiter = delimiterOf(text.split(/[\r\n]/, 1)[0] ?? '')
  const [head, ...rows] = splitDelimitedText(text, delimiter)
  const headers = withoutEmptyEnd(head?.fields ?? [])
  return {
    delimiter,
    headers,
    rows: rows.map(({ number, fields }) => {
      must(
        withoutEmptyEnd(fields).length <= headers.length,
        `Row ${number}: expected ${countOf(headers.length, 'column')}.`,
      )
      return { number, fields: headers.map((_, place) => fields[place] ?? '') }
    }),
  }
}

function withoutEmptyEnd(fields: readonly string[]): string[] {
  return fields.slice(0, fields.findLastIndex(Boolean) + 1)
}

/** The next part of a table's text: a quoted field, or what stands up to the next sign that means something. */
const parts = /"([^"]*(?:""[^"]*)*)"(?!")|\r?\n|[,;\t\r"]|[^,;\t\r\n"]+/g

/** The rows of a CSV or TSV text, with their fields trimmed; a row of empty fields is left out. */
function splitDelimitedText(text: string, delimiter: Delimiter): TableRow[] {
  const rows: TableRow[] = []
  let number = 1
  let fields: string[] = []
  let field = ''
  let isQuoted = false
  const check = (isSound: boolean, sentence: string) => must(isSound, `Row ${number}: ${sentence}`)
  const endField = () => {
    fields.push(field.trim())
    field = ''
    isQuoted = false
  }
  const endRow = () => {
    endField()
    if (fields.some(Boolean)) rows.push({ number, fields })
    fields = []
    number += 1
  }
  for (const [part, quoted] of text.matchAll(parts)) {
    if (part === delimiter) endField()
    else if (/^[\r\n]/.test(part)) endRow()
    else if (quoted === undefined && part !== '"') {
      check(!isQuoted || part.trim() === '', 'Unexpected text after a quoted field.')
      field += part
    } else {
      check(!isQuoted, 'Unexpected text after a quoted field.')
      check(field.trim() === '', 'A quote must start a field. Use doubled quotes inside a quoted name.')
      check(quoted !== undefined, 'A quoted field is unfinished.')
      field = quoted?.replaceAll('""', '"') ?? ''
      isQuoted = true
    }
  }
  endRow()
  return rows
}
