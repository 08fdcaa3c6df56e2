import { emptyFinance } from '../../records/finance/finance-state.ts'
import { plannedWays } from './journey-secrets.ts'
import { coveredMaps, hiddenConnections, hiddenMaps } from './map-secrets.ts'
import { closedSheets, hiddenPeople, privateNotes } from './people-secrets.ts'
import { unknownPlaces } from './place-secrets.ts'
import { propertySecrets, serviceSecrets } from './property-secrets.ts'
import { questSecrets } from './quest-secrets.ts'
import type { Secret } from './secret.ts'
import { smithSecrets } from './smith-secrets.ts'
import {
  hiddenListings,
  hiddenShops,
  hiddenTrade,
  merchantPurse,
  priceSecrets,
  shopLists,
  unidentifiedItems,
} from './trade-secrets.ts'
import { trainingSecrets } from './training-secrets.ts'
import { secretClaimants } from './treasure-secrets.ts'

/** What the others made of the days that passed, and how the DM called them. */
const othersDays: Secret = ({ journal }, { text, copper, extra }) => {
  const line = { id: 'bens', purseId: 'ben', shopId: null, summary: text, copper, at: 5 }
  journal.finance ??= emptyFinance()
  journal.finance.downtime.push({
    id: 'rest',
    name: text,
    days: 7,
    fromDay: 0,
    status: 'applied',
    quote: { loans: [], rules: [], lines: [], balances: [] },
    at: 5,
    appliedAt: 5,
    brought: {
      ledger: extra ? [line, { ...line, id: 'more' }] : [line],
      events: [{ id: 'bens-smith', at: 5, kind: 'management', purseId: 'ben', summary: text }],
    },
  })
}

/** An ended session that everybody may read, and one that only another seat may. */
const archivedSecrets: Secret = (draft, { text }) => {
  const snapshot = JSON.stringify(draft)
  draft.journal.reports = [
    { id: 'p1', name: 'First evening', at: 5, snapshot },
    { id: 'p2', name: text, at: 6, seatIds: ['another'], snapshot },
  ]
}

/** Everything that a player must not know. A feature adds its secrets here. */
export const secrets: readonly Secret[] = [
  unknownPlaces,
  hiddenShops,
  hiddenListings,
  merchantPurse,
  shopLists,
  unidentifiedItems,
  hiddenTrade,
  hiddenPeople,
  closedSheets,
  privateNotes,
  hiddenMaps,
  hiddenConnections,
  coveredMaps,
  plannedWays,
  propertySecrets,
  serviceSecrets,
  smithSecrets,
  trainingSecrets,
  priceSecrets,
  secretClaimants,
  questSecrets,
  othersDays,
  // Last: the archive holds the whole campaign with all its secrets.
  archivedSecrets,
]
