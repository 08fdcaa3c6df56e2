/*
 * Draws one ship with its crew, cargo and damaged parts in a scene that fits its mode, and says
 * the same in words for those who can't see it. One ledger read gathers the people, lots, voyage
 * and port names, and both the picture and the caption are made from that result. The picture is
 * hidden from screen readers, so whatever it gains has to be told in the caption too.
 */
import type { CSSProperties } from 'react'
import { clsx } from 'clsx'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { ShipComponent } from '#model/records/fleet/ship-stats.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import { isOpenVoyage, type Voyage } from '#model/records/fleet/voyage.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { isStoredAt } from '#model/rules/estates/property-storage.ts'
import { Person } from '#ui/icons/person.tsx'
import { heaviestFirst, WeighedStore } from '../storage/weighed-store.tsx'
import { Coasts, Hull, Rigging, Stocks } from './ship-drawing.tsx'
import { VoyageLog } from './voyage-log.tsx'
import './ship-in-section.css'

/**
 * A ship cut open: people at the rail, cargo in the hold, hit points where the part is. At sea it lies between its ports,
 * as far along as the voyage; in port its sails are furled, and in a yard it stands on stocks.
 */
export function ShipInSection({ holding, vessel }: { holding: Holding; vessel: Vessel }) {
  const shown = useLedgerValue(({ purses, holdings, journal }) => {
    const { aboard, voyages } = readFleet(journal.fleet)
    const isOurs = ({ propertyId }: { propertyId: string }) => propertyId === holding.id
    // A voyage that is only proposed hasn't moved the ship, so it is passed over.
    const voyage = voyages.find((one) => isOurs(one) && isOpenVoyage(one) && one.status !== 'proposed')
    const { locations } = readMarket(journal.market)
    // A missing or unknown id still gives a name here, as the voyage sentence needs two ports. The
    // ship's own port falls back to empty text instead, and the sentence then leaves it out.
    const nameOf = (id: string | undefined) => findById(locations, id ?? '')?.name ?? 'an unknown port'
    // A purse id that finds no purse adds an empty list and so drops out. The voyage is handed on
    // only while the vessel is sailing. Lots are sorted once, so the hold and the caption share
    // the same order.
    return {
      people: aboard.filter(isOurs).flatMap(({ purseId }) => findById(purses, purseId) ?? []),
      lots: heaviestFirst(holdings.filter((lot) => isStoredAt(lot, holding.id))),
      voyage: vessel.mode === 'sailing' ? voyage : undefined,
      port: findById(locations, holding.locationId ?? '')?.name ?? '',
      from: nameOf(voyage?.originId),
      to: nameOf(voyage?.destinationId),
    }
  })
  if (!shown) return null
  const { people, lots, voyage, port, from, to } = shown
  const { mode, stats } = vessel
  // Dry storage and the shipyard share one scene, the only one with stocks.
  const scene = mode === 'sailing' ? 'sea' : mode === 'docked' ? 'port' : 'yard'
  const isUnderSail = scene === 'sea'
  // A share from 0 to 1 that the stylesheet reads as --way: 360 of 1440 minutes gives 0.25. At sea
  // without a voyage the ship lies halfway, and ashore or in port it stays at 0.2. The duration
  // has to be above zero.
  const way = isUnderSail ? (voyage ? voyage.elapsedMinutes / voyage.durationMinutes : 0.5) : 0.2
  return (
    <figure className="passage" data-scene={scene} aria-label={`${holding.name} in section`}>
      <div className="passage-view" aria-hidden>
        <Coasts isUnderSail={isUnderSail} />
        <div className="vessel" style={{ '--way': way } as CSSProperties}>
          <Rigging isUnderSail={isUnderSail} />
          <Rail people={people} />
          <Hull />
          {scene === 'yard' && <Stocks />}
          <div className="hold">
            <WeighedStore lots={lots} capacity={stats.cargoWeight} />
          </div>
          <span className="hull-name">
            <span>{holding.name}</span>
          </span>
          <Parts components={stats.components} />
        </div>
      </div>
      {voyage && <VoyageLog voyage={voyage} from={from} to={to} />}
      <figcaption className="read-aloud">
        <p>{whereabouts(vessel, { voyage, port, from, to })}</p>
        <p>Aboard: {people.map(({ name }) => name).join(', ') || 'nobody'}.</p>
        <p>In the hold: {cargoInWords(lots)}.</p>
        <p>Hit points: {stats.components.map(({ name, hp, maxHp }) => `${name} ${hp} of ${maxHp}`).join(', ')}.</p>
      </figcaption>
    </figure>
  )
}

