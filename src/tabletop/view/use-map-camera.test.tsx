/*
 * Checks how the camera, new tokens and the pointer behave together, on a viewport of 360 by 640
 * pixels. Small components mount the real hooks and pass the camera out through the variable
 * `camera`; the tests then move it, render again or send events, and read where points of the map
 * land on the screen. Views are remembered between mounts, so each test has to begin with empty
 * storage.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { useEffect } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { anybodysKey } from '#platform/device-values.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { mapRecord } from '#model/testing/campaign.ts'
import { toScreen } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { useMapCamera } from './use-map-camera.ts'
import { useNewTokens } from './use-new-tokens.ts'
import { useMapPointer, useMapWheel } from './use-map-pointer.ts'

beforeEach(() => {
  localStorage.clear()
  // jsdom lays nothing out and reports sizes of 0, and with those the camera hook would return
  // before it places the map.
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(360)
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(640)
})
afterEach(() => {
  vi.restoreAllMocks()
  // Restoring mocks doesn't take back stubbed globals, such as the `ResizeObserver` and
  // `innerWidth` of single tests.
  vi.unstubAllGlobals()
})

/**
 * Written by an effect of whichever component was rendered last, so it is filled once `render`
 * returns.
 */
let camera: MapCameraControl | undefined

/**
 * At a ratio of 1.5, a map fitted into 360 pixels of width is 240 high, and 960 at a zoom of 4.
 * The distances in the tests below follow from this.
 */
const whole = {
  mapId: 'cave',
  ratio: 1.5,
  initialView: undefined,
  focus: undefined,
  hasStrip: false,
  scope: { key: anybodysKey('viewer'), ephemeral: false },
}

function Map({ own, asked, hasStrip = false }: { own?: MapPoint; asked?: string; hasStrip?: boolean }) {
  const view = { x: 0.1, y: 0.1, zoom: 4 }
  const { camera: control } = useMapCamera({
    ...whole,
    asked: asked === undefined ? undefined : { nonce: asked, view },
    own,
    hasStrip,
  })
  useMapWheel(control)
  useEffect(() => {
    camera = control
  }, [control])
  return <div ref={control.attach} />
}

/**
 * The bounds repeat the mocked sizes, and a point exactly on the edge counts as outside. Without a
 * camera the answer is false, so a test that expects false should also expect true somewhere.
 */
const isInSight = (point: MapPoint) => {
  if (!camera) return false
  const { x, y } = toScreen(camera.read(), point)
  return x > 0 && y > 0 && x < 360 && y < 640
}

test('a player’s phone shows the own token, whatever it showed last', () => {
  const own = { x: 0.9, y: 0.8 }
  const { rerender } = render(<Map />)
  expect(isInSight(own)).toBe(false)
  // It comes after its player.
  rerender(<Map own={own} />)
  expect(isInSight(own)).toBe(true)
  // What the DM shows is seen, once.
  rerender(<Map own={own} asked="look" />)
  // The nonce 'look' is new, so the view asked for is shown as it is, without bringing the token
  // in.
  expect(isInSight(own)).toBe(false)
  // Unmounting saves the view together with its nonce. The next mount finds 'look' already seen,
  // opens the remembered view instead and moves it to the token.
  cleanup()
  render(<Map own={own} asked="look" />)
  expect(isInSight(own)).toBe(true)
})

test('a player’s phone goes along with the own token when somebody moves it, unless the player looks elsewhere', () => {
  const [corner, cave, gate] = [
    { x: 0.02, y: 0.02 },
    { x: 0.9, y: 0.8 },
    { x: 0.05, y: 0.9 },
  ]
  const { rerender } = render(<Map own={corner} />)
  camera?.centreOn(corner, 4)
  rerender(<Map own={cave} />)
  expect([isInSight(cave), isInSight(corner)]).toEqual([true, false])
  // A step within sight moves nothing under the finger.
  const before = camera?.read().camera
  rerender(<Map own={{ x: 0.92, y: 0.8 }} />)
  // `toBe` compares the object itself: the camera must not be written anew, not even with equal
  // numbers.
  expect(camera?.read().camera).toBe(before)
  // The player now looks away from the token, which is at the far side. As it wasn't in sight
  // before its move, the camera doesn't follow it to the gate.
  camera?.centreOn(corner, 4)
  rerender(<Map own={gate} />)
  expect([isInSight(gate), isInSight(corner)]).toEqual([false, true])
})

