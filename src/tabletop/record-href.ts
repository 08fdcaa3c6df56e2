/*
 * Turns a map record's reference into a link to the library, or into undefined where there is none
 * to give. A ship's id counts as a reference to a property, but only when `reference` itself is
 * undefined.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { recordAccessible } from '#model/rules/maps/record-access.ts'
import { libraryRecordHref } from '#shell/links/library-record-href.ts'
import type { Seat } from '#storage/device/seat.ts'

/** Where the library tells of a record on the map, if it does so to this seat. */
export function recordHref(
  table: CampaignTable,
  {
    shipId,
    reference = shipId === undefined ? undefined : { kind: 'property', id: shipId },
  }: Pick<MapPlaceRecord, 'shipId' | 'reference'>,
  seat: Seat,
): string | undefined {
  // Checked before any link is built, so a seat without access gets no address that would reveal
  // the record's id.
  if (!reference || !recordAccessible(table, reference, seat)) return undefined
  const { kind, id } = reference
  switch (kind) {
    case 'location':
    case 'npc':
    case 'character':
    case 'shop':
    case 'property':
      return libraryRecordHref(kind, id)
    default:
      return undefined
  }
}
