import { abilityKeys } from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { withEnglishCoins } from '#model/base/money/read-money.ts'
import { isFact } from '#model/rules/sheet-import/coins-in-text.ts'
import {
  cleanFieldValue,
  equipmentNames,
  normalizeFieldKey,
  saysNothing,
  sheetAbilities,
  sheetFromFields,
  sheetSkills,
} from '#model/rules/sheet-import/sheet-fields.ts'
import { looseAttacks, looseSpells } from '#model/rules/sheet-import/sheet-lists.ts'

/** What stands above or before a long text. */
const longTexts = `(?:personality |species |racial )?traits|ideals|bonds|flaws|(?:class )?features|features (?:and|&) traits|feats|proficiencies|languages|attacks(?: (?:and|&) spellcasting)?|${equipmentNames.join('|')}|spells`

/**
 * Without what only adorns it: "💰 54 gp", out of a chat, and "GP: __54__", where a line was printed to write on. A sign
 * between facts parts them, such as "HP 38 ❖ AC 18".
 */
export const unadorned = (text: string) =>
  text
    // How "5 cp" is read on some pictures.
    .replaceAll(/(?<=\d)¢(?:cp)?/g, ' cp')
    .replaceAll(/^[^\S\n]*[\u25A0-\u27BF]\uFE0F? /gm, '')
    .replaceAll(/ [\u25A0-\u27BF]\uFE0F? /g, ' | ')
    .replaceAll(/\p{Extended_Pictographic}\uFE0F?[^\S\n]?|(?<!_)_+(?=[^\s_])|(?<=[^\s_])_+/gu, '')

/** Blanks within a line: with line breaks among them, a page of empty lines takes minutes. */
const blanks = '[^\\S\\n]*'

/** Ends a number: what goes on would make another one of it. */
const whole = "(?! ?\\d|[a-z]|[.,'’]\\d)"

const abilityNames = `(?:${Object.entries(sheetAbilities).flat().join('|')})`

/** Where an ability's name may begin: on a line of its own, or after the number or the gap that ends the one before. */
const begin = '(?<=^[^\\S\\n]?|[^\\S\\n]{2}|[|•·\\t][^\\S\\n]?|[\\d)] ?(?:[,;|/][^\\S\\n]?|[^\\S\\n]))'

const numbers = {
  ac: 'armou?r class|ac',
  initiative: 'initiative|init',
  hp: 'hit points|hp',
  hpcurrent: 'current (?:hp|hit points)',
  hpmax: 'hit point maximum|max(?:imum)? (?:hp|hit points)|(?:hp|hit points) max(?:imum)?',
  hptemp: 'temp(?:orary)? (?:hp|hit points)',
  profbonus: 'prof(?:iciency)?(?: bonus)?',
}

/** A group may stand in one document. Each has a class; a familiar has only a name, which stands on each page. */
export function charactersIn(text: string): { name: string; text: string }[] {
  const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()
  const named = [...text.matchAll(/^[^\S\n]*(?:character(?: name)?|name) ?[:-] ?(\S+)/gim)]
    .map(({ 1: name = '', index }) => ({ name, index }))
    .filter(({ index }, at, all) => /\bclass\b/i.test(text.slice(index, all[at + 1]?.index).slice(0, 200)))
    .filter(({ name }, at, all) => all.findIndex((other) => isSame(other.name, name)) === at)
  return named.map(({ name, index }, at) => ({ name, text: text.slice(at && index, named[at + 1]?.index) }))
}

