import { expect, test } from 'vitest'
import { canonicalHash, hashText } from './canonical-hash.ts'

// The first half of the first is the published test value of FNV-1a; another result would refuse what older devices send.
test.each([
  ['a', 'e40c292c86031189'],
  ['Rope, 50 ft', '43934cd6913ee8a6'],
])('the hash of "%s" stays what it is', (text, hash) => {
  expect(hashText(text)).toBe(hash)
})

test('the order of fields changes nothing', () => {
  expect(canonicalHash({ b: [undefined, 'é'], a: 1 })).toBe(canonicalHash({ a: 1, b: [null, 'é'] }))
  expect(canonicalHash({ a: 1, b: [null, 'é'] })).toBe('1efad2052741566a')
})
