import { deepFreeze, unfrozen } from '../../base/frozen.ts'
import { findById } from '../../base/index-of-id.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'

/*
 * What is bought one by one stays lots of their own, each with its receipt. Whoever chooses goods sees one lot with all
 * of them, and a command may take as much of it: `takes` says of a command which lots those are.
 */

/** Whether others can tell by its id which one it is: then it stays by itself. */
const isSingle = ({ kind, pool, custody, reservedFor, attuned, uses, unidentified }: Holding) =>
  kind !== 'item' ||
  custody?.kind === 'transit' ||
  // Players can't tell a healing potion from poison: what is refused for both at once would.
  Boolean(pool ?? reservedFor ?? attuned ?? unidentified) ||
  // Of a lot, only the piece in use lacks charges.
  (uses !== undefined && uses.current < uses.max)

/** What a property made says on which day: nobody tells one day's casks from another's. */
const withoutDay = (notes: string) => notes.replace(/; approved day \d+\.$/, '')

/** Whether two lots of one owner differ in nothing but how much there is. */
export const isLike = (a: Holding, b: Holding) =>
  a.name === b.name &&
  !isSingle(a) &&
  withoutDay(a.notes) === withoutDay(b.notes) &&
  sameParts({ ...a, id: b.id, quantity: b.quantity, notes: b.notes }, b)

/** Goods as they are chosen from: those that nothing tells apart are one lot. What is chosen already stays as it is. */
export function joinLikeLots(lots: readonly Holding[], isChosen: (id: string) => boolean = () => false): Holding[] {
  const joined: Holding[] = []
  const places = new Map<string, number[]>()
  for (const lot of lots) {
    // Compared with the few that can be like it, among thousands.
    const key = `${lot.purseId} ${lot.unitCopper} ${lot.name}`
    const namesakes = places.get(key) ?? []
    const place = namesakes.find((index) => {
      const other = joined[index]
      return other && isLike(other, lot) && !(isChosen(other.id) && isChosen(lot.id))
    })
    const other = place === undefined ? undefined : joined[place]
    if (place === undefined || !other) places.set(key, [...namesakes, joined.push(lot) - 1])
    else joined[place] = { ...(isChosen(lot.id) ? lot : other), quantity: other.quantity + lot.quantity }
  }
  return joined
}

/** One of them as it is chosen, with all that is like it. */
export function findJoinedLot(lots: readonly Holding[], id: string): Holding | undefined {
  const lot = findById(lots, id)
  const isChosen = (each: string) => each === id
  return (
    lot &&
    findById(
      joinLikeLots(
        unfrozen(lots).filter(({ name }) => name === lot.name),
        isChosen,
      ),
      id,
    )
  )
}

/** A commodity as an exchange sees it, which doesn't ask what was paid for it in which season, or where. */
export const asMerchandise = (lot: Holding): Holding =>
  lot.commodityId ? { ...lot, unitCopper: 0, notes: lot.notes.replace(/; acquired at .+\.$/, '') } : lot

export interface TakenLot {
  holdingId: string
  quantity: number
  /** An exchange gets it. */
  isMerchandise?: true
}

/**
 * The campaign in which each of these lots has as much as is wanted, if there are others like it. They go first: what
 * else asks for the lot by its id finds it as long as it can be there.
 */
export function gatherLikeLots(table: CampaignTable, wanted: readonly TakenLot[]): CampaignTable {
  const { holdings } = table
  const named = new Map<string, number>()
  for (const { holdingId, quantity } of wanted) named.set(holdingId, (named.get(holdingId) ?? 0) + quantity)
  const counts = new Map<string, number>()
  for (const [holdingId, quantity] of named) {
    const lot = findById(holdings, holdingId)
    if (!lot || lot.quantity >= quantity) continue
    const isSold = wanted.some((one) => one.isMerchandise && one.holdingId === holdingId)
    const isAlike = (other: Holding) =>
      isSold ? lot.name === other.name && isLike(asMerchandise(lot), asMerchandise(other)) : isLike(lot, other)
    // What stays behind keeps its own value.
    const most = isSold ? quantity - lot.quantity : quantity
    let gathered = 0
    for (const other of holdings) {
      const left = counts.get(other.id) ?? other.quantity
      const taken = Math.min(left, most - gathered)
      if (taken <= 0 || named.has(other.id) || !isAlike(other)) continue
      gathered += taken
      counts.set(other.id, left - taken)
    }
    if (gathered > 0) counts.set(holdingId, lot.quantity + gathered)
  }
  if (counts.size === 0) return table
  const changed = unfrozen(holdings).flatMap((holding) => {
    const quantity = counts.get(holding.id)
    if (quantity === undefined) return holding
    return quantity > 0 ? { ...holding, quantity } : []
  })
  return deepFreeze({ ...table, holdings: changed })
}
