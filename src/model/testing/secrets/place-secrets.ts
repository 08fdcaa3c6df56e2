import { mapGridSchema } from '../../records/world/map-grid.ts'
import { tabletopSettingsSchema } from '../../records/world/tabletop-settings.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import type { Secret } from './secret.ts'

/** Places that the party hasn't heard of. It stands in the city. */
export const unknownPlaces: Secret = ({ journal }, { text }) => {
  const place = { parentId: 'coast', description: '' }
  journal.market = {
    currentLocationId: 'city',
    locations: [
      { id: 'coast', kind: 'region', parentId: null, name: 'The coast', description: '' },
      { ...place, id: 'city', kind: 'city', name: 'Stormport' },
      { ...place, id: 'port', kind: 'town', name: text, description: text },
    ],
  }
  journal.world = emptyWorld()
}

/** Maps that are covered, and what the DM put on a map that isn't. */
export const concealedMaps: Secret = ({ journal: { world } }, { text, extra }) => {
  const map: MapRecord = {
    id: 'm1',
    name: 'City',
    image: '/art/city.webp',
    locationId: 'city',
    visible: true,
    anchors: [],
    markers: [{ x: 0, y: 0, id: 'k', label: text, description: text, visibility: 'dm' }],
    grid: mapGridSchema.parse({ columns: 9, rows: 9 }),
    tokens: [
      { id: 't1', label: text, kind: 'other', column: 1, row: 1, visibility: 'dm' },
      { id: 't2', label: text, kind: 'character', entityId: 'shade', column: 2, row: 1, visibility: 'party' },
    ],
  }
  const light = { id: text, at: { x: 0, y: 0 }, radiusFeet: 5, color: '#ffffff' }
  const tabletop = tabletopSettingsSchema.parse({ fog: { enabled: true }, lights: [light] })
  const hidden = { ...map, name: text, markers: [], tokens: [] }
  world?.maps.push(map, { ...hidden, id: 'm2', visible: false }, { ...hidden, id: 'm3', tabletop })
  if (extra) world?.maps.push({ ...hidden, id: 'm4', visible: false })
}
