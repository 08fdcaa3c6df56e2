/*
 * Checks that parseArchivedSnapshot fills in what older snapshots lack, follows reports inside
 * reports, and refuses whatever is broken at any depth. The snapshots are made from the testing
 * campaign, turned into text as an archive holds them.
 */
import { expect, test } from 'vitest'
import { campaign, holding } from '../../testing/campaign.ts'
import { parseArchivedSnapshot } from './parse-archived-snapshot.ts'

const report = (snapshot: string, fields: object = {}) => ({ id: 'r', name: 'One', at: 1, snapshot, ...fields })
const whole = JSON.stringify(campaign())

/**
 * Wraps the campaign in a report of another campaign, once per level. A depth of 3 makes four
 * tables to read, at depths 0 to 3.
 */
function nested(depth: number): string {
  let snapshot = whole
  for (let level = 0; level < depth; level += 1)
    snapshot = JSON.stringify(campaign({ journal: { reports: [report(snapshot)] } }))
  return snapshot
}

test('an archived campaign comes back whole, also from before it had all its lists', () => {
  const { notes: _n, loans: _l, ...older } = campaign({ holdings: [holding()] })
  expect(parseArchivedSnapshot(JSON.stringify(older))).toMatchObject({
    notes: [],
    loans: [],
    holdings: [{ id: 'rope' }],
  })
  expect(() => parseArchivedSnapshot(nested(3))).not.toThrow()
})

// The placeholder row is refused for its error field alone, before its inner snapshot would be
// parsed.
test.each([
  ['half a text', whole.slice(0, -9), ''],
  ['a broken record', JSON.stringify({ ...campaign(), purses: [{}] }), 'The purses contain invalid'],
  ['lists that are none', JSON.stringify({ ...campaign(), loans: {} }), 'Invalid archived records.'],
  [
    'a placeholder inside',
    JSON.stringify(campaign({ journal: { reports: [report('', { error: 'x' })] } })),
    'placeholder',
  ],
])('%s is refused', (_, snapshot, sentence) => {
  expect(() => parseArchivedSnapshot(snapshot)).toThrow(sentence)
})
