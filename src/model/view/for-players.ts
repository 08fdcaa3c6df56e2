import type { Purse } from '../records/characters/purse.ts'
import type { Holding } from '../records/items/holding.ts'
import type { Npc } from '../records/npcs/npc.ts'
import type { MarketLocation } from '../records/places/market-location.ts'
import type { Quest } from '../records/quests/quest.ts'
import type { Shop } from '../records/shops/shop.ts'
import type { StockLine } from '../records/shops/stock-line.ts'
import type { Listing } from '../records/trade/listing.ts'
import type { MapRecord } from '../records/world/map-record.ts'

/**
 * Whether players get a field where they see the record: `false` keeps it with the DM. Only a field that may be absent can
 * stay there. What depends on more than the field, such as a merchant's purse, is cut where the record is shown.
 */
type Fields<T> = { [Name in keyof T]-?: undefined extends T[Name] ? boolean : true }

/** Gives a record as players get it: the very same object where it has nothing for the DM alone. */
function withoutDmFields<T extends object>(fields: Fields<T>): (record: T) => T {
  const hidden = (Object.keys(fields) as (keyof T)[]).filter((name) => !fields[name])
  return (record) => {
    if (hidden.every((name) => record[name] === undefined)) return record
    const shown = { ...record }
    for (const name of hidden) delete shown[name]
    return shown
  }
}

export const shopForPlayers = withoutDmFields<Shop>({
  id: true,
  name: true,
  keeper: true,
  place: true,
  notes: true,
  sellRate: true,
  buyRate: true,
  closed: true,
  image: true,
  locationId: true,
  schedule: true,
  blackMarket: true,
  blackMarketPremium: true,
  acceptedCategories: true,
  acceptAnyCategory: true,
  offListPercent: true,
  purchaseLimit: true,
  merchantPurse: true,
  merchantPurseRefill: true,
  showPurse: true,
  wealth: true,
  category: true,
  priceScale: true,
  purseLimited: true,
  merchantAffords: true,
})

export const stockLineForPlayers = withoutDmFields<StockLine>({
  id: true,
  shopId: true,
  name: true,
  copper: true,
  quantity: true,
  notes: true,
  category: true,
  service: true,
  commodityId: true,
  tradeExchangeId: true,
  baseCopper: true,
  rarity: true,
})

export const listingForPlayers = withoutDmFields<Listing>({
  id: true,
  name: true,
  kind: true,
  copper: true,
  quantity: true,
  notes: true,
  locationId: true,
  property: true,
  estateTemplateKey: true,
  estateAttachments: true,
  status: true,
})

export const holdingForPlayers = withoutDmFields<Holding>({
  id: true,
  purseId: true,
  name: true,
  kind: true,
  quantity: true,
  unitCopper: true,
  notes: true,
  category: true,
  weight: true,
  equipped: true,
  image: true,
  service: true,
  valueSource: true,
  commodityId: true,
  materialKey: true,
  custody: true,
  reservedFor: true,
  locationId: true,
  property: true,
  deed: true,
  pool: true,
  unidentified: true,
  requiresAttunement: true,
  attuned: true,
  uses: true,
})

export const purseForPlayers = withoutDmFields<Purse>({
  id: true,
  name: true,
  kind: true,
  coins: true,
  portrait: true,
  control: true,
  nonParty: true,
  sheet: true,
  sheetRevision: true,
  editingAllowed: true,
  editBaseline: false,
  permissions: true,
  profileId: true,
  sheetReadOnlyForDm: true,
  attunementLimit: true,
  rolls: true,
})

export const npcForPlayers = withoutDmFields<Npc>({
  blacksmithServices: true,
  services: true,
  id: true,
  name: true,
  description: true,
  locationId: true,
  visible: true,
  barterAllowed: true,
  controllerPurseId: true,
  portrait: true,
  barter: true,
})

export const placeForPlayers = withoutDmFields<MarketLocation>({
  id: true,
  kind: true,
  parentId: true,
  name: true,
  description: true,
  image: true,
})

export const mapForPlayers = withoutDmFields<MapRecord>({
  connected: true,
  tabletop: true,
  id: true,
  name: true,
  image: true,
  locationId: true,
  visible: true,
  anchors: true,
  markers: true,
  type: true,
  propertyId: true,
  grid: true,
  scale: true,
  tokens: true,
  encounterId: false,
})

export const questForPlayers = withoutDmFields<Quest>({
  id: true,
  title: true,
  main: true,
  summary: true,
  giverNpcId: true,
  locationIds: true,
  markers: true,
  areas: true,
  rewardText: true,
  dmNotes: false,
  status: true,
  audience: true,
  objectives: true,
  rewardLinks: true,
  giverFactionId: true,
  renownRewards: true,
  renownAppliedAt: true,
  renownSkipped: false,
  log: true,
  createdAt: true,
  updatedAt: true,
  editedAt: false,
  revision: true,
  revealedAt: true,
  closedAt: true,
  archived: true,
})
