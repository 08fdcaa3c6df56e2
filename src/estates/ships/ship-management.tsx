import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { ShipFacility } from '#model/records/fleet/ship-facility.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationPathLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { storageLoad } from '#model/rules/estates/property-storage.ts'
import { voyagesAnchorId } from '#shell/links/anchors.ts'
import { WorkFold } from '../operations/work-fold.tsx'
import { ShipVoyagesPanel } from './voyages/ship-voyages-panel.tsx'
import { ShipFacilityForm } from './yard/ship-facility-form.tsx'
import { ShipSettingsForm } from './yard/ship-settings-form.tsx'
import { ShipWorkForm } from './yard/ship-work-form.tsx'

/** What every part of running a ship gets. */
export interface ShipProps {
  holding: Holding
  vessel: Vessel
}

/** A ship, and whoever sails, repairs and pays for it; and the terms of the property's own shipyards. */
export function ShipManagement({ holding }: { holding: Holding }) {
  const isDm = useSeat().role === 'dm'
  const fleet = useLedgerValue(({ journal }) => readFleet(journal.fleet))
  if (!fleet) return null
  const vessel = fleet.vessels.find(({ propertyId }) => propertyId === holding.id)
  const facilities = fleet.facilities.filter(({ propertyId }) => propertyId === holding.id)
  if (!vessel && facilities.length === 0 && !isDm) return null
  return (
    <section className="ship" aria-label={`${holding.name} ship management`}>
      {vessel && <Ship holding={holding} vessel={vessel} />}
      {isDm && (
        <WorkFold icon="Settings" title={vessel ? 'DM ship settings' : 'Configure this property as a ship'}>
          <ShipSettingsForm key={holding.id} holding={holding} before={vessel} />
        </WorkFold>
      )}
      {facilities.map((facility) => (
        <WorkFold key={facility.id} icon="Dock" title={`Shipyard · ${facility.name}`}>
          <OwnShipyard facility={facility} vessels={fleet.vessels} />
          {isDm && <ShipFacilityForm before={facility} />}
        </WorkFold>
      ))}
    </section>
  )
}

function Ship(props: ShipProps) {
  const { holding, vessel } = props
  const place = useLedgerValue(({ journal }) =>
    holding.locationId ? locationPathLabel(readMarket(journal.market), holding.locationId) : 'Underway',
  )
  const load = useLedgerValue((table) => storageLoad(table, holding.id).weight) ?? 0
  return (
    <>
      <header className="operations-head">
        <h4 className="subheading">Ship · {holding.name}</h4>
        <p>
          <strong>{vessel.mode}</strong> · {place} · {load}/{vessel.stats.cargoWeight} lb cargo
        </p>
      </header>
      <WorkFold icon="Work" title="Repairs & ship upgrades">
        <ShipWorkForm {...props} />
      </WorkFold>
      <WorkFold icon="Ship" title="Downtime voyages" anchorId={voyagesAnchorId(holding.id)}>
        <ShipVoyagesPanel {...props} />
      </WorkFold>
    </>
  )
}

function OwnShipyard({ facility, vessels }: { facility: ShipFacility; vessels: readonly Vessel[] }) {
  const { id, slots, maxDimensions, dockCopper, dryCopper, yardCopper } = facility
  const taken = vessels.filter(({ facilityId }) => facilityId === id).length
  return (
    <div className="work-records">
      <p>
        {taken}/{slots} berths · {maxDimensions}
      </p>
      <p>
        Dock {formatCopper(dockCopper)}, dry storage {formatCopper(dryCopper)}, yard {formatCopper(yardCopper)} per day.
        Own ships avoid rental fees; maintenance, wages, materials and labor still apply.
      </p>
    </div>
  )
}
