import type { CharacterSheet } from '../../records/characters/character-sheet.ts'

type HitPoints = Pick<CharacterSheet, 'hp' | 'tempHp' | 'maxHp'>

/** That many hit points less or more, as they are counted at the table. */
export function withHitPoints<S extends HitPoints>(sheet: S, by: number): S {
  return { ...sheet, ...(by < 0 ? afterDamage(sheet, -by) : afterHealing(sheet, by)) }
}

/** Temporary hit points are lost first. */
export function afterDamage({ hp, tempHp }: HitPoints, amount: number): Pick<HitPoints, 'hp' | 'tempHp'> {
  return { hp: Math.max(0, hp - Math.max(0, amount - tempHp)), tempHp: Math.max(0, tempHp - amount) }
}

export function afterHealing({ hp, maxHp }: HitPoints, amount: number): Pick<HitPoints, 'hp'> {
  return { hp: Math.max(hp, Math.min(maxHp, hp + amount)) }
}

/** Hits and healing that were counted from other hit points than there are by now. */
export function recounted(now: HitPoints, before: HitPoints, after: HitPoints): Pick<HitPoints, 'hp' | 'tempHp'> {
  const isSame = now.hp === before.hp && now.tempHp === before.tempHp && now.maxHp === after.maxHp
  if (isSame) return { hp: after.hp, tempHp: after.tempHp }
  const granted = Math.max(0, after.tempHp - before.tempHp)
  const gained = after.hp - before.hp + after.tempHp - before.tempHp - granted
  const { hp, tempHp } = withHitPoints({ ...now, tempHp: now.tempHp + granted }, gained)
  return { hp: Math.min(hp, now.maxHp), tempHp }
}
