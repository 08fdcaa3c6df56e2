import { equipmentNames, sheetAbilities, sheetSkills } from '#model/rules/sheet-import/sheet-fields.ts'

/*
 * What is printed on character sheets, and how people write it: the ways of their lists and tables are made one here,
 * before anybody looks for what a sheet says.
 */

/** Blanks within a line: with line breaks among them, a page of empty lines takes minutes. */
export const blanks = '[^\\S\\n]*'

export const abilityNames = `(?:${Object.entries(sheetAbilities).flat().join('|')})`

/** What stands above or before a long text. */
export const longTexts = `(?:personality |species |racial )?traits|ideals|bonds|flaws|(?:class )?features|features (?:and|&) traits|feats|proficiencies|languages|attacks(?: (?:and|&) spellcasting)?|${equipmentNames.join('|')}|spells`

/** What is printed on an empty sheet. Next to a label that nobody filled in, the next label isn't its value. */
const printed =
  'character name|character|name|class & level|class/level|class and level|class level|class|subclass|race|species|background|player name|player|experience points|experience|xp|alignment|faith|gender|size|weight|age|height|skin|eyes|hair|character appearance|character backstory|allies & organizations|treasure|coins|money|currency|wealth|personality traits|traits|ideals|bonds|flaws|features and traits|features & traits|features|class features|species traits|racial traits|feats|proficiencies|other proficiencies & languages|languages|attacks and spellcasting|attacks & spellcasting|attacks|weapons & damage cantrips|actions|equipment|inventory|gear|items|possessions|belongings|notes|backstory|story|biography|senses|spells|spellcasting|spellcasting class|spellcasting ability|spell save dc|spell attack bonus|spell name|spell level|cantrips|armor class|initiative|init|speed|inspiration|heroic inspiration|proficiency bonus|proficiency|passive wisdom|passive perception|saving throws|skills|hit points|hit point maximum|current hit points|temporary hit points|current hp|temp hp|temporary hp|hit dice|hit point dice|death saves|successes|failures|total|cp|sp|ep|gp|pp|copper|silver|electrum|gold|platinum|level|ac|hp|max hp|str|dex|con|int|wis|cha'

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

/** The label that a text is, if it is one and nothing else: "Stealth (Dex)", but not "Name: Ana". */
export function printedLabel(text: string): string | undefined {
  const label = text
    .trim()
    .toLowerCase()
    .replace(/\s*\([^()]*\)$|:$/, '')
  return sheetLabels.has(label) ? label : undefined
}

/** At the foot of a printed form. */
export const copyrightLine = /©|copyright|all rights reserved/i

/** What people tell of a character below its goods and spells; "Friends" is a spell, "Description: …" tells of one. */
const aboutSomebody =
  /^(?!description:.)(?:(?:my|character|session|campaign|role-?play(?:ing)?) )?(?:about me|personality|appearance|looks|description|history|family|relationships|companions|allies|enemies|contacts|rivals|goals|motivations?|secrets|fears|quirks|mannerisms|notes|skills|languages)(?: ?(?:&|\/|and) ?[a-z ]+)?(?: ?:|$)/

export function isSheetLabel(text: string): boolean {
  const label = text.trim().toLowerCase()
  return sheetLabels.has(label.replace(/:.*$/s, '').trim()) || aboutSomebody.test(label) || copyrightLine.test(label)
}

/** "STR 8 ~ DEX 14", "AC 14. HP 31": the same as between "STR 8 | DEX 14". */
const betweenFacts = new RegExp(
  `(?<=[\\d)\\]]|ft) ?(?:[~.&\u2013\u2014-]|//) (?=(?:${abilityNames}|ac|hp|speed|armou?r class|hit points|init(?:iative)?)\\b)`,
  'gi',
)

