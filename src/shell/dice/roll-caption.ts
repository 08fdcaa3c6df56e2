/*
 * Turns a roll and its plan into one line of text: who rolled what, the total, then in parentheses
 * the dice with what was added or which mode applied.
 */
import type { DicePlan } from './dice-plan.ts'
import type { RollEvent } from '#platform/roll-bus.ts'

/** The result in words, such as "Mira · Stealth: 18 ((7) + 15 + 3 · advantage)"; dice that don't count in parentheses. */
export function rollCaption({ character, label, mode }: RollEvent, { results, modifier, total }: DicePlan): string {
  // An empty name or label drops out together with its separator.
  const who = [character, label].filter(Boolean).join(' · ')
  const dice = results.map(({ value, kept }) => (kept ? `${value}` : `(${value})`))
  const sum =
    mode === 'highest'
      ? `${dice.join(', ')} · highest wins`
      : dice.join(' + ') + signed(modifier) + (mode === 'normal' ? '' : ` · ${mode}`)
  return `${who && `${who}: `}${total} (${sum})`
}

/**
 * Zero adds nothing; -2 gives " − 2", its sign turned into the operator.
 */
function signed(modifier: number): string {
  if (modifier === 0) return ''
  return modifier > 0 ? ` + ${modifier}` : ` − ${-modifier}`
}
