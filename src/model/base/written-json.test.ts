/*
 * Feeds faulty hand-written JSON to readWrittenJson and looks for the sentence that tells where
 * the slip is. Every row but the last breaks the syntax, so the parser refuses it with line and
 * column before the schema is asked. The last is sound JSON that breaks the schema, which gives
 * one line per fault and no column.
 */
import { expect, test } from 'vitest'
import { attempt } from './refusal.ts'
import { z } from './schema.ts'
import { readWrittenJson } from './written-json.ts'

const key = z.string().regex(/^[a-z]+$/, 'A key has letters only.')
const schema = z.strictObject({ key, staff: z.array(z.strictObject({ role: z.string(), wage: z.int() })) })

test.each([
  ['a comma too many', '{"key": "mill",\n "staff": [],\n}', 'Line 3, column 1: there is a comma too many before “}”.'],
  [
    'a missing one',
    '{\n  "key": "mill"\n  "staff": []}',
    'Line 3, column 3: a comma or “}” is missing, at “"staff": []}”.',
  ],
  ['a missing end', '{"key": "mill", "staff": [\n', 'Line 2, column 1: the text ends too early; “]” is missing.'],
  ['curly quotes', '{“key”: "mill"}', 'Line 1, column 2: there has to be a field’s name here'],
  ['a comment', '// A mill\n{}', 'Line 1, column 1: there has to be a value here'],
  ['a text over two lines', '{"key": "mi\nll"}', 'Line 1, column 9: this text has no closing quote'],
  ['words around it', '{} Enjoy!', 'Line 1, column 4: the JSON is complete before this, at “Enjoy!”.'],
  [
    'fields that don’t fit',
    '{"key": "Mill",\n"staff": [{"role": "miller", "wage": 1},\n{"role": "boy"},\n{"role": "cat",\n"wage": 0.5, "food": 1}]}',
    [
      'Line 1: "key": A key has letters only.',
      'Line 3: "staff.1.wage" is missing.',
      'Line 5: "staff.2.wage" must be a whole number.',
      'Line 5: "staff.2" has fields that don’t belong there: food.',
    ].join('\n'),
  ],
])('says where written JSON has %s', (_, text, fault) => {
  expect(attempt(() => readWrittenJson(schema, text))).toContain(fault)
})
