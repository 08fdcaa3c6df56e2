/*
 * Checks the two generated texts against the code they have to agree with: the sample goes through
 * the import command into a campaign with one purse, and the guide's prose is compared with the
 * field names of the schema appended to it. Both tests read one map of texts, built as the module
 * loads.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '#model/engine/apply-command.ts'
import { isRecord } from '#model/base/is-record.ts'
import { propertyImportFingerprint } from '#model/rules/estates/property-import-fingerprint.ts'
import { campaign, dm, purse } from '#model/testing/campaign.ts'
import { propertyFileTexts } from './property-files.ts'

const files = propertyFileTexts()

test('the sample of a property import fits a new campaign', () => {
  const table = campaign({ purses: [purse({ id: 'fund', kind: 'party' })] })
  const after = applyCommand(table, dm, {
    id: 'c',
    kind: 'estate-import',
    before: propertyImportFingerprint(table),
    document: JSON.parse(files.get('property-operations.sample.json') ?? ''),
    owners: { 'mill-owner': 'fund' },
    locations: {},
  })
  // `toMatchObject` still compares the lengths of arrays. The sample's second holding, the
  // cottage, must therefore not appear here: it turns up below as a completed template of the
  // mill's site.
  expect(after.holdings).toMatchObject([{ name: 'Old Weir Mill', purseId: 'fund' }])
  expect(after.listings).toMatchObject([{ name: 'The Old Toll House', status: 'available' }])
  expect(after.journal.propertyOperations?.sites).toMatchObject([{ completedTemplates: ['sawyers-cottage'] }])
})

test('its instructions tell of every field', () => {
  // The lookahead leaves the brace with the schema, so it still parses. Only the prose before it
  // counts as telling of a field.
  const [guide = '', schema = ''] = files.get('property-operations.md')?.split(/```json\n(?=\{)/) ?? []
  const untold = [...fieldsOf(JSON.parse(schema.replace(/`+\s*$/, '')))].filter((field) => !guide.includes(field))
  expect(untold).toEqual([])
})

/** The fields of a schema, but not those within ships, which nobody writes by hand. */
function* fieldsOf(schema: unknown): Iterable<string> {
  if (!isRecord(schema)) return
  yield* fieldsOf(schema['items'])
  for (const [name, field] of Object.entries(schema['properties'] ?? {})) {
    yield name
    if (!name.startsWith('ship')) yield* fieldsOf(field)
  }
}
