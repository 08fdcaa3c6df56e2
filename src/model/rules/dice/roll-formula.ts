import { plainFigures } from '../../base/money/read-number.ts'
import { must, refuse } from '../../base/refusal.ts'
import { type Random32, rollDie } from './roll-die.ts'

/** Dice of one size and a number to add; a flat number has no dice. */
interface RollFormulaParts {
  count: number
  sides: number
  modifier: number
}

export type RollMode = 'normal' | 'advantage' | 'disadvantage'

interface DiceRoll extends RollFormulaParts {
  dice: number[]
  mode: RollMode
  total: number
}

/**
 * Dice as Germans ("2W6"), Poles ("1k20"), Russians ("1к20", "1д20") and Swedes or Finns ("1T20") write them too. Without a
 * number before it, only the usual dice count: "K9 bite" is a name.
 */
const foreignDie = /^(\d+\s*|(?=.\s*(?:[468]|10|12|20|100)(?!\d)))[wktкд](?=\s*\d)/i
/** What phones hear and end with a full stop: "2d6 plus 3."; more dice are no number to add. */
const spokenSign = /(?<=\d\s+)(plus|minus)\s+(?=\d+(?!\d|\s*[dwktкд]\s*\d))/i
const plainDice = (text: string) =>
  plainFigures(text)
    .replace(/\.$/, '')
    .replace(foreignDie, '$1d')
    .replace(spokenSign, (sign) => (/p/i.test(sign) ? '+' : '-'))

const rollAtFront = /^(?:\d*\s*d\s*\d+(?:\s*[+-]\s*\d+)?|\d+)(?=[\s),;]|$)/i

/**
 * The dice that a text begins with, and whether only words follow, as in "1d8 + 3 piercing". With more numbers behind
 * them, or "plus Str", the dice aren't all of it.
 */
export function diceAtFront(text: string): { dice: string; isAll: boolean } | undefined {
  const written = plainDice(text)
  const found = rollAtFront.exec(written)?.[0]
  if (!found) return undefined
  return {
    dice: found.replace(/\s/g, ''),
    isAll: !/[\d+]|\b(?:plus|minus|per|times|twice)\b/i.test(written.slice(found.length)),
  }
}

export function parseDiceFormula(text: string): RollFormulaParts {
  const written = plainDice(text)
  const flat = /^\d{1,4}$/.exec(written)
  if (flat && Number(flat[0]) <= 1000) return { count: 0, sides: 0, modifier: Number(flat[0]) }
  const formula =
    // Between two figures, a blank stands for what was forgotten: "1d6 2" is no die of 62 sides.
    /^(\d+)?d(\d+)([+-]\d+)?$/i.exec(written.replace(/\s+(?!\d)|(?<!\d)\s+/g, '')) ??
    refuse('Use a dice formula such as 1d20+5 or 2d6+3.')
  const [count, sides, modifier] = [Number(formula[1] ?? 1), Number(formula[2]), Number(formula[3] ?? 0)]
  must(
    count >= 1 && count <= 40 && sides >= 2 && sides <= 1000 && Math.abs(modifier) <= 1000,
    'Use 1–40 dice, 2–1000 sides, and a modifier from −1000 to 1000.',
  )
  return { count, sides, modifier }
}

export function rollFormula(formula: string, random: Random32, mode: RollMode = 'normal'): DiceRoll {
  const parts = parseDiceFormula(formula)
  must(['normal', 'advantage', 'disadvantage'].includes(mode), 'Invalid roll mode.')
  must(
    mode === 'normal' || (parts.count === 1 && parts.sides === 20),
    'Advantage and disadvantage apply to a single d20.',
  )
  const dice = Array.from({ length: mode === 'normal' ? parts.count : 2 }, () => rollDie(parts.sides, random))
  const kept =
    mode === 'normal'
      ? dice.reduce((sum, die) => sum + die, 0)
      : mode === 'advantage'
        ? Math.max(...dice)
        : Math.min(...dice)
  return { ...parts, dice, mode, total: kept + parts.modifier }
}