/** Reads a sheet out of running text: a page's, or what was recognised on a picture. */
export function sheetFieldsFromText(source: string): SheetReading | undefined {
  const written = unadorned(withEnglishCoins(charactersIn(source)[0]?.text ?? source))
    .replace(/\r\n?/g, '\n')
    // A list goes on on the next page.
    .replace(/\n?\f\n?/g, '\n')
    .replaceAll('\u00a0', ' ')
    .replace(/[\u2212\u2013]/g, '-')
  const text = withBonusesApart(withLabelsApart(withPlainLabels(written)))
  const fields = new Map<string, string>()
  const put = (key: string, value: string | undefined) => {
    const clean = cleanFieldValue(value)
    if (clean) fields.set(key, clean)
  }
  const singles = withValuesBehind(text)
  const find = (pattern: string) => new RegExp(pattern, 'im').exec(singles)
  const labelled = (...labels: string[]) => labels.map((label) => valueBeside(singles, label)).find(Boolean)

  put('charactername', labelled('character name', 'name', 'character(?= ?:)'))
  put('classlevel', labelled('class\\s*[&/]\\s*level', 'class and level', 'class'))
  put('subclass', labelled('subclass'))
  put('race', labelled('race', 'species'))
  put('background', labelled('background'))
  put('alignment', labelled('alignment'))
  put('level', labelled('level'))
  put(
    'xp',
    labelled('experience points', 'experience', 'xp\\b') ??
      find(`${begin}(?:xp|experience)(?: points)? (\\d.{0,40})`)?.[1] ??
      find(`(?<![\\d.,])(\\d[\\d.,'’ ]{0,12}xp\\b)`)?.[1],
  )
  put('speed', labelled('speed') ?? find(`${begin}speed (\\d[\\d.,]*(?:\\s*(?:ft|feet|m|met(?:re|er)s)\\b\\.?)?)`)?.[1])
  for (const key of abilityKeys) {
    const name = `${begin}(?:${key}|${sheetAbilities[key]})`
    const score = (number: string) =>
      find(`${name}[\\s:]+(${number})(?!\\d|[.,]\\d)(?: ?[(/|]? ?([+-]?\\d{1,2})\\)?(?![\\d:]))?`)
    // "STR +3 (16)" is one, too; a mere "Strength +5" may be what it saves with.
    const [, told, modifier] = score('\\d{1,2}') ?? score('[+-]\\d{1,2}') ?? []
    put(key, told)
    put(`${key}mod`, modifier)
    put(`${key}save`, find(`${name}\\s+(?:save|saving throw)[\\s:]+([+-]?\\d{1,2})`)?.[1])
  }
  // What is there without being a number is still told: nobody should miss it.
  for (const [key, labels] of Object.entries(numbers))
    put(
      key,
      (
        find(`${begin}(?:${labels})[\\s:]+([+-]?\\d{1,4})${whole}`) ??
        find(`^${blanks}(?:${labels})${blanks}:(.{1,40})`)
      )?.[1],
    )
  put('hpmax', find(`${begin}(?:hit points|hp)[\\s:]+\\d{1,4}\\s*(?:/|of|\\(max\\.?)\\s*(\\d{1,4})`)?.[1])
  put('hitdice', find('hit (?:point )?dice[\\s:]+(\\d*d\\d+(?:\\s*[+/,]\\s*\\d*d\\d+)*)')?.[1])
  for (const [skill, [key = '']] of sheetSkills) put(key, find(`${begin}${skill}[\\s:]+([+-]?\\d{1,2})`)?.[1])

  for (const [heading, sections] of sectionsIn(text)) put(normalizeFieldKey(heading), sections.join('\n'))
  if (![...fields.keys()].some((key) => key.startsWith('attacks'))) put('attacks', looseAttacks(text))
  const spells = looseSpells(text)
  const [firstSpells = ''] = spells.split('\n')
  if (![...fields.values()].some((told) => told.includes(firstSpells))) put('spellslist', spells)
  return sheetFromFields(fields, undefined, written)
}

/**
 * Scores in lines of their own may stand above their names, as all else does then. The abilities tell, or else all labels;
 * where these don't, there are no scores.
 */
function withValuesBehind(text: string): string {
  const turned = text.split('\n').toReversed().join('\n')
  const scores = new RegExp(`^(${blanks}${abilityNames}${blanks}:?${blanks}\\n)(?=\\s*\\d{1,2}${blanks}$)`, 'gim')
  const labels = new RegExp(`^${blanks}(?:${labelPattern})${blanks}\\n(?!\\s*(?:${labelPattern})${blanks}$)`, 'gim')
  const count = (lines: string, pattern: RegExp) => lines.match(pattern)?.length ?? 0
  if (count(text, scores) + count(turned, scores) === 0) return text
  const lead = [scores, labels].map((pattern) => count(text, pattern) - count(turned, pattern)).find(Boolean)
  if (!lead) return text.replaceAll(scores, '$1?')
  return lead > 0 ? text : turned
}