// At first the token is 0.27 of 960 pixels, about 259, above the middle at 320, so at about 61.
// Were the middle kept, it would land near -9 in a height of 500 and near 11 in one of 540: once
// outside, once inside but nearer to the edge than the 24 pixels that are asked for.
test.each([500, 540])('the strip of turns leaves %i pixels of a phone’s map, and all of the own token', (height) => {
  let resize = () => {}
  vi.stubGlobal(
    'ResizeObserver',
    class {
      /**
       * Keeps the hook's callback, so that the test can report a new size when it likes.
       */
      constructor(heard: () => void) {
        resize = heard
      }
      observe() {}
      disconnect() {}
    },
  )
  const own = { x: 0.5, y: 0.03 }
  render(<Map own={own} />)
  camera?.centreOn({ x: 0.5, y: 0.3 }, 4)
  expect(isInSight(own)).toBe(true)
  // The height has to change before `resize` is called, because the hook reads it from the element
  // and not from the observer.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(height)
  resize()
  expect(camera && toScreen(camera.read(), own).y).toBeGreaterThan(24)
})

test('a fight’s strip of turns, which lies over a tablet’s map, doesn’t cover the own token', () => {
  const own = { x: 0.5, y: 0.03 }
  const height = () => (camera ? toScreen(camera.read(), own).y : 0)
  const { rerender } = render(<Map own={own} />)
  camera?.centreOn({ x: 0.5, y: 0.33 }, 4)
  // The token lies 0.3 of 960 pixels, 288, above the middle at 320, which leaves 32: in sight, but
  // under a strip of 80.
  expect(height()).toBeCloseTo(32)
  rerender(<Map own={own} hasStrip />)
  expect(height()).toBeGreaterThan(100)
})

test('what the DM’s token form sets down comes into sight above the form', () => {
  vi.stubGlobal('innerWidth', 360)
  const setup = { tool: 'token' as const, arm: () => {}, panel: null, closePanel: () => {} }
  const empty = mapRecord('cave', { grid: { columns: 10, rows: 10 } })
  const rat = { id: 'rat', label: 'Rat', kind: 'other', column: 0, row: 0, visibility: 'dm' }
  const withRat = mapRecord('cave', { grid: { columns: 10, rows: 10 }, tokens: [rat] })
  // No own token is given here, so following one can't be what moves the camera; that is left to
  // `useNewTokens`.
  function Dm({ map }: { map: typeof empty }) {
    const { camera: control } = useMapCamera({ ...whole, own: undefined, asked: undefined })
    useNewTokens({ map, setup }, control)
    useEffect(() => {
      camera = control
    }, [control])
    return <div ref={control.attach} />
  }
  const { rerender } = render(<Dm map={empty} />)
  camera?.centreOn({ x: 0.9, y: 0.8 }, 4)
  // The middle of the first square: half of a tenth in each direction on a grid of 10 by 10.
  const corner = { x: 0.05, y: 0.05 }
  expect(isInSight(corner)).toBe(false)
  rerender(<Dm map={withRat} />)
  expect(isInSight(corner)).toBe(true)
})

test('two fingers on a Mac’s trackpad zoom the map, and not the page', () => {
  const { container } = render(<Map />)
  const scaleBefore = camera?.read().camera.scale ?? 0
  const isLeftToSafari = [1, 1.5, 2].map((scale, index) => {
    // jsdom has no class for Safari's gesture events, so `scale` is put on a plain event. It must
    // be cancelable, or `preventDefault` would have no effect and `dispatchEvent` would return
    // true.
    const pinch = new MouseEvent(index === 0 ? 'gesturestart' : 'gesturechange', { cancelable: true })
    return container.firstElementChild?.dispatchEvent(Object.assign(pinch, { scale }))
  })
  expect(isLeftToSafari).toEqual([false, false, false])
  // The scale of such an event counts from the start of the gesture: the map ends at twice its
  // size, not at 1.5 times 2.
  expect(camera?.read().camera.scale).toBeCloseTo(scaleBefore * 2)
})

