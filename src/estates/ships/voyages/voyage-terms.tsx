import { type ComponentProps, useState } from 'react'
import { useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Voyage } from '#model/records/fleet/voyage.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { withRemedy } from '#model/rules/estates/remedies.ts'
import { remeasuredVoyage } from '#model/rules/fleet/voyage-duration.ts'
import { voyageShortages, wholeTravelCost } from '#model/rules/fleet/voyage-funds.ts'
import { berthObstacle, crewObstacle, voyageObstacle } from '#model/rules/fleet/voyage-readiness.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { managersOf } from '../../managers.ts'
import './voyages.css'

/**
 * The voyage as the DM lets it go: with the fields for its budget, where that doesn't last, for its captain and crew, where
 * nobody sails, and for its berth, where that is taken. Players can put only their own characters to work. A ship that
 * stopped is offered what the rest of its way costs.
 */
export function useVoyageTerms(stored: Voyage) {
  const table = useTable()
  const [typed, setTyped] = useState<number>()
  const [chosen, setChosen] = useState<readonly string[]>()
  const [captain, setCaptain] = useState<string>()
  const [moorsFreely, setMoorsFreely] = useState(true)
  const fleet = readFleet(table?.journal.fleet)
  const vessel = fleet.vessels.find(({ propertyId }) => propertyId === stored.propertyId)
  if (!table || !vessel) return { planned: stored, field: undefined }
  const voyage = remeasuredVoyage(stored, vessel, readWorld(table.journal.world).maps)
  const cost = wholeTravelCost(vessel, voyage)
  const isStopped = voyage.status === 'blocked'
  const offered = isStopped ? Math.max(cost, voyage.budgetCopper) : voyage.budgetCopper
  const lacksCrew = crewObstacle(table, vessel, voyage) !== ''
  const lacksBerth = berthObstacle(table, vessel, voyage) !== ''
  const aboard = table.purses.filter(({ id }) =>
    fleet.aboard.some(({ purseId, propertyId }) => purseId === id && propertyId === voyage.propertyId),
  )
  const sails = ({ id }: Purse) => (chosen ?? voyage.crewPurseIds).includes(id)
  const crewPurseIds = aboard.filter(sails).map(({ id }) => id)
  const captains = managersOf(readPropertyOperations(table.journal.propertyOperations), voyage.propertyId)
  // Whoever was hired since the last one left takes over, unless characters do.
  const usual =
    crewPurseIds.length > 0
      ? findById(captains, voyage.captainId ?? '')
      : chosenOrOnly(captains, '', voyage.captainId ?? '')
  const captainId = captain ?? usual?.id ?? ''
  const planned = {
    ...voyage,
    budgetCopper: typed ?? offered,
    // Whoever went ashore since is no crew any more.
    ...(lacksCrew && { crewPurseIds, captainId: captainId || null }),
    ...(lacksBerth && moorsFreely && { destinationFacilityId: null }),
  }
  // One that stopped says itself why.
  const obstacle = isStopped ? '' : voyageObstacle(table, { ...vessel, mode: 'sailing' }, planned)
  return {
    planned,
    field: (
      <div className="voyage-terms">
        {(isStopped || voyage.budgetCopper < cost) && (
          <CoinAmountField label="Maximum travel budget (cp)" value={planned.budgetCopper} onChange={setTyped} />
        )}
        {lacksCrew && captains.length > 0 && (
          <VoyageCaptain captains={captains} value={captainId} onChange={setCaptain} />
        )}
        {lacksCrew && <VoyageCrew aboard={aboard} crew={planned.crewPurseIds} set={setChosen} />}
        {lacksBerth && (
          <CheckboxRow label="Moors in port without a berth" checked={moorsFreely} onChange={setMoorsFreely} />
        )}
        <VoyageShortages
          sentences={[...voyageShortages(table, vessel, planned), ...(obstacle ? [withRemedy(obstacle)] : [])]}
        />
      </div>
    ),
  }
}

interface VoyageCaptainProps extends Pick<ComponentProps<typeof SearchSelectField>, 'value' | 'onChange'> {
  captains: readonly EstateStaff[]
}

/** Who commands a ship on which no character sails. */
export function VoyageCaptain({ captains, ...field }: VoyageCaptainProps) {
  return (
    <SearchSelectField
      label="Authorized hired captain"
      {...field}
      options={[
        { value: '', label: 'Character crew will sail' },
        ...captains.map(({ id, name, role }) => ({ value: id, label: `${name} · ${role}` })),
      ]}
    />
  )
}

interface VoyageCrewProps {
  aboard: readonly Purse[]
  crew: readonly string[]
  set: (crew: readonly string[]) => void
}

/** Who of those aboard sails the ship. */
export function VoyageCrew({ aboard, crew, set }: VoyageCrewProps) {
  if (aboard.length === 0) return null
  return (
    <div className="flex flex-wrap gap-x-6 work-ticks">
      <TickRows
        rows={aboard.map(({ id, name }) => ({ id, name: `${name} works as sailing crew` }))}
        ticked={crew}
        onTick={set}
      />
    </div>
  )
}

/** What a voyage will run out of. */
export function VoyageShortages({ sentences }: { sentences: readonly string[] }) {
  return sentences.map((sentence) => (
    <p key={sentence} className="loss small" role="status">
      {sentence}
    </p>
  ))
}
