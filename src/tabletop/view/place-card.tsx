/*
 * Shows a side panel for the records pressed on the map, with each one's kind, description and
 * link. Links come from a lookup built for the table and this seat, so a record without an entry
 * there is still listed, but can't be opened from here.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { recordReferenceKey } from '#model/records/world/record-reference.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { recordHrefs } from '#shell/palette/record-entries.ts'
import type { Seat } from '#storage/device/seat.ts'
import { SidePanel } from '../frame/side-panel.tsx'

interface PlaceCardProps {
  records: readonly MapPlaceRecord[]
  table: CampaignTable
  seat: Seat
  onClose: () => void
}

/** What somebody pressed on the map, with the way to its own screen. */
export function PlaceCard({ records, table, seat, onClose }: PlaceCardProps) {
  const hrefs = recordHrefs(table, seat)
  const [only] = records
  // A single record lends the panel its label, so the list below leaves that label out; three
  // records give "3 records here" and each shows its own.
  const title = records.length === 1 && only ? only.label : `${records.length} records here`
  return (
    <SidePanel id="map-place" title={title} closeLabel="Close place" onClose={onClose}>
      <ul className="map-place-records">
        {records.map(({ id, kind, label, description, reference }) => {
          // Stays undefined without a reference or a matching entry, which drops the link.
          const href = reference && hrefs.get(recordReferenceKey(reference))
          return (
            <li key={`${kind}:${id}`}>
              <span className="caps hint">{kind}</span>
              {records.length > 1 && <strong>{label}</strong>}
              {description && <p className="say">{description}</p>}
              {href && (
                <AppLink href={href} className="link">
                  Open {label} <span className="arrow">→</span>
                </AppLink>
              )}
            </li>
          )
        })}
      </ul>
    </SidePanel>
  )
}
