/*
 * Collects a ship's next voyage in a draft and sends it to the DM as a proposal. On each render
 * the form derives a full plan from the draft, the ledger and the vessel, and cost, crew obstacle
 * and shortages are worked out from that same plan, so the warnings match what would be sent.
 * Drawing the route on the map leaves this form: the pending route goes into a shared store, and
 * useVoyageDraft merges it into the draft on return. Recording the proposal clears that store
 * again.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { refuse } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Voyage } from '#model/records/fleet/voyage.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { withRemedy } from '#model/rules/estates/remedies.ts'
import { canUseFacility } from '#model/rules/estates/storage-access.ts'
import { minutesOfDay } from '#model/rules/finance/campaign-minute.ts'
import { voyageShortages, wholeTravelCost } from '#model/rules/fleet/voyage-funds.ts'
import { mappedVoyageMinutes } from '#model/rules/fleet/voyage-duration.ts'
import { crewObstacle } from '#model/rules/fleet/voyage-readiness.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { placeAnchors } from '#model/rules/places/location-anchor.ts'
import { useStored } from '#platform/store.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { locationOptions } from '#shell/location-options.tsx'
import {
  type PendingVoyageRoute,
  pendingVoyageRoute,
  setPendingVoyageRoute,
  voyagePlanLink,
} from '#tabletop/travel/voyage-route.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { managersOf } from '../../managers.ts'
import { PurseField } from '../../operations/purse-field.tsx'
import { PropertyCommandForm } from '../../operations/property-command-form.tsx'
import { BerthFeeLine } from '../berth-fee-line.tsx'
import { PortsToCome } from '../ports-to-come.tsx'
import type { ShipProps } from '../ship-management.tsx'
import { VoyageCaptain, VoyageCrew, VoyageShortages } from './voyage-terms.tsx'
import { VoyageRouteMap } from './voyage-route-map.tsx'

/**
 * Holds what was entered, not what follows from it. A missing optional field means that the form
 * works out the value itself and keeps it up to date as the rest changes.
 */
interface Draft extends Pick<Voyage, 'destinationId' | 'mapRoute' | 'routeNotes'> {
  /** What the way costs, until somebody types another amount. */
  budgetCopper?: number
  /**
   * Empty means moored without a facility, and becomes null in the plan.
   */
  berthId: string
  /**
   * Used only without a mapped route; with one, the duration comes from the map.
   */
  days: number
  payerId?: string
  captainId: string
  /** Everybody aboard, until somebody chooses. */
  crewPurseIds?: readonly string[]
}

const blank: Draft = {
  destinationId: '',
  berthId: '',
  days: 1,
  captainId: '',
  routeNotes: '',
}

