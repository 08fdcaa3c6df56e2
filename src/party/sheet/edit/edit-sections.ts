/*
 * Lists the editor's sections, pairing each id with its tab label; the ids also select which
 * section component is drawn.
 */
import type { TabItem } from '#ui/menus/tabs.tsx'

export type EditSection = 'combat' | 'abilities' | 'spells' | 'gear' | 'details'

export const editSections: readonly TabItem<EditSection>[] = [
  { id: 'combat', label: 'Combat' },
  { id: 'abilities', label: 'Abilities & skills' },
  { id: 'spells', label: 'Spells' },
  { id: 'gear', label: 'Inventory & currency' },
  { id: 'details', label: 'Character details' },
]
