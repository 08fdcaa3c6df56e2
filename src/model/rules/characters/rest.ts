import type { CharacterSheet } from '../../records/characters/character-sheet.ts'

export function afterShortRest({ resources }: CharacterSheet): Pick<CharacterSheet, 'resources'> {
  return { resources: recovered(resources, (recovery) => recovery === 'short') }
}

/** Temporary hit points, hit dice and conditions are for the players to settle. */
export function afterLongRest({ maxHp, slots, resources }: CharacterSheet): Partial<CharacterSheet> {
  return {
    hp: maxHp,
    deathSuccesses: 0,
    deathFailures: 0,
    slots: slots.map((slot) => ({ ...slot, used: 0 })),
    resources: recovered(resources, (recovery) => recovery !== 'manual'),
  }
}

/** The sheet after a rest. */
export function applyRest(sheet: CharacterSheet, rest: 'short' | 'long'): CharacterSheet {
  return { ...sheet, ...(rest === 'long' ? afterLongRest(sheet) : afterShortRest(sheet)) }
}

type Resources = CharacterSheet['resources']

function recovered(resources: Resources, isDue: (recovery: Resources[number]['recovery']) => boolean): Resources {
  return resources.map((resource) => (isDue(resource.recovery) ? { ...resource, current: resource.max } : resource))
}
