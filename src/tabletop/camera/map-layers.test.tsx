/*
 * Checks that a `StandingLayer` places its things anew as soon as the camera gets a map of another
 * shape.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Size } from './camera.ts'
import { createMapCamera } from './map-camera.ts'
import { Standing, StandingLayer } from './map-layers.tsx'

const at = (fitted: Size, scale = 1) => ({ camera: { x: 0, y: 0, scale }, viewport: fitted, fitted })

test.each<[string, Size]>([
  ['as wide and not as high', { width: 1000, height: 700 }],
  ['as high and not quite as wide', { width: 950, height: 625 }],
])('things stand in their places at once on another map that is %s', (_, next) => {
  const camera = createMapCamera()
  camera.write(at({ width: 1000, height: 625 }))
  render(
    <StandingLayer camera={camera}>
      <Standing at={{ x: 0.5, y: 0.5 }}>Door</Standing>
    </StandingLayer>,
  )
  // No timer is awaited: 950 by 625 is a stretch of only 0.95, but that would make the old height
  // 593.75, so `shift` returns Infinity and the layer settles at once.
  act(() => camera.write(at(next)))
  expect(screen.getByText('Door').style.translate).toBe(`${next.width / 2}px ${next.height / 2}px`)
})
