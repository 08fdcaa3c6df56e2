import type { CharacterSheet } from '../../records/characters/character-sheet.ts'

type HitPoints = Pick<CharacterSheet, 'hp' | 'tempHp' | 'maxHp'>

/** One hit point less or more, as it is counted at the table: temporary ones go first, and nobody rises above the maximum. */
export function withHitPoint<S extends HitPoints>(sheet: S, by: 1 | -1): S {
  const { hp, tempHp, maxHp } = sheet
  if (by > 0) return hp < maxHp ? { ...sheet, hp: hp + 1 } : sheet
  if (tempHp > 0) return { ...sheet, tempHp: tempHp - 1 }
  return hp > 0 ? { ...sheet, hp: hp - 1 } : sheet
}

/** Temporary hit points are lost first. */
export function afterDamage({ hp, tempHp }: HitPoints, amount: number): Pick<HitPoints, 'hp' | 'tempHp'> {
  return { hp: Math.max(0, hp - Math.max(0, amount - tempHp)), tempHp: Math.max(0, tempHp - amount) }
}

export function afterHealing({ hp, maxHp }: HitPoints, amount: number): Pick<HitPoints, 'hp'> {
  return { hp: Math.min(maxHp, hp + amount) }
}

/** Hits and healing that were counted from other hit points than there are by now. */
export function recounted(now: HitPoints, before: HitPoints, after: HitPoints): Pick<HitPoints, 'hp' | 'tempHp'> {
  const { hp, tempHp } = now
  if (hp === before.hp && tempHp === before.tempHp) return { hp: after.hp, tempHp: after.tempHp }
  const gained = after.hp + after.tempHp - before.hp - before.tempHp
  return gained < 0 ? afterDamage(now, -gained) : { tempHp, ...afterHealing(now, gained) }
}
