import { rollDie } from '#model/rules/dice/roll-die.ts'

/** 32 bits that nobody can foresee. */
export function random32(): number {
  return crypto.getRandomValues(new Uint32Array(1))[0] ?? 0
}

export function rollD100(): number {
  return rollDie(100, random32)
}
