/*
 * Checks which sentence `failureText` makes of an error and what it logs besides. Form faults come
 * from a real schema through `parseOrRefuse`, so new wording there that the patterns no longer
 * match fails here.
 */
import { expect, test, vi } from 'vitest'
import { z } from '#model/base/schema.ts'
import { parseOrRefuse, Refusal } from '#model/base/refusal.ts'
import { readClientErrors } from './error-log.ts'
import { failureText, noAnswer } from './failure-text.ts'

const offline = 'There is no connection. Check it, then reload the page or try again.'

/** What a schema says of a form. */
function faultOf(value: object): unknown {
  const name = z.string().min(1)
  const schema = z.object({
    paused: z.object({ endDay: name }).optional(),
    staff: z.array(z.object({ name })).optional(),
    maps: z.array(name).max(2).optional(),
  })
  // Hands the error back as a value for the table. Input that passed would be no `Error`, and its
  // row would read "It failed."
  try {
    return parseOrRefuse(schema, value)
  } catch (error) {
    return error
  }
}

// The last column is what the log must hold. "Failed to fetch" is a `TypeError` too, so the
// connection has to be checked before built-in names, or it would be logged. `staff.1.name`
// becomes "Name (entry 2)", as places count from 0. The quoted "harbour" stays, since no schema
// phrase follows it.
test.each([
  ['a refusal', new Refusal('Too dear.'), 'Too dear.', []],
  ['an empty field', faultOf({ paused: { endDay: '' } }), 'End day can’t be empty.', []],
  ['one of an entry', faultOf({ staff: [{ name: 'Kim' }, {}] }), 'Name (entry 2) is missing.', []],
  ['one entry too many', faultOf({ maps: ['a', 'b', 'c'] }), 'There can be at most 2 maps. Remove one first.', []],
  ['a quoted name', new Refusal('"harbour" is ambiguous.'), '"harbour" is ambiguous.', []],
  ['an error of ours', new Error('Your account can’t be reached now.'), 'Your account can’t be reached now.', []],
  ['a broken line', new TypeError('Failed to fetch'), offline, []],
  ['a line that died', new DOMException('Too long.', 'TimeoutError'), noAnswer, []],
  ['nothing to read', undefined, 'It failed.', []],
  ['a fault of the program', new TypeError('x is not a function'), 'It failed.', ['TypeError: x is not a function']],
  ['a browser’s storage', new DOMException('Gone.', 'NotFoundError'), 'It failed.', ['NotFoundError: Gone.']],
  ['a schema', z.string().safeParse(1).error, 'It failed.', [expect.stringMatching(/^ZodError: \[/)]],
])('%s is told as a sentence, and what no user can read is logged', (_what, error, text, logged) => {
  // A map for each row, so that no earlier row's errors are counted.
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  })
  expect(failureText(error, 'It failed.')).toBe(text)
  expect(readClientErrors().map(({ message }) => message)).toEqual(logged)
})
