/*
 * Shows one property in full, with a register to switch between them when there are several and a
 * caller listens for the choice. The properties of this seat come from the ledger, are put in a
 * steady order and may be narrowed to one id; the open one is then derived from that list on each
 * render rather than kept as state. The choice itself belongs to the caller, which gets it through
 * `onChoose` and passes it back as `chosenId`. A DM is also told which properties await setup.
 */
import { useEffect, useRef } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isRun, setupAwaitedBy } from '#model/rules/estates/properties-awaiting-setup.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { useSteadyOrder } from '../use-steady-order.ts'
import { OwnedProperty } from './owned-property.tsx'
import { OwnedRegister } from './owned-register.tsx'
import './owned.css'

const none: readonly Holding[] = []

interface PropertyDetailsProps {
  /** Shows only this property, as beside a map. */
  propertyId?: string
  /** Of all, the one that is open; the first where something goes on, unless one was chosen. */
  chosenId?: string | undefined
  /**
   * Without this the register isn't drawn, however many properties there are.
   */
  onChoose?: (propertyId: string) => void
}

/** What is owned, and what its viewer may do with it. */
export function PropertyDetails({ propertyId, chosenId, onChoose }: PropertyDetailsProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const stored = useLedgerValue((table) => propertiesOf(table, seat))
  const all = useSteadyOrder(byName(stored ?? none))
  const properties = propertyId === undefined ? all : all.filter(({ id }) => id === propertyId)
  // Players get an empty list, so the setup notice below is for the DM alone.
  const awaited = useLedgerValue((table) =>
    isDm ? properties.filter((holding) => setupAwaitedBy(table, holding)).map(({ name }) => name) : [],
  )
  const firstRun = useLedgerValue((table) => properties.find(({ id }) => isRun(table, id)))
  // A chosen id that isn't in the list falls through to the first property for which isRun holds,
  // and then to the first in order. With no properties this is undefined and the empty text shows.
  const open = findById(properties, chosenId ?? '') ?? firstRun ?? properties[0]
  const openId = open?.id
  // Starts at the id of the first render, so a property already open then doesn't pull the focus.
  const lastId = useRef(openId)
  useEffect(() => {
    if (openId === undefined || lastId.current === openId) return
    lastId.current = openId
    // The row that was pressed may be gone with the others: whoever uses the keyboard goes on at what it opened.
    const isGone = !document.activeElement?.getClientRects().length || document.activeElement === document.body
    // Focus that still sits on a visible element stays there; an element without client rectangles
    // is hidden or removed.
    if (isGone) document.getElementById(propertyAnchorId(openId))?.focus()
  }, [openId])
  useAddressed('campaign-operations')
  useAddressed('owned-properties')
  // This return has to stay below the hooks, as React needs them called in the same order on each
  // render.
  if (!stored) return null
  return (
    <section id="campaign-operations" className="owned" aria-labelledby="owned-properties">
      <h2 id="owned-properties" tabIndex={-1} className="read-aloud scroll-mt-24">
        Owned properties
      </h2>
      {properties.length > 1 && open && onChoose && (
        <OwnedRegister properties={properties} chosenId={open.id} onChoose={onChoose} />
      )}
      {open ? (
        <OwnedProperty key={open.id} holding={open} isOnMap={propertyId !== undefined} />
      ) : (
        <p className="py-4">
          No owned properties yet.{' '}
          <TextLink href={isDm ? '/party?section=funds' : '/market'}>
            {isDm ? 'Add a property in Funds & inventory' : 'View available Market property listings'}
          </TextLink>
        </p>
      )}
      {awaited !== undefined && awaited.length > 0 && (
        <p role="status" className="estate-setup-summary">
          {countOf(awaited.length, 'bought property needs', 'bought properties need')} operations set up:{' '}
          {awaited.join(', ')}. Open “Set up operations” under each property.
        </p>
      )}
      <p className="owned-links">
        {isDm && (
          <>
            <TextLink href="/features/downtime">Review and advance campaign downtime</TextLink>
            <TextLink href="/features/review">Review Inbox</TextLink>
            <TextLink href="/features/financial">Open the complete recurring rule editor</TextLink>
          </>
        )}
        <FeatureLink feature={isDm ? 'reports' : 'finances'}>View financial results</FeatureLink>
        <FeatureLink feature="economy">Trade Exchanges · stored goods & seasonal prices</FeatureLink>
      </p>
    </section>
  )
}
