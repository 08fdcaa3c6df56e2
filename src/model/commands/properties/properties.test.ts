/*
 * Runs market, material, property and import commands through `applyCommand` and checks the table
 * that comes back or the sentence of the refusal. Several tests feed one result into the next
 * command, so the second step meets what the first one stored. The shared command objects are
 * accepted as they stand, and a failing case spreads its wrong fields over them. `toThrow` looks
 * for a part of the message, so the beginning of a sentence is enough.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import { emptyFleet, type FleetState } from '../../records/fleet/fleet-state.ts'
import type { Listing } from '../../records/trade/listing.ts'
import { propertyImportFingerprint } from '../../rules/estates/property-import-fingerprint.ts'
import { propertiesOf } from '../../rules/estates/storage-access.ts'
import { campaign, dm, holding, player, purse } from '../../testing/campaign.ts'
import { propertyDocument } from '../../testing/random/import-commands.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

const farm: Listing = { id: 'farm', name: 'Farm', kind: 'property' as const, copper: 900, quantity: 1, notes: '' }

describe('an offer on the market', () => {
  // `listingId` stays 'farm' whatever the two records say, which lets a case below send an `after`
  // with another id.
  const edit = (before: Listing | null, after: Listing | null) =>
    ({
      id: 'c',
      kind: 'listing-edit',
      listingId: 'farm',
      before,
      after,
    }) satisfies CommandInput

  test('is made, changed and taken back', () => {
    const made = applyCommand(campaign(), dm, edit(null, farm))
    expect(made.listings).toEqual([farm])
    // `before` has to be the farm as the first command stored it; null would no longer match.
    const gone = applyCommand(made, dm, { ...edit(farm, null), id: 'd' })
    expect(gone.listings).toEqual([])
    expect(gone.journal.events.map(({ summary }) => summary)).toEqual(['Listing saved: Farm', 'Listing removed: Farm'])
  })

  // The first case claims that there was no listing, though the table holds the farm. The other
  // two name the right `before`, so they get as far as the check of id and kind: 'barn' isn't the
  // `listingId`, and 'item' isn't the stored 'property'.
  test.each([
    [edit(null, { ...farm, name: 'Barn' }), 'This listing changed elsewhere.'],
    [edit(farm, { ...farm, id: 'barn' }), 'Listing identity and kind cannot change.'],
    [edit(farm, { ...farm, kind: 'item' as const }), 'Listing identity and kind cannot change.'],
  ])('stays as it is (%#)', (command, sentence) => {
    expect(() => applyCommand(campaign({ listings: [farm] }), dm, command)).toThrow(sentence)
  })
})

// 'steel' counts only because the campaign's property operations list it; the 'gold' case further
// down isn't listed and is refused.
test('an item counts as a material that the campaign knows', () => {
  const operations = { ...emptyPropertyOperations(), materials: [{ key: 'steel', name: 'Steel', unit: 'bar' }] }
  const table = campaign({ holdings: [holding()], journal: { propertyOperations: operations } })
  const named = {
    id: 'c',
    kind: 'estate-material',
    holdingId: 'rope',
    materialKey: 'steel',
    weight: 2,
  } satisfies CommandInput
  const steel = applyCommand(table, dm, named)
  expect(steel.holdings[0]).toMatchObject({ materialKey: 'steel', weight: 2, quantity: 1 })
  // Without a `materialKey` the command takes the material away again. The result is compared with
  // the holding from before steel was named, so a key left behind would fail the test.
  const weighed = applyCommand(steel, dm, { id: 'd', kind: 'estate-material', holdingId: 'rope', weight: 3 })
  expect(weighed.holdings[0]).toEqual({ ...table.holdings[0], weight: 3 })
  // An unknown material and an unknown holding get the same sentence. Both start from `table`, not
  // from the results above.
  for (const wrong of [{ materialKey: 'gold' }, { holdingId: 'gone' }])
    expect(() => applyCommand(table, dm, { ...named, ...wrong })).toThrow('Choose an existing item and material')
  expect(() => applyCommand(table, player('ana'), named)).toThrow('Only the DM can approve')
})

describe('a property', () => {
  const mill = holding({ id: 'mill', name: 'Mill', kind: 'property' as const })
  // `before` repeats the mill's present name and notes. It fits until the first rename, and the
  // last expectation of the next test relies on its being out of date by then.
  const details = { id: 'c', kind: 'property-details' as const, holdingId: 'mill', before: { name: 'Mill', notes: '' } }
  const profile = {
    id: 'c',
    kind: 'property-profile',
    holdingId: 'mill',
    before: { locationId: null, property: null },
    locationId: null,
    property: { type: 'workshop' },
  } satisfies CommandInput
  const table = campaign({ holdings: [mill] })

  test('is named by its owner and described by the DM', () => {
    const plan = {
      kind: 'property-plan',
      holdingId: 'mill',
      income: 9,
      upkeep: 2,
      periodDays: 7,
      active: true,
    } as const
    // The plan comes first because it gives the mill its two finance rules, one for revenue and
    // one for upkeep. Only then can the rename be seen to reach their names too.
    const run = applyCommand(table, dm, { id: 'plan', ...plan })
    // The spaces around the name are there to be trimmed: ' Old mill ' is stored as 'Old mill'.
    const named = applyCommand(run, player('ana'), { ...details, name: ' Old mill ', notes: 'Leaks' })
    expect(named.journal.finance?.rules.map(({ name }) => name)).toEqual(['Old mill: revenue', 'Old mill: upkeep'])
    expect(named.holdings[0]).toMatchObject({ name: 'Old mill', notes: 'Leaks' })
    expect(applyCommand(table, dm, profile).holdings[0]?.property).toEqual({ type: 'workshop' })
    // Ana owns the mill and may rename it, but its location and features are the DM's alone.
    expect(() => applyCommand(table, player('ana'), profile)).toThrow('Only the DM')
    // Ben isn't told that the mill belongs to somebody else. For him it reads as if there were no
    // such property.
    expect(() => applyCommand(table, player('ben'), { ...details, name: 'Mine', notes: '' })).toThrow(
      'Property no longer exists.',
    )
    expect(() => applyCommand(named, dm, { ...details, name: 'X', notes: '' })).toThrow('Property details changed.')
  })

  // Each hindrance ties something to the mill by `propertyId`: a vessel in the first fleet, a yard
  // in the second. The mill itself has no location, so 'x' is a move while the null in `profile`
  // is none.
  test('that floats, or has a dock, isn’t carried elsewhere by hand', () => {
    const berth = { mode: 'docked', facilityId: null, arrearsCopper: 0, expenseRemainder: 0 } as const
    const vessel = { ...defaultShipConfig(), ...berth, installed: [], propertyId: 'mill', dmNotes: '' }
    const terms = { slots: 1, maxLengthFeet: 90, maxDimensions: '', dockCopper: 0, dryCopper: 0, yardCopper: 0 }
    const works = { repair: true, upgrades: true, public: true, accessPurseIds: [] }
    const yard = { ...terms, ...works, id: 'yard', name: 'Yard', propertyId: 'mill', locationId: 'coast' }
    const hindrances: [FleetState, string][] = [
      [{ ...emptyFleet(), vessels: [vessel] }, 'Use ship travel'],
      [{ ...emptyFleet(), facilities: [yard] }, "A dock or shipyard needs its property's current location."],
    ]
    for (const [fleet, sentence] of hindrances) {
      const ashore = campaign({ holdings: [mill], journal: { fleet } })
      expect(() => applyCommand(ashore, dm, { ...profile, locationId: 'x' })).toThrow(sentence)
      // The same fleet doesn't stand in the way when the location stays null, so features can
      // still be edited.
      expect(applyCommand(ashore, dm, profile).holdings[0]?.property).toEqual({ type: 'workshop' })
    }
  })
})

describe('a file of properties', () => {
  const document = propertyDocument()
  // `fields` replaces top-level parts of the document, while `choices` replaces parts of the
  // command, such as its id, owners or fingerprint. The fingerprint is taken from the very table
  // the command is applied to, so it fits unless a test overrides it.
  const bring = (table: CampaignTable, fields: object = {}, choices: object = {}) =>
    applyCommand(table, dm, {
      id: 'c',
      kind: 'estate-import',
      before: propertyImportFingerprint(table),
      document: { ...document, ...fields },
      owners: { owner: 'ana' },
      locations: {},
      ...choices,
    })

  test('adds what it tells of, and sets nothing going', () => {
    const after = bring(campaign(), { postalDefaults: { feeCopper: 7, deliveryDays: 3 } })
    // Ids are built from the command's id, here 'c', which is why a second import below goes by
    // 'd'. An array in `toMatchObject` must also have the same length, so exactly one holding came
    // in.
    expect(after.holdings).toMatchObject([{ id: 'c-property-0', name: 'Old mill', purseId: 'ana', unitCopper: 5000 }])
    expect(after.listings).toMatchObject([{ id: 'c-property-1', copper: 900, estateTemplateKey: 'mill' }])
    expect(after.journal.market?.locations).toMatchObject([{ id: 'c-place-0', name: 'Coast' }])
    // The barn is a building attached to the mill. It appears as a completed template of the
    // mill's site, not as a holding of its own, and the site starts out disabled.
    expect(after.journal.propertyOperations).toMatchObject({
      sites: [{ propertyId: 'c-property-0', enabled: false, completedTemplates: ['barn'] }],
      postal: { feeCopper: 7, deliveryDays: 3, offices: [] },
    })
    // The mill is worth 5000 copper, yet nobody's purse pays for it.
    expect(after.purses).toEqual(campaign().purses)
  })

  test('gives the party’s fund what everybody of the party finds', () => {
    // The file's owner is bound as a party and mapped to the fund instead of a character. Ana, who
    // doesn't hold the mill herself, must still find it among her properties.
    const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party' })
    const ownerBindings = [{ key: 'owner', kind: 'party', label: 'The party' }]
    const after = bring(campaign({ purses: [purse(), fund] }), { ownerBindings }, { owners: { owner: 'fund' } })
    expect(propertiesOf(after, player('ana'))).toMatchObject([{ name: 'Old mill' }])
  })

  // In file order these are old-mill, which has an owner, old-barn, which is attached to it, and
  // new-mill, which is for sale.
  const [mill, barn, sale] = document.properties
  // Each row breaks one rule of the file: a template that is referred to but absent, a key used
  // twice, a price on an owned property, an owner on one for sale, a value on an attached
  // building, a building that is its own parent, and a place whose kind doesn't fit the hierarchy.
  test.each([
    [{ templates: [] }, 'Missing template or location for old-mill.'],
    [{ properties: [mill, mill] }, 'Duplicate keys in properties.'],
    [{ properties: [{ ...mill, priceCopper: 5 }] }, 'Invalid holding fields for old-mill.'],
    [{ properties: [{ ...sale, ownerKey: 'owner' }] }, 'Invalid listing fields for new-mill.'],
    [{ properties: [mill, { ...barn, valueCopper: 1 }] }, 'Attached building old-barn must have zero'],
    [{ properties: [{ ...barn, parentPropertyKey: 'old-barn' }] }, 'Invalid property parent chain for old-barn.'],
    [{ locations: [{ ...document.locations[0], kind: 'area' }] }, 'Invalid hierarchy for coast.'],
  ])('with a fault is refused (%#)', (fields, sentence) => {
    expect(() => bring(campaign(), fields)).toThrow(sentence)
  })

  test('replaces nothing, and fits only the campaign that was reviewed', () => {
    const once = bring(campaign())
    // The table knows 'grain' by now under a different definition, and an import may not overwrite
    // it.
    const materials = [{ key: 'grain', name: 'Grain', unit: 'bushel' }]
    expect(() => bring(once, { materials }, { id: 'd' })).toThrow(
      'Material key “grain” already has another definition.',
    )
    // The same file fits a second time. Definitions that are already there aren't added again, so
    // two templates remain two.
    expect(bring(once, {}, { id: 'd' }).journal.propertyOperations?.templates).toHaveLength(2)
    // From here each call overrides one choice: a fingerprint that isn't this table's, an owner
    // without a character, and a place mapped to a location the campaign doesn't have.
    expect(() => bring(once, {}, { before: '' })).toThrow('The campaign changed.')
    expect(() => bring(once, {}, { owners: {} })).toThrow('Map “The miller” to an existing character account.')
    expect(() => bring(once, {}, { locations: { coast: 'nowhere' } })).toThrow('Review the location mapping for Coast.')
  })
})
