import { readNumber } from '#model/base/money/read-number.ts'
import { attempt, must, parseOrRefuse } from '#model/base/refusal.ts'
import { type Combatant, combatantSchema, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { withRating } from '#model/rules/encounters/encounter-xp.ts'
import { englishLabels } from '#model/rules/sheet-import/labels-abroad.ts'

export const unreadableStatblock =
  'Name, Armor Class and Hit Points must be readable. Correct the extracted text before adding this creature.'

/** Makes an enemy out of a printed statblock's text. What isn't a number of the fight stays readable in its notes. */
export function parseStatblock(text: string, id: string): Combatant {
  const notes = text.replace(/[\u2212\u2013]/g, '-').trim()
  // A short one is "Goblin (RK 15, TP 7)".
  const withOurLabels = englishLabels(notes, true)
  // Pages that people copy from mark headings and tables: "> ## Goblin", "**Armor Class** 15". Japanese ones have "ＡＣ：15".
  const plain = withOurLabels(notes)
    .replaceAll(/[\uFF01-\uFF5E]/g, (wide) => wide.normalize('NFKC'))
    .replace('脅威度', 'CR')
    .replace(/[*_#>|]+/g, ' ')
    .replace(/[\u2014~](?=\d)/g, '-')
    .trim()
  // What kind of creature it is tells its name where more of the page stands above.
  const [above = ''] = plain.split(/\b(?:Armou?r\s+Class|AC)\b/i, 1)
  const [, named = plain] = nameOnPage.exec(above) ?? []
  // Older books print the challenge rating beside the name, and notes all the numbers.
  const name = (named.split('\n', 1)[0] ?? '')
    .replace(oneParagraph, '')
    .replace(/^(?:- )?Name:|[\s,:(-]*\b(?:(?:AC|CR|HP)[\s:]*\d|\d+ ?(?:AC|HP)\b).*/gi, '')
    .trim()
  // On a picture, "59" may be read as "5 9", which is neither of them. Below "7 HP", "15 AC" is another line.
  const ac =
    numberAfter(plain, /\b(?:Armou?r\s+Class|AC)\s*:?\s*(?!(?<=\n)\d+ ?hp)(\d{2,}|\d(?! \d ?(?:\(|$)))/im) ??
    numberAfter(plain, /(?:^|[,;:/(] *)(\d+) ?ac\b/im)
  const hp =
    // "45", "40/84" and "12d8 + 24 (78)": the most, and no dice.
    numberAfter(
      plain,
      /\b(?:Hit\s+Points|HP)\s*:?\s*(?!(?<=\n)\d+ ?ac)(?:\d+\/|\d+d\d+[ \d+-]*\()?(\d+(?:[.,]\d{3}| \d{3}(?= ?\())*)(?!\d|d\d| \d ?(?:\(|$))/im,
    ) ?? numberAfter(plain, /(?:^|[,;:/(] *)(\d+)\s*hp\b/im)
  must(name && name.length <= 120 && ac !== undefined && hp, unreadableStatblock)
  return parseOrRefuse(combatantSchema, {
    ...newCustomEnemy(id),
    name,
    ac,
    hp,
    maxHp: hp,
    ...challengeIn(plain),
    initiativeBonus: initiativeIn(plain),
    notes,
    source: 'Imported statblock; verify against the original',
  })
}

/** Whom one may grapple is "a Large or smaller creature". */
const kind = '(?:tiny|small|medium|large|huge|gargantuan) (?!or (?:small|larg)er|creature|object|target)[a-z]'
/** Below a sentence or a page's number: what stands between a name and that alone is its title. */
const nameOnPage = new RegExp(`(?:\\d|[.!?]$)[^]*\\n([^\\d\\n]+)\\n\\s*${kind}`, 'im')
/** "Wight Medium undead, neutral evil Armor Class 14 …", as books are read here: all behind the name. */
const oneParagraph = new RegExp(`\\s+${kind}.*\\b(?:AC|Armou?r Class)\\b.*`, 'i')
/** What stands below a creature's name. */
const kindOrArmor = new RegExp(`^\\W*(?:${kind}|(?:AC|Armou?r Class)\\b)`, 'i')
/** "Goblin (AC 15, HP 7)", but not "Wild Shape: bear with AC 11, HP 34". */
const inOneLine = /^[^.:]*\p{L}[^.:]*\b(?:AC\W*\d.*\bHP|HP\W*\d.*\bAC)\W*\d/iu

/** All whose statblocks a text has, below each other. Short ones leave out what their rating is worth. */
export const creaturesIn = (text: string, newId: (place: number) => string): Combatant[] =>
  statblocksIn(text).map((block, at) => {
    const creature = parseStatblock(block, newId(at))
    return { ...creature, ...withRating(creature, creature.cr) }
  })

/** Each begins where another whole one ends. */
export function statblocksIn(text: string): string[] {
  const lines = text.split('\n')
  const part = (from: number, to?: number) => lines.slice(from, to).join('\n')
  const isWhole = (block: string) => typeof attempt(() => parseStatblock(block, 'id')) !== 'string'
  const isName = (line: string, at: number) =>
    line.trim() !== '' && (inOneLine.test(line) || kindOrArmor.test(part(at + 1, at + 4).trim()))
  const next = lines.findIndex((line, at) => at > 0 && isName(line, at) && isWhole(part(0, at)) && isWhole(part(at)))
  return next < 0 ? [text] : [part(0, next), ...statblocksIn(part(next))]
}

const numberIn = (digits = '') => readNumber(digits).number ?? 0

function numberAfter(text: string, pattern: RegExp): number | undefined {
  return readNumber(pattern.exec(text)?.[1] ?? '').number
}

/** "Challenge 1/4 (50 XP)", "Challenge Rating ½", "CR 10 (XP 5,900; PB +4)". */
function challengeIn(text: string): Pick<Combatant, 'cr' | 'xp'> {
  const [rating, whole = '0', part = '1'] =
    /\b(?:Challenge(?:\s+Rating)?|CR)\s*:?\s*(\d+)(?:\s*[/\u2044]\s*(\d+))?/i.exec(text.normalize('NFKC')) ?? []
  const [, before, behind] = /(?<![\d.,])(\d[\d.,]*)[^\S\n]*XP\b|\bXP\s*:?\s*(\d+(?:[.,]\d{3})*)/i.exec(text) ?? []
  return { cr: numberIn(whole) / numberIn(part), xp: rating ? numberIn(before ?? behind) : 0 }
}

/** Newer statblocks tell it: "Initiative +2 (12)". From others, it follows. */
function initiativeIn(text: string): number {
  const after = (pattern: RegExp) => {
    const [, sign, digits] = pattern.exec(text) ?? []
    return sign ? (sign === '-' ? -numberIn(digits) : numberIn(digits)) : undefined
  }
  const told = after(/\bInit(?:iative)?\s*:?\s*([+-])(\d{1,2})\b/i)
  const dexterity = dexterityIn(text)
  if (told !== undefined || dexterity) return told ?? Math.floor(((dexterity ?? 10) - 10) / 2)
  // Short ones have the modifiers alone.
  return after(/\bSTR\s*:?\s*[+-]\d+\W+DEX\s*:?\s*([+-])(\d+)/i) ?? 0
}

/** Six scores in a row tell themselves: on a picture, their headings may be missing. */
const sixScores = /^[^\w\n]*\d+ ?\([+-]?\d+\)\s+(\d+) ?\([+-]?\d+\)(?:\s+\d+ ?\([+-]?\d+\)){4}\s*$/m

/** The second score below the headings, or the one beside its own name. */
function dexterityIn(text: string): number | undefined {
  const inRow = numberAfter(text, sixScores)
  if (inRow !== undefined) return inRow
  const table = /\bSTR\w*\s+DEX\w*(?:\s+(?:CON|INT|WIS|CHA)\w*)*([^]*?)(?:\n\s*[a-z]|$)/i.exec(text)?.[1] ?? ''
  // "14 (+2)", "14 +2 +2", "+2 (14)", or "14 (2)" where the picture was read badly.
  const [, second] =
    table
      .replace(/[+-]\s*\d+/g, '')
      .replace(/(?<=\d\s*)\(\d+\)/g, '')
      .match(/\d+/g) ?? []
  return second ? numberIn(second) : numberAfter(text, /\bDEX(?:TERITY)?[\s:]*(?:[+-]\d+\s*\()?(\d{1,2})\b/i)
}
