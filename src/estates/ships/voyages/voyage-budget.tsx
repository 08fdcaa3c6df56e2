import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Voyage } from '#model/records/fleet/voyage.ts'
import { voyageShortages, wholeTravelCost } from '#model/rules/fleet/voyage-funds.ts'
import { CoinNumberField } from '#ui/money/coin-number-field.tsx'
import './voyages.css'

/**
 * The voyage with the budget that the DM gives it, and the field for that where it doesn't last. A ship that stopped is
 * offered what the rest of its way costs.
 */
export function useVoyageBudget(voyage: Voyage) {
  const table = useLedgerValue((whole) => whole)
  const [typed, setTyped] = useState<number>()
  const vessel = readFleet(table?.journal.fleet).vessels.find(({ propertyId }) => propertyId === voyage.propertyId)
  if (!table || !vessel) return { planned: voyage, field: undefined }
  const cost = wholeTravelCost(vessel, voyage)
  const isStopped = voyage.status === 'blocked'
  const offered = isStopped ? Math.max(cost, voyage.budgetCopper) : voyage.budgetCopper
  const planned = { ...voyage, budgetCopper: typed ?? offered }
  return {
    planned,
    field: (
      <div className="voyage-budget">
        {(isStopped || voyage.budgetCopper < cost) && (
          <CoinNumberField label="Maximum travel budget (cp)" value={planned.budgetCopper} set={setTyped} />
        )}
        <VoyageShortages sentences={voyageShortages(table, vessel, planned)} />
      </div>
    ),
  }
}

/** What a voyage will run out of. */
export function VoyageShortages({ sentences }: { sentences: readonly string[] }) {
  return sentences.map((sentence) => (
    <p key={sentence} className="voyage-short small" role="status">
      {sentence}
    </p>
  ))
}
