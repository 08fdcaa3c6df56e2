/*
 * Pins down the key order of canonicalJson and its agreement with JSON.stringify.
 */
import { expect, test } from 'vitest'
import { canonicalJson, sameCanonical } from './canonical-json.ts'

test('keys are sorted by code unit at every depth, number-like ones too; lists keep their order', () => {
  // By code unit "10" comes before "9", though a plain object would list 9 first.
  expect(canonicalJson({ b: 1, a: [2, { 10: 1, 9: 2, Z: undefined }], ä: null })).toBe(
    '{"a":[2,{"10":1,"9":2}],"b":1,"ä":null}',
  )
  expect(sameCanonical([1, 2], [2, 1])).toBe(false)
})

test('otherwise it is JSON as everyone writes it', () => {
  const value = {
    text: 'a "b"\n\u2028',
    list: [undefined, Number.NaN, -0],
    at: new Date(0),
    nested: { none: undefined },
  }
  // Parsed before comparing, since only the order of keys may differ.
  expect(JSON.parse(canonicalJson(value))).toEqual(JSON.parse(JSON.stringify(value)))
})
