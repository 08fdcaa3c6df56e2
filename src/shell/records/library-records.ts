/*
 * Gathers all that the library lists for one seat and sorts it into a single order. Campaign and
 * pack records are asked for with any seat and narrow themselves by it, while goods, names,
 * property templates and materials are added for the DM alone. The listers for those four stand at
 * module level, so a source object that is passed again gives the same record object as before.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, periodText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type PropertyOperationsState, readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertyRecipe } from '#model/records/estates/property-recipe.ts'
import type { DeviceRecords } from '#storage/db/device-records.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { libraryRecordKey } from '../links/library-record-href.ts'
import { campaignRecords } from './campaign-records.ts'
import { inRecordOrder, type LibraryRecord } from './library-record.ts'
import { listEntries } from './list-entries.ts'
import { packRecords } from './pack-records.ts'

type LexiconEntry = DeviceRecords['lexicon']

/** All that the library can show a seat, by name. The device's goods and names are the DM's alone. */
export function buildLibraryRecords(
  table: CampaignTable,
  seat: Seat,
  catalog: readonly CatalogItem[] = [],
  lexicon: readonly LexiconEntry[] = [],
): LibraryRecord[] {
  const records = [...campaignRecords(table, seat), ...packRecords(table, seat)]
  // Every role but the DM's leaves here, so a catalog or lexicon passed along with a player's seat
  // has no effect.
  if (seat.role !== 'dm') return records.toSorted(inRecordOrder)
  // Read only after the role check, as players are shown nothing of it.
  const operations = readPropertyOperations(table.journal.propertyOperations)
  return [
    ...records,
    ...goods(catalog),
    ...names(lexicon),
    ...templates(operations),
    ...materials(operations),
  ].toSorted(inRecordOrder)
}

/**
 * An item's entry depends on nothing but the item, so there are no further facts to compare, and
 * it is kept for as long as the item is the same object. As a const below its caller, it also
 * needs the module to have loaded before buildLibraryRecords is called.
 */
const goods = listEntries(
  (catalog: readonly CatalogItem[]) => catalog.map((item) => [item] as const),
  ({ id, name, notes, category, rarity, baseCopper, origin, service }): LibraryRecord => ({
    key: libraryRecordKey('catalog', id),
    name,
    kind: service ? 'Service' : 'Item',
    description: notes,
    fields: [
      ['Category', category],
      ['Rarity', rarity],
      ['Price', formatCopper(baseCopper)],
      ['Source', origin],
    ],
    links: [{ name: 'Manage catalog', href: '/catalog?pane=goods' }],
  }),
)

const names = listEntries(
  (lexicon: readonly LexiconEntry[]) => lexicon.map((entry) => [entry] as const),
  ({ id, name, notes, kind }): LibraryRecord => ({
    key: libraryRecordKey('name', id),
    name,
    kind: 'Name',
    description: notes,
    fields: [['Type', kind]],
    links: [{ name: 'Names & lexicon', href: '/catalog?pane=names' }],
  }),
)

/**
 * Each recipe becomes a field with its name as the label. The search reads values and not labels,
 * so it is the text from workOf that can be found. A template without rental has neither of the
 * two rental fields.
 */
const templates = listEntries(
  (operations: PropertyOperationsState) => operations.templates.map((template) => [template] as const),
  ({ key, name, capabilities, propertyType, rental, recipes = [] }): LibraryRecord => ({
    key: libraryRecordKey('template', key),
    name,
    kind: 'Property template',
    description: capabilities.join(', '),
    fields: [
      ['Property type', propertyType],
      ...(rental
        ? ([
            ['Rental income', `${formatCopper(rental.incomeCopper)} every ${periodText(rental.periodDays)}`],
            ['Upkeep', formatCopper(rental.upkeepCopper)],
          ] as const)
        : []),
      ...recipes.map((recipe) => [recipe.name, workOf(recipe)] as const),
    ],
    links: [{ name: 'Manage property templates', href: '/features/properties#estate-workshop' }],
  }),
)

/**
 * The cost is printed as it stands and not multiplied by the days: 3 days and 200 copper give the
 * text for 200.
 */
function workOf({ laborDays, laborCostCopper, requirement = '' }: PropertyRecipe): string {
  return `${countOf(laborDays, 'labor day')}; ${formatCopper(laborCostCopper)}; ${requirement}`
}

const materials = listEntries(
  (operations: PropertyOperationsState) => operations.materials.map((material) => [material] as const),
  ({ key, name, unit }): LibraryRecord => ({
    key: libraryRecordKey('material', key),
    name,
    kind: 'Material',
    description: '',
    fields: [['Unit', unit]],
    links: [{ name: 'Property materials', href: '/features/properties#estate-workshop' }],
  }),
)