/** Asks the DM for a ship's next voyage. */
export function VoyageProposalForm({ holding, vessel, onProposed }: ShipProps & { onProposed: () => void }) {
  const { id, locationId, purseId: ownerId } = holding
  const edit = useVoyageDraft(id)
  const { draft, change } = edit
  const { destinationId, mapRoute, berthId, days, captainId, crewPurseIds } = draft
  const seat = useSeat()
  const table = useTable()
  if (!table) return null
  const market = readMarket(table.journal.market)
  // The ship's present port is no destination.
  const ports = locationOptions(market).filter(({ value }) => value !== locationId)
  const payers = pursesToChoose(table, seat)
  // The holding's own purse is handed over as the fallback for a payer not yet chosen. An empty id
  // means that none could be settled on.
  const payerId = chosenOrOnly(payers, draft.payerId, ownerId)?.id ?? ''
  const { aboard, facilities } = readFleet(table.journal.fleet)
  // Berths must lie at the chosen destination and be open to this seat. That is why a change of
  // destination also empties berthId: the old berth would belong to another port.
  const berths = facilities.filter(
    (facility) => facility.locationId === destinationId && canUseFacility(table, facility, seat),
  )
  // Limited to purses this seat may choose, so a player is offered their own people aboard this
  // ship and not everybody on it.
  const sailors = payers.filter((purse) =>
    aboard.some((entry) => entry.purseId === purse.id && entry.propertyId === id),
  )
  const maps = seaCharts(table, [locationId, destinationId])
  // Stays undefined without a route, and that is how the plan below knows to use the typed days.
  const mappedMinutes = mapRoute && mappedVoyageMinutes(mapRoute, vessel.stats.milesPerDay)
  // Everything but the id, the origin and the budget, which are added when the command is made. A
  // mapped way lasts at least one minute, even between ports on the same square. As long as nobody
  // has chosen a crew, the includes test gives undefined rather than false, so all sailors are
  // kept; after a choice only those on the list are, and someone who has since left the ship drops
  // out.
  const plan = {
    propertyId: id,
    destinationId,
    destinationFacilityId: berthId || null,
    durationMinutes: mappedMinutes === undefined ? minutesOf(days) : Math.max(1, mappedMinutes),
    ...(mapRoute && { mapRoute }),
    elapsedMinutes: 0,
    spentCopper: 0,
    travelExpenseRemainder: 0,
    payerId,
    captainId: captainId || null,
    crewPurseIds: sailors.flatMap(({ id: purseId }) => (crewPurseIds?.includes(purseId) === false ? [] : purseId)),
    status: 'proposed',
    message: 'Awaiting DM review.',
    requestedBy: 'local',
    routeVersion: 1,
    routeNotes: draft.routeNotes,
  } as const
  // The budget follows the cost of the plan until an amount is entered. The default applies to
  // undefined alone, so an entered 0 stays 0. The plan carries no budget of its own, because its
  // cost has to be known first.
  const { budgetCopper = wholeTravelCost(vessel, plan) } = draft
  // Nobody boards a ship that lies nowhere: its crew comes after its port.
  const unmanned = locationId ? crewObstacle(table, vessel, plan) : ''
  // Checked with the budget that would be sent, so that lowering the amount shows its effect at
  // once.
  const shortages = voyageShortages(table, vessel, { ...plan, budgetCopper })
  return (
    <div className="voyage-plan">
      <PropertyCommandForm
        title="Propose downtime voyage"
        look="columns"
        disabled={!locationId || payers.length === 0}
        edit={edit}
        onRecorded={() => {
          // Must be cleared here: a form mounted later starts with nothing taken and would
          // otherwise put the old route into its new draft.
          setPendingVoyageRoute(undefined)
          onProposed()
        }}
        command={() => ({
          kind: 'ship-voyage',
          before: null,
          voyage: {
            ...plan,
            id: randomId(),
            originId: locationId ?? refuse('The ship needs a known location.'),
            destinationId: destinationId || refuse('Choose an existing destination.'),
            budgetCopper,
          },
        })}
      >
        <SearchSelectField
          label="Voyage destination"
          placeholder="Choose destination"
          value={destinationId}
          options={ports}
          onChange={(chosen) => change({ destinationId: chosen, mapRoute: undefined, berthId: '' })}
        />
        {seat.role === 'dm' && ports.length === 0 && <PortsToCome />}
        {seat.role === 'player' && !ports.some(({ kind }) => kind !== 'region') && (
          <p className="small">
            You know no other port yet. Ask the DM to share a map with one, or to plan the voyage for you.
          </p>
        )}
        <SearchSelectField
          label="Arrival berth"
          {...edit.field('berthId')}
          options={[
            { value: '', label: 'Moored without rented facility' },
            ...berths.map((berth) => ({ value: berth.id, label: berth.name })),
          ]}
        />
        <BerthFeeLine ship={holding} facilityId={berthId} mode="docked" />
        <VoyageRouteMap
          key={destinationId}
          maps={maps}
          originId={locationId ?? ''}
          destinationId={destinationId}
          route={mapRoute}
          set={(route) => change({ mapRoute: route })}
        >
          {mapRoute ? (
            <>
              <strong>Mapped duration: {countOf(mappedMinutes ?? 0, 'minute')}</strong> at {vessel.stats.milesPerDay}{' '}
              miles/day. The DM reviews the route before departure.
            </>
          ) : (
            <NumberField label="Voyage downtime days" step="any" min={0.04} max={3650} {...edit.field('days')} />
          )}
        </VoyageRouteMap>
        {maps[0] && (
          <ArrowLink
            href={voyagePlanLink(mapRoute?.mapId ?? maps[0].id, id)}
            className="work-wide"
            // Everything is here again afterwards.
            ignoreBlocker
            onClick={() => setPendingVoyageRoute({ propertyId: id, destinationId, mapRoute })}
          >
            Draw this route on the map
          </ArrowLink>
        )}
        <CoinAmountField
          label="Maximum travel budget (cp)"
          value={budgetCopper}
          onChange={(copper) => change({ budgetCopper: copper })}
        />
        <PurseField
          label="Voyage payer"
          value={payerId}
          purses={payers}
          onChange={(chosen) => change({ payerId: chosen })}
        />
        <VoyageCaptain
          captains={managersOf(readPropertyOperations(table.journal.propertyOperations), id)}
          {...edit.field('captainId')}
        />
        <VoyageCrew aboard={sailors} crew={plan.crewPurseIds} set={(crew) => change({ crewPurseIds: crew })} />
        <div className="work-wide">
          <LongTextField label="Route / travel notes" rows={2} maxLength={2000} {...edit.field('routeNotes')} />
        </div>
        <VoyageShortages sentences={unmanned ? [...shortages, withRemedy(unmanned)] : shortages} />
        <p className="small hint">
          The DM reviews duration and outcomes. Use existing port exchanges or reviewed captain manager orders for
          actual trading; arrival does not create profit. Combat map tiles use separate tactical placement and do not
          advance this voyage.
        </p>
      </PropertyCommandForm>
    </div>
  )
}

