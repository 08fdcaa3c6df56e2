import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { ShipFacility } from '#model/records/fleet/ship-facility.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { storageLoad } from '#model/rules/estates/property-storage.ts'
import { voyagesAnchorId } from '#shell/links/anchors.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { WorkFold } from '../operations/work-fold.tsx'
import { useStoredDraft } from '../use-stored-draft.ts'
import { ShipBerthForm } from './ship-berth-form.tsx'
import { ShipCrewPanel } from './ship-crew-panel.tsx'
import { ShipExpenses } from './ship-expenses.tsx'
import { ShipOverrideForms } from './ship-override-forms.tsx'
import { ShipStatBlock } from './ship-stat-block.tsx'
import { ShipVoyagesPanel } from './voyages/ship-voyages-panel.tsx'
import { ShipFacilityForm } from './yard/ship-facility-form.tsx'
import { ShipSettingsForm } from './yard/ship-settings-form.tsx'
import { ShipWorkForm } from './yard/ship-work-form.tsx'
import './ships.css'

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
  const isDm = useSeat().role === 'dm'
  const place = useLedgerValue(({ journal }) =>
    holding.locationId ? locationLabel(readMarket(journal.market), holding.locationId) : 'Underway',
  )
  const load = useLedgerValue((table) => storageLoad(table, holding.id).weight) ?? 0
  return (
    <>
      <header className="operations-head">
        <h4 className="subheading">Ship · {holding.name}</h4>
        <p>
          <strong>{vessel.mode}</strong> · {place} · {load.toLocaleString()}/{vessel.stats.cargoWeight.toLocaleString()}{' '}
          lb cargo
        </p>
      </header>
      <div className="ship-intro">
        <p className="small hint">
          Use property Storage to load trade goods, Staff & managers to hire sailors or an authorized captain, and
          property details to rename the ship. Cargo retains its owner.
        </p>
        <ShipNameForm holding={holding} />
      </div>
      <WorkFold icon="Stat block" title="Ship stat block" hint={`${vessel.stats.vesselType} · ${vessel.stats.size}`}>
        <ShipStatBlock vessel={vessel} />
      </WorkFold>
      <WorkFold icon="users" title="Crew & passengers">
        <ShipCrewPanel {...props} />
      </WorkFold>
      <WorkFold icon="Berth" title="Docks, dry storage & shipyards">
        <ShipBerthForm {...props} />
      </WorkFold>
      <WorkFold icon="Work" title="Repairs & ship upgrades">
        <ShipWorkForm {...props} />
      </WorkFold>
      <WorkFold icon="Voyage" title="Downtime voyages" anchorId={voyagesAnchorId(holding.id)}>
        <ShipVoyagesPanel {...props} />
      </WorkFold>
      <WorkFold icon="Treasury" title="Ship expenses">
        <ShipExpenses {...props} />
      </WorkFold>
      {isDm && (
        <WorkFold icon="Damage" title="DM damage & teleport overrides">
          <ShipOverrideForms key={holding.id} {...props} />
        </WorkFold>
      )}
    </>
  )
}

function ShipNameForm({ holding: { id, name } }: { holding: Holding }) {
  const edit = useStoredDraft({ name }, name)
  return (
    <PropertyCommandForm
      title="Name your ship"
      look="line"
      variant="secondary"
      draft={edit}
      command={() => ({ kind: 'ship-name', propertyId: id, before: edit.source, name: edit.draft.name })}
    >
      <FormField label="Ship name">
        <TextInput
          required
          maxLength={160}
          value={edit.draft.name}
          onChange={({ currentTarget }) => edit.change({ name: currentTarget.value })}
        />
      </FormField>
    </PropertyCommandForm>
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
