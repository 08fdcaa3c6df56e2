import { z } from '#model/base/schema.ts'
import type { ShopCategory } from '#model/records/shops/shop.ts'

const open5eKinds = ['creatures', 'items', 'magicitems', 'spells', 'conditions'] as const
const open5eEditions = ['srd-2014', 'srd-2024'] as const

export type Open5eKind = (typeof open5eKinds)[number]
export type Open5eEdition = (typeof open5eEditions)[number]

/** What somebody looks for in the open rules. */
export const open5eQuerySchema = z.object({
  kind: z.enum(open5eKinds),
  edition: z.enum(open5eEditions),
  query: z.string().trim().max(100),
  page: z.int().min(1),
})

export type Open5eQuery = z.infer<typeof open5eQuerySchema>

export interface Open5eEntry {
  edition: Open5eEdition
  kind: Open5eKind
  /** Unique within the section of its edition. */
  key: string
  name: string
  source: string
  /** The listed price; null where there is none to rely on. */
  copper: number | null
  /** Of equipment and magic items, the kind of shop that would sell it. */
  category?: ShopCategory
  /** Short lines such as "School: Evocation" or "Type: Weapon". */
  facts: string[]
  /** Plain text with its line breaks, possibly empty. */
  description: string
  url: string
  attribution: string
}

export interface Open5eResults {
  /** How many entries match, on all pages. */
  count: number
  more: boolean
  entries: Open5eEntry[]
}
