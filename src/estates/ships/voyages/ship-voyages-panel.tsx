/*
 * Shows a ship's voyages, with the form for a new one above them when the ship may propose.
 * ShipVoyagesPanel filters the fleet's voyages by property and hands each to a VoyageRecord, where
 * a DM can adjust the terms and approve, resume or deny. Each decision goes out as a ship-voyage
 * command that carries the voyage as it was read along with the voyage as decided. What is shown
 * afterwards comes from the ledger again, not from state kept here.
 */
import { useRef } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, roundFigures } from '#model/base/text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { isOpenVoyage, type Voyage } from '#model/records/fleet/voyage.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { PropertyCommandForm } from '../../operations/property-command-form.tsx'
import { WorkState } from '../../operations/work-state.tsx'
import { useSteadyOrder } from '../../use-steady-order.ts'
import type { ShipProps } from '../ship-management.tsx'
import { useVoyageTerms } from './voyage-terms.tsx'
import { voyageDays } from './voyage-days.ts'
import { VoyageProposalForm } from './voyage-proposal-form.tsx'
import './voyages.css'

/** Where a ship has been and is going, and the next voyage to propose. */
export function ShipVoyagesPanel({ holding, vessel }: ShipProps) {
  // Undefined until the ledger has data; the empty list below stands in for it, so the later hooks
  // still run.
  const stored = useLedgerValue(({ journal }) =>
    readFleet(journal.fleet).voyages.filter(({ propertyId }) => propertyId === holding.id),
  )
  const isDm = useSeat().role === 'dm'
  const voyages = useSteadyOrder(stored ?? [])
  // Target for the focus after a proposal. The div has tabIndex -1, so a script can focus it while
  // the Tab key passes it by.
  const panel = useRef<HTMLDivElement>(null)
  // A ship has one open voyage at a time: the form goes away as soon as its proposal is on record,
  // and also while the ship is in any mode but docked. The form is keyed by location, so a ship
  // that has moved gets a freshly mounted one.
  const canPropose = vessel.mode === 'docked' && !voyages.some(isOpenVoyage)
  return (
    <div ref={panel} tabIndex={-1} className="voyages work-wide">
      <p className="small hint">
        Voyages progress only when the DM approves between-session downtime. Session hours do not advance a voyage.
        Cargo, minimum crew, damage, money and destination berths are rechecked.
      </p>
      {(vessel.mode === 'dry-storage' || vessel.mode === 'shipyard') && (
        <p>
          {holding.name} can’t sail while it lies in {vessel.mode === 'shipyard' ? 'the shipyard' : 'dry storage'}.
          Launch it afloat first, under “Docks, dry storage &amp; shipyards”.
        </p>
      )}
      {isDm && vessel.mode === 'sailing' && (
        <p>
          If {holding.name} turns back or puts in elsewhere, move it there under “DM damage &amp; teleport overrides”.
          That ends the voyage; no time passes.
        </p>
      )}
      {canPropose && (
        <VoyageProposalForm
          key={holding.locationId}
          holding={holding}
          vessel={vessel}
          // The long form is gone then, and the screen would stay far below what came of it.
          onProposed={() => panel.current?.focus()}
        />
      )}
      {voyages.toReversed().map((voyage) => (
        <VoyageRecord key={voyage.id} voyage={voyage} />
      ))}
    </div>
  )
}

function VoyageRecord({ voyage }: { voyage: Voyage }) {
  const isDm = useSeat().role === 'dm'
  // planned is the voyage with the terms as they now stand in the field. Approval sends planned,
  // while denial sends the voyage as stored, so terms that were tried out do not slip into a
  // denied record.
  const { planned, field } = useVoyageTerms(voyage)
  const { originId, destinationId, status, elapsedMinutes, spentCopper, budgetCopper } = voyage
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // Comes after the hooks, whose order must not change. The port labels cannot be made without the
  // market.
  if (!market) return null
  // Until its first day at sea a voyage keeps the message of its proposal, which waits for what is decided by now.
  const isOutdated = status === 'denied' || status === 'cancelled' || (status === 'active' && elapsedMinutes === 0)
  // Returns a function, since the form takes its command as a callback. before stays the voyage as
  // it was read, also when the decided one has other terms.
  const decide = (decided: Voyage) => () => ({ kind: 'ship-voyage', before: voyage, voyage: decided }) as const
  // Progress is measured against the planned duration, so it follows the DM's changes before
  // approval; the budget beside it is the stored one. With a day of 1440 minutes, 2160 elapsed of
  // 5760 reads as 1.5 out of 4 days.
  return (
    <article className="voyage">
      <h5 className="work-name">
        {locationLabel(market, originId)} <span className="arrow">→</span> {locationLabel(market, destinationId)}
        <WorkState state={status} />
      </h5>
      <p className={isOpenVoyage(voyage) ? undefined : 'work-meta'}>
        {voyageDays(elapsedMinutes)}/{countOf(voyageDays(planned.durationMinutes), 'day')} · {formatCopper(spentCopper)}
        /{formatCopper(budgetCopper)} travel budget{!isOutdated && ` · ${roundFigures(voyage.message)}`}
      </p>
      {voyage.routeNotes && <p className="say">{voyage.routeNotes}</p>}
      {voyage.mapRoute && (
        <ArrowLink href={`/maps?map=${encodeURIComponent(voyage.mapRoute.mapId)}`}>View voyage route</ArrowLink>
      )}
      {isDm && (status === 'proposed' || status === 'blocked') && (
        <>
          {field}
          <div className="work-acts">
            <PropertyCommandForm
              look="action"
              title="Approve / resume voyage"
              label={status === 'proposed' ? 'Approve voyage' : 'Resume voyage'}
              variant="primary"
              command={decide({ ...planned, status: 'active' })}
            />
            {status === 'proposed' && (
              <PropertyCommandForm
                look="action"
                title="Deny voyage"
                label="Deny voyage"
                command={decide({ ...voyage, status: 'denied' })}
              />
            )}
          </div>
        </>
      )}
    </article>
  )
}
