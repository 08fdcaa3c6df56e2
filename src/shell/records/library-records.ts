import { formatCopper } from '#model/base/money/money-text.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type PropertyOperationsState, readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertyRecipe } from '#model/records/estates/property-recipe.ts'
import type { ResourcePack, ResourcePackEntry } from '#model/records/library/resource-pack.ts'
import { creatureEntryWarnings } from '#model/rules/resource-packs/preview-resource-pack.ts'
import type { DeviceRecords } from '#storage/db/device-records.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { libraryRecordHref, libraryRecordKey } from '../links/library-record-href.ts'
import { campaignRecords } from './campaign-records.ts'
import { inRecordOrder, type LibraryRecord, type RecordField } from './library-record.ts'
import { listEntries } from './list-entries.ts'

type LexiconEntry = DeviceRecords['lexicon']

/** All that the library can show a seat, by name. The device's goods and names are the DM's alone. */
export function buildLibraryRecords(
  table: CampaignTable,
  seat: Seat,
  catalog: readonly CatalogItem[] = [],
  lexicon: readonly LexiconEntry[] = [],
): LibraryRecord[] {
  const records = campaignRecords(table, seat)
  if (seat.role !== 'dm') return records.toSorted(inRecordOrder)
  const { resourceLibrary, propertyOperations } = table.journal
  const operations = readPropertyOperations(propertyOperations)
  return [
    ...records,
    ...(resourceLibrary?.packs.flatMap(packRecords) ?? []),
    ...goods(catalog),
    ...names(lexicon),
    ...templates(operations),
    ...materials(operations),
  ].toSorted(inRecordOrder)
}

/** Packs never change, and have most of the records: in order already, they cost the sorting of all next to nothing. */
const packRecords = remembered((pack: ResourcePack): readonly LibraryRecord[] => {
  const entries = new Map(pack.entries.map((entry) => [entry.id, entry]))
  return pack.entries.map((entry) => packRecord(pack, entry, entries)).toSorted(inRecordOrder)
})

function packRecord(
  pack: ResourcePack,
  entry: ResourcePackEntry,
  entries: ReadonlyMap<string, ResourcePackEntry>,
): LibraryRecord {
  const sources = entry.sources.map(
    ({ book, pdfPage, printedPage }) => `${book}, PDF p. ${pdfPage}${printedPage ? ` (printed ${printedPage})` : ''}`,
  )
  const related = new Set(entry.relatedIds)
  if ('parentId' in entry && entry.parentId) related.add(entry.parentId)
  return {
    key: libraryRecordKey('resource', pack.id, pack.revision, entry.id),
    name: entry.name,
    kind: entry.kind === 'creature' ? 'Monster' : `Source ${entry.kind}`,
    description: entry.text,
    fields: [
      ['Resource pack', `${pack.title} · ${pack.revision}`],
      ['Sources', sources.join('; ')],
      ['Attribution', pack.attribution],
      ...(entry.tags.length > 0 ? [['Tags', entry.tags.join(', ')] as const] : []),
      ...fieldsOfKind(entry),
    ],
    warnings: [...entry.warnings, ...creatureEntryWarnings(entry)],
    links: [...related].flatMap((id) => {
      const other = entries.get(id)
      return other ? [{ name: other.name, href: libraryRecordHref('resource', pack.id, pack.revision, id) }] : []
    }),
  }
}

const statLabels = { ac: 'AC', hp: 'HP', cr: 'CR', xp: 'XP', initiativeBonus: 'Initiative bonus' } as const

function fieldsOfKind(entry: ResourcePackEntry): RecordField[] {
  switch (entry.kind) {
    case 'creature':
      return Object.entries(statLabels).map(([stat, label]) => [
        label,
        String(entry.stats[stat as keyof typeof statLabels] ?? 'Unknown — source review required'),
      ])
    case 'item':
      return [
        ['Category', entry.category],
        ['Rarity', entry.rarity],
        [
          'Reference price',
          entry.baseCopper === null ? 'Unknown — DM review required' : formatCopper(entry.baseCopper),
        ],
      ]
    case 'location':
      return [['Location type', entry.locationKind]]
    default:
      return []
  }
}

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
            ['Rental income', `${formatCopper(rental.incomeCopper)} every ${rental.periodDays} days`],
            ['Upkeep', formatCopper(rental.upkeepCopper)],
          ] as const)
        : []),
      ...recipes.map((recipe) => [recipe.name, workOf(recipe)] as const),
    ],
    links: [{ name: 'Manage property templates', href: '/features/properties' }],
  }),
)

function workOf({ laborDays, laborCostCopper, requirement = '' }: PropertyRecipe): string {
  return `${laborDays} labor days; ${formatCopper(laborCostCopper)}; ${requirement}`
}

const materials = listEntries(
  (operations: PropertyOperationsState) => operations.materials.map((material) => [material] as const),
  ({ key, name, unit }): LibraryRecord => ({
    key: libraryRecordKey('material', key),
    name,
    kind: 'Material',
    description: '',
    fields: [['Unit', unit]],
    links: [{ name: 'Property materials', href: '/features/properties' }],
  }),
)
