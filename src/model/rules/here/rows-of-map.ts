/*
 * Turns the pins of a map into rows that promise what a visit there would bring. Each pin is named
 * from its record, given its words by kind, and dropped if the viewer may not see it.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { RecordReference } from '../../records/world/record-reference.ts'
import { mapRecordName } from '../maps/placed-records.ts'
import type { PlaceServiceRow, PlaceViewer } from './place-service-row.ts'

/** What a pin promises to whoever goes there. The others are only read. */
const pinWords: Readonly<Partial<Record<RecordReference['kind'], readonly [kind: string, action: string]>>> = {
  shop: ['Shop', 'Visit to shop'],
  npc: ['Person', 'Visit to talk'],
  character: ['Person', 'Visit to talk'],
  property: ['Property', 'Visit to open'],
  listing: ['For sale', 'Visit to view'],
  exchange: ['Trade', 'Visit to trade'],
  facility: ['Dock', 'Visit to use'],
  location: ['Place', 'Visit'],
}

/** The pins of a map that shows another place than the party's. */
export function rowsOfMap(table: CampaignTable, { connected }: MapRecord, { role }: PlaceViewer): PlaceServiceRow[] {
  const { offices } = readPropertyOperations(table.journal.propertyOperations).postal
  const pins = connected?.placements ?? []
  return pins.flatMap(({ record: reference, label: ownLabel, visibility }): PlaceServiceRow[] => {
    const name = mapRecordName(table, reference)
    // The pin's own label wins, and an empty one gives way to the record's name.
    const label = ownLabel || name
    const words = pinWords[reference.kind]
    // The name is required even where a label exists, so a pin to a record that is gone yields no
    // row, for the DM either.
    if (!words || name === undefined || !label || (role !== 'dm' && visibility !== 'party')) return []
    // Offices are matched by shop id, so the same shop pin reads "Post office" and "Visit to send"
    // once an office refers to it.
    const isPostOffice = reference.kind === 'shop' && offices.some(({ shopId }) => shopId === reference.id)
    const [kind, action] = isPostOffice ? ['Post office', 'Visit to send'] : words
    return [{ reference, label, kind, action, dmOnly: visibility === 'dm' }]
  })
}