/** "18 STR, 12 DEX, 16 CON". */
const numbersFirst = new RegExp(`^(?:[^a-z\\d\\n]*\\d+ ?(?:${abilityNames}|ac|hp)\\b){2,}[^a-z\\d\\n]*$`, 'gim')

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
    .replaceAll(betweenFacts, ' | ')
    .replaceAll(numbersFirst, (line) => line.replaceAll(/(\d+) ?([a-z]+)/gi, '$2 $1'))
    .replaceAll(/\p{Extended_Pictographic}\uFE0F?[^\S\n]?|(?<!_)_+(?=[^\s_])|(?<=[^\s_])_+/gu, '')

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
  String.raw`^${blanks}(?:(?:weapons|armou?r):?${blanks}$|(?:(?:my|other|magic(?:al)?|adventuring|party|carried|starting) )?(?:${equipmentNames.join('|')}|loot|stuff|potions|scrolls|consumables)(?: (?:&|and) (?:${equipmentNames.join('|')}))?(?: carried| \([\w ]+\))?(?:${blanks}$|:)|(?:(?:in )?(?:my )?(?:back)?pack|kit|worn|wearing|carr(?:ied|ies|ying)):)(?!\s*[+-]?\d+${blanks}$|.*(?:\n(?:.*\b(?:attack|damage|bonus)\b.*\n)?.*)?\dd\d)`,
  'gim',
)

/** "Prepared spells (11)", "Spells known", "Spell list"; a spellbook is a thing, unless levels stand in it. */
const spellsTitle = new RegExp(
  `^${blanks}(?:(?:(?:my|known|prepared) spells|spells? (?:list|known|prepared)|cantrips (?:and|&) (?:prepared )?spells)(?: \\(\\d+\\))?${blanks}(?=:|$)|spell ?book(?=:?\\s*\\n${blanks}(?:cantrips|level|lvl|\\d(?:st|nd|rd|th))\\b))`,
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

/** "HP 27 out of 31", "HP: 27 (31 max)". */
const leftOf =
  /(?<=\b(?:hp|hit points)[^\S\n]?:?[^\S\n]?\d{1,4})[^\S\n]?(?:(?:out )?of|von|sur|de|\(max\b\.?|\((?=\d+ max\b))[^\S\n]?(\d{1,4})(?: max\.?)?\)?/gi

/** "HP: 31 (currently 27)". */
const leftInBrackets = /(?<=\b(?:hp|hit points)[^\S\n]?:?[^\S\n]?)(\d{1,4}) \((?:currently|now|left:?) (\d{1,4})\)/gi

/** "1st   Shield, Sleep", where blanks keep a list in its column. */
const spellsInColumn = /^([^\S\n]*(?:cantrips|\d(?:st|nd|rd|th)(?: level)?))[^\S\n]{2,}(?=\p{L}{3})/gimu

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
    .replaceAll(/\b(?:(?:character|total) level|lvl?\b\.?)(?= ?[:=] ?\d)/gi, 'Level')
    // "Classes: Bard 4, Rogue 3", "Class: Wizard (Lvl 14)"
    .replaceAll(/(?<=^\s*class)(?:es|\(es\))(?=\s*:)/gim, '')
    .replaceAll(/(?<=^\s*class\s*:.*)\((?:level|lvl\.?) ?(\d{1,2})\)/gim, '$1')
    .replaceAll(labelTwice, '$1')
    .replaceAll(dashed, '$1: ')
    .replaceAll(touching, '$1 ')
    .replaceAll(leftOf, '/$1')
    .replaceAll(leftInBrackets, '$2/$1')
    .replaceAll(spellsInColumn, '$1: ')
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

/**
 * "Skills: Stealth +7, Arcana +2" and "Saves Dex +5, Int +3", as lines of their own would say it. Below "Saves", "Dex +5" is
 * one, too.
 */
function withBonusesApart(text: string): string {
  const ability = new RegExp(`\\b${abilityNames}(?=:? ?[+-]\\d)`, 'gi')
  const below = new RegExp(
    `(?<=^[^\\w\\n]*(?:saving throws|saves):?[^\\S\\n]*)(?:\\n${blanks}(?:[-*•] )?${abilityNames}:? ?[+-]\\d+${blanks}$)+`,
    'gim',
  )
  const named = text.replaceAll(below, (list) => list.replaceAll(ability, '$& save'))
  return named.replaceAll(
    /^([^\S\n]*(?:skills|(saving throws|saves)))[^\S\n]*:?[^\S\n](.*[+-]\d.*)/gim,
    (_, label: string, saves: string | undefined, list: string) =>
      `${label}\n${saves ? list.replaceAll(ability, '$& save') : list}`,
  )
}

/** With each fact in a line of its own, behind its label. */
export const withFactsApart = (text: string) => withBonusesApart(withLabelsApart(withPlainLabels(text)))
