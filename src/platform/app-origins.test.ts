/*
 * Pins which strings `assertExactOrigin` gives back unchanged and which it refuses: plain HTTP
 * passes only for a local name, and only when the second argument allows it.
 */
import { expect, test } from 'vitest'
import { assertExactOrigin } from './app-origins.ts'

test('exact origins are taken as they are', () => {
  expect(assertExactOrigin('https://play.example')).toBe('https://play.example')
  expect(assertExactOrigin('http://localhost:3000', true)).toBe('http://localhost:3000')
})

test.each([
  'https://play.example/',
  'http://play.example',
  'http://localhost:3000',
  'https://ann@play.example',
  'https://*.example',
  'https://Play.example',
])('%s is refused', (origin) => expect(() => assertExactOrigin(origin)).toThrow('Use an exact HTTPS origin'))
