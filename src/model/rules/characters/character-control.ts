import type { Purse } from '../../records/characters/purse.ts'

/** Who runs a character; null for a party fund. */
export function characterControl({ kind, control }: Pick<Purse, 'kind' | 'control'>): 'npc' | 'player' | null {
  if (kind !== 'character') return null
  return control === 'npc' ? 'npc' : 'player'
}
