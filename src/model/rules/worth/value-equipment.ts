import type { CharacterSheet, SheetEquipmentLine } from '../../records/characters/character-sheet.ts'
import { containerOf } from './item-name.ts'
import type { SrdEdition } from './srd-items.ts'
import { findSrdItem, type SrdItemIndex, type SrdItemMatch } from './srd-index.ts'

interface SrdValuation {
  /** As the line had it. */
  item: string
  srd: string
  edition: SrdEdition
  copper: number
  basis: SrdItemMatch['basis']
}

export interface ValuedEquipment {
  equipment: SheetEquipmentLine[]
  valued: SrdValuation[]
  unmatched: string[]
}

/** Gives what has no value yet the one that the System Reference Document has for it. */
export function valueEquipment(
  index: SrdItemIndex,
  lines: readonly SheetEquipmentLine[],
  edition: CharacterSheet['edition'],
): ValuedEquipment {
  const valued: SrdValuation[] = []
  const unmatched: string[] = []
  const equipment = lines.map((line) => {
    if ((line.unitCopper ?? 0) > 0 || line.kind === 'property') return line
    const found = findLine(line, (name) => findSrdItem(index, name, edition))
    if (!found) {
      unmatched.push(line.name)
      return countImported(line)
    }
    const { match, ...lot } = found
    const { name: srd, copper, basis } = match
    valued.push({ item: line.name, srd, edition: match.edition, copper, basis })
    const notes = [line.notes, valuationNote(match)].filter(Boolean).join(' · ')
    return { ...line, ...lot, unitCopper: copper, weight: line.weight || match.weightLb, notes }
  })
  return { equipment, valued, unmatched }
}

/** "50 Fuß Seil" is one rope, and "10 foot pole" one pole. */
const measure =
  /^(?:[csegp]p|f(?:ee|oo)?t|days?|hours?|weeks?|lbs?|pounds?|yards?|miles?|gallons?|pints?|k?g|[ck]?m|fuß|meter|tage?|stunden?|pfund|liter|pieds?|jours?|mètres?|litres?|pies?|días?|metros?|litros?)(?!\p{L})/iu

/**
 * "2 Heiltränke" are two in any language, though no price tells so. Only of what came from a file: its notes keep the line
 * as it stood, in case that was a name.
 */
function countImported(line: SheetEquipmentLine): SheetEquipmentLine {
  const [, count, name = ''] = /^(\d{1,4})\s+(\p{L}{2}.*)$/su.exec(line.name) ?? []
  const isCount = Number(count) > 0 && line.quantity === 1 && line.notes === `Imported: ${line.name}`
  return isCount && !measure.test(name) ? { ...line, name, quantity: Number(count) } : line
}

function valuationNote({ name, edition, rarity }: SrdItemMatch): string {
  const version = edition === '2024' ? '5.2' : '5.1'
  return `Value from SRD ${version} "${name}"${rarity ? ` (${rarity} magic item value)` : ''}.`
}

interface FoundLine {
  match: SrdItemMatch
  name?: string
  quantity?: number
}

/** No line of a person's equipment is as long; searching one would take long. */
const longestName = 200

function findLine(
  { name, quantity }: SheetEquipmentLine,
  find: (name: string) => SrdItemMatch | undefined,
): FoundLine | undefined {
  if (name.length > longestName) return undefined
  const written = quantity === 1 ? readCount(name) : undefined
  const counted = written && find(written.name)
  if (counted && (written.unit === '' || detailsOf(counted).includes(written.unit.toLowerCase())))
    return countedLine(counted, written)
  const match = find(name)
  if (match?.bundle && quantity > 1) return undefined
  const pack = match && packOf(match)
  // The price is a pack's, and "Iron spike" is a single one.
  if (pack && !pack.isLength && !/s\b/i.test(name)) return undefined
  if (!match || !pack || pack.isLength || quantity <= 1 || name.includes(String(pack.count))) return match && { match }
  // So many single ones, or so many packs? Only a whole pack's number tells.
  const copper = match.copper / pack.count
  const isWhole = quantity === pack.count && Number.isInteger(copper)
  return isWhole ? { match: { ...match, copper, weightLb: match.weightLb / pack.count } } : undefined
}

function countedLine(match: SrdItemMatch, written: WrittenCount): FoundLine | undefined {
  const { name, count: quantity } = written
  const { bundle } = match
  if (bundle && quantity > 1) return quantity === bundle.count ? { match: { ...match, ...bundle } } : undefined
  const pack = packOf(match)
  if (!pack || containerOf(name) || (pack.isLength && quantity < pack.count)) return { match, name, quantity }
  return quantity === pack.count && !pack.isLength ? { match } : undefined
}

function detailsOf({ name }: SrdItemMatch): string {
  return name.replace(/^[^(]*/, '').toLowerCase()
}

/** How many pieces, or feet, an item's price is for. */
function packOf({ name }: SrdItemMatch): { count: number; isLength: boolean } | undefined {
  const [, count, feet] = /\((?:bag of )?(\d[\d,]*)([ -]f[eo][eo]t)?\)$/.exec(name) ?? []
  return count && !/^(?:arrow|bolt|bullet|needle)/i.test(name)
    ? { count: Number(count.replace(',', '')), isLength: Boolean(feet) }
    : undefined
}

interface WrittenCount {
  count: number
  /** "day" of "10 days of rations": it must be what the price is for. */
  unit: string
  name: string
}

const numberWords = ['two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']
const number = String.raw`(\d{1,4}|\d,\d{3})`
const countInFront = new RegExp(
  String.raw`^(?:${number}|(${numberWords.join('|')}))(?:\s*[x×]\s*|\s+)(?:(day|lb)s?[.'’]*\s+(?:(?:worth\s+)?of\s+)?)?(\S.*)$`,
  'i',
)
const countBehind = new RegExp(String.raw`^(.*\S)(?:\s+x?\s*|\s*[×*,:]\s*)${number}$`, 'i')
const countInBrackets = new RegExp(
  String.raw`^(.*\S)\s*\(\s*[x×]?\s*${number}\s*(?:x|×|sets|pairs|((?!f[eo]*t)[a-z]+?)s?\.?)?\s*\)$`,
  'i',
)

/** "2 Potions of Healing", "Torches x5", "Arrows 20", "Rations (10 days)". */
function readCount(text: string): WrittenCount | undefined {
  const line = text.trim()
  const [, digits, word = '', unit = '', name = ''] = countInFront.exec(line) ?? []
  const [, before = '', behind, unitBehind = ''] = countInBrackets.exec(line) ?? countBehind.exec(line) ?? []
  const count = numberWords.indexOf(word.toLowerCase()) + 2
  const written = name
    ? { count: digits ? numberOf(digits) : count, unit, name }
    : { count: numberOf(behind), unit: unitBehind, name: before }
  return written.count > 0 ? written : undefined
}

function numberOf(digits = ''): number {
  return Number(digits.replace(',', ''))
}
