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

test.each([
  ['a single change', [change(0)], 600],
  ['a burst that ended', [change(0), change(400), change(800)], 1400],
  ['changes without a pause', [0, 400, 800, 1200, 1600].map((at) => change(at)), 2000],
  ['the first change after a failure', [change(0), start, fail, change(5000)], 5600],
  ['what is left after drawing', [change(0), start, { kind: 'done', at: 950, missing: 2 } as const], 600],
  ['another try', [change(0), start, fail, { kind: 'retry', at: 3000 } as const], 3600],
])('%s is drawn in time', (_, events, drawnAt) => {
  expect(renderDelay(after(...events), 0)).toBe(drawnAt)
})

test('the DM hears of it when it takes long or fails', () => {
  expect(renderNotice(after(change(0)), 1499)).toBeUndefined()
  expect(renderNotice(after(change(0), start), 1500)).toMatchObject({ tone: 'status' })
  const failed = { tone: 'alert', text: 'Player view update failed; players see the map concealed. No connection.' }
  expect(renderNotice(after(change(0), start, fail), 0)).toEqual(failed)
  expect(renderNotice(after(change(0), start, fail, change(2000)), 2000)).toEqual(failed)
  const done = after(change(0), start, change(2000, 0))
  expect([renderNotice(done, 9000), renderDelay(done, 9000)]).toEqual([undefined, undefined])
})
