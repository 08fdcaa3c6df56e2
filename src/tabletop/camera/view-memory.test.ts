import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { anybodysKey } from '#platform/device-values.ts'
import { readMapViewMemory, rememberCamera, type ViewScope, viewScopeOf } from './view-memory.ts'

let count = 0
/** Each test's viewer is a new one: what a page remembers lasts as long as the page. */
const newScope = (ephemeral = false): ViewScope => ({ key: anybodysKey(`viewer-${(count += 1)}`), ephemeral })
const view = { x: 0.5, y: 0.5, zoom: 2 }

beforeEach(() => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
  })
})
afterEach(() => vi.unstubAllGlobals())

test('the views of the last 200 maps are kept, and one that makes no sense is none', () => {
  const scope = newScope()
  for (let map = 0; map < 201; map += 1) rememberCamera(scope, `map-${map}`, view)
  rememberCamera(scope, 'map-1', { ...view, basis: 800 })
  const unsound = [{ zoom: 0.4 }, { zoom: 8.5 }, { x: 5.1 }, { basis: 0 }, { y: Number.NaN }]
  // None of these replaces the sound view of `map-2` or moves it to the end, yet each still makes
  // `map-2` the last map. NaN fails because no comparison with it is true.
  for (const fields of unsound) rememberCamera(scope, 'map-2', { ...view, ...fields })
  const { lastMapId, cameras } = readMapViewMemory(scope)
  expect(lastMapId).toBe('map-2')
  // Map 201 pushed out `map-0`, and writing `map-1` again moved it behind `map-200`.
  expect(Object.keys(cameras)).toEqual([...Array.from({ length: 199 }, (_, map) => `map-${map + 2}`), 'map-1'])
  expect(cameras['map-2']).toEqual(view)
})

test('of a damaged memory, everything sound is read', () => {
  const scope = newScope()
  const keep = (value: unknown) => localStorage.setItem(scope.key, JSON.stringify(value))
  keep({
    lastMapId: 'x'.repeat(200),
    cameras: { good: view, far: { ...view, x: 9 }, none: null, ['y'.repeat(151)]: view },
  })
  // A last map's id that is too long is cut to 150 characters, but a view under such a key is
  // dropped whole.
  expect(readMapViewMemory(scope)).toEqual({ lastMapId: 'x'.repeat(150), cameras: { good: view } })
  keep({ lastMapId: 7, cameras: [view] })
  expect(readMapViewMemory(scope)).toEqual({ cameras: {} })
  localStorage.setItem(scope.key, '{"lastMapId":"go')
  expect(readMapViewMemory(scope)).toEqual({ cameras: {} })
})

test('while the browser keeps nothing, the page remembers', () => {
  const scope = newScope()
  rememberCamera(scope, 'old', view)
  const refusal = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  rememberCamera(scope, 'new', view)
  // The stored text still knows only `old`; both views come from the page, whose entry is marked
  // as unsaved.
  expect(readMapViewMemory(scope)).toEqual({ lastMapId: 'new', cameras: { old: view, new: view } })
  refusal.mockRestore()
  // Without a camera only the last map changes. The write starts from what the page knew, so `new`
  // reaches the storage now.
  rememberCamera(scope, 'newest')
  expect(JSON.parse(localStorage.getItem(scope.key) ?? '')).toMatchObject({
    lastMapId: 'newest',
    cameras: { new: view },
  })

  const guest = newScope(true)
  rememberCamera(guest, 'secret', view)
  expect(localStorage.getItem(guest.key)).toBeNull()
  expect(readMapViewMemory(guest).lastMapId).toBe('secret')
})

test('each viewer has a memory of their own, and only guests one for each session', () => {
  const context = {
    accountId: 'a',
    campaignId: 'c',
    databaseName: 'd',
    code: 'device',
    seatId: 's1',
    sessionId: 't1',
    ephemeral: false,
  }
  const key = (changes: object, purseIds = ['b', 'a']) =>
    viewScopeOf({ ...context, ...changes }, { role: 'player', purseIds }).key
  expect(key({})).toBe('coinreckon.map-view.v1:["a","c","d","device","player",["a","b"]]')
  // Neither the seat nor the order of the characters counts, as the ids are sorted before they
  // enter the key. Only an ephemeral scope adds seat and session.
  expect(key({ seatId: 's2' }, ['a', 'b'])).toBe(key({}))
  expect(key({ ephemeral: true })).not.toBe(key({ ephemeral: true, sessionId: 't2' }))
})
