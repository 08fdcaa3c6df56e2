import type { MapRecord } from '#model/records/world/map-record.ts'
import { connectedScenes, parentMapOf } from '#model/rules/maps/place-maps.ts'
import { AppLink } from '#shell/links/app-link.tsx'

interface MapWaysProps {
  /** Those that may be opened. */
  maps: readonly MapRecord[]
  map: MapRecord
  isDm: boolean
}

/** Where one can go on from a map: up to the one around it, and to those that are joined to it. */
export function MapWays({ maps, map, isDm }: MapWaysProps) {
  const parent = parentMapOf(maps, map)
  const scenes = connectedScenes(maps, map, isDm)
  if (!parent && scenes.length === 0) return null
  return (
    <nav aria-label="Connected scenes" className="map-ways">
      {parent && (
        <AppLink href={hrefOf(parent)} className="link" aria-label={`Back to ${parent.name}`}>
          <span className="arrow arrow--back">←</span> {parent.name}
        </AppLink>
      )}
      {scenes.map((scene) => (
        <AppLink key={scene.id} href={hrefOf(scene)} className="link">
          {scene.name} <span className="arrow">→</span>
        </AppLink>
      ))}
    </nav>
  )
}

const hrefOf = ({ id }: MapRecord) => `/maps?map=${encodeURIComponent(id)}`
