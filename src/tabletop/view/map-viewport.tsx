import { MapView } from '#maps/map-view.tsx'
import type { MapViewportProps } from './viewport-props.ts'

/** The map, and all that is done on it. */
export function MapViewport(props: MapViewportProps) {
  const { map, table, navigation, settings, setup, placementKind, point, onPlace, stopPlacing } = props
  const pick = placementKind && !point ? (at?: typeof point) => (at ? onPlace(at) : stopPlacing()) : undefined
  return (
    <div className="content grid gap-4">
      <h1 className="title">{map.name}</h1>
      {navigation}
      <MapView map={map} table={table} point={point} onPick={pick} />
      {setup?.panel}
      {Object.entries(settings).map(([id, part]) => (
        <section key={id} className="grid gap-4">
          {part}
        </section>
      ))}
    </div>
  )
}
