import { clamp } from '../../base/clamp.ts'
import { readCoinCount, readMoney } from '../../base/money/read-money.ts'
import {
  type CharacterSheet,
  longSheetText,
  type SheetAttack,
  type SheetEquipmentLine,
  type SheetResource,
  type SheetSpell,
  shortSheetText,
} from '../../records/characters/character-sheet.ts'
import type { SheetReading } from '../../records/characters/imported-sheet.ts'
import { listMark } from '../../base/text.ts'
import { diceAtFront } from '../dice/roll-formula.ts'
import { equipmentParts } from '../items/equipment-parts.ts'
import { lineOfList, sumLine } from '../items/line-of-list.ts'
import { namesMoney } from '../items/names-money.ts'
import { coinsInText, isFact } from './coins-in-text.ts'

/** What an imported sheet's texts list, one thing after another, as far as a sheet can hold it. */
interface SheetLists {
  attacks: SheetAttack[]
  equipment: SheetEquipmentLine[]
  spells: SheetSpell[]
  slots: CharacterSheet['slots']
  resources: SheetResource[]
}

const [mostAttacks, mostSpells, mostResources] = [50, 200, 50]

function linesOf(text: string): string[] {
  return text
    .replaceAll(listMark, '')
    .split(/\r?\n/)
    .map((line) => line.trim())
}

export function listsInReading(reading: SheetReading): SheetLists {
  const { features, spells, other } = reading
  return {
    attacks: linesOf(reading.attacks)
      // "Fire Bolt +5 1d10", among the cantrips.
      .concat(
        linesOf(looseAttacks(spells)).filter((line) => !spellHeader.test(line) && !reading.attacks.includes(line)),
      )
      .flatMap((line) => line.replace(/^(?:weapons|attacks): /i, '').split(beforeAttack))
      .flatMap((line) => readAttack(line) ?? [])
      .slice(0, mostAttacks),
    equipment: readEquipment(reading),
    spells: readSpells(spells).slice(0, mostSpells),
    slots: readSpellSlots(reading),
    resources: [
      ...linesOf(features).map((line) => looseResources(line)[0] ?? line),
      ...linesOf(other)
        .filter((line) => !isFact(line))
        .flatMap(looseResources),
    ]
      .flatMap((line) => readResource(line) ?? [])
      .concat(linesOf(`${features}\n${spells}\n${other}`).flatMap((line) => readPactSlots(line) ?? []))
      .slice(0, mostResources),
  }
}

// A name ends in something that isn't blank: otherwise long gaps in a line are searched again from each of their blanks.
const attackLine = /^(.*?\S)\s*[·|:]\s*([+-]?\d{1,3})\s*[·|:]\s*(.+)$/

