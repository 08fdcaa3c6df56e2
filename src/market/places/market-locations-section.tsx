import { tellOutcome } from '#ledger/run.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere, usePlacelessLabel, useStandpoints } from '#ledger/use-standpoints.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { locationChain, locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { type MarketState, readMarket } from '#model/records/places/market-state.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { isApart } from '#model/rules/party/party-groups.ts'
import { groupAtLocation } from '#model/rules/party/reach.ts'
import { isSettlementKind } from '#model/rules/settlements/settlement-profile.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { LocationsManager } from './locations-manager.tsx'
import { SettlementTierLine } from './settlement-tier-line.tsx'
import './places.css'

/** Where the party is, which decides the shops that it finds; the DM moves it, and names the places. */
export function MarketLocationsSection() {
  const isDm = useSeat().role === 'dm'
  const here = useMarketHere()
  const stored = useLedgerValue(({ journal }) => readMarket(journal.market))
  const placeless = usePlacelessLabel()
  const standpoints = useStandpoints()
  const isAlone = standpoints.every(isApart) && !isDm
  // Whoever went aboard a ship is where it is.
  const elsewhere = useLedgerValue((table) => {
    const { currentLocationId } = readMarket(table.journal.market)
    const isThere = standpoints.includes(mainGroupId) || groupAtLocation(table, currentLocationId, standpoints)
    return isDm && !isThere ? standpoints.map((id) => groupPlaceLabel(table, id)).join(', ') : ''
  })
  const market = isDm ? stored : here
  if (!market) return null
  const { currentLocationId } = market
  const path = currentLocationId ? locationLabel(market, currentLocationId) : 'All campaign shops'
  return (
    <section aria-labelledby="party-place" className="mt-8">
      <h2 id="party-place" className="heading">
        {isAlone ? 'Where you are' : 'Where the party is'}
      </h2>
      {isDm ? (
        <PartyLocation market={market} />
      ) : (
        <p>
          {isAlone ? 'Your location' : 'Party location'}: {placeless ?? path}
        </p>
      )}
      <p className="small hint mt-2">
        {elsewhere ? `Nobody is there now. The party: ${elsewhere}.` : reachText(currentLocationId, placeless)}
      </p>
      {locationChain(market, currentLocationId).map((location) => (
        <Place key={location.id} location={location} />
      ))}
      {isDm && (
        <div className="places-manager mt-4">
          <LocationsManager market={market} />
        </div>
      )}
    </section>
  )
}

function reachText(locationId: string | null, placeless: string | undefined): string {
  if (locationId) return 'Shops in this location and its parent locations are available, along with campaignwide shops.'
  if (placeless) return 'Shops that stand somewhere are out of reach from here.'
  return 'All shops are available until the Dungeon Master sets a location.'
}

function PartyLocation({ market }: { market: MarketState }) {
  const position = useLedgerValue(({ journal }) => journal.world?.partyPosition)
  const { isBusy, error, send } = useCommandForm({
    done: 'Party location saved.',
    failed: 'The party could not move.',
  })
  const move = (locationId: string) =>
    send(
      () => ({
        kind: 'party-location',
        before: market.currentLocationId,
        locationId: locationId || null,
        beforePosition: canonicalJson(position),
      }),
      (notice, outcome) => tellOutcome(outcome, notice, { pending: notice }),
    )
  return (
    <div className="mt-2 max-w-md">
      <FormField label="Party location">
        <SearchSelect
          label="Party location"
          value={market.currentLocationId ?? ''}
          options={[{ value: '', label: 'All campaign shops · no location set' }, ...locationOptions(market)]}
          disabled={isBusy}
          onChange={(locationId) => void move(locationId)}
        />
      </FormField>
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}

function Place({ location }: { location: MarketLocation }) {
  const { id, kind, name, description, image } = location
  return (
    <article className="places-entry" aria-label={name}>
      {image && <img src={image} alt={name} />}
      <div>
        <p className="caps hint">{kind}</p>
        <h3 className="subheading">{name}</h3>
        {isSettlementKind(location) && <SettlementTierLine locationId={id} />}
        {description && <p className="small mt-1 whitespace-pre-line">{description}</p>}
      </div>
    </article>
  )
}