/** What stands after a label, on its line or the next; another label there means that nothing does. */
function valueBeside(text: string, label: string): string | undefined {
  const found = new RegExp(`^${blanks}${label}${blanks}(:${blanks}(?=\\S)|:?${blanks}\\n)([^\\n]{1,80})`, 'im').exec(
    text,
  )
  const value = found?.[2]?.trim()
  return found?.[1]?.endsWith('\n') && value && isSheetLabel(value) ? undefined : value
}

const heading = new RegExp(`^${blanks}(${longTexts}|spellcasting)${blanks}(?::(.*))?$`, 'i')

/**
 * What stands under each heading, down to the next label, or beside it, with what no longer fitted on its line. "Cantrips"
 * is printed on sheets too, but belongs to the spells.
 */
function sectionsIn(text: string): Map<string, string[]> {
  const sections = new Map<string, string[]>()
  const lines = text.split('\n')
  for (const [start, line] of lines.entries()) {
    const [, title, told] = heading.exec(line) ?? []
    if (!title) continue
    const beside = told?.trim()
    const isCantrips = (next: string) => /^spell/i.test(title) && /^\s*cantrips\b/i.test(next)
    const goesOn = (next: string, before = '') =>
      (!isSheetLabel(next) || isCantrips(next)) && (!beside || (isWrapped(before) && !isFact(next)))
    let end = start + 1
    while (end < lines.length && goesOn(lines[end] ?? '', lines[end - 1])) end += 1
    const section = [beside, ...lines.slice(start + 1, end)].join('\n').trim().replaceAll(wrap, ' ')
    if (/^(?:cantrips:?)?$/i.test(section) || saysNothing.test(section)) continue
    const name = title.toLowerCase()
    sections.set(name, [...(sections.get(name) ?? []), section])
  }
  return sections
}

/** Where a long line goes on in the middle of a sentence, or of a thing's name. */
const wrap = /(?<=[^\n]{40})\n(?=[a-z])|(?<=[^\n]{40} (?:of|the|and|with))\n/g

/** Whether what stands on a line may go on below it. */
const isWrapped = (line: string) => line.trim().length >= 40 || /[,;]\s*$/.test(line)

/** What is printed on an empty sheet. Next to a label that nobody filled in, the next label isn't its value. */
const printed =
  'character name|character|name|class & level|class/level|class and level|class level|class|subclass|race|species|background|player name|player|experience points|experience|xp|alignment|faith|gender|size|weight|age|height|skin|eyes|hair|character appearance|character backstory|allies & organizations|treasure|coins|money|currency|wealth|personality traits|traits|ideals|bonds|flaws|features and traits|features & traits|features|class features|species traits|racial traits|feats|proficiencies|other proficiencies & languages|languages|attacks and spellcasting|attacks & spellcasting|attacks|weapons & damage cantrips|actions|equipment|inventory|gear|items|possessions|belongings|notes|backstory|story|biography|senses|spells|spellcasting|spellcasting class|spellcasting ability|spell save dc|spell attack bonus|spell name|spell level|cantrips|armor class|initiative|init|speed|inspiration|heroic inspiration|proficiency bonus|passive wisdom|passive perception|saving throws|skills|hit points|hit point maximum|current hit points|temporary hit points|current hp|temp hp|temporary hp|hit dice|hit point dice|death saves|successes|failures|total|cp|sp|ep|gp|pp|copper|silver|electrum|gold|platinum|level|ac|hp|max hp|str|dex|con|int|wis|cha'

const sheetLabels: ReadonlySet<string> = new Set([
  ...[...Object.values(sheetAbilities), ...sheetSkills.keys()].map((label) => label.toLowerCase()),
  ...printed.split('|'),
])

