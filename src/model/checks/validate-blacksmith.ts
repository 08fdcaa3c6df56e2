/*
 * Refuses a campaign whose smith profiles or commissions don't hold together. What the blacksmith
 * record says by itself is judged first: one profile per shop, forge designs whose keys and
 * materials agree, and progress that fits each order's status. Unless the check is relaxed, shops,
 * NPCs, property materials, purses and locations are then looked up in the rest of the campaign.
 * Checks that need one record alone are remembered by that record, while those that need the whole
 * table run on each call.
 */
import { recordsById } from '../base/index-of-id.ts'
import { must } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { readPropertyOperations } from '../records/estates/property-operations.ts'
import { allDistinct } from '../records/fields.ts'
import { type BlacksmithState, readBlacksmith } from '../records/smithing/blacksmith-state.ts'
import { isOpenOrder } from '../records/places/service-order.ts'
import type { SmithOrder } from '../records/smithing/smith-order.ts'
import type { SmithProfile } from '../records/smithing/smith-profile.ts'
import type { CampaignCheck } from './assert-campaign.ts'
import { indexCampaign } from './world/campaign-index.ts'

/** Forges need their shop, their smith and sound designs; commissions need whoever paid and a place to fetch them at. */
export const validateBlacksmith: CampaignCheck = (table, { relaxed }) => {
  const { profiles, orders } = readBlacksmith(table.journal.blacksmith)
  must(allDistinct(profiles.map(({ shopId }) => shopId)), 'Duplicate smith shops.')
  // Needed even when relaxed, because finding the open orders is also what refuses duplicate ids
  // and unsound progress.
  const open = openCommissions(orders)
  for (const profile of profiles) {
    assertSoundForge(profile)
    const fault = relaxed ? undefined : forgeFault(table, profile)
    must(!fault, fault ?? '')
  }
  must(
    relaxed || !open.some((order) => isCommissionLost(table, order)),
    'Resolve outstanding commissions before deleting their customer or forge location.',
  )
}

/**
 * Keys need to differ only within their own list: two items may each have a part with the key
 * "grip", but one item may not have it twice.
 */
const assertSoundForge = remembered(({ items, materials, enchantments }: SmithProfile) => {
  const offered = new Set(materials.map(({ materialKey }) => materialKey))
  const keysDiffer = (records: readonly { readonly key: string }[]) => allDistinct(records.map(({ key }) => key))
  must(keysDiffer(items), 'Duplicate smith designs.')
  must(offered.size === materials.length, 'Duplicate smith materials.')
  must(keysDiffer(enchantments), 'Duplicate smith enchantments.')
  for (const { parts } of items) {
    must(keysDiffer(parts), 'Duplicate item parts.')
    for (const { options, materialKeys } of parts) {
      must(keysDiffer(options), 'Duplicate part styles.')
      must(allDistinct(materialKeys), 'Duplicate part materials.')
      must(
        materialKeys.every((key) => offered.has(key)),
        'Every component material must be offered by this smith.',
      )
    }
  }
})

/** Those of which something is still to come, once all are found sound: there may be thousands that are done. */
const openCommissions = remembered((orders: BlacksmithState['orders']): readonly SmithOrder[] => {
  must(allDistinct(orders.map(({ id }) => id)), 'Duplicate smith orders.')
  must(orders.every(isProgressSound), 'Commission progress or completion is invalid.')
  return orders.filter(isOpenOrder)
})

/**
 * With 5 work days agreed, a ready or claimed order needs exactly 5 days of progress, while any
 * other status passes with up to 5. The completion fields are compared with undefined, so that day
 * 0 or minute 0 still counts as given.
 */
function isProgressSound({ status, progressDays, terms, completedDay, completedMinute }: SmithOrder): boolean {
  if (status !== 'ready' && status !== 'claimed') return progressDays <= terms.workDays
  return progressDays === terms.workDays && completedDay !== undefined && completedMinute !== undefined
}

const materialsByKey = remembered(
  ({ materials }: ReturnType<typeof readPropertyOperations>) =>
    new Map(materials.map((material) => [material.key, material])),
)

/** What a forge lacks in the rest of the campaign. */
export function forgeFault(table: CampaignTable, { shopId, npcId, materials }: SmithProfile): string | undefined {
  // A shop that exists but has no location is treated like a missing one.
  if (!recordsById(table.shops).get(shopId)?.locationId || !indexCampaign(table).npcs.has(npcId))
    return 'A smith profile requires an existing located shop and NPC.'
  const known = materialsByKey(readPropertyOperations(table.journal.propertyOperations))
  const isKnown = ({ materialKey, name, unit }: SmithProfile['materials'][number]) => {
    // For an unknown key the name comparison fails first, so the unit is read only of a material
    // that was found.
    const material = known.get(materialKey)
    return material?.name === name && material.unit === unit
  }
  return materials.every(isKnown)
    ? undefined
    : 'Smith materials must retain their canonical material definitions and units.'
}

/** Whether nobody could fetch an open commission any more. */
export function isCommissionLost(table: CampaignTable, { purseId, terms }: SmithOrder): boolean {
  // One of the two missing is enough, since a commission needs its purse and its place alike.
  const { purses, locations } = indexCampaign(table)
  return !purses.has(purseId) || !locations.has(terms.locationId)
}
