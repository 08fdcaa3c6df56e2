/*
 * Builds the list of parts that a property offers for its ship and its shipyards, each with a
 * short state and the form or panel behind it. useShipParts reads holdings and fleet from the
 * ledger together, picks out what belongs to the given holding, and works out damage, daily cost
 * and the open voyage from that one reading. Ship panels then receive the same holding and vessel.
 * The role of the seat decides whether the DM forms are included. Without ledger data the list is
 * empty, and without a vessel only the yards remain.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { ShipFacility } from '#model/records/fleet/ship-facility.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import { isOpenVoyage } from '#model/records/fleet/voyage.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { berthFee } from '#model/rules/fleet/berth-fee.ts'
import { voyagesAnchorId } from '#shell/links/anchors.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { TextField } from '#ui/controls/text-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import type { PropertyPart } from '../operations/property-parts.tsx'
import { ShipBerthForm } from './ship-berth-form.tsx'
import { ShipCrewPanel } from './ship-crew-panel.tsx'
import { ShipExpenses } from './ship-expenses.tsx'
import { ShipOverrideForms } from './ship-override-forms.tsx'
import { ShipStatBlock } from './ship-stat-block.tsx'
import { ShipVoyagesPanel } from './voyages/ship-voyages-panel.tsx'
import { voyageDay } from './voyages/voyage-days.ts'
import { ShipFacilityForm } from './yard/ship-facility-form.tsx'
import { ShipSettingsForm } from './yard/ship-settings-form.tsx'
import { ShipWorkForm } from './yard/ship-work-form.tsx'
import './ships.css'

const berths: Record<Vessel['mode'], string> = {
  docked: 'launched',
  sailing: 'at sea',
  'dry-storage': 'dry storage',
  shipyard: 'in a yard',
}

/**
 * Names the vessel field that holds the daily cost in each mode. Dry storage and a shipyard share
 * storedCopper. The const assertion keeps the field names literal, so that indexing a vessel with
 * them stays typed.
 */
const dailyCosts = {
  docked: 'dockedCopper',
  sailing: 'sailingCopper',
  'dry-storage': 'storedCopper',
  shipyard: 'storedCopper',
} as const

