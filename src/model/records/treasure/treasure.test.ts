/*
 * Checks the limits of what is kept about loot: claims as the journal has them, resolutions of
 * pooled items and the totals behind a favour. Claims go through `readLootClaims`, the other two
 * through `parseOrRefuse`.
 */
import { expect, test } from 'vitest'
import { parseOrRefuse } from '../../base/refusal.ts'
import { readLootClaims } from './loot-claims.ts'
import { lootFavourSchema } from './loot-favour.ts'
import { lootResolutionSchema } from './loot-resolution.ts'

const claim = { holdingId: 'sword', purseId: 'ana', choice: 'need', at: 1, by: 'player', commandId: 'c1' }

test('no claims are made until somebody marks an item, and marks read as they are', () => {
  expect(readLootClaims(undefined)).toEqual({ claims: [] })
  const claims = { claims: [claim], rotation: { lastPurseId: 'ana' } }
  expect(readLootClaims(claims)).toBe(claims)
})

test.each([
  ['a mark that only an award has', { claims: [{ ...claim, choice: 'dm' }] }, '"claims.choice" must be one of'],
  ['more marks than a pool can have', { claims: Array(20_001).fill(claim) }, 'at most 20000 entries'],
])('%s is refused', (_, claims, sentence) => {
  expect(() => readLootClaims(claims)).toThrow(sentence)
})

const lot = {
  holdingId: 'sword',
  fundId: 'fund',
  name: 'Sword',
  poolQuantity: 2,
  quantity: 1,
  unitCopper: 0,
  tier: null,
  claims: [],
  awards: [{ purseId: 'ana', quantity: 1, choice: 'dm', holdingId: 'c1-item' }],
  kept: 1,
}
/**
 * Puts `fields` into the lot, not into the resolution, and repeats that lot. Counts of 0 and 51
 * fall just outside the 1 to 50 lots that a resolution takes.
 */
const resolution = (fields: object, lots = 1) => ({
  id: 'c1',
  method: 'manual',
  lots: Array(lots).fill({ ...lot, ...fields }),
})

test('a resolution has its lists, also when nobody marked or rolled', () => {
  expect(parseOrRefuse(lootResolutionSchema, resolution({})).lots[0]).toEqual({ ...lot, unmarked: [], rolls: [] })
})

test.each([
  ['too many items', resolution({}, 51)],
  ['no item', resolution({}, 0)],
  ['a roll of 0', resolution({ rolls: [{ purseId: 'ana', d100: [0] }] })],
  ['too many rolls', resolution({ rolls: [{ purseId: 'ana', d100: Array(21).fill(50) }] })],
  ['too many awards', resolution({ awards: Array(101).fill(lot.awards[0]) })],
])('a resolution with %s is refused', (_, value) => {
  // The quote is left open because the path in the message may end at `lots` or go on to a field
  // below it.
  expect(() => parseOrRefuse(lootResolutionSchema, value)).toThrow('"lots')
})

test('a standing can be far below zero, but not without end', () => {
  const favour = (copper: number) => ({ id: 'c1', basis: 'session', totals: [{ purseId: 'ana', copper }], lots: [] })
  // This is exactly the lowest total allowed. One copper less is still a whole number that
  // JavaScript holds exactly, so the next line meets the minimum and not a rounding error.
  expect(parseOrRefuse(lootFavourSchema, favour(-1e15)).totals[0]?.copper).toBe(-1e15)
  expect(() => parseOrRefuse(lootFavourSchema, favour(-1e15 - 1))).toThrow('at least')
})
