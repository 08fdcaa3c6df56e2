import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { LocationsManager } from './locations-manager.tsx'
import { PartyPlace, PartySurroundings } from './party-place.tsx'

/** Where the party is and all places of the campaign, in the DM's hands; the market's page shows each part where it belongs. */
export function MarketLocationsSection() {
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  return (
    <div className="grid gap-4">
      <PartySurroundings />
      <PartyPlace />
      {market && <LocationsManager market={market} />}
    </div>
  )
}
