import { closedSheets, hiddenPeople, privateNotes } from './people-secrets.ts'
import { archivedSecrets } from './archived-secrets.ts'
import { concealedMaps, unknownPlaces } from './place-secrets.ts'
import { propertySecrets, serviceSecrets } from './property-secrets.ts'
import type { Secret } from './secret.ts'
import { hiddenListings, hiddenShops, hiddenTrade, merchantPurse, unidentifiedItems } from './trade-secrets.ts'

/** Everything that a player must not know. A feature adds its secrets here. */
export const secrets: readonly Secret[] = [
  unknownPlaces,
  hiddenShops,
  hiddenListings,
  merchantPurse,
  unidentifiedItems,
  hiddenTrade,
  hiddenPeople,
  closedSheets,
  privateNotes,
  concealedMaps,
  propertySecrets,
  serviceSecrets,
  // Last: the archive holds the whole campaign with all its secrets.
  archivedSecrets,
]