/** The longest first: "Class & level" is no "Class". */
export const labelPattern = [...sheetLabels].toSorted((a, b) => b.length - a.length).join('|')

/** What has a large box, whose text may begin far from its label. */
export const largeBoxes = new RegExp(
  `^(?:${longTexts}|personality|other prof|(?:character )?backstory|allies|treasure|money|coins|currency|wealth|notes)`,
)

/** "Armor Class (AC): 12". */
const labelTwice = new RegExp(`\\b(${labelPattern}) ?\\((?:${labelPattern})\\)`, 'gi')
/** "Race - Elf"; but "STR - 1" is a modifier. */
const dashed = new RegExp(
  `^(?!${blanks}${abilityNames} . [0-5]\\b)(${blanks}(?:${labelPattern})) [-=\u2014] (?=\\S)`,
  'gim',
)

/** "STR8", on a picture. */
const touching = /\b(str|dex|con|int|wis|cha|ac|hp)(?=\d)/gi

/**
 * Many part what they carry: "Magic items", "Weapons", "In backpack:". Beside "Armor:" stands what somebody may wear, and
 * below it perhaps a number; a backpack without a colon is a thing; attacks below "Weapons" are found by themselves.
 */
const goodsTitle = new RegExp(
  String.raw`^${blanks}(?:(?:weapons|armou?r):?${blanks}$|(?:(?:my|other|magic(?:al)?|adventuring|party|carried|starting) )?(?:${equipmentNames.join('|')}|loot|stuff|potions|scrolls|consumables)(?: (?:&|and) (?:${equipmentNames.join('|')}))?(?: carried| \([\w ]+\))?(?:${blanks}$|:)|(?:(?:in )?(?:my )?(?:back)?pack|kit|worn|wearing|carr(?:ied|ying)):)(?!\s*[+-]?\d+${blanks}$|.*(?:\n(?:.*\b(?:attack|damage|bonus)\b.*\n)?.*)?\dd\d)`,
  'gim',
)

/** "Prepared spells", "Spells known", "Spell list". */
const spellsTitle = new RegExp(
  `^${blanks}(?:(?:my|known|prepared) spells|spells? (?:list|known|prepared)|cantrips (?:and|&) (?:prepared )?spells)${blanks}(?=:|$)`,
  'gim',
)

const named = ['Character Name', 'Player Name', 'Class & Level', 'Name', 'Player', 'Race', 'Species', 'Class']
  .concat('Background', 'Alignment')
  .flatMap((label) => [label, label.toUpperCase()])
  .join('|')
const boldLabel = new RegExp(
  `(?<=^| )(?:(?:${named})(?= +[\\p{Lu}\\d])|(?:Level|LEVEL)(?= +\\d{1,2}(?:$| +(?:${named}) )))`,
  'gu',
)
const beginsWithLabel = new RegExp(`^ +(?:${labelPattern})(?:[ :]|$)`, 'i')
const boldList = new RegExp(`^(?:${equipmentNames.join('|')}|languages|proficiencies)(?= [^:]*,)`, 'i')

/** Many write labels in bold and no colon behind them: "Race Elf", "Class Monk Level 5", "Equipment Rope, soap". */
function withBoldLabels(text: string): string {
  const told = text.split('\n').map((line) => {
    if (line.search(boldLabel) !== 0) return { line, isBold: false }
    const behind = (label: string, at: number) => line.slice(at + label.length)
    const parted = line.replaceAll(boldLabel, (label, at: number) =>
      beginsWithLabel.test(behind(label, at)) ? label : `${label}:`,
    )
    return { line: parted, isBold: parted !== line }
  })
  return told.filter(({ isBold }) => isBold).length < 2
    ? text
    : told.map(({ line, isBold }) => (isBold ? line : line.replace(boldList, '$&:'))).join('\n')
}

/** "- HP: 31", in a list of facts. */
const listedLabel = new RegExp(`^${blanks}[-*•] +(?=(?:${labelPattern}) *:)`, 'gim')

