/*
 * Makes library records out of the entries of imported resource packs, for the DM's seat. Each
 * pack in the journal becomes a sorted list, one record per entry, with fields that every entry
 * has and some that depend on its kind. The list is remembered by pack, so a record may draw on
 * nothing but the pack itself; anything taken from the seat or table would go stale.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ResourcePack, ResourcePackEntry } from '#model/records/library/resource-pack.ts'
import { creatureEntryWarnings } from '#model/rules/resource-packs/preview-resource-pack.ts'
import type { Seat } from '#storage/device/seat.ts'
import { libraryRecordHref, libraryRecordKey } from '../links/library-record-href.ts'
import { inRecordOrder, type LibraryRecord, type RecordField } from './library-record.ts'

/** What the DM imported out of books, pack by pack. */
export function packRecords({ journal }: CampaignTable, { role }: Seat): LibraryRecord[] {
  // A campaign without a resource library gives an empty list, just as any other role does.
  return role === 'dm' ? (journal.resourceLibrary?.packs.flatMap(recordsOf) ?? []) : []
}

/** Packs never change, and have most of the records: in order already, they cost the sorting of all next to nothing. */
const recordsOf = remembered((pack: ResourcePack): readonly LibraryRecord[] => {
  // Lets a related id be turned into a name without a search through the pack for each link.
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
  // A set, because the parent may be among the related ids already and would be linked twice. It
  // is also a copy, so adding the parent leaves the entry's own list alone.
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
      // An id that this pack doesn't have gives no link, since there would be no name to show.
      const other = entries.get(id)
      return other ? [{ name: other.name, href: libraryRecordHref('resource', pack.id, pack.revision, id) }] : []
    }),
  }
}

const statLabels = { ac: 'AC', hp: 'HP', cr: 'CR', xp: 'XP', initiativeBonus: 'Initiative bonus' } as const

function fieldsOfKind(entry: ResourcePackEntry): RecordField[] {
  switch (entry.kind) {
    case 'creature':
      // Only a missing stat reads as unknown; 0 is a value and shows as "0". The order of
      // statLabels is the order of the fields.
      return Object.entries(statLabels).map(([stat, label]) => [
        label,
        String(entry.stats[stat as keyof typeof statLabels] ?? 'Unknown — source review required'),
      ])
    case 'item':
      // A price of 0 is a known price too; only null is unknown.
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
