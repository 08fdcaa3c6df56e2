/*
 * Generates a campaign of fixed, large size from index numbers alone, with no randomness, so that
 * each run measures the same data. Records are spread over the 40 purses and 20 shops by
 * remainders, and the ids are built from the same numbers so that the links between them hold. The
 * finished table is passed through inIdOrder at the end.
 */
import { deepFreeze } from '../base/frozen.ts'
import { inIdOrder } from '../checks/in-id-order.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { LedgerLine } from '../records/ledger/ledger-line.ts'
import { mapGridSchema } from '../records/world/map-grid.ts'
import type { MapRecord } from '../records/world/map-record.ts'
import type { MapToken } from '../records/world/map-token.ts'
import { emptyWorld } from '../records/world/world-state.ts'
import { blankCharacterSheet } from '../records/characters/blank-sheet.ts'
import { campaign, holding, purse, shop, stockLine } from './campaign.ts'

function list<T>(length: number, make: (index: number) => T): T[] {
  return Array.from({ length }, (_, index) => make(index))
}

/** Years of play in one campaign: what every speed promise is measured on. */
export function largeCampaign(): CampaignTable {
  const purses = list(40, (index) =>
    purse({ id: `purse-${index}`, name: `Character ${index}`, copper: 5_000_000, sheet: blankCharacterSheet() }),
  )
  // The remainder deals records out in turn, so each purse gets 500 of the 20,000 ledger lines and
  // 125 of the 5000 holdings.
  const purseOf = (index: number) => `purse-${index % purses.length}`
  // Every third line, starting with index 0, names a shop and the others have none. Amounts run
  // from 0 down to -499 copper, and the times are one minute apart.
  const ledger = list(20_000, (index): LedgerLine => ({
    id: `line-${index}`,
    purseId: purseOf(index),
    shopId: index % 3 ? null : `shop-${index % 20}`,
    summary: `Bought 1 torch from a shop on day ${index}`,
    copper: -(index % 500),
    at: 1_700_000_000_000 + index * 60_000,
    transactionType: 'purchase',
  }))
  const table: CampaignTable = deepFreeze({
    ...campaign(),
    purses,
    ledger,
    holdings: list(5000, (index) =>
      holding({ id: `item-${index}`, purseId: purseOf(index), name: `Item ${index}`, category: 'general' }),
    ),
    shops: list(20, (index) => shop({ id: `shop-${index}`, name: `Shop ${index}` })),
    stock: list(2000, (index) =>
      stockLine({ id: `stock-${index}`, shopId: `shop-${index % 20}`, name: `Good ${index}`, quantity: 100_000 }),
    ),
    journal: {
      ...campaign().journal,
      events: list(5000, (index) => ({
        id: `old-${index}-event-${index}`,
        at: 1_700_000_000_000 + index,
        kind: 'management' as const,
        summary: `Something happened for the ${index}th time`,
      })),
      world: { ...emptyWorld(), maps: list(50, (index) => largeMap(index)) },
    },
  })
  // The lists are made in number order, which differs from text order: as text, "item-10" comes
  // before "item-2".
  return inIdOrder(table)
}

/** Each of the campaign's characters and a crowd of goblins. */
function largeMap(index: number): MapRecord {
  // The first 40 tokens stand for the purses, so that number has to follow the number of purses
  // above. Tokens fill the grid row by row without sharing a square: token 57 lands in column 17
  // of row 1.
  return {
    id: `map-${index}`,
    name: `Map ${index}`,
    image: '/art/map.webp',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: mapGridSchema.parse({ columns: 40, rows: 40 }),
    tokens: list(100, (token): MapToken => ({
      id: `token-${index}-${token}`,
      label: `Token ${token}`,
      ...(token < 40 ? { kind: 'character', entityId: `purse-${token}` } : { kind: 'other' }),
      column: token % 40,
      row: Math.floor(token / 40),
      visibility: 'party',
    })),
  }
}
