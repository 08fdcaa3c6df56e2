/*
 * Holds the table of property kinds and turns a row of it into a complete `PropertyTemplate`.
 * `presetTemplate` finds the row by key, takes its fields by position, and adds storage, rental,
 * ship or shipyard parts only where the capabilities or the key call for them. Wages, rent and
 * upkeep start at zero and the recipe list is empty. The key of a row becomes the template's key,
 * and its label the template's name.
 */
import type { PropertyCapability, PropertyTemplate } from '#model/records/estates/property-template.ts'
import { defaultShipConfig } from '#model/records/fleet/default-ship-config.ts'
import type { PropertyParticulars } from '#model/records/property/property-particulars.ts'

/**
 * Rows are read by position, so the order here must match the destructuring in `presetTemplate`,
 * and a new element belongs at the end.
 */
type PropertyPreset = readonly [
  key: string,
  label: string,
  propertyType: PropertyParticulars['type'],
  capabilities: readonly PropertyCapability[],
  /** Without them the place does no business. */
  operatingStaff?: string,
]

/** Kinds of buildings and land that a template can start from. */
export const propertyPresets: readonly [PropertyPreset, ...PropertyPreset[]] = [
  ['ship', 'Owned ship', 'other', ['storage', 'transport', 'trade']],
  ['shipyard', 'Private shipyard', 'workshop', ['storage', 'transport', 'crafting']],
  ['land', 'Land plot', 'land', ['construction-site']],
  ['house', 'Cottage or house', 'residence', ['storage', 'rental']],
  ['manor', 'Townhouse or manor', 'residence', ['storage', 'rental', 'administration']],
  ['apartments', 'Boarding house or apartments', 'residence', ['storage', 'rental', 'lodging'], 'caretaker'],
  ['warehouse', 'Warehouse or lockup', 'other', ['storage']],
  ['granary', 'Granary or storehouse', 'other', ['storage', 'trade'], 'storekeeper'],
  ['vault', 'Secure vault', 'other', ['storage', 'defense'], 'custodian'],
  ['farm', 'Farm or homestead', 'homestead', ['storage', 'farming'], 'farmhand'],
  ['orchard', 'Orchard or herb garden', 'homestead', ['storage', 'farming'], 'gardener'],
  ['sawmill', 'Logging camp or sawmill', 'workshop', ['storage', 'extraction', 'crafting'], 'woodworker'],
  ['mine', 'Quarry or mine', 'other', ['storage', 'extraction'], 'miner'],
  ['workshop', "Workshop or carpenter's shop", 'workshop', ['storage', 'crafting'], 'artisan'],
  ['forge', 'Forge or smithy', 'workshop', ['storage', 'crafting'], 'smith'],
  ['laboratory', 'Apothecary or laboratory', 'workshop', ['storage', 'crafting', 'research'], 'apothecary'],
  ['trading-house', 'Shop or trading house', 'other', ['storage', 'trade'], 'clerk'],
  ['tavern', 'Tavern', 'inn', ['storage', 'trade'], 'innkeeper'],
  ['inn', 'Inn', 'inn', ['storage', 'lodging', 'rental'], 'innkeeper'],
  ['stable', 'Stable', 'other', ['storage', 'stabling'], 'stablehand'],
  ['dock', 'Dock or boathouse', 'other', ['storage', 'transport'], 'dockhand'],
  ['library', 'Library, scriptorium or school', 'other', ['storage', 'research', 'training'], 'scholar'],
  ['temple', 'Shrine, temple or infirmary', 'other', ['storage', 'healing'], 'attendant'],
  ['guildhall', 'Guildhall or estate office', 'other', ['storage', 'administration', 'training'], 'steward'],
  ['post-office', 'Post office or courier station', 'other', ['postal', 'transport'], 'postal clerk'],
  ['keep', 'Barracks, watchtower, keep or castle', 'keep', ['storage', 'defense', 'administration'], 'guard'],
]

/** What a template of this kind begins with: costs, yields and work remain for the DM to say. */
export function presetTemplate(presetKey: string): PropertyTemplate {
  // An unknown key yields the first row: a made-up `cave` gives a template whose key is `ship`,
  // not `cave`. The list's type demands at least one row, so index 0 is there.
  const preset = propertyPresets.find(([candidate]) => candidate === presetKey) ?? propertyPresets[0]
  const [key, name, propertyType, capabilities, operatingStaff] = preset
  // Shared start of each post: a minimum of one, no wage, a period of one day. A `forge` gets a
  // `smith` for `operation` and then the `manager` for `automation`; `land` names no operating
  // staff and gets the manager alone.
  const post = { minimum: 1, wageCopper: 0, periodDays: 1 }
  return {
    key,
    name,
    propertyType,
    capabilities: [...capabilities],
    ...(capabilities.includes('storage') && {
      storage: { defaultAccess: key === 'warehouse' ? 'party-members' : 'owner', capacityWeight: null },
    }),
    ...(capabilities.includes('rental') && { rental: { incomeCopper: 0, upkeepCopper: 0, periodDays: 30 } }),
    staff: [
      ...(operatingStaff ? [{ ...post, role: operatingStaff, purpose: 'operation' as const }] : []),
      { ...post, role: 'manager', purpose: 'automation' },
    ],
    recipes: [],
    ...(key === 'ship' && { ship: defaultShipConfig() }),
    ...(key === 'shipyard' && { shipyard: startingShipyard }),
  }
}

/** What a new shipyard offers until the DM says otherwise. */
export const startingShipyard: NonNullable<PropertyTemplate['shipyard']> = {
  slots: 4,
  maxLengthFeet: 200,
  maxDimensions: 'DM-reviewed ship sizes',
  dockCopper: 0,
  dryCopper: 0,
  yardCopper: 0,
  repair: true,
  upgrades: true,
}
