import { abilityKeys } from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { sheetAbilities, sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'
import { endOf } from '#platform/reading/page-columns.ts'
import type { PageLine } from '#platform/reading/page-lines.ts'
import { printedLabel } from './sheet-from-text.ts'

interface Label extends PageLine {
  name: string
}

type Pair = readonly [label: Label, value: PageLine]

/** Elsewhere, a label or two may stand alone in running text. */
const fewestPairs = 6

const abilities: ReadonlySet<string> = new Set(abilityKeys.map((key) => sheetAbilities[key].toLowerCase()))

/** What has a large box, whose text may begin far from its label. */
const largeBoxes =
  /^(?:attacks|equipment|features|personality|traits|ideals|bonds|flaws|other prof|proficiencies|languages|spells|character back|allies|treasure)/

/** Further than anything on one page is from anything else. */
const betweenPages = 10_000

/**
 * Reads a form that was printed into a file: its boxes are gone, and what somebody wrote stands above, below or beside
 * its label. Any other document gives nothing.
 */
export function sheetFromPrintedForm(lines: readonly PageLine[]): SheetReading | undefined {
  const hasFullName = lines.some(({ text }) => printedLabel(text) === 'character name')
  const labels: Label[] = []
  const free = new Set<PageLine>()
  const entries: [name: string, text: string][] = []
  const put = (name: string, text: string) => entries.push([name.charAt(0).toUpperCase() + name.slice(1), text])
  // A number beside an ability is what it saves with; the ability itself has boxes above or below.
  const putBeside = (name: string, text: string) => put(abilities.has(name) ? `${name} save` : name, text)
  for (const line of lines.map((each) => ({ ...each, y: each.y - each.page * betweenPages }))) {
    const name = printedLabel(line.text)
    const [, before, number = before] = /^([+\-\u2212]?\d+)\s|\s([+\-\u2212]?\d+)$/.exec(line.text) ?? []
    const numbered = number && printedLabel(line.text.replace(number, ''))
    // An attack has one, too.
    if (name === 'name' && hasFullName) continue
    if (name) labels.push({ ...line, name })
    else if (numbered) putBeside(numbered, number)
    else free.add(line)
  }
  const take = (isOne: (label: Label) => boolean, values = free, side = 0) =>
    nearestPairs(labels.filter(isOne), values, (label, value) => distance(label, value, labels, side))

  const small = take(({ name }) => !largeBoxes.test(name))
  if (small.length < fewestPairs) return undefined
  for (const [label, value] of small) (isLevel(label, value) ? putBeside : put)(label.name, value.text)
  // An ability has a second box, near the first one.
  const boxes = small.flatMap(([{ name }, value]) => (abilities.has(name) ? [{ ...value, name }] : []))
  const numbers = new Set([...free].filter(({ text }) => /^[+\-\u2212]?\d{1,2}$/.test(text)))
  const height = (box: Label, value: PageLine) => {
    const far = Math.abs(box.y - value.y)
    return isInColumn(box, value) && far < 60 ? far : Infinity
  }
  for (const [{ name }, value] of nearestPairs(boxes, numbers, height)) {
    put(`${name} mod`, value.text)
    free.delete(value)
  }
  for (const attack of attacksAmong(free)) {
    put(`actions ${entries.length}`, textOf(attack))
    for (const line of attack) free.delete(line)
  }
  // All large boxes of a form have their labels on the same side.
  const [above = [], below = []] = [1, -1].map((side) => take(({ name }) => largeBoxes.test(name), new Set(free), side))
  for (const [label, value] of above.length > below.length ? above : below)
    put(label.name, boxText(label, value, labels, free))
  return sheetFromForm(entries)
}

/** Each label with the text that is nearest to it. No text belongs to two. */
function nearestPairs(
  labels: readonly Label[],
  values: Set<PageLine>,
  distanceOf: (label: Label, value: PageLine) => number,
): Pair[] {
  const met = new Set<Label>()
  return labels
    .flatMap((label) => Array.from(values, (value) => ({ label, value, distance: distanceOf(label, value) })))
    .filter(({ distance: far }) => far < Infinity)
    .toSorted((a, b) => a.distance - b.distance)
    .flatMap(({ label, value }) => {
      if (met.has(label) || !values.delete(value)) return []
      met.add(label)
      return [[label, value] as const]
    })
}

/** How far a text is from a label, or Infinity where it can't belong to it. `side` is 1 above the label and -1 below. */
function distance(label: Label, value: PageLine, labels: readonly Label[], side: number): number {
  const gap = gapBetween(label, value)
  if (isLevel(label, value)) return side === 0 && gap < 30 ? Math.max(0, gap) : Infinity
  const height = value.y - label.y
  const reach = side === 0 ? (abilities.has(label.name) ? 60 : 3 * Math.max(label.size, value.size)) : betweenPages / 2
  if (!isInColumn(label, value) || Math.abs(height) > reach || height * side < 0) return Infinity
  // Between two labels, a text belongs to the upper one.
  return isParted(label, value, labels) ? Infinity : Math.abs(height) + (height > 0 ? 1 : 0)
}

/** Whether another label stands between a label and a text. */
function isParted(label: Label, value: PageLine, labels: readonly Label[]): boolean {
  return labels.some((other) => isInColumn(other, value) && (other.y - label.y) * (other.y - value.y) < 0)
}

function isLevel(one: PageLine, other: PageLine): boolean {
  return Math.abs(one.y - other.y) <= 3
}

function gapBetween(one: PageLine, other: PageLine): number {
  return Math.max(one.x, other.x) - Math.min(endOf(one), endOf(other))
}

/** Short texts begin or end beside a label that stands in the middle of its box. */
function isInColumn(one: PageLine, other: PageLine): boolean {
  return gapBetween(one, other) < 15
}

const textOf = (row: readonly PageLine[]) => row.map(({ text }) => text).join(' ')

/** Rows of an attack's name, its bonus and its damage. Other boxes may stand beside them. */
function attacksAmong(lines: ReadonlySet<PageLine>): PageLine[][] {
  return Array.from(lines).flatMap((damage) => {
    if (!/\d*d\d/.test(damage.text)) return []
    const before = [...lines]
      .filter((line) => isLevel(line, damage) && line.x <= damage.x)
      .toSorted((a, b) => a.x - b.x)
    const attack = [1, 2, 3]
      .map((count) => before.slice(-count))
      .find((row) => /^[^\d+\-\u2212].*\s[+\-\u2212]\d+\s+\d*d\d/.test(textOf(row)))
    return attack ? [attack] : []
  })
}

/** All that stands in a box, told by the line that is nearest to its label. */
function boxText(label: Label, nearest: PageLine, labels: readonly Label[], free: ReadonlySet<PageLine>): string {
  const side = nearest.y - label.y
  const isInBox = (line: PageLine) =>
    (line.y - label.y) * side > 0 &&
    Math.abs(line.x - nearest.x) < 30 &&
    !isParted(label, { ...nearest, y: line.y }, labels)
  return [...free]
    .filter(isInBox)
    .toSorted((a, b) => b.y - a.y)
    .map(({ text }) => text)
    .join('\n')
}
