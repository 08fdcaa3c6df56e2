import { canonicalJson } from '../base/canonical-json.ts'
import { deepFreeze } from '../base/frozen.ts'
import { remembered } from '../base/remembered.ts'
import { settled } from '../base/settled.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { RealmConditions } from '../records/realm.ts'

export interface ViewOptions {
  /** The viewer is the DM on the device that the campaign belongs to. */
  ownedDevice?: boolean
  /** What players may see of the maps was worked out before, as in a shared room's copy. */
  tabletopProjected?: boolean
  /** Adds the party's characters by name, for choosing whom to give or write to. */
  directory?: boolean
  /** Factions that players don't know of by now, though the campaign that is looked at, an ended session's, tells them. */
  hiddenFactions?: readonly string[]
}

export type Viewer = Pick<Actor, 'id' | 'role' | 'purseIds'>

/** Somebody looks at a campaign. */
export interface Viewing {
  readonly table: CampaignTable
  readonly actor: Viewer
  readonly options: ViewOptions
  /** What each part came to when this seat last looked. */
  readonly parts: Map<ViewPart<unknown>, { inputs: readonly unknown[]; result: unknown }>
}

/** One part of what a seat sees. */
export type ViewPart<R> = (viewing: Viewing) => R

/**
 * Defines a part of the view by what it is made from. As long as none of that changes, the part is the very same object:
 * a purchase costs the parts it touches, and screens repaint those. `make` gets nothing but its inputs, so no part can
 * go stale.
 */
export function viewPart<const Inputs extends readonly unknown[], R>(
  inputsOf: (viewing: Viewing) => Inputs,
  make: (...inputs: Inputs) => R,
  settle: (result: R, before: R | undefined) => R = settled,
): ViewPart<R> {
  const part: ViewPart<R> = (viewing) => {
    const inputs = inputsOf(viewing)
    const last = viewing.parts.get(part)
    if (last?.inputs.every((input, index) => input === inputs[index])) return last.result as R
    const result = deepFreeze(settle(make(...inputs), last?.result as R | undefined))
    viewing.parts.set(part, { inputs, result })
    return result
  }
  return part
}

/** Seats change their characters now and then; what is remembered of so many is enough. */
const mostSeats = 50

type Seats = Map<string, Omit<Viewing, 'table'>>

/**
 * Every change makes a new table, but the realm's conditions hardly ever change: by them a campaign's next table finds
 * what its seats saw of the last one, and with them it is forgotten.
 */
const seatsOf = remembered((_realm: RealmConditions): Seats => new Map())

export function viewingOf(table: CampaignTable, actor: Viewer, options: ViewOptions = {}): Viewing {
  const seats = seatsOf(table.realm)
  const key = seatKey(actor, options)
  let seat = seats.get(key)
  if (!seat) {
    const { id, role, purseIds } = actor
    if (seats.size >= mostSeats) seats.clear()
    seat = { actor: { id, role, purseIds: [...purseIds] }, options: { ...options }, parts: new Map() }
    seats.set(key, seat)
  }
  return { table, ...seat }
}

export function seatKey({ id, role, purseIds }: Viewer, options: ViewOptions): string {
  return canonicalJson([id, role, purseIds, options])
}
