import type { Purse } from '../../../records/characters/purse.ts'
import type { FavourTotals } from '../favour-totals.ts'
import { compareClaimants } from '../pool-lots.ts'

/** Whose turn it is after somebody's, in the order of claimants and around again; its place among them. */
export function placeAfter(claimants: readonly Purse[], last: Pick<Purse, 'id' | 'name'> | undefined): number {
  return Math.max(0, last ? claimants.findIndex((purse) => compareClaimants(purse, last) > 0) : 0)
}

/** Hands units out one by one; the turn goes on from lot to lot, and from one resolution to the next. */
export class TurnOrder {
  /** Who received the last unit. */
  last: Purse | undefined
  readonly #received: Map<string, number> | undefined

  constructor(last: Purse | undefined, favour?: FavourTotals) {
    this.last = last
    this.#received = favour && new Map(favour)
  }

  /** With favour, only those furthest behind have a turn; whoever comes before the plain order by that is noted. */
  handOut(claimants: readonly Purse[], units: number, unitCopper: number, favoured: string[]) {
    // Counted in lists: a lot can have a hundred thousand arrows.
    const counts = claimants.map(() => 0)
    const received = claimants.map(({ id }) => this.#received?.get(id) ?? 0)
    const favouredPlaces = new Set<number>()
    let place = placeAfter(claimants, this.last)
    for (let unit = 0; unit < units; unit += 1) {
      const plain = place
      if (this.#received) {
        const least = Math.min(...received)
        while (received[place] !== least) place = (place + 1) % claimants.length
        received[place] = least + unitCopper
        if (place !== plain) favouredPlaces.add(place)
      }
      counts[place] = (counts[place] ?? 0) + 1
      this.last = claimants[place]
      place = (place + 1) % claimants.length
    }
    for (const [index, { id }] of claimants.entries()) this.#received?.set(id, received[index] ?? 0)
    favoured.push(...Array.from(favouredPlaces, (index) => claimants[index]?.id ?? ''))
    return claimants.map(({ id }, index) => ({ purseId: id, quantity: counts[index] ?? 0 }))
  }
}
