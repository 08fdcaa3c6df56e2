/*
 * Lets somebody choose one of the properties open to their seat and shows its letters below. Only
 * the chosen id is kept as state; the property itself is looked up on each render.
 */
import { useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { PropertyLetters } from './property-letters.tsx'

/** At a post office of the map: to which property somebody wants to write. */
export function MapPostalService() {
  const seat = useSeat()
  const state = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations))
  const properties = useLedgerValue((table) => propertiesOf(table, seat)) ?? []
  const [propertyId, setProperty] = useState('')
  // Looked up in the current list, so a property that leaves it also closes its letters and
  // empties the field.
  const holding = findById(properties, propertyId)
  // The `key` mounts the letters afresh for each property, so that component state, such as the
  // chosen manager, doesn't pass from one property to the next.
  return (
    <div className="grid gap-3">
      <SearchSelectField
        label="Property correspondence"
        value={holding?.id ?? ''}
        options={[{ value: '', label: 'Choose a property' }, ...properties]}
        onChange={setProperty}
      />
      {holding && state && (
        <div className="work-body">
          <PropertyLetters key={holding.id} holding={holding} state={state} />
        </div>
      )}
    </div>
  )
}