/** What is planned for a ship, with the way that comes from the map. */
function useVoyageDraft(shipId: string) {
  // The ship's id is part of the key, so each ship keeps its own plan.
  const edit = useDraft<Draft>({ form: `voyage/${shipId}`, subject: 'voyage', blank: () => blank })
  const { draft, change } = edit
  const pending = useStored(pendingVoyageRoute)
  // Remembers which pending route was already merged. Without it each render would merge the route
  // again and undo later edits.
  const [taken, setTaken] = useState<PendingVoyageRoute>()
  // Merged during render rather than in an effect, so React renders again with the new draft
  // straight away. The comparison is by identity: drawing again stores a new object and is merged
  // even if its contents are equal. Routes for other ships are left in the store.
  if (pending?.propertyId === shipId && pending !== taken) {
    const { destinationId, mapRoute } = pending
    setTaken(pending)
    // The berth is kept when the destination is the same as before, and emptied when the map
    // brought another one.
    change({ destinationId, mapRoute, ...(destinationId !== draft.destinationId && { berthId: '' }) })
  }
  return edit
}

/** The maps with squares on which both ports are. */
function seaCharts({ journal }: CampaignTable, ports: readonly (string | null | undefined)[]) {
  // A map counts only if each port has an anchor on it; one missing port rules it out.
  return readWorld(journal.world).maps.filter(
    (map) => map.grid && ports.every((port) => placeAnchors(map).some(({ locationId }) => locationId === port)),
  )
}

/** Voyages are planned by the hour. */
function minutesOf(days: number): number {
  // Rounds to whole hours, with one hour as the least: 0.04 days is 0.96 hours and becomes 1, and
  // 1.3 days is 31.2 hours and becomes 31. Dividing by 24 last turns hours into minutes.
  return (Math.max(1, Math.round(days * 24)) * minutesOfDay) / 24
}
