import { z } from '../../base/schema.ts'
import { copper, checkedLater, id, image, storedCopper, storedId } from '../fields.ts'
import { marketCategories } from '../trade/market-category.ts'
import { shopScheduleSchema } from './shop-schedule.ts'

export const shopWealths = ['poor', 'modest', 'rich', 'princely'] as const
export const shopCategories = ['mixed', ...marketCategories] as const

/** The longest name that forms take. */
export const longestShopName = 120

/** What a shop is called until somebody names it. */
export const unnamedShop = 'New shop'

export type ShopWealth = (typeof shopWealths)[number]
export type ShopCategory = (typeof shopCategories)[number]

export const shopSchema = z.object({
  id: storedId,
  name: z.string(),
  keeper: z.string(),
  place: z.string(),
  notes: z.string(),
  /** What the shop charges and pays, as a share of an item's value. */
  sellRate: z.number().min(0),
  buyRate: z.number().min(0),
  closed: z.boolean().optional(),
  image: image.optional(),
  locationId: id.optional(),
  schedule: shopScheduleSchema.optional(),
  blackMarket: z.boolean().optional(),
  blackMarketPremium: checkedLater<number>(),
  acceptedCategories: z.array(z.string().max(80)).max(20).optional(),
  acceptAnyCategory: z.boolean().optional(),
  offListPercent: z.int().min(0).max(100).optional(),
  purchaseLimit: storedCopper.optional(),
  /** The merchant's own money for buying from the party; absent: it isn't counted. */
  merchantPurse: copper.optional(),
  merchantPurseRefill: copper.optional(),
  showPurse: z.boolean().optional(),
})

/** What people write in a shop: nobody's words are replaced by somebody who hasn't seen them. */
export const writtenInShop = ['name', 'keeper', 'place', 'notes'] as const

/** How a shop's prices are set; a stored shop may lack these, and readers then give the defaults. */
interface ShopPricing {
  wealth: ShopWealth
  category: ShopCategory
  priceScale: number
}

/** What a player's copy of a shop tells instead of a merchant purse that isn't shown. */
interface HiddenMerchantPurse {
  purseLimited?: true
  merchantAffords?: Record<string, 'all' | 'some' | 'none'>
}

export type Shop = z.infer<typeof shopSchema> & ShopPricing & HiddenMerchantPurse

export type StoredShop = Omit<Shop, keyof ShopPricing> & Partial<ShopPricing>

/** A shop that nobody has written anything in yet. */
export const blankShop = {
  name: unnamedShop,
  keeper: '',
  place: '',
  notes: '',
  sellRate: 1,
  buyRate: 0.5,
  wealth: 'modest',
  category: 'general',
  priceScale: 1,
} as const satisfies Omit<Shop, 'id'>
