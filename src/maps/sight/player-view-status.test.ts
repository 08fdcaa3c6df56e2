/*
 * Checks when a drawing is due and when the DM is told, by folding lists of events through the
 * reducer from idle. Times are plain milliseconds passed in, so no clock is involved.
 */
import { expect, test } from 'vitest'
import {
  renderDelay,
  type RenderEvent,
  renderNotice,
  type RenderStatus,
  renderStatusReducer,
} from './player-view-status.ts'

const after = (...events: RenderEvent[]) =>
  events.reduce<RenderStatus>((status, event) => renderStatusReducer(status, event), { phase: 'idle' })
const change = (at: number, missing = 1) => ({ kind: 'change', at, missing }) as const
const start = { kind: 'start', at: 900 } as const
const fail = { kind: 'fail', at: 1000, error: 'No connection.' } as const

// Due is the earlier of last change plus 600 and first change plus 2000. The burst gives 800 + 600
// = 1400; without a pause, 1600 + 600 = 2200 is cut to 2000.
test.each([
  ['a single change', [change(0)], 600],
  ['a burst that ended', [change(0), change(400), change(800)], 1400],
  ['changes without a pause', [0, 400, 800, 1200, 1600].map((at) => change(at)), 2000],
  ['the first change after a failure', [change(0), start, fail, change(5000)], 5600],
  ['what is left after drawing', [change(0), start, { kind: 'done', at: 950, missing: 2 } as const], 600],
  ['another try', [change(0), start, fail, { kind: 'retry', at: 3000 } as const], 3600],
])('%s is drawn in time', (_, events, drawnAt) => {
  // With now at 0, the delay equals the moment of drawing.
  expect(renderDelay(after(...events), 0)).toBe(drawnAt)
})

test('the DM hears of it when it takes long', () => {
  const told = (at: number, ...events: RenderEvent[]) => renderNotice(after(...events), 'last', at)
  expect(told(1499, change(0))).toBeUndefined()
  expect(told(1500, change(0), start)).toMatch('players see the last picture')
  // That is told on every screen.
  expect(told(9000, change(0), start, fail, change(2000))).toBeUndefined()
  // A change that leaves nothing missing returns to idle, even during a drawing.
  expect(told(9000, change(0), start, change(2000, 0))).toBeUndefined()
  expect(renderDelay(after(change(0), start, change(2000, 0)), 9000)).toBeUndefined()
})
