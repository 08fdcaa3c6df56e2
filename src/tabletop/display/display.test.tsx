/*
 * Tests the line between the DM's window and the displays, the page that shows what arrives, the
 * size of its map and the placing of names. Both ends run in one process over a channel class that
 * delivers synchronously, so an answer has arrived by the time the call that asked for it returns.
 * The DM's end is opened before each test, and a test adds a display or renders the page when it
 * needs one. Silence and beats pass by moving the faked clock.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { PlayerDisplayFrame } from '#model/records/world/player-display.ts'
import { hasTableScreen } from '#platform/roll-bus.ts'
import { type DisplayController, followDisplayLine, openDisplayLine } from './display-line.ts'
import { nameTokens } from './name-tokens.ts'
import { PlayerDisplayPage, playerDisplayPlaneSize } from './player-display-page.tsx'

const camera = { rotation: 0, zoom: 100, panX: 0, panY: 0, tilePixels: 0 }
const frame: PlayerDisplayFrame = { version: 1, paused: false, camera, map: null, encounter: null, loot: null }

/**
 * The mock's factory is moved above the imports and reads this at once, so it has to be hoisted
 * along with it.
 */
const isOfEarlierBuild = vi.hoisted(() => vi.fn<() => Promise<boolean>>())
vi.mock('#platform/other-build.ts', () => ({ isOfEarlierBuild }))

/** All windows of one browser; what is posted arrives at the others at once. */
class Channel extends EventTarget {
  /**
   * A set keeps the order of insertion, so its first channel is the DM's, opened before each test.
   * Tests below pick it by that place.
   */
  static all = new Set<Channel>()
  readonly name: string
  constructor(name: string) {
    super()
    this.name = name
    Channel.all.add(this)
  }
  postMessage(data: unknown) {
    for (const other of Channel.all) {
      // As with a real BroadcastChannel, the sender doesn't hear itself; without this check a
      // display would take in its own "ready" and "ping".
      if (other !== this && other.name === this.name) other.dispatchEvent(new MessageEvent('message', { data }))
    }
  }
  close = () => void Channel.all.delete(this)
}

const sessionId = 'f3a5c2d0-0000-4000-8000-000000000000'
let line: DisplayController
let isCurrent = true
const seen: (PlayerDisplayFrame | undefined)[] = []
const rolls: unknown[] = []

