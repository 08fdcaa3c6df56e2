import { findById } from '#model/base/index-of-id.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { normalizeShop } from '#model/records/shops/read-defaults.ts'
import { blankShop, type Shop, unnamedShop, writtenInShop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { randomId } from '#contract/cryptography.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { type CatalogItem, goodsByName } from '../rules/catalog-item.ts'
import { putRecord } from '../rules/put-record.ts'
import { withEdited } from '../rules/with-edited.ts'
import { withBasePrice } from '../rules/written-price.ts'

export const shopGone = 'This shop no longer exists.'

export function newShopTemplate(): Shop {
  return { ...blankShop, id: randomId() }
}

/**
 * Keeps a shop as the DM's form has it, or opens a new one. `shown` is the shop that the form began with: then only what
 * the form changed is written, and a shop that is gone stays gone. Tells the shop's id.
 */
export function saveShop(input: Shop, shown?: Shop): CampaignEdit<string> {
  return (context) => {
    const stored = context.before.shops.find(({ id }) => id === input.id)
    const edited = shown ? withEdited(stored ?? refuse(shopGone), input, shown, writtenInShop) : input
    const { schedule, ...shop } = normalizeShop(edited)
    // Opened or closed by hand, a shop no longer keeps its hours.
    const keepsHours = schedule && !(stored?.schedule && stored.closed !== shop.closed)
    putRecord(context, 'shops', keepsHours ? { ...shop, schedule } : shop)
    context.writeEvent({
      summary: `${stored ? 'Updated' : 'Created'} shop: ${shop.name} (${shop.closed ? 'closed' : 'open'})`,
      shopId: shop.id,
      change: { entity: 'shop', entityId: shop.id, before: stored ? terms(stored) : null, after: terms(shop) },
    })
    return shop.id
  }
}

function terms({ name, closed = false, buyRate, sellRate }: Shop) {
  return { name, closed, buyRate, sellRate }
}

/** Takes a shop out with its stock, its pins and its post office; what was bought there stays in the ledger. */
export function removeShop(shopId: string): CampaignEdit {
  return (context) => {
    const { before, draft } = context
    must(
      !readBlacksmith(before.journal.blacksmith).profiles.some((profile) => profile.shopId === shopId),
      "Resolve commissions and remove this forge's blacksmith configuration before deleting its shop. All of it is at its Counter.",
    )
    must(
      !readServices(before.journal.services).providers.some((provider) => provider.shopId === shopId),
      'Remove the services this shop hosts before deleting it. They are at its Counter.',
    )
    if (before.stock.some((line) => line.shopId === shopId))
      draft.stock = before.stock.filter((line) => line.shopId !== shopId)
    context.remove('shops', shopId)
    context.writeEvent({ summary: `Shop removed: ${findById(before.shops, shopId)?.name ?? unnamedShop}`, shopId })
  }
}

const createdText = ({ name, closed }: Shop) => `Created shop: ${name} (${closed ? 'closed' : 'open'})`

/** A shop that was put together before it opens, with all that it sells. */
export interface NewShopPlan extends Omit<Shop, 'id'> {
  lines: readonly Omit<StockLine, 'id' | 'shopId'>[]
}

/** Opens a planned shop and gives its id. */
export function openShopWithStock(
  { lines, ...plan }: NewShopPlan,
  catalog: readonly CatalogItem[],
): CampaignEdit<string> {
  return (context) => {
    const { before, draft } = context
    const { merchantPurse, merchantPurseRefill, locationId, image, ...fields } = plan
    const shop = normalizeShop({
      ...fields,
      id: randomId(),
      name: plan.name.trim() || unnamedShop,
      keeper: plan.keeper.trim(),
      place: plan.place.trim(),
      notes: plan.notes.trim(),
      ...(merchantPurse !== undefined && {
        merchantPurse,
        ...(merchantPurseRefill !== undefined && { merchantPurseRefill }),
      }),
      ...(locationId && { locationId }),
      ...(image && { image }),
    })
    draft.shops.push(shop)
    const goodNamed = goodsByName(catalog)
    const priced = lines.map((line) => withBasePrice(line, shop, before.realm, goodNamed))
    draft.stock.push(...priced.map((line) => ({ ...line, id: randomId(), shopId: shop.id })))
    context.writeEvent({ summary: createdText(shop), shopId: shop.id })
    return shop.id
  }
}

/**
 * Opens a second shop like this one, without its hours, and gives its id. In one edit: a copy whose rules followed later
 * would stand open to all players meanwhile, also that of a hidden vendor.
 */
export function duplicateShop(shopId: string, name: string): CampaignEdit<string> {
  return (context) => {
    const { before, draft } = context
    const { schedule: _, ...source } = before.shops.find(({ id }) => id === shopId) ?? refuse(shopGone)
    const shop = { ...source, id: randomId(), name }
    draft.shops.push(shop)
    const lines = before.stock.filter((line) => line.shopId === shopId)
    draft.stock.push(...lines.map((line) => ({ ...line, id: randomId(), shopId: shop.id })))
    context.writeEvent({ summary: createdText(shop), shopId: shop.id })
    return shop.id
  }
}
