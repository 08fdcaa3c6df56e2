import type { Shop } from '#model/records/shops/shop.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { putRecord } from '../rules/put-record.ts'
import { normalizeShop } from '../rules/read-defaults.ts'

export function newShopTemplate(): Shop {
  return {
    id: crypto.randomUUID(),
    name: 'New shop',
    keeper: '',
    place: '',
    notes: '',
    sellRate: 1,
    buyRate: 0.5,
    wealth: 'modest',
    category: 'general',
    priceScale: 1,
  }
}

/** Keeps a shop as the DM's form has it, or opens a new one. */
export function saveShop(input: Shop): CampaignEdit {
  return (context) => {
    const stored = context.before.shops.find(({ id }) => id === input.id)
    const { schedule, ...shop } = normalizeShop(input)
    // Opened or closed by hand, a shop no longer keeps its hours.
    const keepsHours = schedule && !(stored?.schedule && stored.closed !== shop.closed)
    putRecord(context, 'shops', keepsHours ? { ...shop, schedule } : shop)
    context.writeEvent({
      summary: `${stored ? 'Updated' : 'Created'} shop: ${shop.name} (${shop.closed ? 'closed' : 'open'})`,
      shopId: shop.id,
      change: { entity: 'shop', entityId: shop.id, before: stored ? terms(stored) : null, after: terms(shop) },
    })
  }
}

function terms({ name, closed = false, buyRate, sellRate }: Shop) {
  return { name, closed, buyRate, sellRate }
}