/** Where people stand, the middle of the rail first; in percent of the drawing. */
const places = [
  [37, 53.4],
  [45, 53.4],
  [53, 53.4],
  [61, 53.4],
  [18.5, 44.6],
  [69, 53.4],
  [11, 44.6],
  [79, 47.6],
  [27.5, 44.6],
  [87, 47.6],
] as const

/** Whoever has no place at the rail is counted; the list below it names everybody. */
function Rail({ people }: { people: readonly Purse[] }) {
  // With more people than the ten places, the last place is given up for the count. Twelve people
  // show nine and "+3"; exactly ten all show.
  const shown = people.length > places.length ? people.slice(0, places.length - 1) : people
  return places.slice(0, people.length).map(([left, top], index) => {
    // Undefined only at that last place, where the count is drawn under the key "rest".
    const person = shown[index]
    return (
      <span key={person?.id ?? 'rest'} className="mate" style={{ left: `${left}%`, top: `${top}%` }}>
        {person ? (
          <Person name={person.name} portrait={person.portrait} />
        ) : (
          <span className="who">+{people.length - shown.length}</span>
        )}
      </span>
    )
  })
}

/** Each place of the drawing shows the part that is worst off there. */
const partPlaces: Readonly<Record<string, readonly ShipComponent['kind'][]>> = {
  sails: ['movement'],
  hull: ['hull'],
  helm: ['helm'],
  bow: ['weapon', 'other'],
}

/**
 * From 0 for a wrecked part to 1 for an intact one; maxHp has to be above zero.
 */
const soundness = ({ hp, maxHp }: ShipComponent) => hp / maxHp

function Parts({ components }: { components: readonly ShipComponent[] }) {
  return Object.entries(partPlaces).map(([place, kinds]) => {
    // The order goes by share and not by points: 30 of 100 comes before 20 of 40, as 0.3 is less
    // than 0.5.
    const here = components.filter(({ kind }) => kinds.includes(kind)).toSorted((a, b) => soundness(a) - soundness(b))
    const [part] = here
    if (!part) return null
    const style = { '--at': `${100 * soundness(part)}%` } as CSSProperties
    // Exactly half isn't low yet. The number after the name counts the other parts at this place,
    // which are named only in the caption.
    return (
      <span key={place} className={clsx('ship-part', `ship-part--${place}`, soundness(part) < 0.5 && 'is-low')}>
        <span className="ship-part-name">
          {part.name}
          {here.length > 1 && ` +${here.length - 1}`}
        </span>
        <b>
          {part.hp}/{part.maxHp}
        </b>
        <i style={style} />
      </span>
    )
  })
}

interface Whereabouts {
  voyage: Voyage | undefined
  port: string
  from: string
  to: string
}

function whereabouts({ mode }: Vessel, { voyage, port, from, to }: Whereabouts): string {
  // Empty when there is no port name, so the sentence reads "In port, its sails furled." without a
  // gap.
  const at = port && ` at ${port}`
  if (mode === 'docked') return `In port${at}, its sails furled.`
  if (mode === 'dry-storage') return `In dry storage${at}.`
  if (mode === 'shipyard') return `In the shipyard${at}.`
  // Whatever mode is left by now counts as being at sea, so a new mode needs its own line above.
  if (!voyage) return 'At sea.'
  const gone = Math.round((100 * voyage.elapsedMinutes) / voyage.durationMinutes)
  return `At sea from ${from} to ${to}, ${gone}% of the way${voyage.status === 'blocked' ? ', and held up' : ''}.`
}

/** As many as the drawing has places for. */
const mostLots = 8

function cargoInWords(lots: readonly Holding[]): string {
  const named = lots.slice(0, mostLots).map(({ quantity, name }) => `${quantity} ${name}`)
  // Eleven lots name the eight heaviest and add a count for the other three. An empty hold joins
  // to empty text and becomes "nothing".
  const rest = lots.length - named.length
  return [...named, ...(rest > 0 ? [countOf(rest, 'more lot')] : [])].join(', ') || 'nothing'
}
