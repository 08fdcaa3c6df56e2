import { must, refuse } from '../../base/refusal.ts'

/** The next part of a table's text: a quoted field, or what stands up to the next sign that means something. */
const parts = /"([^"]*(?:""[^"]*)*)"(?!")|[,\t\r\n"]|[^,\t\r\n"]+/g

/** The rows of a CSV or TSV text, with their fields trimmed; a row of empty fields is none. */
export function splitDelimitedText(text: string, delimiter: ',' | '\t'): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let field = ''
  let isQuoted = false
  const endField = () => {
    row.push(field.trim())
    field = ''
    isQuoted = false
  }
  const endRow = () => {
    endField()
    if (row.some(Boolean)) rows.push(row)
    row = []
  }
  for (const [part, quoted] of text.matchAll(parts)) {
    if (part === delimiter) endField()
    else if (part === '\n' || part === '\r') endRow()
    else if (quoted === undefined && part !== '"') {
      must(!isQuoted || part.trim() === '', 'Unexpected text after a quoted field.')
      field += part
    } else {
      must(!isQuoted, 'Unexpected text after a quoted field.')
      must(field.trim() === '', 'A quote must start a field. Use doubled quotes inside a quoted name.')
      field = quoted?.replaceAll('""', '"') ?? refuse('A quoted field is unfinished.')
      isQuoted = true
    }
  }
  endRow()
  return rows
}
