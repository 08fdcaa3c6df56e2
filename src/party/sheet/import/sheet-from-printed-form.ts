import { coinWorth } from '#model/base/money/coins.ts'
import { readCoinCount } from '#model/base/money/read-money.ts'
import { capitalized } from '#model/base/text.ts'
import { abilityKeys, skillNames } from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { coinLabels, sheetAbilities, sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'
import { endOf } from '#platform/reading/page-columns.ts'
import type { PageLine } from '#platform/reading/page-lines.ts'
import {
  type Box,
  type Form,
  type Group,
  isBeside,
  type Label,
  neighbours,
  type Pair,
  pairBoxes,
  pairSecondBoxes,
} from './pair-boxes.ts'
import { labelPattern, largeBoxes, printedLabel } from './sheet-labels.ts'

/** Elsewhere, a label or two may stand alone in running text. */
const fewestPairs = 6

const abilities = new Map(
  abilityKeys.flatMap((key) => [key, sheetAbilities[key].toLowerCase()].map((name) => [name, key])),
)
const skills: ReadonlySet<string> = new Set(skillNames.map((name) => name.toLowerCase()))
const coins: ReadonlySet<string> = new Set([...Object.keys(coinWorth), ...Object.values(coinLabels)])

/** "1,250", "12 gp" and "~40", but no "Rope, 50 ft" that stands beside the empty box. */
const coinCount = /^\P{L}*\d\P{L}*(?:[csegp]p\b\P{L}*)?$/iu

/** Further than anything on one page is from anything else. */
const betweenPages = 10_000

const labelOrNumber = new RegExp(
  String.raw`(?<=^(?:${labelPattern}): ?).+$|(?:(?:${labelPattern})(?: \([a-z]+\))?:?|[+\-\u2212]?\d[\d.,'’]*(?: ?[csegp]p)?)(?: |$)`,
  'giy',
)
const isBonus = (text: string) => /^[+\-\u2212]?\d{1,2}(?: ?[(/|] ?[+\-\u2212]?\d{1,2}\)?)?$/.test(text)

/** On a picture, a "+1" may be read as anything as short. It is a box all the same, and tells where the others are. */
const isUnclear = (text: string) => /^\S{1,5}$/.test(text)

/**
 * Reads a form that was printed into a file: its boxes are gone, and what somebody wrote stands above, below or beside
 * its label. Any other document gives nothing.
 */
export function sheetFromPrintedForm(printed: readonly PageLine[]): SheetReading | undefined {
  const form = readForm(printed)
  const { labels, free } = form
  const named = (isOne: (name: string) => boolean) => labels.filter(({ name }) => isOne(name))
  const numbers = (names: Pick<ReadonlySet<string>, 'has'>, isValue: Group['isValue']) => ({
    labels: named((name) => names.has(name)),
    isValue,
    reach: 120,
    ways: 1,
  })
  const bonuses = pairBoxes(form, numbers(skills, isBonus))
  // Where an ability stands on a form twice, the number beside it is what it saves with, on a side of its own.
  const isTwice = ({ label }: Pair) =>
    labels.some((other) => other !== label && abilities.get(other.name) === abilities.get(label.name))
  const isSave = (score: Pair) => isBeside(score.side) && isTwice(score)
  const scores = pairBoxes(form, { ...numbers(abilities, isBonus), isUnclear, ways: 2 }).filter(
    (score, _, [first]) => score.side === first?.side || isTwice(score),
  )
  const boxed = scores.filter((score) => !isSave(score))
  const seconds = pairSecondBoxes(form, numbers(abilities, isBonus), boxed)
  const counts = pairBoxes(
    form,
    numbers(coins, (text) => coinCount.test(text)),
  )
  const isSingle = (name: string) =>
    ![skills, coins, abilities].some((names) => names.has(name)) && !largeBoxes.test(name)
  const singles = pairBoxes(form, { labels: named(isSingle), isValue: () => true, reach: 60, ways: Infinity })
  // A sheet that was typed has "AC: 14" in one piece.
  const isForm = ({ label, value }: Pair) => label.piece !== value.piece
  if ([...bonuses, ...scores, ...counts, ...singles].filter(isForm).length < fewestPairs) return undefined

  const entries: [name: string, text: string][] = []
  const put = (name: string, text: string) => entries.push([capitalized(name), text])
  for (const { label, value } of [...bonuses, ...counts, ...singles]) put(label.name, value.text)
  for (const { label, value } of scores.filter(isSave)) put(`${abilities.get(label.name)} save`, value.text)
  for (const { label } of boxed) {
    const texts = [...boxed, ...seconds]
      .filter((pair) => pair.label.piece === label.piece && pair.label.name === label.name)
      .map(({ value }) => value.text)
    const [one = texts[0], other] = texts.filter(isBonus)
    put(`${abilities.get(label.name)}`, one ?? '')
    put(`${abilities.get(label.name)} mod`, other ?? '')
  }

  for (const attack of attacksAmong(free)) {
    put(`actions ${entries.length}`, textOf(attack))
    for (const line of attack) free.delete(line)
  }
  // All large boxes of a form have their labels on the same side.
  const large = named((name) => largeBoxes.test(name))
  const [above = [], below = []] = [1, -1].map((side) => large.flatMap((label) => boxText(label, side, form)))
  for (const [name, lines] of above.length > below.length ? above : below) {
    put(name, lines.map(({ text }) => text).join('\n'))
    for (const line of lines) free.delete(line)
  }
  const loose = Array.from(free, ({ text }) => text)
  const reading = sheetFromForm(entries, loose)
  // The names of coins without a count, with what stands near them.
  const blank = labels.filter((label) => coins.has(label.name) && !form.met.has(label))
  const near = neighbours(
    form,
    numbers(coins, (text) => /\d/.test(text)),
  )
  const uncounted = blank.map((label) =>
    [label.text, ...near.filter((pair) => pair.label === label).map(({ value }) => value.text)].join(' '),
  )
  // Each form with boxes for coins has one for gold, though its label may have been misread on a picture.
  const hasGold = labels.some(({ name }) => name === 'gp' || name === 'gold')
  if (counts.length > 1 && !hasGold && !reading?.coins.gp) uncounted.push('GP')
  return reading && { ...reading, uncounted: [...(reading.uncounted ?? []), ...uncounted] }
}

/** "Name, Bonus, Damage". */
const headsTable = /^(?:(?:attack |atk\.? )?bonus|attack|atk\.?|(?:to )?hit|damage.*|dmg\.?|qty|quantity)$/i

/** Boxes by their labels. What stands beside its label in one text is parted from it. */
function readForm(printed: readonly PageLine[]): Form {
  const boxes = printed.flatMap(withLabelsApart)
  const hasFullName = boxes.some(({ text }) => printedLabel(text) === 'character name')
  const isOfTable = (box: Box) => boxes.some((other) => headsTable.test(other.text) && isLevel(box, other))
  const labels: Label[] = []
  const free = new Set<Box>()
  for (const box of boxes) {
    const name = printedLabel(box.text)
    if (!name) free.add(box)
    // An attack and a thing have one, too.
    else if (name !== 'name' || !(hasFullName || isOfTable(box))) labels.push({ ...box, name })
  }
  return { labels, free, met: new Set(labels.filter(({ name }) => largeBoxes.test(name))) }
}

const isCoinCount = (text: string) => readCoinCount(text, 'gp') !== undefined

/** "GP 1,250", "Armor class Initiative" and "Race: Elf" as two boxes. */
function withLabelsApart(line: PageLine): Box[] {
  const piece = { ...line, y: line.y - line.page * betweenPages }
  const parts = [...line.text.matchAll(labelOrNumber)]
  const isAll = parts.map(([part]) => part).join('') === line.text
  // "Cantrips: Light" is one of the spells.
  if (!isAll || isCoinCount(line.text) || /^cantrips: ?\S/i.test(line.text)) return [{ ...piece, piece }]
  const letter = line.width / line.text.length
  return parts.map(({ 0: part, index }) => {
    const text = part.trim()
    return { ...piece, piece, text, x: line.x + letter * index, width: letter * text.length }
  })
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
function attacksAmong(lines: ReadonlySet<Box>): Box[][] {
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

/** All lines of a large box, told by the one that is nearest above (1) or below (-1) its label. */
function boxText(label: Label, side: number, { labels, free }: Form): [name: string, lines: Box[]][] {
  const beside = [...free].find(({ piece }) => piece === label.piece)
  if (beside) return [[label.name, [beside]]]
  const isThere = (line: Box) => (line.y - label.y) * side > 3 && Math.abs(line.y - label.y) < betweenPages / 2
  const lines = [...free].filter(isThere).toSorted((a, b) => b.y - a.y)
  const isNearest = (line: Box) => isInColumn(label, line) && !isParted(label, line, labels)
  const nearest = side > 0 ? lines.findLast(isNearest) : lines.find(isNearest)
  if (!nearest) return []
  const isInBox = (line: Box) =>
    Math.abs(line.x - nearest.x) < 30 && !isParted(label, { ...nearest, y: line.y }, labels)
  return [[label.name, lines.filter(isInBox)]]
}
