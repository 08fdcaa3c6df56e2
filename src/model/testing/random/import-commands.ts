/*
 * Makes random import commands for names, properties, NPCs and commodities, and one that changes
 * the trade settings. Most carry a fingerprint of the state that they are planned against, taken
 * from the very table handed to the maker, so a command has to be applied before that state
 * changes. The names and ids come from small ranges, which makes later imports run into what
 * earlier ones brought. The property document is fixed and exported, so it can be used apart from
 * the random commands.
 */
import type { CommandInput } from '../../engine/vocabulary.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { tradeModes } from '../../records/trade/trade-economy-settings.ts'
import { propertyImportFingerprint } from '../../rules/estates/property-import-fingerprint.ts'
import { npcImportFingerprint } from '../../rules/npcs/import-identity.ts'
import { nameImportFingerprint } from '../../rules/places/name-import-fingerprint.ts'
import { commodityCatalogueFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import type { CommandMaker } from './command-maker.ts'

/**
 * The type is taken from the command itself, so a change to the shape of the import shows up as a
 * type error in the document below.
 */
type PropertyDocument = Extract<CommandInput, { kind: 'estate-import' }>['document']

/** Imports are planned against the whole campaign, secrets included: they fit only the campaign they were made in. */
export const randomImports = [
  ({ journal, shops }, chance) => {
    const path = [{ kind: 'region' as const, name: `Region ${chance.below(3)}` }]
    // The path of a row lists its parents from the outside in. A town lies straight under its
    // region, while a shop has the region and then the city above it, as in Region 1, City 2, Shop
    // 4.
    const city = [...path, { kind: 'city' as const, name: `City ${chance.below(3)}` }]
    const rows = [
      { kind: 'town' as const, name: `Town ${chance.below(5)}`, parentId: null, path },
      { kind: 'shop' as const, name: `Shop ${chance.below(9)}`, parentId: null, path: city },
    ]
    return { kind: 'market-name-import', before: nameImportFingerprint(readMarket(journal.market), shops), rows }
  },
  (table, chance) => ({
    kind: 'estate-import',
    before: propertyImportFingerprint(table),
    document: propertyDocument(),
    owners: { owner: chance.pick(table.purses.filter(({ kind }) => kind === 'character'))?.id },
    locations: {},
  }),
  (table, chance) => {
    // The location is undefined while the market has none, and the stranger is then sent without a
    // place.
    const locationId = chance.pick(readMarket(table.journal.market).locations)?.id
    const goods = { name: 'Map', quantity: 2, unitCopper: 30, notes: '' }
    const npcs = [
      { name: `Stranger ${2 + chance.below(99)}`, description: '', locationId, copper: 0, inventory: [goods] },
    ]
    // The literal types are needed, since a plain string or number wouldn't match the format and
    // version that the command names.
    const document = { format: 'coinreckon.npcs' as const, schemaVersion: 1 as const, npcs }
    return { kind: 'npc-import', before: npcImportFingerprint(table), document }
  },
  ({ journal }, chance) => {
    const { settings } = readTradeEconomy(journal.tradeEconomy)
    // Trade that is off is always switched on. Trade that is on is switched off one time in nine,
    // so that most commands find it running.
    const enabled = !settings.enabled || chance.below(9) > 0
    const mode = chance.pick(tradeModes)
    // Here the old settings themselves are sent as the state before, not a fingerprint. The new
    // ones keep every field but the two drawn above.
    return { kind: 'trade-settings', before: settings, settings: { ...settings, enabled, mode }, reason: 'Trade' }
  },
  ({ journal }, chance) => {
    // With nine ids the same commodity soon comes again, and then with the same contents.
    const id = `import-${chance.below(9)}`
    const goods = {
      id,
      name: id,
      unit: 'sack',
      category: 'provisions' as const,
      baseCopper: 20,
      weight: 10,
      active: true,
    }
    const before = commodityCatalogueFingerprint(readTradeEconomy(journal.tradeEconomy))
    return { kind: 'trade-commodity-import', before, commodities: [goods], reason: 'Harvest' }
  },
] as const satisfies readonly CommandMaker[]

/** A mill with a barn that somebody owns, and one for sale. */
export function propertyDocument(): PropertyDocument {
  // The parts of the document refer to each other by key, so a key can't be renamed in one place
  // alone. The owner's key must also match the one under which the import command above binds a
  // character.
  const shared = { templateKey: 'mill', locationKey: 'coast', condition: 'ready', notes: '' } as const
  const owned = { ...shared, recordKind: 'holding', ownerKey: 'owner' } as const
  // The barn names its own template after the spread, for otherwise it would stay a mill. The
  // listing spreads only the shared fields, as it has a price and no owner.
  return {
    format: 'coinreckon.property-operations',
    schemaVersion: 1,
    status: 'draft',
    currency: 'copper',
    timeUnit: 'campaign-day',
    locations: [{ key: 'coast', kind: 'region', name: 'Coast', parentKey: null }],
    ownerBindings: [{ key: 'owner', kind: 'character', label: 'The miller' }],
    materials: [{ key: 'grain', name: 'Grain', unit: 'sack' }],
    templates: ['mill', 'barn'].map((key) => ({ key, name: key, propertyType: 'workshop', capabilities: [] })),
    properties: [
      { ...owned, key: 'old-mill', name: 'Old mill', valueCopper: 5000 },
      { ...owned, key: 'old-barn', name: 'Barn', valueCopper: 0, templateKey: 'barn', parentPropertyKey: 'old-mill' },
      { ...shared, key: 'new-mill', name: 'New mill', recordKind: 'listing', priceCopper: 900, status: 'available' },
    ],
  }
}
