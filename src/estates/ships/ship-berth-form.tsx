/*
 * Changes where a ship lies and how it is stored, in one ship-berth command. The choice lives in a
 * draft that starts from the vessel's present berth, and the facilities on offer come from the
 * ledger. The fee line reads the draft, so the price of a choice shows before it is sent.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import { canUseFacility } from '#model/rules/estates/storage-access.ts'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { BerthFeeLine } from './berth-fee-line.tsx'
import type { ShipProps } from './ship-management.tsx'
import { useShipDraft } from './use-ship-draft.ts'

type BerthMode = Exclude<Vessel['mode'], 'sailing'>

/**
 * Typed by mode, so that a mode added to the vessel's type must get a label here before the code
 * compiles.
 */
const modeLabels: Readonly<Record<BerthMode, string>> = {
  docked: 'Docked / launched afloat',
  'dry-storage': 'Dry storage',
  shipyard: 'Shipyard work/storage',
}

/** Where a ship lies in its port: at anchor, in a dock, or out of the water. */
export function ShipBerthForm({ holding, vessel }: ShipProps) {
  const seat = useSeat()
  const { facilityId, mode } = vessel
  // The fields need strings, so no facility becomes '' here and turns back into null in the
  // command. A sailing ship has no entry among the modes; it starts from docked, and the form is
  // disabled meanwhile.
  const plan = useShipDraft<{ facilityId: string; mode: BerthMode }>('berth', holding.id, {
    facilityId: facilityId ?? '',
    mode: mode === 'sailing' ? 'docked' : mode,
  })
  // The present facility stays on the list even if it lies elsewhere or may no longer be used;
  // without it, the field would hold a value that has no option. Others must be at the ship's
  // location and open to this seat.
  const facilities = useLedgerValue((table) =>
    readFleet(table.journal.fleet)
      .facilities.filter(
        (one) => one.id === facilityId || (one.locationId === holding.locationId && canUseFacility(table, one, seat)),
      )
      .map(({ id, name, slots, maxDimensions }) => ({
        value: id,
        label: [name, countOf(slots, 'slot'), maxDimensions].filter(Boolean).join(' · '),
      })),
  )
  return (
    <div className="ship-berth work-wide">
      <PropertyCommandForm
        title="Change ship storage / launch"
        look="columns"
        disabled={mode === 'sailing'}
        edit={plan}
        command={() => ({
          kind: 'ship-berth',
          propertyId: holding.id,
          before: plan.before,
          facilityId: plan.draft.facilityId || null,
          mode: plan.draft.mode,
        })}
      >
        <SearchSelectField
          label="Ship facility"
          {...plan.field('facilityId')}
          options={[{ value: '', label: 'Moored without rented facility' }, ...(facilities ?? [])]}
        />
        <SelectField label="Ship storage mode" options={modeLabels} {...plan.field('mode')} />
        <BerthFeeLine ship={holding} facilityId={plan.draft.facilityId} mode={plan.draft.mode} />
        <p className="small hint work-wide">
          Dry/yard storage requires a facility. Launch afloat before proposing travel. Leaving pauses linked yard work.
        </p>
      </PropertyCommandForm>
    </div>
  )
}
