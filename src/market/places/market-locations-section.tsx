import { tellOutcome } from '#ledger/run.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere } from '#ledger/use-standpoints.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { locationChain, locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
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
  const market = useMarketHere()
  if (!market) return null
  const { currentLocationId } = market
  return (
    <section aria-labelledby="party-place" className="mt-8">
      <h2 id="party-place" className="heading">
        Where the party is
      </h2>
      {isDm ? (
        <PartyLocation market={market} />
      ) : (
        <p>Party location: {currentLocationId ? locationLabel(market, currentLocationId) : 'All campaign shops'}</p>
      )}
      <p className="small hint mt-2">
        {currentLocationId
          ? 'Shops in this location and its parent locations are available, along with campaignwide shops.'
          : 'All shops are available until the Dungeon Master sets a location.'}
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
