import { abilityModifier, signedNumber } from '#model/records/characters/abilities.ts'

/** A modifier as sheets write it; without one, it follows from the score. */
export function modifierText(modifier: unknown, score: unknown): string {
  const text = typeof modifier === 'number' ? String(modifier) : typeof modifier === 'string' ? modifier.trim() : ''
  if (text) return /^[+\-\u2212]/.test(text) || !Number.isFinite(Number(text)) ? text : signedNumber(Number(text))
  const number = Number(score)
  return Number.isFinite(number) ? signedNumber(abilityModifier(number)) : ''
}
