/*
 * Shows where the party is, once as a single line and once as the chain of places around it. Both
 * views take their market from usePartyMarket and draw nothing without one. The DM's line is a
 * picker that sends a move command for the main group; other seats get plain text. The new place
 * is not kept in local state here but comes back through the ledger hooks.
 */
import { MapPin } from 'lucide-react'
import { tellOutcome } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere, usePlacelessLabel, useStandpoints } from '#ledger/use-standpoints.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { locationChain, locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { type MarketState, readMarket } from '#model/records/places/market-state.ts'
import { groupPlaceCommand } from '#model/rules/party/group-move-command.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { groupHasMapPosition, isApart } from '#model/rules/party/party-groups.ts'
import { groupAtLocation } from '#model/rules/party/reach.ts'
import { settlementLabel, settlementProfileAt } from '#model/rules/settlements/settlement-profile.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import './places.css'

/** The campaign's places as this seat knows them. */
function usePartyMarket() {
  // Both markets are read for every seat, though only one is used, because React needs the same
  // hooks in the same order at each render.
  const isDm = useSeat().role === 'dm'
  const here = useMarketHere()
  const stored = useLedgerValue(({ journal }) => readMarket(journal.market))
  const placeless = usePlacelessLabel()
  // True when each of the seat's standpoints is a group apart, and also when it has none, since
  // every holds for an empty list. For the DM it is false, so the DM's headings speak of the
  // party.
  const isAlone = useStandpoints().every(isApart) && !isDm
  return { isDm, market: isDm ? stored : here, placeless, isAlone }
}

/** Where the party is, in one line: it decides which shops are found. The DM moves it. */
export function PartyPlace() {
  const { isDm, market, placeless, isAlone } = usePartyMarket()
  if (!market) return null
  if (isDm) return <PartyLocation market={market} />
  const { currentLocationId } = market
  // The placeless label wins over a set location; the wording for the whole campaign is left for
  // when there is neither.
  const place = placeless ?? (currentLocationId ? locationLabel(market, currentLocationId) : 'All campaign shops')
  return (
    <p className="party-place">
      <MapPin className="ico" aria-hidden />
      <span>
        {isAlone ? 'Your location' : 'Party location'}: {place}
      </span>
    </p>
  )
}

/** For a party that stands somewhere on a map, and not at a place of the list. */
const outOnMap = 'map'

function PartyLocation({ market }: { market: MarketState }) {
  // False while the main group has no position on a map, otherwise the label of where it is. That
  // label becomes an extra choice in the picker.
  const whereOut = useLedgerValue(
    (table) => groupHasMapPosition(table, mainGroupId) && groupPlaceLabel(table, mainGroupId),
  )
  const { isBusy, error, send } = useCommandForm({
    done: 'Party location saved.',
    failed: 'The party could not move.',
  })
  // The picker's empty value means that no location is set, and the command gets null for it.
  const move = (locationId: string) => {
    // Read at the moment of the choice and not during render, so the command is built on the table
    // as it is then. Without a table nothing is sent.
    const { table } = getSnapshot()
    if (!table) return
    void send(
      () => groupPlaceCommand(table, mainGroupId, locationId || null),
      (told) => tellOutcome(told, told.text),
    )
  }
  // A place on the map takes precedence over currentLocationId as the shown value. With neither,
  // the empty value selects the first option.
  return (
    <>
      <label className="party-place">
        <MapPin className="ico" aria-hidden />
        <span className="text-sm font-semibold whitespace-nowrap phone:read-aloud">Party location</span>
        <SearchSelect
          label="Party location"
          value={whereOut ? outOnMap : (market.currentLocationId ?? '')}
          options={[
            { value: '', label: 'All campaign shops · no location set' },
            ...(whereOut ? [{ value: outOnMap, label: whereOut }] : []),
            ...locationOptions(market),
          ]}
          disabled={isBusy}
          onChange={move}
        />
      </label>
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}

/** What the party finds around it, and what that means for its shopping. */
export function PartySurroundings() {
  const { isDm, market, placeless, isAlone } = usePartyMarket()
  const standpoints = useStandpoints()
  // Whoever went aboard a ship is where it is.
  const elsewhere = useLedgerValue((table) => {
    const { currentLocationId } = readMarket(table.journal.market)
    // Someone counts as there if the main group is among the standpoints, or if groupAtLocation
    // finds one of these groups at the current location. Only when both fail does the DM get the
    // groups' places, joined with commas; the empty text otherwise lets reachText speak.
    const isThere = standpoints.includes(mainGroupId) || groupAtLocation(table, currentLocationId, standpoints)
    return isDm && !isThere ? standpoints.map((id) => groupPlaceLabel(table, id)).join(', ') : ''
  })
  // This has to come after the hooks above, which must run even when there is no market yet.
  if (!market) return null
  const { currentLocationId } = market
  return (
    <section aria-labelledby="party-place">
      <h2 id="party-place" className="subheading places-title">
        {isAlone ? 'Where you are' : 'Where the party is'}
      </h2>
      <div className="places-chain">
        {locationChain(market, currentLocationId).map((location) => (
          <Place key={location.id} location={location} isHere={location.id === currentLocationId} />
        ))}
      </div>
      <p className="small hint pt-2.5">
        {elsewhere ? `Nobody is there now. The party: ${elsewhere}.` : reachText(currentLocationId, placeless)}
      </p>
    </section>
  )
}

/**
 * The order matters: a set location decides before the placeless label is looked at, the other way
 * round from the line in PartyPlace. With neither, the last sentence applies.
 */
function reachText(locationId: string | null, placeless: string | undefined): string {
  if (locationId) return 'Shops in this location and its parent locations are available, along with campaignwide shops.'
  if (placeless) return 'Shops that stand somewhere are out of reach from here.'
  return 'All shops are available until the Dungeon Master sets a location.'
}

/** The place itself lies open; those around it are a line each. */
function Place({ location, isHere }: { location: MarketLocation; isHere: boolean }) {
  const { id, kind, name, description, image } = location
  // "Small town · about 2,000", told of the town itself and not of each of its parts.
  const size = useLedgerValue(({ journal }) => {
    // An inherited profile gives an empty text, so a part of a town shows no size instead of
    // repeating the town's.
    const governing = settlementProfileAt(journal, id)
    return governing && !governing.inherited ? settlementLabel(governing) : ''
  })
  // Shared by both branches below: it is the summary of a fold, or the plain line of a place that
  // does not fold.
  const title = (
    <>
      <h3>{name}</h3> <span className="small hint">· {kind}</span>
      {size && (
        <span className="small hint">
          {' · '}
          <span>{size}</span>
        </span>
      )}
    </>
  )
  const picture = image && <img src={image} alt={name} />
  const about = description && <p className="small whitespace-pre-line">{description}</p>
  // Only a surrounding place with a picture or a description becomes a fold. With neither there
  // would be nothing to open, so it is drawn like the current place, as a plain line.
  return (
    <article aria-label={name} className={isHere ? 'place-here' : 'place-around'}>
      {!isHere && (picture || about) ? (
        <Disclosure summary={title}>
          {picture}
          {about}
        </Disclosure>
      ) : (
        <>
          {picture}
          <div className="place-line">{title}</div>
          {about}
        </>
      )}
    </article>
  )
}
