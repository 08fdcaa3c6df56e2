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
  journal.world ??= emptyWorld()
}