beforeEach(() => {
  vi.useFakeTimers()
  // This has to come before openDisplayLine, which makes its channel at once.
  vi.stubGlobal('BroadcastChannel', Channel)
  isCurrent = true
  line = openDisplayLine(sessionId, () => isCurrent)
})
afterEach(() => {
  // Displays opened by a test are not left one by one. Were they kept here, the first channel in
  // the next test would be an old one.
  Channel.all.clear()
  seen.length = 0
  rolls.length = 0
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const openDisplay = () =>
  followDisplayLine(sessionId, { onFrame: (next) => seen.push(next), onRoll: (roll) => rolls.push(roll) })

test('a display that comes late gets the picture, and keeps it while the DM’s window is there', () => {
  expect(line.isHeard()).toBe(false)
  line.show(frame)
  openDisplay()
  // The frame was posted before anyone listened. The display has it because it says "ready" on
  // opening, and the line answers with the newest frame.
  expect(seen).toEqual([frame])
  vi.advanceTimersByTime(60_000)
  // Each ping is answered with "alive", which puts off the silence without handing over the frame
  // again.
  expect(seen).toHaveLength(1)
  expect(line.isHeard()).toBe(true)
})

test.each([
  ['is killed', () => [...Channel.all][0]?.close()],
  ['has another campaign', () => (isCurrent = false)],
])('it goes blank within six seconds when that window %s', (_, leave) => {
  line.show(frame)
  openDisplay()
  vi.advanceTimersByTime(2500)
  leave()
  // The last answer came at 2000 ms, so the display gives up at 8000, which is 5500 after the
  // window left at 2500.
  vi.advanceTimersByTime(6000)
  expect(seen.at(-1)).toBeUndefined()
})

test('it goes blank at once when that window closes the line', () => {
  line.show(frame)
  openDisplay()
  line.close()
  expect(seen.at(-1)?.paused).toBe(true)
})

test('it passes over whatever isn’t meant for it', () => {
  openDisplay()
  const stranger = new Channel([...Channel.all][0]?.name ?? '')
  // Each changed frame breaks the schema in one place, and the dice lack a roll or its dice. The
  // last, 'ready', also reaches the DM's end, which stays quiet because no frame has been shown.
  const others = [
    { ...frame, version: 2 },
    { ...frame, secret: 1 },
    { ...frame, camera: { ...camera, rotation: 45 } },
    { ...frame, camera: { ...camera, zoom: 20 } },
    { kind: 'coinreckon.dice' },
    { kind: 'coinreckon.dice', roll: { formula: 'd20' } },
    null,
    'ready',
  ]
  for (const data of others) stranger.postMessage(data)
  expect([seen, rolls]).toEqual([[], []])
})

test.each([
  ['loads anew where its page is older than the server', true, 1],
  ['stays as it is otherwise', false, 0],
])('a display that can’t read a frame %s', async (_, isEarlier, times) => {
  isOfEarlierBuild.mockResolvedValue(isEarlier)
  const reload = vi.fn()
  vi.stubGlobal('location', { hash: `#${sessionId}`, reload })
  render(<PlayerDisplayPage />)
  // A key that the schema doesn't know makes the frame unreadable, but it is still a record, and
  // that is what gets reported.
  const later = { ...frame, joinedLater: true }
  await act(async () => {
    line.show(later)
    // The second unreadable frame must not ask again: the display's end drops its callback after
    // the first, so one reload is expected, not two.
    line.show(later)
  })
  expect(reload).toHaveBeenCalledTimes(times)
})

const roll = {
  formula: '1d20',
  dice: [4],
  mode: 'normal',
  modifier: 0,
  total: 4,
  source: 'app',
  characterId: 'ana',
} as const

test('dice fly while the display shows something, and tell no more than the roll', () => {
  line.show({ ...frame, paused: true })
  expect(hasTableScreen()).toBe(false)
  openDisplay()
  // So the room is asked for them.
  expect(hasTableScreen()).toBe(true)
  line.throwDice(roll)
  expect(rolls).toEqual([])
  line.show(frame)
  line.throwDice(roll)
  const { characterId: _, ...told } = roll
  expect(rolls).toEqual([expect.objectContaining(told)])
  // objectContaining lets further keys pass, so the absence of the character's id needs a check of
  // its own.
  expect(rolls[0]).not.toHaveProperty('characterId')
})

test('where nothing may move, the table still reads what was rolled', async () => {
  vi.stubGlobal('console', { ...console, warn() {} })
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  window.location.hash = sessionId
  // The hash is set on the real location, which unstubbing globals doesn't put back.
  onTestFinished(() => void (window.location.hash = ''))
  render(<PlayerDisplayPage />)
  line.show(frame)
  await act(async () => line.throwDice({ ...roll, character: 'Ana', label: 'Stealth' }))
  expect(screen.getByRole('button', { name: 'Close dice' }).parentElement?.textContent).toBe('Ana · Stealth: 4 (4)')
})

test('the screen stays awake while it shows something, also after it was out of sight', async () => {
  const locks: { released: boolean }[] = []
  const request = async () => {
    const lock = { released: false, release: async () => void (lock.released = true) }
    locks.push(lock)
    return lock
  }
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { wakeLock: { request } }))
  window.location.hash = sessionId
  onTestFinished(() => void (window.location.hash = ''))
  render(<PlayerDisplayPage />)
  const awake = async (change: () => void) => {
    await act(async () => change())
    // One entry for each lock ever requested, in order, telling whether it is still held.
    return locks.map(({ released }) => !released)
  }
  expect(await awake(() => line.show({ ...frame, paused: true }))).toEqual([])
  expect(await awake(() => line.show(frame))).toEqual([true])
  // Browsers release a screen lock when the page is hidden. A released lock can't be taken up
  // again, so the page has to request a second one.
  for (const lock of locks) lock.released = true
  expect(await awake(() => document.dispatchEvent(new Event('visibilitychange')))).toEqual([false, true])
  expect(await awake(() => line.show({ ...frame, paused: true }))).toEqual([false, false])
})