test('the map grows as far as two fingers spread on a trackpad, and no faster by a wheel with Ctrl than without', () => {
  const map = render(<Map />).container.firstElementChild as HTMLElement
  // Gives back a ratio, so that runs which begin at different scales can be compared.
  const zoomBy = (deltas: readonly number[], ctrlKey: boolean) => {
    const before = camera?.read().camera.scale ?? 0
    for (const deltaY of deltas) fireEvent(map, Object.assign(new MouseEvent('wheel', { ctrlKey }), { deltaY }))
    return (camera?.read().camera.scale ?? 0) / before
  }
  // Browsers tell a spread to twice the width so, in all.
  const spread = Array.from({ length: 10 }, () => -10 * Math.LN2)
  expect(zoomBy(spread, true)).toBeCloseTo(2)
  expect(zoomBy([100], true)).toBeCloseTo(zoomBy([100], false))
})

test('Ctrl and a click on a Mac, which begin as any press, open the menu and draw nothing', () => {
  const done: string[] = []
  const note = (what: string) => () => void done.push(what)
  const taker = { down: () => true, move: note('move'), hover: note('hover'), up: note('up'), drop: note('drop') }
  const hold = { mayOpen: () => true, waits: () => {}, open: note('wheel'), move: () => {}, release: () => {} }
  function Drawn() {
    const { camera: control } = useMapCamera({ ...whole, own: undefined, asked: undefined })
    const { handlers } = useMapPointer({
      isPlacing: false,
      camera: control,
      taker: { ...taker, makeWay: () => true },
      hold,
      onTap: note('tap'),
      onMenu: note('menu'),
    })
    return <div ref={control.attach} {...handlers} />
  }
  HTMLElement.prototype.setPointerCapture = () => {}
  const map = render(<Drawn />).container.firstElementChild as HTMLElement
  const press = { button: 0, ctrlKey: true, pointerType: 'mouse', pointerId: 1 }
  fireEvent.pointerDown(map, press)
  fireEvent.contextMenu(map, press)
  fireEvent.pointerUp(map, press)
  // The whole list is compared: what the press began is dropped before the menu opens, and letting
  // go afterwards adds neither 'up' nor 'tap'.
  expect(done).toEqual(['drop', 'menu'])
})

test('the field that a tap on the map asks for keeps the focus', () => {
  const words = render(<input />).container.firstElementChild as HTMLElement
  const taker = { down: () => true, move() {}, hover() {}, up: () => words.focus(), drop() {}, makeWay: () => true }
  const hold = { mayOpen: () => false, waits() {}, open() {}, move() {}, release() {} }
  function Drawn() {
    const { camera: control } = useMapCamera({ ...whole, own: undefined, asked: undefined })
    const ignore = { onTap() {}, onMenu() {} }
    const { handlers } = useMapPointer({ isPlacing: false, camera: control, taker, hold, ...ignore })
    return <div ref={control.attach} {...handlers} />
  }
  HTMLElement.prototype.setPointerCapture = () => {}
  const map = render(<Drawn />).container.firstElementChild as HTMLElement
  const finger = { button: 0, pointerType: 'touch', pointerId: 1 }
  const takesFocus = () => {
    fireEvent.pointerDown(map, finger)
    fireEvent.pointerUp(map, finger)
    // `fireEvent` returns false if the default was prevented. For a mouse press that default is
    // moving the focus, so false means that the field keeps it.
    return fireEvent.mouseDown(map)
  }
  // The first tap moves the focus into the field. At the second the field has it already, so
  // nothing is held back.
  expect(takesFocus()).toBe(false)
  // The next tap puts the keyboard away.
  expect(takesFocus()).toBe(true)
})

test('paper gets the whole map, and the window then shows what it showed', () => {
  render(<Map />)
  camera?.centreOn({ x: 0.9, y: 0.8 }, 4)
  const before = camera?.read()
  window.dispatchEvent(new Event('beforeprint'))
  // Paper of 680 by 900 is limited by its width at this ratio: the map gets 680 by about 453.
  expect(camera?.read()).toMatchObject({ camera: { x: 0, y: 0, scale: 1 }, fitted: { width: 680 } })
  window.dispatchEvent(new Event('afterprint'))
  expect(camera?.read()).toEqual(before)
})
