/*
 * Lists the docks and shipyards that have no property, each in a fold with its own form, and opens
 * an empty form for a new one on request. The list comes from the campaign's fleet, so a facility
 * saved by a form shows up here through the ledger, with no callback between the two.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { useSteadyOrder } from '../../use-steady-order.ts'
import { ShipFacilityForm } from './ship-facility-form.tsx'
import './yard.css'

/** The DM opens and edits docks and shipyards that belong to nobody's property. */
export function DocksAndShipyardsPanel() {
  // A facility tied to a property is left out, so giving one a property in its form takes it off
  // this list.
  const commercial = useLedgerValue(({ journal }) =>
    readFleet(journal.fleet).facilities.filter(({ propertyId }) => propertyId === null),
  )
  const facilities = useSteadyOrder(commercial ?? [])
  const [isAdding, setAdding] = useState(false)
  // With no facilities the joined text is empty, and `||` rather than `??` turns that into "None
  // yet".
  return (
    <FoldSection
      look="plain"
      title="Docks & shipyards"
      hint={facilities.map(({ name, slots }) => `${name}, ${countOf(slots, 'slot')}`).join(' · ') || 'None yet'}
    >
      <div className="yard-docks">
        <p className="small hint">
          Add reviewed commercial docks, dry storage or shipyards at existing locations. Purchase private shipyards
          through estate listings using the Private shipyard template.
        </p>
        <Button variant="secondary" className="justify-self-start" onClick={() => setAdding(!isAdding)}>
          {isAdding ? 'Close new facility' : 'Add dock / shipyard'}
        </Button>
        {isAdding && <ShipFacilityForm />}
        {facilities.map((facility) => (
          <FoldSection key={facility.id} title={facility.name}>
            <ShipFacilityForm before={facility} />
          </FoldSection>
        ))}
      </div>
    </FoldSection>
  )
}
