/*
 * Gives the DM two forms for one ship: one records damage to a component, the other teleports the
 * ship with all aboard. Both write to the same draft, so a reason typed in one appears in the
 * other, while the component, damage, destination and berth are plain state that is lost on
 * unmount. Ports, berths and the ship's fingerprint are read from the ledger together, and nothing
 * is drawn until they are there. Each form builds its command from the values of the latest
 * render.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { shipFingerprint } from '#model/rules/fleet/ship-fingerprint.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { PortsToCome } from './ports-to-come.tsx'
import type { ShipProps } from './ship-management.tsx'

/**
 * Both reason fields edit the same text, so they have to share one limit.
 */
const longestReason = 1000

/** The DM lets a ship be hit, or puts it somewhere else. One reason may stand for both. */
export function ShipOverrideForms({ holding, vessel }: ShipProps) {
  const { components } = vessel.stats
  const [chosenId, choosePart] = useState('')
  // Falls back to the first component while nothing is chosen, and also when the chosen one is no
  // longer in the list. The id is empty only for a ship without components.
  const componentId = (findById(components, chosenId) ?? components[0])?.id ?? ''
  // Starts at 1, the least the field takes.
  const [damage, setDamage] = useState(1)
  const [destinationId, setDestinationId] = useState('')
  // Empty stands for mooring without a facility, and the command turns it into null.
  const [facilityId, setFacilityId] = useState('')
  // The damage isn't kept: a fresh form would do it once more.
  const edit = useDraft({ form: `ship-override/${holding.id}`, subject: 'reason', blank: () => ({ reason: '' }) })
  const { reason } = edit.draft
  // The fingerprint is taken from the same table as the lists and goes with either command as
  // "before", so a command carries the state of the ship its form was drawn from. The berths are
  // filtered by the chosen destination and change with it.
  const known = useLedgerValue((table) => ({
    before: shipFingerprint(table, holding.id),
    places: locationOptions(readMarket(table.journal.market)),
    berths: readFleet(table.journal.fleet).facilities.filter(({ locationId }) => locationId === destinationId),
  }))
  // This return has to stay below all the hooks, which must run in the same order on each render.
  if (!known) return null
  const { before, places, berths } = known
  const propertyId = holding.id
  return (
    <div className="ship-slips work-wide">
      <PropertyCommandForm
        title="Record ship damage"
        edit={edit}
        command={() => ({ kind: 'ship-damage', propertyId, componentId, damage, reason, before })}
      >
        <SearchSelectField label="Damaged component" value={componentId} options={components} onChange={choosePart} />
        <NumberField label="Incoming damage" min={1} max={1_000_000_000} value={damage} onChange={setDamage} />
        <TextField label="Damage reason" hint="Players read it." maxLength={longestReason} {...edit.field('reason')} />
        <p className="small hint">“DM ship settings” gives hit points back.</p>
      </PropertyCommandForm>
      <PropertyCommandForm
        title="DM Override · Teleport Ship"
        edit={edit}
        label="Teleport ship, cargo and occupants"
        submitDisabled={!destinationId}
        command={() => ({
          kind: 'ship-teleport',
          propertyId,
          destinationId,
          facilityId: facilityId || null,
          before,
          reason,
        })}
      >
        <SearchSelectField
          label="Teleport destination"
          value={destinationId}
          placeholder="Choose destination"
          options={places}
          onChange={(next) => {
            setDestinationId(next)
            // A berth belongs to one location. Without this reset, the berth picked for the former
            // destination would be sent along with the new one.
            setFacilityId('')
          }}
        />
        {places.length === 0 && <PortsToCome />}
        <SearchSelectField
          label="Teleport arrival berth"
          value={facilityId}
          options={[{ value: '', label: 'Moored without facility' }, ...berths]}
          onChange={setFacilityId}
        />
        <LongTextField
          label="Teleport reason (optional)"
          hint="Players read it."
          rows={2}
          maxLength={longestReason}
          {...edit.field('reason')}
        />
        <p className="small hint">
          Instantly moves all cargo and aboard characters. No downtime or travel expense. Bypasses crew and damage
          restrictions, closes the active voyage as DM overridden, and pauses former yard work. Destination berth
          capacity still applies.
        </p>
      </PropertyCommandForm>
    </div>
  )
}
