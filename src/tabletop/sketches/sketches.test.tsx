/*
 * Tests personal sketches from the hook down to the stored list. `Notes` renders the hook's
 * controls and overlay and leaves its latest result in `current`; `draw` feeds points into that as
 * a pointer would. Results are then checked in two places, as lines on the page and as JSON in
 * `localStorage`.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useLayoutEffect } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { anybodysKey } from '#platform/device-values.ts'
import { createMapCamera } from '../camera/map-camera.ts'
import { viewScopeOf } from '../camera/view-memory.ts'
import { keepSketches, readSketches } from './stored-sketches.ts'
import { type PersonalSketches, usePersonalSketches } from './use-personal-sketches.tsx'

// This doesn't reach the lists that `stored-sketches.ts` keeps in memory for guests or for a full
// browser. Those last as long as the module does.
beforeEach(() => localStorage.clear())

const camera = createMapCamera()
let current: PersonalSketches | undefined
let scope = 0

function Notes({ viewer, mapId = 'vale', guest = false }: { viewer: string; mapId?: string; guest?: boolean }) {
  const sketches = usePersonalSketches({ key: anybodysKey(viewer), ephemeral: guest }, mapId, camera)
  // Without a dependency list this runs after every commit, so `current` never holds callbacks
  // from an older render.
  useLayoutEffect(() => {
    current = sketches
  })
  return (
    <>
      {sketches.controls}
      {sketches.overlay}
    </>
  )
}

/**
 * Repeats the form that `sketchKey` builds, so the two have to change together.
 */
const keyOf = (viewer: string, mapId = 'vale') => `${viewer}:sketches:${mapId}`
/**
 * A fresh name for each test gives it keys of its own, which keeps it apart from lists still held
 * in memory.
 */
const newViewer = () => `viewer-${(scope += 1)}`
const stored = (viewer: string) => JSON.parse(localStorage.getItem(keyOf(viewer)) ?? '[]')
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
const lines = () => document.querySelectorAll('.map-sketch')

function draw(...way: readonly (readonly [number, number])[]) {
  const points = way.map(([x, y]) => ({ x, y }))
  const [first = { x: 0, y: 0 }] = points
  // Down, moves and up are separate `act` calls, so React renders in between and the next step
  // uses callbacks that know of the one before. A single point makes a tap: down and up on the
  // same spot.
  act(() => current?.down(first))
  act(() => points.slice(1).forEach((point) => current?.move(point)))
  act(() => current?.up(points.at(-1) ?? first))
}

test('strokes are drawn, taken back and kept with the points that matter', async () => {
  const viewer = newViewer()
  const { unmount } = render(<Notes viewer={viewer} />)
  draw([0.5, 0.5])
  draw(...Array.from({ length: 1500 }, (_, index) => [0.1 + (index / 1500) * 0.8, 0.123456] as const))
  draw([0, 0], [1, 1])
  // Three were drawn but two are stored: the tap leaves no line. The 1500 points lie on a straight
  // line, so its two ends are enough, and 0.123456 is rounded to 0.1235.
  expect(stored(viewer).map(({ points }: { points: object[] }) => points)).toEqual([
    [
      { x: 0.1, y: 0.1235 },
      { x: expect.closeTo(0.9, 2), y: 0.1235 },
    ],
    [
      { x: 0, y: 0 },
      { x: 1, y: 1 },
    ],
  ])
  // Undo and erase take one line each, leaving none, and redo then brings one back.
  await press('Undo drawing')
  await press('Erase last annotation')
  expect(lines()).toHaveLength(0)
  await press('Redo drawing')
  expect(lines()).toHaveLength(1)
  draw([0, 0], [0, 1])
  // A new line ends what could be redone.
  expect(screen.getByRole('button', { name: 'Redo drawing' }).matches(':disabled')).toBe(true)
  unmount()
  render(<Notes viewer={viewer} />)
  expect(lines()).toHaveLength(2)
})

test('what a DM drew while preparing comes along into the room, and home again; players share nothing', () => {
  // The scopes differ in code and role alone, so whatever passes between them does so by the same
  // account and campaign.
  const scopeIn = (code: string, role: 'dm' | 'player' = 'dm') =>
    viewScopeOf(
      { accountId: 'a', campaignId: 'c', databaseName: 'd', code, seatId: '', sessionId: '', ephemeral: false },
      { role, purseIds: [] },
    )
  const note = (id: string) => ({ id, color: '#edc56b', points: [{ x: 0, y: 0 }], text: id })
  const notes = (code: string, role?: 'player') => readSketches(scopeIn(code, role), 'vale').map(({ id }) => id)
  keepSketches(scopeIn('device'), 'vale', [note('trap')])
  // The DM's room has no list of its own yet and gathers the one from home; a player's scope
  // doesn't look elsewhere.
  expect([notes('ROOM'), notes('ROOM', 'player')]).toEqual([['trap'], []])
  // Saving in the room writes both notes under the room's key and removes the one at home. Home
  // then finds them by gathering in the other direction.
  keepSketches(scopeIn('ROOM'), 'vale', [...readSketches(scopeIn('ROOM'), 'vale'), note('lever')])
  expect(notes('device')).toEqual(['trap', 'lever'])
  // What was erased at home doesn't come back in the room.
  keepSketches(scopeIn('device'), 'vale', [note('lever')])
  expect(notes('ROOM')).toEqual(['lever'])
  expect(readSketches(scopeIn('ROOM'), 'cellar')).toEqual([])
})

