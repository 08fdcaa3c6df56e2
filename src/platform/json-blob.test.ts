/*
 * Holds the pieced file against `JSON.stringify` for long texts, nested lists and undefined
 * entries, then for small values.
 */
import { expect, test } from 'vitest'
import { jsonBlob } from './json-blob.ts'

test('a file reads as the value would at once, however long its parts are', async () => {
  // In `deep`, the `a` puts an emoji's first half at index 249,999, right where a piece of 250,000
  // would end.
  const value = {
    none: undefined,
    list: [1, null, undefined, [], [[]], { a: undefined }, { b: ['"é"'], none: undefined }],
    empty: {},
    onlyNone: { list: [], none: undefined },
    text: `"${'🐉\n'.repeat(3_000_000)}`,
    deep: { long: `a${'🐉'.repeat(2_500_000)}` },
    last: false,
  }
  const blob = await jsonBlob(value)
  expect((await blob.text()) === JSON.stringify(value)).toBe(true)
  expect(blob.type).toBe('application/json')
  for (const small of ['text', 7, null, [], {}, [{}]])
    expect(await (await jsonBlob(small)).text()).toBe(JSON.stringify(small))
})
