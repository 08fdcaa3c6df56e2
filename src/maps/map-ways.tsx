import type { MapRecord } from '#model/records/world/map-record.ts'
import { AppLink } from '#shell/links/app-link.tsx'

interface MapWaysProps {
  parent: MapRecord | undefined
  scenes: readonly MapRecord[]
}

/** Where one can go on from a map: up to the one around it, and to those that are joined to it. */
export function MapWays({ parent, scenes }: MapWaysProps) {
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
