/*
 * Turns an entry of the open rules into a catalog item with a price chosen by the caller. The id
 * depends on section and key alone, so the same function serves to recognise an entry already
 * taken over.
 */
import type { Open5eEntry } from '#contract/open-rules/open5e-search.ts'
import { must } from '#model/base/refusal.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'

type Entry = Pick<Open5eEntry, 'kind' | 'key'>

/** Whether it can be owned, and so has a price. */
export const isGood = ({ kind }: Pick<Open5eEntry, 'kind'>) => kind === 'items' || kind === 'magicitems'

export const open5eItemId = ({ kind, key }: Entry) => `open5e:${kind}:${key}`

/** The DM's own copy of an entry, which carries its credit with it. */
export function open5eCatalogItem(
  entry: Open5eEntry,
  baseCopper: number,
  category: CatalogItem['category'],
): CatalogItem {
  // Zero is a valid price; fractions, negative amounts and entries that cannot be owned are
  // refused.
  must(isGood(entry) && Number.isSafeInteger(baseCopper) && baseCopper >= 0, 'Enter a valid item price.')
  const { name, edition, kind, description, facts, source, url, attribution } = entry
  // The year keeps both editions apart by name, as in "Longsword (2014)".
  return {
    id: open5eItemId(entry),
    name: `${name} (${open5eYear(edition)})`,
    category,
    rarity: kind === 'magicitems' ? 'magic' : 'common',
    baseCopper,
    notes: [description, ...facts, `Source: ${source}`, url, attribution].filter(Boolean).join('\n\n'),
    origin: 'open5e',
    service: false,
  }
}

export const open5eYear = (edition: Open5eEntry['edition']) => (edition === 'srd-2014' ? '2014' : '2024')
