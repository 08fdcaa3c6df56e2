/*
 * Pins down which texts parseNameImport accepts, what rows it makes of them and with which
 * sentence it refuses the others. Most cases go through read, which flattens each row to one line
 * of text, so that many ways of writing a list can share one expected result. Descriptions are not
 * part of that line, so the test about them calls the parser directly.
 */
import { describe, expect, test } from 'vitest'
import { nameImportColumns, type NameImportFormat, parseNameImport } from './parse-name-import.ts'

/** "region Coast > town Reef > shop Anchor". */
const read = (text: string, format?: NameImportFormat) =>
  parseNameImport(text, 'town', 'coast', format).map(
    ({ kind, name, path, parentId }) =>
      [...path, { kind, name }].map((step) => `${step.kind} ${step.name}`).join(' > ') +
      (parentId ? ` in ${parentId}` : ''),
  )

/**
 * Built from the parser's own columns: region,city,town,area,shop. The refusal for a wrong number
 * of fields counts on these five.
 */
const header = nameImportColumns.join(',')

describe('a list of names', () => {
  test.each<[string, string, NameImportFormat?]>([
    ['one a line', '\uFEFF Reef \r\n\r\n  Cove, the smaller\n'],
    ['as JSON', '["Reef", "Cove, the smaller"]'],
    ['out of a column with its heading', 'Towns\nReef\nCove, the smaller'],
    ['with marks', '- Reef\n2. Cove, the smaller'],
    ['out of a chat', '## Towns\n\n1. **Reef**\n---\n2. “Cove, the smaller”,'],
    ['in a file that looks like a table', 'Reef\nCove, the smaller', 'txt'],
  ])('is read %s', (_, text, format) => {
    // The comma stays in the second name in every form: a list of several lines is not split at
    // commas, and a JSON string is taken whole.
    expect(read(text, format)).toEqual(['town Reef in coast', 'town Cove, the smaller in coast'])
  })

  test('may tell more of a place, which a shop has in its name', () => {
    const text = 'Saltmere (port, pop. 4,200) - home of the fleet\nReef – quiet\nStow-on-Sea'
    // A description needs white space before its dash or bracket, so Stow-on-Sea stays whole. The
    // dash itself is dropped, while a bracket is kept, along with everything after it.
    expect(parseNameImport(text, 'town', null).map(({ name, description }) => [name, description])).toEqual([
      ['Saltmere', '(port, pop. 4,200) - home of the fleet'],
      ['Reef', 'quiet'],
      ['Stow-on-Sea', undefined],
    ])
    expect(parseNameImport(text, 'shop', null).map(({ name }) => name)).toEqual(text.split('\n'))
    // Without their brackets both would be called Tower. A description is split off only where the
    // shortened name occurs once in the list, so here the full lines remain the names.
    expect(read('Tower (north)\nTower (south)')).toEqual(['town Tower (north) in coast', 'town Tower (south) in coast'])
  })

  // The first two cases are a single line with two separators, the fewest that make the parser
  // split one; the "and" before Old Mill is dropped. The other two have a line for each name and
  // are about the marks in front.
  test.each([
    'Reef, Cove, and Old Mill',
    'Reef、Cove、Old Mill',
    '・Reef\n・Cove\n・Old Mill',
    '１．Reef\n２．Cove\n３．Old Mill',
  ])('is read in one line, and with the marks of Japanese keyboards: %j', (text) =>
    expect(read(text)).toEqual(['Reef', 'Cove', 'Old Mill'].map((name) => `town ${name} in coast`)),
  )

  test.each<[string, string, NameImportFormat?]>([
    ['CSV', 'Shop,"TOWN",Region\r\n"The ""Full"" Sack, Ltd",Reef,Coast\r,,\n,Reef,"Coast"  \n'],
    ['CSV with semicolons', 'shop;town;region\n"The ""Full"" Sack, Ltd";Reef;Coast\n;Reef;Coast'],
    ['CSV with empty columns at the end', 'region;town;shop;;\nCoast;Reef;"The ""Full"" Sack, Ltd";;\nCoast;Reef'],
    ['TSV', 'region\ttown\tshop\nCoast\tReef\t"The ""Full"" Sack, Ltd"\nCoast\tReef\t'],
    [
      'JSON',
      '[{"region":"Coast","town":"Reef","city":null,"shop":"The \\"Full\\" Sack, Ltd"},{"region":"Coast","town":"Reef"}]',
    ],
  ])('with its places is read from %s', (_, text, format) => {
    // No "in coast" follows, although read passes that parent: rows of a table carry their places
    // in the path and have no parent id. The second row names no shop, so its town becomes the
    // entry itself. The row of bare commas in the first case yields nothing.
    expect(read(text, format)).toEqual([
      'region Coast > town Reef > shop The "Full" Sack, Ltd',
      'region Coast > town Reef',
    ])
  })

  test('with merged cells is read as it looks', () => {
    // A row takes over from above only the places that lie further out than its own first name.
    // Inn gets Coast, Harbour and Docks; Market is an area, so it drops Docks. Reef is a town,
    // which ranks level with a city, and so replaces Harbour. Hills clears everything, which
    // leaves Camp directly below it.
    const table = ['region\tcity\ttown\tarea\tshop', 'Coast\tHarbour\t\tDocks\tAnchor', '\t\t\t\tInn', '\t\t\tMarket']
    expect(read([...table, '\t\tReef\t\tMill', 'Hills', '\t\t\t\tCamp'].join('\n'))).toEqual([
      'region Coast > city Harbour > area Docks > shop Anchor',
      'region Coast > city Harbour > area Docks > shop Inn',
      'region Coast > city Harbour > area Market',
      'region Coast > town Reef > shop Mill',
      'region Hills',
      'region Hills > shop Camp',
    ])
  })

  test.each<[string, string, NameImportFormat?]>([
    ['Paste names or choose a file first.', ' \uFEFF\n'],
    ['Import up to 128,000 characters at a time.', 'x'.repeat(128_001)],
    ['Import 1–500 rows', 'x'.repeat(161)],
    ['Import 1–500 rows', 'Reef\n'.repeat(501)],
    ['Import 1–500 rows', '[]'],
    ['The JSON file is not valid.', '[Reef'],
    ['Use a JSON array.', '{}', 'json'],
    ['Use a JSON array of names', '{"town":"Reef"}'],
    ['Row 2: use an object', '["Reef", 3]'],
    ['Row 1: unknown column "inn".', '[{"inn":"Anchor"}]'],
    ['Row 1: names must be text.', '[{"town":3}]'],
    ['Row 2: choose a city or a town, not both.', `${header}\nCoast,Harbour,Reef,,`],
    ['Row 1: enter at least one name.', '[{"town":" "}]'],
    ['Row 3: expected 5 columns.', `${header}\nCoast,,,,\nCoast,Harbour,,,,Inn`],
    ['Use column headers region', 'name,parent\nReef,Coast', 'csv'],
    ['Column headers must be unique.', 'town,Town\nReef,Cove'],
    ['This list has several columns.', 'Reef\tSmall\nCove\tSmaller'],
    ['This list has several columns.', 'Stadt;Laden\nRiff;Anker'],
    ['Row 4: A quote must start a field.', `${header}\r\n,,,,\r\nCoast,,,,\r\nThe "Coast",,,,`],
    ['Unexpected text after a quoted field.', `${header}\n"Coast" line,,,,`],
    ['A quoted field is unfinished.', `${header}\n"Coast"",,,,`],
  ])('that can’t be read is refused: %s', (sentence, text, format) => {
    // Given a string, toThrow looks for it anywhere in the message, so the case names can be just
    // the start of a sentence. The oversized cases are each one past a limit: 128,001 characters,
    // a name of 161, 501 rows. In tables the header counts as row 1, and blank rows count too.
    expect(() => read(text, format)).toThrow(sentence)
  })
})
