/*
 * Tests how SplitRequests shows a party vote, gets it settled after its deadline, and tells the
 * outcome to whoever asked. The tests share one open request by Ana and vary it by spreading, so a
 * change to the shared data reaches several of them. The command runner is mocked, which lets the
 * first test count its calls.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { runCommand } from '#ledger/run.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { emptyWorld, type WorldState } from '#model/records/world/world-state.ts'
import { campaign, position, purse } from '#model/testing/campaign.ts'
import { earlyToasts } from '#platform/toasts.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import { countdownText, SplitRequests } from './split-requests.tsx'

// The rest of the module stays real; just runCommand is replaced.
vi.mock('#ledger/run.ts', async (original) => ({ ...(await original<object>()), runCommand: vi.fn() }))

const wish: ZoneRequest = {
  id: 'r',
  purseId: 'ana',
  seatId: '',
  fromMapId: null,
  toMapId: 'elsewhere',
  at: { column: 0, row: 0 },
  fromZone: 'map:elsewhere',
  toZone: 'map:elsewhere',
  mode: 'vote',
  status: 'open',
  createdAt: 0,
  deadline: 120_000,
  majority: 'majority',
  tally: { yes: 1, no: 0, waiting: 1, mine: null },
}
const away = { id: 'away', name: 'Scouts', colour: 'blue', status: 'active', locationId: null, createdAt: 0 } as const
const table = campaign({
  purses: [purse({ id: 'ana', name: 'Ana' }), purse({ id: 'ben', name: 'Ben' })],
  journal: { world: { ...emptyWorld(), zoneRequests: [wish] } },
})
const ben = { ...defaultSeat, role: 'player', purseIds: ['ben'] } as const

test('a vote whose time is up is counted again and again, until the room’s clock agrees', async () => {
  vi.useFakeTimers({ now: 113_000 })
  // Registered at once, so that real timers return even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  // Each attempt is rejected, as by a room whose clock is behind, and the retries must go on
  // regardless.
  const settle = vi.mocked(runCommand).mockRejectedValue(new Error('The vote is still open.'))
  render(<SplitRequests table={table} seat={ben} />)
  screen.getByRole('alertdialog', { name: 'Party vote' })
  expect(screen.getByRole('timer').textContent).toContain('0:07')
  // Returns the calls made so far, not those of this step.
  const tries = async (seconds: number) => {
    await act(() => vi.advanceTimersByTimeAsync(seconds * 1000))
    return settle.mock.calls.length
  }
  // The clock starts at 113,000 and the deadline is 120,000. At 120,000 the 500 ms of grace still
  // hold; 121,000 brings the first try. 125,000 is too soon after it, 126,000 brings the second
  // and 131,000 the third.
  expect([await tries(7), await tries(1), await tries(4), await tries(1), await tries(5)]).toEqual([0, 1, 1, 2, 3])
  expect(settle).toHaveBeenLastCalledWith({ kind: 'zone-request-resolve', requestId: 'r', action: 'settle' })
})

// 59,600 ms has to read as a full minute, not as 0:59 or 0:60, and time that has run out stays at
// zero.
test.each([
  [247_000, '4:07'],
  [59_600, '1:00'],
  [-3000, '0:00'],
])('%i ms read as %s', (left, text) => expect(countdownText(left, 0)).toBe(text))

test('what came of a wish to leave the party is told for as long as it is true', () => {
  const ana = { ...ben, purseIds: ['ana'] }
  const refused: ZoneRequest = { ...wish, id: 'earlier', status: 'failed', reason: 'Ana stays.' }
  const asked = { ...emptyWorld(), zoneRequests: [refused, wish] }
  const left = { ...asked, zoneRequests: [refused, { ...wish, status: 'applied' as const }] }
  const apart = { ...left, groups: [away], characterPositions: [position({ purseId: 'ana', groupId: 'away' })] }
  // Rendered first with the earlier request still open, so that its refusal arrives as a change.
  const first = { ...emptyWorld(), zoneRequests: [{ ...refused, status: 'open' as const }] }
  const { rerender } = render(
    <SplitRequests table={{ ...table, journal: { ...table.journal, world: first } }} seat={ana} />,
  )
  const toldAt = (world: WorldState) => {
    rerender(<SplitRequests table={{ ...table, journal: { ...table.journal, world } }} seat={ana} />)
    return earlyToasts.read().map(({ title }) => title)
  }
  expect(toldAt({ ...first, zoneRequests: [refused] })).toEqual(['Ana stays.'])
  // A new open request takes the old refusal off the screen.
  expect(toldAt(asked)).toEqual([])
  expect(toldAt(apart)).toEqual([expect.stringContaining("You're now separate from the party.")])
  // Without a position in the away group Ana is no longer apart, so the message goes although the
  // request still reads as applied.
  expect(toldAt({ ...apart, characterPositions: [] })).toEqual([])
})

test('the DM decides elsewhere', () => {
  // The same table shows Ben a vote dialog in the first test.
  const { container } = render(<SplitRequests table={table} seat={defaultSeat} />)
  expect(container.textContent).toBe('')
})
