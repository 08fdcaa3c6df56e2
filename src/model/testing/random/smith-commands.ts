import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { isOpenCommission } from '../../records/smithing/smith-order.ts'
import type { SmithProfile } from '../../records/smithing/smith-profile.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { defaultSmithProfile } from '../../rules/smithing/default-forge.ts'
import { quoteSmithCommission } from '../../rules/smithing/quote-commission.ts'
import type { Chance } from './chance.ts'
import type { CommandMaker } from './command-maker.ts'
import { ownPlaces } from './place-commands.ts'

const shopId = 'forge'

/** One that everybody can afford, and that is soon done. */
function someForge(npcId: string, chance: Chance): SmithProfile {
  const usual = defaultSmithProfile(shopId, npcId)
  const items = usual.items.map((item) => ({ ...item, baseCopper: 10, laborCopper: 5, laborDays: 1 + chance.below(3) }))
  const materials = usual.materials.map((material) => ({ ...material, unitCopper: chance.below(4), quantity: 90 }))
  return { ...usual, items, materials, priceMultiplier: chance.below(30) / 10 }
}

/** Somebody takes what comes, and brings own material now and then. */
function someOrder(table: CampaignTable, { items }: SmithProfile, chance: Chance) {
  const purseId = chance.pick(table.purses)?.id ?? ''
  const item = chance.pick(items)
  const parts = (item?.parts ?? []).map(({ key, options, materialKeys }) => {
    const materialKey = chance.pick(materialKeys) ?? ''
    const own = table.holdings.find((holding) => holding.purseId === purseId && holding.materialKey === materialKey)
    const holdingId = own && chance.below(2) ? own.id : null
    return { partKey: key, optionKey: chance.pick(options)?.key ?? '', materialKey, holdingId }
  })
  const design = {
    itemKey: item?.key ?? '',
    name: `Work ${chance.below(99)}`,
    engraving: '',
    enchantmentKey: null,
    parts,
  }
  const { before } = quoteSmithCommission(table, shopId, purseId, design)
  return { kind: 'smith-order', shopId, purseId, design, before }
}

/** A forge needs much before the first sword is fetched there: whatever is missing comes next. */
const workAtForge: CommandMaker = (table, chance) => {
  const { profiles, orders } = readBlacksmith(table.journal.blacksmith)
  const shop = table.shops.find(({ id }) => id === shopId)
  const { currentLocationId } = readMarket(table.journal.market)
  const locationId = shop?.locationId ?? chance.pick(ownPlaces(table))?.id ?? null
  if (!shop?.locationId) {
    const before = { locationId: null, image: shop?.image ?? null }
    return { kind: 'shop-location', shopId, before, locationId, image: null }
  }
  const forge = profiles.find((profile) => profile.shopId === shopId)
  const { npcs } = readWorld(table.journal.world)
  const npc = forge ? npcs.find(({ id }) => id === forge.npcId) : chance.pick(npcs)
  if (npc && (npc.locationId !== locationId || !npc.blacksmithServices))
    return { kind: 'npc-save', before: npc, npc: { ...npc, locationId, visible: true, blacksmithServices: true } }
  if (!forge || chance.below(9) === 0) {
    const profile = forge && chance.below(3) === 0 ? null : someForge(npc?.id ?? '', chance)
    return { kind: 'smith-profile', shopId, before: forge ?? null, profile }
  }
  if (currentLocationId !== locationId) return { kind: 'party-location', before: currentLocationId, locationId }
  const ready = chance.pick(orders.filter(({ status }) => status === 'ready'))
  if (ready) return { kind: 'smith-claim', orderId: ready.id, before: ready }
  return someOrder(table, forge, chance)
}

/** Forges, and what people have made there. */
export const randomSmithCommands: readonly CommandMaker[] = [
  workAtForge,
  workAtForge,
  (table, chance) => {
    const order = chance.pick(readBlacksmith(table.journal.blacksmith).orders.filter(isOpenCommission))
    if (order && chance.below(3) === 0) {
      const { status } = order
      const action = chance.below(4) === 0 ? 'cancel' : status === 'paused' ? 'resume' : 'pause'
      return { kind: 'smith-control', orderId: order.id, before: order, action, reason: 'As it goes' }
    }
    const material = chance.pick(readPropertyOperations(table.journal.propertyOperations).materials)
    const holdingId = chance.pick(table.holdings)?.id
    return { kind: 'estate-material', holdingId, materialKey: material?.key, weight: chance.below(9) }
  },
]