/** Between blanks alone, only its sign and the dice tell which number is the bonus. */
const spacedAttackLine = /^(.*?[^\s:,(-])[\s:,(-]+([+-]\d{1,3})[\s:,(-]+(?:to hit[\s:,(-]+)?(\d*[dwkt]\d.*)$/i

/** "Rapier +5 1d8+2, dagger +5 1d4+2". */
const beforeAttack = /[,;] (?=[^,;]* \(?[+-]\d{1,3}[ :,(-]+(?:to hit[ :,(-]+)?\d*d\d)/i

/** "Longsword · +5 · 1d8+3 slashing", or "Longsword +5 1d8+3 slashing". */
function readAttack(line: string): SheetAttack | undefined {
  const text = line.replaceAll('\u2212', '-')
  const [, attack = '', bonus = '', rest = ''] = attackLine.exec(text) ?? spacedAttackLine.exec(text) ?? []
  const roll = diceAtFront(rest)
  if (!roll) return undefined
  return {
    name: shortSheetText(attack),
    bonus: clamp(Number(bonus), -100, 100),
    damage: roll.isAll ? roll.dice : shortSheetText(rest),
    notes: longSheetText(line),
  }
}

/** The attacks of a text that has no heading for them: their lines are like no others. */
export function looseAttacks(text: string): string {
  const isAttack = (line: string) => spacedAttackLine.test(line) && readAttack(line) !== undefined
  return linesOf(text).filter(isAttack).join('\n')
}

const tableHead =
  /^(?:items?|names?|equipment)\s+((?:(?:qty|quantity|amount|count|weight|wt|lbs?|value|cost|price)\b\.?\s*)+)$/im
const figure = String.raw`\s+\d[\d.,]*(?:[^\S\n]*(?:lbs?|[csegp]p)\b\.?)?`

/** A table of items, whose fields a PDF may have in lines of their own: "Dart × 10" for each of its rows. */
function withoutTable(text: string): string {
  const [head, names = ''] = tableHead.exec(text) ?? []
  if (!head) return text
  const columns = names.trim().split(/\s+/)
  const quantity = columns.findIndex((name) => /^(?:q|am|co?u)/i.test(name))
  const row = new RegExp(String.raw`^(.*\p{L}.*?)((?:${figure}){${columns.length}})[^\S\n]*$`, 'gimu')
  return text.replace(head, '').replaceAll(row, (_, name: string, figures: string) => {
    const count = figures.match(/\d[\d.,]*/g)?.[quantity]
    return count ? `${name} × ${count}` : name
  })
}

const [priceFact, weightFact] = [/^\d.*[csegp]p$/i, /^\d{1,3}(?:\.\d+)?(?= ?lbs?\.?$)/i] as const

/** "Dagger × 2 (2 gp, 1 lb, sharp)": what one costs and weighs has fields of its own. */
function withoutFigures(part: string) {
  const [, named = part, about = ''] = /^(.*\S)\s*\(([^()]*)\)$/.exec(part) ?? []
  const facts = about.split(', ')
  const others = facts.filter((fact) => !priceFact.test(fact) && !weightFact.test(fact))
  return {
    thing: others.length === facts.length ? part : named + (others.length > 0 ? ` (${others.join(', ')})` : ''),
    price: facts.filter((fact) => priceFact.test(fact)).join(' '),
    weight: Number(facts.map((fact) => weightFact.exec(fact)?.[0]).find(Boolean) ?? 0),
  }
}

/** "Savings at the bank: 500 gp" and "Purse - 15 gp" are no things for that price. */
const holdsMoney =
  /\b(?:sav(?:ed|ings?)|bank|debts?|ow(?:e[sd]?|ing)|loans?|lent|share|stash|purse|pouch|wallet|rewards?|winnings)\b/i

/** Before what a sheet's file said of a thing, word for word. */
export const importedNote = 'Imported: '

/** "Rope, Torch × 5; Ration (10)". Coins that the sheet counts are in the purse already. */
function readEquipment({ equipment, coins }: SheetReading): SheetEquipmentLine[] {
  const isCounted = (part: string) => {
    const { counts, others } = coinsInText(part)
    const isInPurse = [...counts].every(([coin, count]) => coins[coin] === readCoinCount(count, coin))
    return counts.size > 0 && others.length === 0 && isInPurse
  }
  // A table's counts may stand in lines of their own.
  const lines = linesOf(equipment.replaceAll(/\s+(?=[x×] ?\d+$)/gim, ' ')).filter((line) => !isFact(line))
  return equipmentParts(withoutTable(lines.join('\n')))
    .filter((part) => /[^\d\s.,…]/.test(part) && !sumLine.test(part) && !isFact(part) && !isCounted(part))
    .map((part) => {
      const notes = importedNote + part
      // "Potion of healing - 50 gp - x3", as lists of goods have it; we print more than that in a bracket.
      const priced = lineOfList(/,[^()]*\)$/.test(part) ? '' : part, true)
      if (priced.price && !namesMoney(priced.name) && !holdsMoney.test(priced.name)) {
        const { copper: unitCopper = 0 } = readMoney(priced.price, 'gp')
        const weight = Number(weightFact.exec(priced.weight ?? '')?.[0] ?? 0)
        const quantity = Math.min(Number(priced.quantity || 1), Number.MAX_SAFE_INTEGER)
        return { name: priced.name, quantity, weight, equipped: false, notes, unitCopper }
      }
      const { thing, price, weight } = withoutFigures(part)
      const { copper: unitCopper } = readMoney(price, 'gp')
      const [, before, rest = thing] = /^(\d+)\s*[×x]\s+(\S.*)$/i.exec(thing) ?? []
      // "Arrows x20 (quiver)", "Bolts x20, 1.5 lb": what is noted of a thing may follow its count. A "Box 5" isn't five of
      // something.
      const [, name = rest, times, note = '', inBrackets] =
        /^(.*?\S)\s*(?:(?:×\s*|\bx\s*|x)(\d+)(\s*\([^()]*\)|, ?\d.*)?|\([×x]?\s*(\d+)\))$/i.exec(rest) ?? []
      const quantity = Math.min(Number(before ?? times ?? inBrackets ?? 1), Number.MAX_SAFE_INTEGER)
      return {
        name: name + note,
        quantity,
        weight,
        equipped: false,
        notes,
        ...(unitCopper && { unitCopper }),
      }
    })
}

/** "Cantrips known: …", "Level 1: …", "1st-level (4 slots): …", "Lvl 1 - 4 slots: …", "2nd". */
export const spellHeader =
  /^(?:cantrips?(?:\s+known)?|(?:spell\s+)?(?:level|lvl\.?)\s*(\d)|(\d)(?:st|nd|rd|th)(?:[\s-]+level)?(?:\s+spells?)?)\b\s*(?:\([^()]*\)|[-,:]?\s*\d{1,2}\s+slots?\b)?\s*[:-]?\s*(.*)$/i

/** "Shield (1st)", "Web (2): sticky, 20 ft", "Light (cantrip)": what stands under no header tells its own level. */
const spellWithLevel =
  /^(?!spell\b)([^,;:()]*[^,;:()\s])\s*\((?:cantrip|(?:level |lvl\.? )?(\d)(?:st|nd|rd|th)?(?:[ -]level)?)\)\s*(?:[:-]\s*(.*))?$/i

/** "Cantrips: Light", "1st (4 slots): Shield": with "Level 1: Rage", a list of features may begin. */
const looseSpellHeader =
  /^(?:cantrips?\b|\d(?:st|nd|rd|th)\b.*\b(?:slots?|spells?)\b|(?:level|lvl\.?) ?\d\b.*\bslots?\b).*:\s*\S/i

/** The same for spells, down to where something else begins. */
export function looseSpells(text: string): string {
  let isWithin = false
  return linesOf(text)
    .filter((line, at, lines) => {
      const before = lines[at - 1] ?? ''
      const goesOn = spellHeader.test(line) || /[,;]$/.test(before) || spellHeader.exec(before)?.[3] === ''
      isWithin = looseSpellHeader.test(line) || (isWithin && goesOn)
      return isWithin
    })
    .join('\n')
}

/** Until somebody writes what it does. */
export const unreadSpell = 'Imported from character sheet. Review spell details.'

/** Spells stand under a header that tells their level; what stands before the first one is no spell. */
function readSpells(text: string): SheetSpell[] {
  let level: number | undefined
  // "1 - Bless", or the rows of a table.
  const lines = linesOf(text.replaceAll(/^\W*(\d)(?: ?[-:|])?\s+(?!slots?\b)(?=\p{L}{3})/gimu, 'Level $1: '))
  return lines.flatMap((line) => {
    const header = spellHeader.exec(line)
    if (header) level = Number(header[1] ?? header[2] ?? 0)
    const spellLevel = level
    if (spellLevel === undefined)
      return (spellWithLevel.test(line) ? [line] : line.split(/[,;]/)).flatMap((part) => {
        const [, name, own = 0, description] = spellWithLevel.exec(part.trim()) ?? []
        return name ? [spellRead(name, Number(own), description)] : []
      })
    if (!header && (isFact(line) || pactTitle.test(line) || readAttack(line))) return []
    return (
      (header ? (header[3] ?? '') : line)
        .split(/[,;]/)
        // "1st 4" and "Spell slots 4/2" count slots, and "Gold 55" coins.
        .filter((name) => /\p{L}/u.test(name) && !/^\W*(?:(?:spell )?slots|gold|silver|[csegp]p)\b.*\d/i.test(name))
        .map((name) => spellRead(name, spellLevel))
    )
  })
}

/** A list of nothing but spells, but for "Prepared:" above some: what stands under no level is taken for a cantrip. */
export function spellsInList(text: string): SheetSpell[] {
  const [told, below] = [readSpells(text), readSpells(`Cantrips:\n${text}`)]
  return (below.length > told.length ? below : told).filter(({ name }) => !name.endsWith(':')).slice(0, mostSpells)
}

/** Many mark with a star what is prepared, or a ritual, or in italics. */
const spellRead = (name: string, level: number, description = unreadSpell): SheetSpell => ({
  name: shortSheetText(name.replaceAll(/\*|\(prepared\)| [x✓]$/gi, '')),
  level,
  prepared: /\(prepared\)| [x✓]$/i.test(name),
  description,
  formula: '',
  source: 'Imported character sheet',
})

const slotsTitle = /^\W*(?:spell )?slots\b\W*/i
/** "1st: 4", "Level 2 (3)", "3rd-level x2"; with "2 of 4", "2/4" or "4 (2 used)", two are left. */
const slotsOfLevel =
  /\b(?:(?:level|lvl\.?) ?([1-9])|([1-9])(?:st|nd|rd|th)(?:[ -]level)?)\b(?: slots)?\W{1,3}(?:x ?)?(?:(\d{1,2}) ?(?:of|\/) ?)?(\d{1,2})\b(?: ?\(?(\d{1,2}) (?:used|spent)\b)?/gi
/** "4/3/2", from the first level on. Of "2/4", two are left, but nobody has four of three. */
const slotsInTurn = /^(?:4 ?\/ ?[23]|\d{1,2}(?: ?\/ ?\d{1,2}){2,8})$/
/** "1st level (4 slots): Bless", "Level 1 - 4 slots". */
const slotsOfHeader =
  /\b(?:(?:level|lvl\.?) ?([1-9])|([1-9])(?:st|nd|rd|th)(?:[ -]level)?) ?[(:,-] ?()(\d{1,2}) slots?\b/gi

/** Wherever they stand: no other list has a place for them. */
function readSpellSlots({ other, spells, attacks, features, equipment }: SheetReading): CharacterSheet['slots'] {
  const lines = linesOf([other, spells, attacks, features, equipment].join('\n'))
  const title = lines.findIndex((line) => slotsTitle.test(line))
  const [beside = '', ...below] = title < 0 ? [] : lines.slice(title)
  const list = beside.replace(slotsTitle, '')
  const end = below.findIndex((line) => line.search(slotsOfLevel) !== 0)
  const listed = [list, ...below.slice(0, end < 0 ? undefined : end)].join('\n')
  const inTurn = slotsInTurn.test(list) ? list.split('/').map((most, at) => [at + 1, Number(most), 0] as const) : []
  const counted = [...listed.matchAll(slotsOfLevel), ...lines.join('\n').matchAll(slotsOfHeader)].map(
    ([, level, nth, left, most, used = 0]) =>
      [Number(level ?? nth), Number(most), left ? Number(most) - Number(left) : Number(used)] as const,
  )
  const found = new Map(
    [...inTurn, ...counted].map(([level, max, used]) => [level, { level, max, used: Math.max(0, used) }]),
  )
  return [...found.values()].filter(({ max }) => max > 0).toSorted((a, b) => a.level - b.level)
}

/**
 * "Wild Shape (2/2)", "Lay on Hands 22/35", "Bardic Inspiration (d8): 4/4, long rest" or "Ki points 8 per short rest", on a
 * line of its own.
 */
function looseResources(line: string): string[] {
  const [, name, now, most = '', rest = ''] =
    /^(?!.*\bslots?:)(?:resources: )?([^:()\d]*[^:()\d\s])\s*(?:\(d\d+\)\s*)?(?:[:(]|(?=\d+ ?\/ ?\d+$|\d.* rest\b))\s*(\d+) ?(\/ ?\d+)?(?: uses?)?(?:[\s,;(/-]*(?:(?:per|every) )?((?:short|long)(?: or long)?[ -]rest))?\)*$/i.exec(
      line,
    ) ?? []
  return name && (most || rest) ? [`${name} (${now}${most}${rest && `, ${rest}`})`] : []
}

/** "Rage (2 / 3)", or "Rage (3/long rest)", which says how it comes back. */
const resourceLine =
  /^([^:()\s](?:[^:()]*?[^:()\s])?)\s*\(\s*(\d+)\s*(?:(?:\/|of)\s*(\d+)\s*)?(?:(?:uses?\s*)?(?:[/,;]|per\b)\s*(short|long)(?: or long)?[ -]rest\s*)?\)/i

function readResource(line: string): SheetResource | undefined {
  const [, name, now, most, rest] = resourceLine.exec(line) ?? []
  const [current, max] = [Number(now), Number(most ?? now)]
  if (!name || !(most ?? rest) || current > max || max > 9999) return undefined
  const recovery = rest ? (/short/i.test(rest) ? 'short' : 'long') : 'manual'
  return { name: shortSheetText(name), current, max, recovery }
}

const pactTitle = /^\W*(?:pact (?:magic|slots?)|warlock slots?)\b\W*/i

/**
 * "Pact Magic: 2 slots (3rd level)". A short rest gives them back, and a caster of another class has others of that level
 * beside them: so they are no spell slots here.
 */
function readPactSlots(line: string): SheetResource | undefined {
  if (!pactTitle.test(line)) return undefined
  const level = /\b([1-5])(?:st|nd|rd|th)\b(?:[ -]level)?|\blevel ([1-5])\b/i
  const text = line.replace(pactTitle, '')
  const [, nth, numbered] = level.exec(text) ?? []
  const [, now, most = now] = /^\W*(\d)(?: ?(?:\/|of) ?(\d))?\W*(?:slots?\W*)?$/i.exec(text.replace(level, '')) ?? []
  if (now === undefined || Number(now) > Number(most)) return undefined
  const name = nth || numbered ? `Pact slots (level ${nth ?? numbered})` : 'Pact slots'
  return { name, current: Number(now), max: Number(most), recovery: 'short' }
}