test('a note stands where it was tapped, on its own map', async () => {
  const viewer = newViewer()
  const { rerender } = render(<Notes viewer={viewer} />)
  await press('Text annotation')
  draw([0.2, 0.2])
  await userEvent.type(screen.getByLabelText('Annotation text'), '  Trap? ')
  // The note takes the place where the pointer is lifted, 0.3, 0.4, and its text is trimmed. The
  // tap before it, with no text typed, stored nothing.
  draw([0.2, 0.2], [0.3, 0.4])
  expect(stored(viewer)).toMatchObject([{ text: 'Trap?', points: [{ x: 0.3, y: 0.4 }] }])
  act(() => current?.setActive(true))
  rerender(<Notes viewer={viewer} mapId="cellar" />)
  expect(screen.queryByText('Trap?')).toBeNull()
  // Changing the map also ends drawing, so the next drag doesn't leave a line on a map just
  // opened.
  expect(current?.active).toBe(false)
})

test('what is drawn in two windows stands in both', async () => {
  const viewer = newViewer()
  render(<Notes viewer={viewer} />)
  draw([0, 0], [1, 1])
  const [mine] = stored(viewer)
  const keepElsewhere = (...sketches: object[]) => localStorage.setItem(keyOf(viewer), JSON.stringify(sketches))
  // Written behind the hook's back, with no event. The next line must still be added to what
  // storage holds by then: two and one make three, where a stale list would lose the second.
  keepElsewhere(mine, { ...mine, id: 'second' })
  draw([0, 0], [0, 1])
  expect(lines()).toHaveLength(3)
  keepElsewhere({ ...mine, id: 'third' })
  // Browsers send this event to other windows only, never to the one that wrote, so the test has
  // to send it itself.
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: keyOf(viewer) })))
  expect(lines()).toHaveLength(1)
  await press('Undo drawing')
  expect(stored(viewer)).toEqual([])
})

test('what is damaged is left out, and the newest two hundred stay', async () => {
  const viewer = newViewer()
  const good = {
    id: 'a',
    color: '#EDC56B',
    points: [
      { x: 0, y: 0 },
      { x: 1, y: 1 },
    ],
  }
  // Each breaks one rule: no point at all, a colour of five digits, a point beyond the map's edge,
  // a text one character over 160, and something that is no object.
  const bad = [
    { ...good, text: 'Nowhere', points: [] },
    { ...good, color: '#edc56' },
    { ...good, points: [{ x: 1.2, y: 0 }] },
    { ...good, text: 'x'.repeat(161) },
    null,
  ]
  const many = Array.from({ length: 250 }, (_, index) => ({ ...good, id: `${index}` }))
  // The damaged ones come last on purpose. Leaving them out first and then cutting gives 200;
  // cutting the 255 to 200 first would leave just 195.
  localStorage.setItem(keyOf(viewer), JSON.stringify([...many, ...bad]))
  render(<Notes viewer={viewer} />)
  expect(lines()).toHaveLength(200)
  draw([0, 0], [1, 1])
  screen.getByText('This map has 200 personal annotations. Erase one before adding another.')
  expect(lines()).toHaveLength(200)
})

test('while the browser has no room, notes stay for the page and that is told', async () => {
  const viewer = newViewer()
  const first = render(<Notes viewer={viewer} />)
  draw([0, 0], [1, 1])
  // Kept before the stub takes its place, because the stub's `getItem` still has to read the real
  // storage.
  const { localStorage: device } = globalThis
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem: (key: string) => device.getItem(key), setItem })
  draw([0, 0], [0, 1])
  screen.getByText(/^This browser has no space left/)
  // Going to another map and back makes the hook read again, so the second line must come from
  // memory, as storage never got it.
  first.rerender(<Notes viewer={viewer} mapId="cellar" />)
  first.rerender(<Notes viewer={viewer} />)
  expect(lines()).toHaveLength(2)
  vi.unstubAllGlobals()
  draw([0, 0], [1, 0])
  expect(screen.queryByText(/^This browser has no space left/)).toBeNull()
  // Once there is room, the next save writes the whole list, including the line that had been held
  // in memory.
  expect(stored(viewer)).toHaveLength(3)
})

test('a guest leaves nothing on the device', () => {
  const viewer = newViewer()
  render(<Notes viewer={viewer} guest />)
  draw([0, 0], [1, 1])
  expect(lines()).toHaveLength(1)
  // The line is on the page, yet not a single key was written, under this viewer's name or
  // another.
  expect(localStorage).toHaveLength(0)
  screen.getByText(
    /Personal notes on this device for this guest session\..* They are gone once this page is closed or reloaded/,
  )
})
