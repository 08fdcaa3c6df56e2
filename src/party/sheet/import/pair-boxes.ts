import { groupBy } from '#model/base/group-by.ts'
import { endOf } from '#platform/reading/page-columns.ts'
import { median, type PageLine } from '#platform/reading/page-lines.ts'

export interface Box extends PageLine {
  /** What the file has in one piece, such as "GP 150", may be several boxes. */
  piece: PageLine
}

export interface Label extends Box {
  name: string
}

export interface Pair {
  label: Label
  value: Box
  side: Side
}

const sides = ['right', 'left', 'below', 'above'] as const
type Side = (typeof sides)[number]
export const isBeside = (side: Side) => side === 'left' || side === 'right'
const opposite = { right: 'left', left: 'right', below: 'above', above: 'below' } as const

/** All that stands on a form: its labels, and the texts whose label isn't known yet. */
export interface Form {
  labels: readonly Label[]
  free: Set<Box>
  /** Labels whose value is known, or isn't a single box. */
  met: Set<Label>
}

export interface Group {
  labels: readonly Label[]
  isValue: (text: string) => boolean
  /** What may be one that was misread. */
  isUnclear?: (text: string) => boolean
  /** How far beside its label a value may stand; above or below, it is half of that. */
  reach: number
  /** On how many sides values may stand. What is left then has none: a number near it would be another thing's. */
  ways: number
  /** Fewer tell nothing. */
  fewest?: number
}

/**
 * Finds the values of labels that belong together, such as the six abilities or the coins. A form writes them all on one
 * side of their labels: it is the side that explains most of them, whatever is nearest to a single one. Where two sides
 * explain as much, nothing is guessed. Values that were found are no longer free.
 */
export function pairBoxes(form: Form, group: Group): Pair[] {
  const way = group.ways > 0 ? bestWay(form, group) : []
  if (way.length < (group.fewest ?? 1)) return []
  for (const { label, value } of way) {
    form.free.delete(value)
    form.met.add(label)
  }
  const labels = group.labels.filter((label) => !form.met.has(label))
  return [...way, ...pairBoxes(form, { ...group, labels, ways: group.ways - 1 })]
}

/** The same for second boxes: they stand beside what a label and its first one make up together. */
export function pairSecondBoxes(form: Form, group: Omit<Group, 'labels'>, first: readonly Pair[]): Pair[] {
  const labels = first.map(({ label, value }) => {
    const [x, y] = [Math.min(label.x, value.x), Math.min(label.y, value.y)]
    const size = Math.max(label.y + label.size, value.y + value.size) - y
    return { ...label, x, y, size, width: Math.max(endOf(label), endOf(value)) - x }
  })
  const paired = new Set(first.map(({ label }) => label))
  const others = form.labels.filter((label) => !paired.has(label))
  return pairBoxes({ ...form, labels: [...others, ...labels] }, { ...group, labels, fewest: 2 })
}

function bestWay(form: Form, group: Group): Pair[] {
  const ways = sides
    .map((side) => pairsOn(side, form, group))
    .filter((way) => way.length > 0)
    .toSorted((a, b) => b.length - a.length || farOf(a) - farOf(b))
  const [best = []] = ways
  const labels = new Map(best.map(({ value, label }) => [value, label]))
  const isAtOdds = (way: readonly Pair[]) => way.some(({ value, label }) => (labels.get(value) ?? label) !== label)
  const rivals = ways.filter(
    (way) => way !== best && (isAtOdds(way) || (group.ways === 1 && way.length === best.length)),
  )
  if (rivals.length === 0) return best
  // What one of them leaves over may be another label's value.
  const [likely, other] = [best, ...rivals]
    .map((way) => ({ way, explained: way.length + othersExplained(form, group, way) }))
    .toSorted((a, b) => b.explained - a.explained)
  return likely && likely.explained > (other?.explained ?? 0) ? likely.way : []
}

function othersExplained(form: Form, group: Group, way: readonly Pair[]): number {
  const taken = new Set(way.map(({ value }) => value))
  const free = new Set([...form.free].filter((value) => !taken.has(value)))
  const met = new Set([...form.met, ...group.labels])
  const others = { labels: form.labels.filter((label) => !met.has(label)), isValue: () => true, reach: 60, ways: 1 }
  return new Set(neighbours({ ...form, free, met }, others).map(({ label }) => label)).size
}

/** Whatever could be a value of one of the labels. */
export function neighbours(form: Form, group: Group): Pair[] {
  return sides.flatMap((side) => pairsOn(side, form, group))
}

/** The labels whose neighbour on a side is a value that has no other label so near. */
function pairsOn(side: Side, { labels, free, met }: Form, group: Group): Pair[] {
  const pages = groupBy([...labels, ...free], ({ page }) => page)
  const near = (box: Box, on: Side) => neighbour(box, on, pages.get(box.page) ?? [])
  const waiting = new Set<Box>(labels.filter((label) => !met.has(label)))
  return group.labels.flatMap((label) => {
    const value = near(label, side)
    if (
      !value ||
      !free.has(value) ||
      !(group.isValue(value.text) || group.isUnclear?.(value.text)) ||
      near(value, opposite[side]) !== label
    )
      return []
    const far = distance(label, value, side)
    if (far > (isBeside(side) ? group.reach : group.reach / 2)) return []
    const isOthers = sides.some((each) => {
      const other = each === opposite[side] ? undefined : near(value, each)
      return other && waiting.has(other) && 1.5 * distance(value, other, each) + 3 < far
    })
    return isOthers ? [] : [{ label, value, side }]
  })
}

const farOf = (way: readonly Pair[]) => median(way.map(({ label, value, side }) => distance(label, value, side)))

/** What stands next to a box on one side. */
function neighbour(box: Box, side: Side, all: readonly Box[]): Box | undefined {
  let nearest: Box | undefined
  let least = Infinity
  for (const other of all) {
    const far = other === box ? Infinity : distance(box, other, side)
    // In one row, the one that stands straight above or below.
    const isNearer = nearest && Math.abs(far - least) <= 3 ? aslant(box, other) < aslant(box, nearest) : far < least
    if (far < Infinity && isNearer) [nearest, least] = [other, far]
  }
  return nearest
}

const aslant = (one: PageLine, other: PageLine) => Math.abs(one.x + one.width / 2 - other.x - other.width / 2)

/** From one box to another on that side of it, or Infinity where it isn't. */
function distance(box: PageLine, other: PageLine, side: Side): number {
  const up = other.y - box.y
  const between = Math.max(box.x, other.x) - Math.min(endOf(box), endOf(other))
  const isLevel = Math.abs(up) <= Math.max(3, 0.4 * Math.min(box.size, other.size))
  if (isBeside(side)) {
    const isThere = isLevel && (side === 'right' ? other.x > box.x : other.x < box.x)
    return isThere ? Math.max(0, between) : Infinity
  }
  // Short texts begin or end beside a label that stands in the middle of its box.
  const isThere = !isLevel && between < 15 && (side === 'above' ? up > 0 : up < 0)
  return isThere ? Math.max(0, Math.abs(up) - (up > 0 ? box.size : other.size)) : Infinity
}
