/*
 * Gives the campaign a forge with a profile, a planned enchantment and an order of Ben's. Shop,
 * profile and order are tied together by the id forge, and the profile's materials are also
 * entered among those of the property operations.
 */
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import type { SmithOrder } from '../../records/smithing/smith-order.ts'
import { defaultSmithProfile } from '../../rules/smithing/default-forge.ts'
import { shop } from '../campaign.ts'
import type { Secret } from './secret.ts'

/** An enchantment that the DM hasn't approved, and what Ben has made. The DM's forms send both back: only texts differ. */
export const smithSecrets: Secret = ({ shops, journal }, { text }) => {
  shops.push(shop({ id: 'forge', name: 'Forge', locationId: 'city' }))
  const forge = defaultSmithProfile('forge', 'mira')
  const enchantment = {
    key: 'planned',
    name: text,
    description: text,
    minimumSkill: 'apprentice',
    approved: false,
    copper: 5,
    days: 1,
    valueCopper: 5,
  } as const
  const order: SmithOrder = {
    id: 'gift',
    purseId: 'ben',
    terms: {
      design: {
        itemKey: 'sword',
        name: text,
        engraving: text,
        enchantmentKey: null,
        parts: [{ partKey: 'blade', optionKey: 'plain', materialKey: 'steel', holdingId: null }],
      },
      makerId: 'mira',
      makerName: 'Mira',
      skill: 'journeyman',
      quality: '',
      shopId: 'forge',
      shopName: 'Forge',
      locationId: 'city',
      costCopper: 5,
      valueCopper: 5,
      workDays: 3,
      weight: 1,
      kind: 'weapon',
      description: text,
      materials: [],
    },
    orderedDay: 0,
    orderedMinute: 0,
    progressDays: 0,
    status: 'active',
    message: text,
  }
  // Sets all of the smithing at once, so earlier profiles or orders would be lost. The default
  // profile is spread first, so that the two fields after it win.
  journal.blacksmith = { profiles: [{ ...forge, magicalForge: true, enchantments: [enchantment] }], orders: [order] }
  // Kept if propertySecrets has already made it, for its sites and jobs must survive.
  journal.propertyOperations ??= emptyPropertyOperations()
  // The same key is called materialKey in the profile and key in the operations, hence the rebuilt
  // entries.
  journal.propertyOperations.materials.push(
    ...forge.materials.map(({ materialKey, name, unit }) => ({ key: materialKey, name, unit })),
  )
}
