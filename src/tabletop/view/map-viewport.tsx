import type { MapViewportProps } from './viewport-props.ts'

/** The map, and all that is done on it. */
export function MapViewport({ map, navigation, settings, setup }: MapViewportProps) {
  return (
    <section aria-label={map.name}>
      {navigation}
      {Object.values(settings)}
      {setup?.panel}
    </section>
  )
}
