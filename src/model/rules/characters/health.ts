/*
 * Works out what damage, healing and rests do to a sheet. Each function returns just the fields
 * that change, for the caller to lay over the sheet, and leaves its input untouched.
 */
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'

type Health = Pick<CharacterSheet, 'hp' | 'maxHp' | 'tempHp'>

/** Temporary hit points are lost first. */
export function afterDamage({ hp, tempHp }: Health, amount: number): Pick<Health, 'hp' | 'tempHp'> {
  // With 10 hp and 5 temporary, 8 damage leaves 3 for hp: 7 hp and 0 temporary. Neither falls
  // below 0.
  return { hp: Math.max(0, hp - Math.max(0, amount - tempHp)), tempHp: Math.max(0, tempHp - amount) }
}

export function afterHealing({ hp, maxHp }: Health, amount: number): Pick<Health, 'hp'> {
  return { hp: Math.min(maxHp, hp + amount) }
}

export function afterShortRest({ resources }: CharacterSheet): Pick<CharacterSheet, 'resources'> {
  return { resources: recovered(resources, (recovery) => recovery === 'short') }
}

/** Temporary hit points, hit dice and conditions are for the players to settle. */
export function afterLongRest({ maxHp, slots, resources }: CharacterSheet): Partial<CharacterSheet> {
  // Everything but manual resources refills, so those of a short rest do too.
  return {
    hp: maxHp,
    deathSuccesses: 0,
    deathFailures: 0,
    slots: slots.map((slot) => ({ ...slot, used: 0 })),
    resources: recovered(resources, (recovery) => recovery !== 'manual'),
  }
}

type Resources = CharacterSheet['resources']

function recovered(resources: Resources, isDue: (recovery: Resources[number]['recovery']) => boolean): Resources {
  // A resource that isn't due stays the same object.
  return resources.map((resource) => (isDue(resource.recovery) ? { ...resource, current: resource.max } : resource))
}