test('its controls go with the mouse, and not with a finger that presses one of them', () => {
  render(<PlayerDisplayPage />)
  const page = screen.getByRole('main')
  const hasControls = () => screen.queryByRole('button', { name: 'Fullscreen' }) !== null
  // A finger that is lifted also leaves the page; hiding the controls then would take away the
  // button under it.
  fireEvent.pointerLeave(page, { pointerType: 'touch' })
  expect(hasControls()).toBe(true)
  fireEvent.click(screen.getByRole('button', { name: 'Hide controls' }))
  fireEvent.pointerMove(page)
  expect(hasControls()).toBe(true)
  fireEvent.pointerLeave(page, { pointerType: 'mouse' })
  expect(hasControls()).toBe(false)
})

const grid = { columns: 20, rows: 10, x: 0, y: 0, width: 1, height: 1, feetPerTile: 5, diagonal: 'equal' } as const

// The map is 2000 by 1000 on a stage of 1000 by 1000, so fitting halves it. With tilePixels and a
// grid the squares decide instead: 20 columns of 50 pixels make 1000. Where those columns span
// only half the map's width, the whole becomes 2000 wide. Without a grid, tilePixels changes
// nothing.
test.each([
  [{}, null, { width: 1000, height: 500 }],
  [{ zoom: 200 }, grid, { width: 2000, height: 1000 }],
  // Turned, its long side lies along the stage's height.
  [{ rotation: 90 }, null, { width: 1000, height: 500 }],
  [{ tilePixels: 50 }, grid, { width: 1000, height: 500 }],
  [{ tilePixels: 50 }, null, { width: 1000, height: 500 }],
  [{ tilePixels: 50 }, { ...grid, width: 0.5 }, { width: 2000, height: 500 }],
])('a map lies on the screen as %o says', (changes, squares, size) => {
  const stage = { width: 1000, height: 1000 }
  expect(playerDisplayPlaneSize({ width: 2000, height: 1000 }, stage, squares, { ...camera, ...changes })).toEqual(size)
})

test.each([
  ['in two rows', [0.4, 0.4], (index: number) => [index % 3, Math.floor(index / 3)]],
  ['behind each other', [0.4, 0.4], (index: number) => [0, index]],
  ['in the screen’s corner', [0.02, 0.02], (index: number) => [index, 0]],
  ['at its lower edge', [0.02, 0.98], (index: number) => [index, 0]],
])('the name of each who stands %s can be read', (_, [left = 0, top = 0], spot) => {
  const tokens = ['Drugis Falkson', 'Hemi', 'Hrogvir', 'Kaito', 'Sigurdr Falkson'].map((label, index) => {
    const [column = 0, row = 0] = spot(index)
    // Neighbours stand 50 pixels apart with faces of 40. In two rows, the name below the first
    // token would lie from 428 to 455 and cross the face beneath it, which begins at 430, so it
    // goes above.
    return { label, x: left + column * 0.05, y: top + row * 0.05 }
  })
  const screen = { left: -500, right: 500, top: -500, bottom: 500 }
  const size = { width: 1000, height: 1000 }
  const named = nameTokens(tokens, size, screen, { rotation: 0, faceOf: () => 40, letter: 20 })
  const names = named.map(({ token: { label, x, y }, aside, away }) => {
    const [middle, upper, half] = [x * 1000 + aside, y * 1000 + away, (label.length * 11 + 10) / 2]
    return { left: middle - half, right: middle + half, top: upper, bottom: upper + 27 }
  })
  const faces = tokens.map(({ x, y }) => {
    const [across, down] = [x * 1000, y * 1000]
    return { left: across - 20, right: across + 20, top: down - 20, bottom: down + 20 }
  })
  for (const name of names) {
    const isOver = (other: typeof name) =>
      name.left < other.right && other.left < name.right && name.top < other.bottom && other.top < name.bottom
    // A name always overlaps itself, so finding exactly that one means it is clear of the other
    // names and all the faces.
    expect([...names, ...faces].filter(isOver)).toEqual([name])
    expect(Math.min(name.left, name.top, 1000 - name.right, 1000 - name.bottom)).toBeGreaterThanOrEqual(0)
  }
})
