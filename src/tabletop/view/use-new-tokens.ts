/*
 * Compares the map's tokens with those of the last look whenever the list changes, and moves the
 * camera to the added ones while the token tool of the setup is in hand.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { fitBesidePanel } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import type { MapViewportProps } from './viewport-props.ts'

/** What the DM's token form sets down, such as a roster on the first free squares, comes into sight. */
export function useNewTokens({ map, setup }: Pick<MapViewportProps, 'map' | 'setup'>, camera: MapCameraControl): void {
  const isPhone = useMapToolLayout() === 'phone'
  const last = useRef(map)
  const look = useEffectEvent(() => {
    const { current: before } = last
    // Kept up to date before any return, or tokens that came while another tool was in hand would
    // count as new later.
    last.current = map
    const { id: mapId, grid, tokens = [] } = map
    // On another map, all its tokens would seem new.
    if (!grid || setup?.tool !== 'token' || before.id !== mapId) return
    const added = tokens.filter(({ id }) => !findById(before.tokens ?? [], id))
    const points = added.map((token) => tokenImagePoint(grid, token))
    const next = fitBesidePanel(camera.read(), points, isPhone)
    if (next) camera.move(next)
  })
  useEffect(() => look(), [map.tokens])
}
