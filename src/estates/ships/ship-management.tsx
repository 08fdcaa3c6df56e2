/*
 * Puts together the section for running a ship: a line on its state, then the parts that
 * useShipParts offers for the holding. The vessel is found in the fleet by the holding's id, and
 * the two travel on together as ShipProps. A property without a vessel can still have parts, such
 * as a shipyard, and then shows them without the state line.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { storageLoad } from '#model/rules/estates/property-storage.ts'
import { PropertyParts } from '../operations/property-parts.tsx'
import { useShipParts } from './use-ship-parts.tsx'
import './ships.css'

/** What every part of running a ship gets. */
export interface ShipProps {
  holding: Holding
  vessel: Vessel
}

/** A ship, and whoever sails, repairs and pays for it: where there is nothing else about its property. */
export function ShipManagement({ holding }: { holding: Holding }) {
  const vessel = useLedgerValue(({ journal }) =>
    readFleet(journal.fleet).vessels.find(({ propertyId }) => propertyId === holding.id),
  )
  const parts = useShipParts(holding)
  // With no parts the whole section is left out, the state line included. The check comes after
  // both hooks, which have to run on each render.
  if (parts.length === 0) return null
  return (
    <section className="ship" aria-label={`${holding.name} ship management`}>
      {vessel && <ShipState holding={holding} vessel={vessel} />}
      <PropertyParts label="Ship" parts={parts} />
    </section>
  )
}

/** Where a ship is, and how full. */
export function ShipState({ holding, vessel }: ShipProps) {
  const place = useLedgerValue(({ journal }) => {
    // A location on the holding wins whatever the mode; the mode decides the words only when there
    // is none.
    if (holding.locationId) return locationLabel(readMarket(journal.market), holding.locationId)
    return vessel.mode === 'sailing' ? 'Underway' : 'at no place yet'
  })
  const load = useLedgerValue((table) => storageLoad(table, holding.id).weight) ?? 0
  // The hint below is for the DM alone, and only while the ship has no location and isn't sailing.
  const isDm = useSeat().role === 'dm'
  return (
    <>
      <h4 className="subheading ship-name">Ship · {holding.name}</h4>
      <p>
        <strong className="work-word">{vessel.mode.replace('-', ' ')}</strong> · {place} · {load.toLocaleString('en')}/
        {vessel.stats.cargoWeight.toLocaleString('en')} lb cargo
      </p>
      {isDm && !holding.locationId && vessel.mode !== 'sailing' && (
        <p className="small">Before anybody boards or sails it, bring it to its port under “Damage & teleport”.</p>
      )}
    </>
  )
}
