import { useEffect, useEffectEvent, useRef } from 'react'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { GroupTools } from '../tools/use-group-tools.ts'
import { spread } from '../tools/use-group-tools.ts'

/** In pixels. A touchpad tells of many small turns: each would be a step. */
const notch = 40

/** With Alt, the wheel spreads the group that is being set down, before it would zoom the map. */
export function useSpreadingWheel(camera: MapCameraControl, { form }: GroupTools): void {
  const spun = useRef(0)
  const turn = useEffectEvent((event: WheelEvent) => {
    if (!event.altKey) return
    const way = spun.current + event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : notch)
    const step = Math.abs(way) >= notch ? -Math.sign(way) : 0
    if (!form(spread(step))) return
    spun.current = step === 0 ? way : 0
    event.preventDefault()
    event.stopImmediatePropagation()
  })
  useEffect(() => {
    const { element } = camera
    if (!element) return undefined
    const listen = (event: WheelEvent) => turn(event)
    element.addEventListener('wheel', listen, { passive: false, capture: true })
    return () => element.removeEventListener('wheel', listen, { capture: true })
  }, [camera])
}
