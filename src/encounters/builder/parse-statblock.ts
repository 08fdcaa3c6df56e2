import { readNumber } from '#model/base/money/read-number.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { type Combatant, combatantSchema, newCustomEnemy } from '#model/records/encounters/combatant.ts'

/** Makes an enemy out of a printed statblock's text. What isn't a number of the fight stays readable in its notes. */
export function parseStatblock(text: string, id: string): Combatant {
  const notes = text.replace(/[\u2212\u2013]/g, '-').trim()
  const name = notes.split('\n', 1)[0]?.trim() ?? ''
  const ac = numberAfter(notes, /\b(?:Armou?r\s+Class|AC)\s*:?\s*(\d+)/i)
  const hp = numberAfter(notes, /\b(?:Hit\s+Points|HP)\s*:?\s*(\d+(?:[.,]\d{3})*)/i)
  must(
    name && name.length <= 120 && ac !== undefined && hp,
    'Name, Armor Class and Hit Points must be readable. Correct the extracted text before adding this creature.',
  )
  return parseOrRefuse(combatantSchema, {
    ...newCustomEnemy(id),
    name,
    ac,
    hp,
    maxHp: hp,
    ...challengeIn(notes),
    initiativeBonus: initiativeIn(notes),
    notes,
    source: 'Imported statblock; verify against the original',
  })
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
  const [told, sign, digits] = /\bInitiative\s*:?\s*([+-])(\d{1,2})\b/i.exec(text) ?? []
  if (told) return sign === '-' ? -numberIn(digits) : numberIn(digits)
  return Math.floor(((dexterityIn(text) ?? 10) - 10) / 2)
}

/** The second score below the six headings, or the one beside its own name. */
function dexterityIn(text: string): number | undefined {
  const table = /STR\s+DEX\s+CON\s+INT\s+WIS\s+CHA([^]*?)(?:\n\s*[a-z]|$)/i.exec(text)?.[1] ?? ''
  const scores = Array.from(table.matchAll(/(\d+)\s*\([+-]?\d+\)/g), ([, score]) => numberIn(score))
  return scores[1] ?? numberAfter(text, /DEX(?:TERITY)?\s*:?\s*(\d{1,2})\s*[(+-]/i)
}
