/*
 * Opens what a record offers beside the map, after checking that the seat may reach it. The
 * record's kind picks a component from one table, and each of these receives the campaign, a way
 * to close and the services handed in through `slots`. The larger parts, such as a shop or a ship,
 * are therefore not imported here but arrive as components. Kinds that have little to offer show
 * their text or a link to their own page.
 */
import { Suspense, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { mapRecordName } from '#model/rules/maps/placed-records.ts'
import { recordAccessible } from '#model/rules/maps/record-access.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { journalEntryHref } from '#shell/links/journal-anchors.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { MoveHereButtons } from '../groups/move-here-buttons.tsx'
import type { MapServices, MapSlots } from '../map-slots.ts'
import './here.css'

interface MapServicePanelProps {
  reference: RecordReference
  table: CampaignTable
  slots: MapSlots
  close: () => void
  /**
   * Turned off by a caller that already shows the record's name; it is on by default.
   */
  titled?: boolean
}

/** What a record offers, opened beside the map. Each part asks again whether the party may use it from where it is. */
export function MapServicePanel({ titled = true, ...props }: MapServicePanelProps) {
  const { reference, table, close } = props
  const seat = useSeat()
  // Runs on each render and not just on opening, so a record that is withdrawn or removed while
  // the panel is open gives way to this message. The seat's hook is called before it, as hooks may
  // not follow an early return.
  if (!recordAccessible(table, reference, seat))
    return (
      <>
        <p className="hint">This record is no longer available here. Your map view does not grant remote access.</p>
        <Button variant="secondary" className="justify-self-start" onClick={close}>
          Close service
        </Button>
      </>
    )
  // Needs a capital letter, because JSX would take a lower-case name for an HTML element.
  const Service = kinds[reference.kind]
  // May be absent, in which case the section shows only its title. When present it calls its child
  // function with the services, and the fallback above covers the time while something inside is
  // still loading.
  const { Services } = props.slots
  return (
    <section aria-label="Map service" className="map-service">
      {titled && <h3 className="subheading">{mapRecordName(table, reference)}</h3>}
      <Suspense fallback={<p role="status">Opening service…</p>}>
        {Services && <Services>{(services) => <Service {...{ table, close, services }} id={reference.id} />}</Services>}
      </Suspense>
    </section>
  )
}

interface ServiceProps extends Pick<MapServicePanelProps, 'table' | 'close'> {
  id: string
  services: MapServices
}

/**
 * The type demands an entry for every kind of reference, so a new kind does not compile until it
 * is given something to show here.
 */
const kinds: Readonly<Record<RecordReference['kind'], React.ComponentType<ServiceProps>>> = {
  shop: ShopService,
  npc: PersonService,
  property: ({ id, services: { Property } }) => <Property propertyId={id} />,
  listing: ({ id, services: { Listing } }) => <Listing listingId={id} />,
  exchange: ({ id, services: { Exchange } }) => <Exchange exchangeId={id} />,
  facility: DockService,
  // The prefix is joined on before encoding, so the colon is escaped as well: the id kim ends up
  // as `party%3Akim` in the address.
  character: ({ id }) => (
    <ArrowLink href={`/characters?id=${encodeURIComponent(`party:${id}`)}`}>Open character sheet</ArrowLink>
  ),
  location: PlaceService,
  // An entry that cannot be found leaves the paragraph empty, and the link below it is shown all
  // the same.
  entry: ({ id, table }) => (
    <>
      <p className="whitespace-pre-line">{findById(table.journal.entries ?? [], id)?.text}</p>
      <ArrowLink href={journalEntryHref(id)}>Open journal entry</ArrowLink>
    </>
  ),
  handout: ({ id, table }) => <p className="whitespace-pre-line">{textOf(findById(table.handouts, id))}</p>,
}

/**
 * Not every handout need have a text, so the field is tested for being there and being a string. A
 * missing handout or one of another sort yields no words instead of an error.
 */
function textOf(handout: object | undefined): string {
  return handout && 'text' in handout && typeof handout.text === 'string' ? handout.text : ''
}

/**
 * A shop is also a post office when one of the postal offices names its id. The mail part is then
 * added in a fold below the usual shop, and a shop that is removed closes the whole panel.
 */
function ShopService({ id, table, close, services: { Shop, PostOffice } }: ServiceProps) {
  const { postal } = readPropertyOperations(table.journal.propertyOperations)
  const isPostOffice = postal.offices.some(({ shopId }) => shopId === id)
  return (
    <>
      <Shop shopId={id} onRemoved={close} />
      {isPostOffice && (
        <FoldSection title="Post office · letters & manager orders">
          <PostOffice />
        </FoldSection>
      )}
    </>
  )
}

function PersonService({ id, close, services: { Person, Training } }: ServiceProps) {
  // Training is mounted only while it is open, so closing it drops whatever state that part keeps
  // within itself. The farewell in the conversation closes the panel, not just the training.
  const [isTraining, setTraining] = useState(false)
  return (
    <>
      <Person npcId={id} onFarewell={close} />
      <Button
        variant="secondary"
        className="justify-self-start"
        aria-expanded={isTraining}
        onClick={() => setTraining(!isTraining)}
      >
        {isTraining ? 'Close training' : 'Train this NPC'}
      </Button>
      {isTraining && <Training initialNpcId={id} />}
    </>
  )
}

/** Whoever comes to a dock looks after all of the own ships, wherever they are. */
function DockService({ id, table, services: { Ship } }: ServiceProps) {
  const seat = useSeat()
  const { facilities, vessels } = readFleet(table.journal.fleet)
  // Keeps those properties of the seat that a vessel in the fleet points to: with a house and a
  // ship owned, only the ship is listed. The dock's id plays no part in this and serves only for
  // the name above.
  const ships = propertiesOf(table, seat).filter((holding) =>
    vessels.some(({ propertyId }) => propertyId === holding.id),
  )
  return (
    <>
      <p>{findById(facilities, id)?.name} · dock / shipyard</p>
      {ships.map((holding) => (
        <FoldSection key={holding.id} title={holding.name}>
          <Ship holding={holding} />
        </FoldSection>
      ))}
      <ArrowLink href="/features/properties#owned-properties">Open Property Management</ArrowLink>
    </>
  )
}

function PlaceService({ id, table }: ServiceProps) {
  // Moving the party is offered to the DM alone; a player gets the description and the hint.
  const isDm = useSeat().role === 'dm'
  const { locations } = readMarket(table.journal.market)
  // An unknown location falls back to an empty object, so taking the description out of it gives
  // undefined instead of throwing, and its paragraph is left out.
  const { description } = findById(locations, id) ?? {}
  return (
    <>
      {description && <p className="whitespace-pre-line">{description}</p>}
      <p className="small hint">Browsing leaves party location and campaign time unchanged.</p>
      {isDm && <MoveHereButtons table={table} locationId={id} />}
    </>
  )
}
