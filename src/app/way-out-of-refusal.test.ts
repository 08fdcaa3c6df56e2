/*
 * Checks, for one refusal text after another, which screen and anchor the DM and the players are
 * each led to, or that there is none.
 */
import { expect, test, vi } from 'vitest'
import { campaign, holding } from '#model/testing/campaign.ts'
import { wayOnWithoutRoom } from '#storage/state/room-link.ts'
import { wayOutForDm, wayOutForPlayers } from './way-out-of-refusal.ts'

// Vitest hoists this call above the imports, but table is read only when getSnapshot is called,
// after the next line has set it.
vi.mock('#ledger/snapshot.ts', () => ({ getSnapshot: () => ({ ready: true, table }), isUnreadable: () => false }))
const table = campaign({ holdings: [holding({ id: 'mill', kind: 'property', name: 'Old mill' })] })

test.each([
  ['Cancel the pending downtime first.', '/features/review', undefined],
  ['All of them are in Market.', '/market', '/market'],
  ['They can be paid back in Bank.', '/features/bank', '/features/bank'],
  ['Old mill: Resolve staff before', '/features/properties property-mill', '/features/properties property-mill'],
  [
    'Old mill: Resolve its schedules in Financial Settings before',
    '/features/financial property-mill',
    '/features/properties property-mill',
  ],
  ['Leave or end the room in Multiplayer first.', '/share', '/share'],
  [wayOnWithoutRoom, '/share connection-recovery', '/share connection-recovery'],
  ['This is sold out.', undefined, undefined],
])('where to go on after “%s”', (refusal, forDm, forPlayers) => {
  const places = [wayOutForDm, wayOutForPlayers].map((find) => {
    const { href, hash } = find(refusal) ?? {}
    // Path and anchor become one string, parted by a space; without a way out it stays undefined.
    return hash ? `${href} ${hash}` : href
  })
  expect(places).toEqual([forDm, forPlayers])
})
