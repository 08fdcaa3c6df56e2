import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { isBeingSetUp } from '#model/rules/market/stock-of-shop.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { shownHolding } from '#model/rules/items/shown-holding.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import type { Seat } from '#storage/device/seat.ts'
import { characterSheetHref, holdingAnchorId } from '../links/anchors.ts'
import type { PaletteEntry } from './palette-entry.ts'

interface RecordKind<T extends object> {
  /** The records that a seat may see, each with what its entry tells of other records. */
  seen: (table: CampaignTable, seat: Seat) => Iterable<readonly [record: T, about: string]>
  entry: (record: T, about: string) => Omit<PaletteEntry, 'group'>
}

type Lister = (table: CampaignTable, seat: Seat) => PaletteEntry[]

/** Lists one kind of record. An entry stays the same object for as long as its record does, and so does its index. */
function recordKind<T extends object>({ seen, entry }: RecordKind<T>): Lister {
  const made = new WeakMap<T, { about: string; entry: PaletteEntry }>()
  return (table, seat) =>
    Array.from(seen(table, seat), ([record, about]) => {
      const before = made.get(record)
      if (before?.about === about) return before.entry
      const now = { about, entry: { ...entry(record, about), group: 'Records' as const } }
      made.set(record, now)
      return now.entry
    })
}

const characters = recordKind<Purse>({
  *seen(table, seat) {
    const treasuries = new Set(readTradeEconomy(table.journal.tradeEconomy).exchanges.map(({ purseId }) => purseId))
    for (const purse of table.purses) {
      if (purse.kind === 'character' && !treasuries.has(purse.id) && canViewSheet(table, purse, seat)) yield [purse, '']
    }
  },
  entry: ({ id, name, sheet }) => ({
    id: `character:${id}`,
    label: name,
    hint: 'Character',
    href: characterSheetHref(id),
    keywords: sheet ? `${sheet.species} ${sheet.classes} ${sheet.background} ${sheet.level}` : '',
  }),
})

const shops = recordKind<Shop>({
  *seen(table, { role, shopIds }) {
    for (const shop of table.shops)
      if (role === 'dm' || (shopIds.includes(shop.id) && !isBeingSetUp(shop, table.stock))) yield [shop, '']
  },
  entry: ({ id, name, keeper, place, category, blackMarket }) => ({
    id: `shop:${id}`,
    label: name,
    hint: blackMarket ? 'Black market' : 'Shop',
    href: `/shop/${encodeURIComponent(id)}`,
    keywords: `${keeper} ${place} ${category}`,
  }),
})

/** One entry for all that a purse holds of the same name. */
const items = recordKind<Holding>({
  *seen({ purses, holdings }, { role, purseIds }) {
    const isOpen = ({ id, kind }: Purse) => role === 'dm' || kind === 'party' || purseIds.includes(id)
    const owners = new Map(purses.filter(isOpen).map(({ id, name }) => [id, { name, listed: new Set<string>() }]))
    for (const holding of holdings) {
      const owner = owners.get(holding.purseId)
      if (!owner || holding.kind === 'property' || holding.quantity === 0) continue
      const shown = role === 'dm' ? holding : shownHolding(holding)
      const name = shown.name.toLowerCase()
      if (owner.listed.has(name)) continue
      owner.listed.add(name)
      yield [shown, owner.name]
    }
  },
  entry: ({ id, name }, owner) => ({
    id: `item:${id}`,
    label: name,
    hint: `Item · ${owner}`,
    href: `/party?section=funds#${holdingAnchorId(id)}`,
    keywords: 'item inventory',
  }),
})

/** Where the characters and shops open that a seat may see, by their keys, such as "shop:mill". */
export function recordHrefs(table: CampaignTable, seat: Seat): ReadonlyMap<string, string> {
  return new Map([...characters(table, seat), ...shops(table, seat)].map(({ id, href }) => [id, href]))
}

/** What the palette finds of the campaign itself. A kind of record joins when it gets a screen to open it. */
const recordKinds = [characters, shops, items]

export function recordEntries(table: CampaignTable, seat: Seat): PaletteEntry[] {
  return recordKinds.flatMap((entries) => entries(table, seat))
}