/** "STR DEX CON INT WIS CHA" above "8 (-1) 16 (+3) …", where the gaps between them are narrow. */
const scoresBelow = new RegExp(
  `^${blanks}(${abilityNames}(?:[^\\S\\n]+${abilityNames}){5})${blanks}\\n${blanks}(\\d{1,2}(?: ?\\([+-]\\d+\\))?(?:[^\\S\\n]+\\d{1,2}(?: ?\\([+-]\\d+\\))?){5})${blanks}$`,
  'gim',
)
/** "Level Slots" above "1 4". */
const slotsBelow = /^(?:(?:spell )?slots:?\n)?level:?[^\S\n]+(?:spell )?slots\n((?:[1-9][^\S\n]+\d{1,2}(?:\n|$))+)/gim

/** "Level 1: 4": the label would be taken for that of the character's level. */
const slotsBeside =
  /^[^\S\n]*(?:level|lvl\.?) ([1-9])(?::| [x-]|(?= \()) *(\(?\d{1,2}(?: ?\/ ?\d{1,2})?\)?)[^\S\n]*$/gim

const endings: Partial<Record<string, string>> = { 1: 'st', 2: 'nd', 3: 'rd' }
const ordinal = (level: string) => level + (endings[level] ?? 'th')

/** A table's rows as lines that tell by themselves what they count. */
const withoutTables = (text: string) =>
  text
    .replaceAll(scoresBelow, (_, names: string, scores: string) => {
      const told = scores.match(/\d+(?: ?\([+-]\d+\))?/g) ?? []
      return names
        .split(/\s+/)
        .map((name, at) => `${name} ${told[at]}`)
        .join('\n')
    })
    .replaceAll(slotsBelow, (_, rows: string) => `Spell slots\n${rows.replaceAll(/^\d/gm, ordinal)}`)
    .replaceAll(slotsBeside, (_, level: string, count: string) => `${ordinal(level)} ${count}`)

/** With the labels that are known here. */
export const withPlainLabels = (text: string) =>
  withBoldLabels(withoutTables(text).replaceAll(listedLabel, ''))
    .replaceAll(labelTwice, '$1')
    .replaceAll(dashed, '$1: ')
    .replaceAll(touching, '$1 ')
    // "STR 8 [-1]"
    .replaceAll(/\[([+-]\d+)\]/g, '($1)')
    .replaceAll(goodsTitle, 'Equipment:')
    .replaceAll(spellsTitle, 'Spells')

/** A label with its colon. */
const nextLabel = new RegExp(`(?:[^\\S\\n]|[,;|])+((?:${labelPattern}) ?:)`, 'gi')

/** "Name: Ana  Race: Elf" as two lines. */
function withLabelsApart(text: string): string {
  return text.replaceAll(/(?<=^[^:\n]*:).*:.*/gm, (rest) => rest.replaceAll(nextLabel, '\n$1'))
}

/** "Skills: Stealth +7, Arcana +2" and "Saves Dex +5, Int +3", as lines of their own would say it. */
function withBonusesApart(text: string): string {
  const ability = new RegExp(`\\b${abilityNames}(?=:? ?[+-]\\d)`, 'gi')
  return text.replaceAll(
    /^([^\S\n]*(?:skills|(saving throws|saves)))[^\S\n]*:?[^\S\n](.*[+-]\d.*)/gim,
    (_, label: string, saves: string | undefined, list: string) =>
      `${label}\n${saves ? list.replaceAll(ability, '$& save') : list}`,
  )
}

/** The label that a text is, if it is one and nothing else: "Stealth (Dex)", but not "Name: Ana". */
export function printedLabel(text: string): string | undefined {
  const label = text
    .trim()
    .toLowerCase()
    .replace(/\s*\([^()]*\)$|:$/, '')
  return sheetLabels.has(label) ? label : undefined
}

function isSheetLabel(text: string): boolean {
  const label = text.trim().toLowerCase()
  return sheetLabels.has(label.replace(/:.*$/s, '').trim()) || /©|copyright|all rights reserved/.test(label)
}