/** What there is to do on a ship, and the terms of the property's own shipyards. */
export function useShipParts(holding: Holding): PropertyPart[] {
  const isDm = useSeat().role === 'dm'
  // Both hooks run before the early returns below, because React needs the same hooks in the same
  // order on every render.
  const shown = useLedgerValue(({ holdings, journal }) => ({ holdings, fleet: readFleet(journal.fleet) }))
  if (!shown) return []
  const { holdings, fleet } = shown
  // Shared test for vessels, facilities, voyages and people aboard. A record whose propertyId is
  // null matches no holding.
  const isHere = ({ propertyId }: { propertyId: string | null }) => propertyId === holding.id
  const vessel = fleet.vessels.find(isHere)
  // A holding may have several yards, so each part carries the facility id in its own id. The
  // state counts the vessels berthed there, whichever property they belong to: two vessels in a
  // yard of three slots give 2 out of 3.
  const yards = fleet.facilities.filter(isHere).map((facility): PropertyPart => ({
    id: `yard ${facility.id}`,
    icon: 'Dock',
    name: `Shipyard · ${facility.name}`,
    short: 'Shipyard',
    state: `${fleet.vessels.filter(({ facilityId }) => facilityId === facility.id).length}/${countOf(facility.slots, 'berth')}`,
    content: (
      <>
        <OwnShipyard facility={facility} vessels={fleet.vessels} />
        {isDm && <ShipFacilityForm before={facility} />}
      </>
    ),
  }))
  // A property can have yards without being a ship; everything below needs the vessel.
  if (!vessel) return yards
  const props = { holding, vessel }
  const { stats, mode, arrearsCopper } = vessel
  // Sorts by the share of hit points left, not by their number: 30/100 comes before 20/40, since
  // 0.3 is less than 0.5. toSorted works on a copy, so the ledger's own array keeps its order.
  // With no components this is undefined.
  const worst = stats.components.toSorted((a, b) => a.hp / a.maxHp - b.hp / b.maxHp)[0]
  const berth = fleet.facilities.find(({ id }) => id === vessel.facilityId)
  const fee = berthFee(berth, { mode, ship: holding, findProperty: (id) => findById(holdings, id) })
  // What one day costs in the present mode: the vessel's own rate plus the fee of its berth, so
  // 200 and 50 copper give 250. The expenses part shows it only while nothing is owed, because
  // arrears come first.
  const rate = vessel[dailyCosts[mode]] + fee
  // Checking the worst component is enough: if the one with the lowest share is whole, so are the
  // others. Below half its hit points the repairs part also turns to the loss tone.
  const isDamaged = worst !== undefined && worst.hp < worst.maxHp
  const voyage = fleet.voyages.find((one) => isHere(one) && isOpenVoyage(one))
  // The DM entries evaluate to false for other seats, hence the type; they are filtered out on
  // return.
  const parts: (PropertyPart | false)[] = [
    {
      id: 'stats',
      icon: 'Stat block',
      name: 'Ship stat block',
      short: 'stat block',
      state: stats.size,
      told: `${stats.vesselType} · ${stats.size}`,
      content: (
        <>
          <ShipStatBlock vessel={vessel} />
          <div className="ship-intro work-wide">
            <p className="small hint">
              Use property Storage to load trade goods, Staff & managers to hire sailors or an authorized captain, and
              property details to rename the ship. Cargo retains its owner.
            </p>
            <ShipNameForm holding={holding} />
          </div>
        </>
      ),
    },
    {
      id: 'crew',
      icon: 'users',
      name: 'Crew & passengers',
      short: 'Crew',
      state: `${fleet.aboard.filter(isHere).length} aboard`,
      content: <ShipCrewPanel {...props} />,
    },
    {
      id: 'docks',
      icon: 'Berth',
      name: 'Docks, dry storage & shipyards',
      short: 'Docks',
      state: berths[mode],
      content: <ShipBerthForm {...props} />,
    },
    {
      id: 'repairs',
      icon: 'Work',
      name: 'Repairs & ship upgrades',
      short: 'Repairs',
      state: isDamaged ? `${worst.name.toLowerCase()} ${worst.hp}/${worst.maxHp}` : 'sound',
      tone: isDamaged && worst.hp < worst.maxHp / 2 ? 'loss' : undefined,
      content: <ShipWorkForm {...props} />,
    },
    {
      id: 'voyages',
      icon: 'Voyage',
      name: 'Downtime voyages',
      short: 'voyages',
      state: voyage ? (voyage.status === 'active' ? voyageDay(voyage) : voyage.status) : 'none',
      tone: voyage?.status === 'blocked' ? 'loss' : undefined,
      anchorId: voyagesAnchorId(holding.id),
      content: <ShipVoyagesPanel {...props} />,
    },
    {
      id: 'expenses',
      icon: 'Treasury',
      name: 'Ship expenses',
      short: 'expenses',
      state:
        arrearsCopper > 0 ? `owes ${formatCopper(arrearsCopper)}` : rate > 0 ? `${formatCopper(rate)} a day` : 'none',
      tone: arrearsCopper > 0 ? 'loss' : undefined,
      content: <ShipExpenses {...props} />,
    },
    isDm && {
      id: 'damage',
      icon: 'Damage',
      name: 'DM damage & teleport overrides',
      short: 'damage',
      state: '& teleport',
      told: '',
      content: <ShipOverrideForms key={holding.id} {...props} />,
    },
    isDm && {
      id: 'settings',
      icon: 'Settings',
      name: 'DM ship settings',
      short: 'ship',
      state: 'settings',
      told: '',
      content: <ShipSettingsForm key={holding.id} holding={holding} before={vessel} />,
    },
  ]
  // The ship's own parts come first and the yards last. The filter also narrows the type back to
  // PropertyPart.
  return [...parts.filter((part) => part !== false), ...yards]
}

function ShipNameForm({ holding: { id, name } }: { holding: Holding }) {
  // The ship's id in the form key keeps the drafts of different ships apart. The command sends the
  // draft's base name as before, next to the new name.
  const edit = useDraft({ form: `ship-name/${id}`, subject: 'property operation', stored: { name } })
  return (
    <PropertyCommandForm
      title="Name your ship"
      look="line"
      variant="secondary"
      edit={edit}
      command={() => ({ kind: 'ship-name', propertyId: id, before: edit.base.name, name: edit.draft.name })}
    >
      <TextField label="Ship name" required maxLength={160} {...edit.field('name')} />
    </PropertyCommandForm>
  )
}

function OwnShipyard({ facility, vessels }: { facility: ShipFacility; vessels: readonly Vessel[] }) {
  const { id, slots, maxDimensions, dockCopper, dryCopper, yardCopper } = facility
  // Counted over the whole fleet and not only this holding's vessel, so that it agrees with the
  // state shown on the yard's part.
  const taken = vessels.filter(({ facilityId }) => facilityId === id).length
  return (
    <div className="work-records">
      <p>
        {taken}/{countOf(slots, 'berth')} · {maxDimensions}
      </p>
      <p>
        Dock {formatCopper(dockCopper)}, dry storage {formatCopper(dryCopper)}, yard {formatCopper(yardCopper)} per day.
        Own ships avoid rental fees; maintenance, wages, materials and labor still apply.
      </p>
    </div>
  )
}
