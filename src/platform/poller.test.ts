import { beforeEach, expect, test, vi } from 'vitest'
import { Refusal } from '#model/base/refusal.ts'
import { createSharedPoller, type PollEnvironment, type PollSubscriber } from './poller.ts'

let isHidden = false
const showing = new Set<() => void>()
const environment: PollEnvironment = {
  hidden: () => isHidden,
  onVisible(callback) {
    showing.add(callback)
    return () => void showing.delete(callback)
  },
}

async function show() {
  // Cleared before the callbacks run: they poll at once, and a poll that still found the page
  // hidden would ask nothing. Advancing by 0 ms then lets settled promises go on.
  isHidden = false
  for (const callback of showing) callback()
  await vi.advanceTimersByTimeAsync(0)
}

/** An encounter that moves on by one round with each request, which takes 100 ms. */
function table() {
  let round = 0
  const ask = vi.fn(async (key: string) => {
    await new Promise((resolve) => setTimeout(resolve, 100))
    round += 1
    return `${key} ${round}`
  })
  return { ask, poller: createSharedPoller(ask, undefined, environment) }
}

function screen(intervalMs: number, wanted?: () => boolean) {
  const seen: unknown[] = []
  const note = (value: unknown) => void seen.push(value)
  // Answers and errors go into one list, in the order they came. Without `wanted` the poller goes
  // by the page's visibility.
  const subscriber: PollSubscriber<string> = { intervalMs, onResult: note, onError: note, ...(wanted && { wanted }) }
  return { seen, subscriber }
}

beforeEach(() => {
  vi.useFakeTimers()
  isHidden = false
  return () => {
    expect(showing.size).toBe(0)
    expect(vi.getTimerCount()).toBe(0)
    vi.useRealTimers()
  }
})

test('screens share one request, the most impatient one sets the pace, and late ones start with the last answer', async () => {
  const { ask, poller } = table()
  const [map, display, late] = [screen(3000), screen(2000), screen(9000)]
  const stops = [poller.subscribe('fight', map.subscriber), poller.subscribe('fight', display.subscriber)]
  // The first answer comes at 100 ms and the shorter interval, 2000, counts from there: the second
  // request starts at 2100 and is still under way at 2150.
  await vi.advanceTimersByTimeAsync(2150)
  expect(ask).toHaveBeenCalledTimes(2)
  stops.push(poller.subscribe('fight', late.subscriber))
  expect(late.seen).toEqual(['fight 1'])
  await vi.advanceTimersByTimeAsync(50)
  expect([map.seen, display.seen]).toEqual([
    ['fight 1', 'fight 2'],
    ['fight 1', 'fight 2'],
  ])
  expect(late.seen).toEqual(['fight 1', 'fight 2'])
  for (const stop of stops) stop()
  expect(poller.keys()).toEqual([])
})

test('nothing is asked while nobody looks, and at once when somebody does', async () => {
  const { ask, poller } = table()
  const stop = poller.subscribe('fight', screen(1000).subscriber)
  await vi.advanceTimersByTimeAsync(100)
  isHidden = true
  await vi.advanceTimersByTimeAsync(60_000)
  expect(ask).toHaveBeenCalledTimes(1)
  await show()
  expect(ask).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(100)

  isHidden = true
  // One subscriber whose `wanted` says yes keeps the shared poll going on a hidden page, where the
  // first screen alone got nothing for a minute.
  const stopDisplay = poller.subscribe('fight', screen(1000, () => true).subscriber)
  await vi.advanceTimersByTimeAsync(1100)
  expect(ask).toHaveBeenCalledTimes(3)
  stop()
  stopDisplay()
})

test('refreshing during a request asks exactly once more, right after it', async () => {
  const { ask, poller } = table()
  const stop = poller.subscribe('fight', screen(5000).subscriber)
  // The presses only set a flag, which the answer at 100 ms turns into a single further request.
  // That one ends at 200, so the next regular turn comes at 5200.
  for (let press = 0; press < 3; press += 1) poller.refresh('fight')
  await vi.advanceTimersByTimeAsync(99)
  expect(ask).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(4000)
  expect(ask).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(2000)
  expect(ask).toHaveBeenCalledTimes(3)
  stop()
})

test('whoever left during a request hears nothing, also when somebody else came meanwhile', async () => {
  const { ask, poller } = table()
  const [gone, next] = [screen(1000), screen(1000)]
  // Leaving drops the watch but not its request. The next subscriber starts a watch of its own,
  // and 'fight 1' is discarded because its watch is no longer the registered one.
  poller.subscribe('fight', gone.subscriber)()
  const stop = poller.subscribe('fight', next.subscriber)
  await vi.advanceTimersByTimeAsync(100)
  expect(ask).toHaveBeenCalledTimes(2)
  expect([gone.seen, next.seen]).toEqual([[], ['fight 2']])
  stop()
})

test('a failure is told and the next turn asks again', async () => {
  const fault = new Error('Offline')
  const ask = vi.fn().mockRejectedValueOnce(fault).mockResolvedValue('fight')
  const { seen, subscriber } = screen(1000)
  const stop = createSharedPoller<string>(ask, undefined, environment).subscribe('fight', subscriber)
  await vi.advanceTimersByTimeAsync(1000)
  expect(seen).toEqual([fault, 'fight'])
  stop()
})

test('what the server has no longer is seldom asked for, unless something changed or somebody comes to look', async () => {
  const gone = Object.assign(new Refusal('Encounter not found.'), { status: 404 })
  const ask = vi.fn().mockRejectedValue(gone)
  const poller = createSharedPoller<string>(ask, undefined, environment)
  const stops = [poller.subscribe('fight', screen(1000).subscriber)]
  // A 404 refusal stretches the wait from 1000 to 60,000 ms. The second request comes from the new
  // subscriber, and starts that wait afresh.
  await vi.advanceTimersByTimeAsync(59_000)
  expect(ask).toHaveBeenCalledTimes(1)
  stops.push(poller.subscribe('fight', screen(1000).subscriber))
  await vi.advanceTimersByTimeAsync(59_000)
  expect(ask).toHaveBeenCalledTimes(2)
  ask.mockResolvedValue('fight')
  poller.refresh('fight')
  await vi.advanceTimersByTimeAsync(1000)
  expect(ask).toHaveBeenCalledTimes(4)
  for (const stop of stops) stop()
})

test('what the device has shows while an answer is long in coming, and to whoever joins meanwhile', async () => {
  const ask = (key: string) => new Promise<string>((done) => setTimeout(done, key === 'slow' ? 4000 : 200, 'answer'))
  const poller = createSharedPoller(ask, async () => 'here', environment)
  const [first, late, quick] = [screen(3000), screen(3000), screen(3000)]
  const stops = [poller.subscribe('slow', first.subscriber), poller.subscribe('quick', quick.subscriber)]
  // The device's value shows after 300 ms: `slow` takes 4000 and gets it, `quick` answers at 200
  // and doesn't.
  await vi.advanceTimersByTimeAsync(1000)
  stops.push(poller.subscribe('slow', late.subscriber))
  // The second answer is slow as well, and takes nothing back.
  await vi.advanceTimersByTimeAsync(9000)
  for (const stop of stops) stop()
  expect([first.seen, late.seen]).toEqual([
    ['here', 'answer'],
    ['here', 'answer'],
  ])
  expect(new Set(quick.seen)).toEqual(new Set(['answer']))
  // Stopping cancels no request: the second slow one, begun at 7000, holds its timer until 11,000,
  // which has to run out before the clean-up counts timers.
  await vi.advanceTimersByTimeAsync(4000)
})
