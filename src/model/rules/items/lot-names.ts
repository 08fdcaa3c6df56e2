import { groupBy } from '../../base/group-by.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { cutText } from '../../base/text.ts'
import type { Holding } from '../../records/items/holding.ts'
import { usesLabel } from './item-details.ts'

type Trait = (lot: Holding) => string | false | undefined

/** What can differ between things of one name, in the order that it is told. */
const traits: readonly Trait[] = [
  ({ equipped }) => equipped && 'equipped',
  ({ attuned }) => attuned && 'attuned',
  ({ uses }) => uses && usesLabel(uses),
  ({ unidentified }) => unidentified && 'unidentified',
  ({ unitCopper, unidentified }) => !unidentified && `${formatCopper(unitCopper)} each`,
  ({ notes }) => {
    const text = notes.trim().replaceAll(/\s+/g, ' ')
    return text.length > 28 ? `${cutText(text, 25).trimEnd()}…` : text
  },
]

const whoseName = ({ purseId, name }: Holding) => `${purseId} ${name}`

/**
 * What each of these lots is called where one is chosen: namesakes with what they differ in, "Longsword (equipped)".
 * Whoever sells the spare one must not sell the one in their hand.
 */
export function lotNames(lots: readonly Holding[]): (lot: Holding) => string {
  const differing = new Map<string, readonly Trait[]>()
  for (const [key, namesakes] of groupBy(lots, whoseName))
    if (namesakes.length > 1)
      differing.set(
        key,
        traits.filter((trait) => new Set(namesakes.map((lot) => trait(lot) || '')).size > 1),
      )
  return (lot) => {
    const told = differing.get(whoseName(lot))?.flatMap((trait) => trait(lot) || []) ?? []
    return told.length > 0 ? `${lot.name} (${told.join(', ')})` : lot.name
  }
}
