/** Choices that several screens offer: what is stored, and how it reads. */
export interface Option<Value extends string = string> {
  readonly value: Value
  readonly label: string
}

/**
 * `satisfies` checks each entry against `Option` and `as const` keeps its literal value.
 * Annotating the list as `readonly Option[]` would widen the values to `string`.
 */
export const shopCategoryOptions = [
  { value: 'provisions', label: 'Provisions' },
  { value: 'smith', label: 'Smith' },
  { value: 'cloth', label: 'Cloth' },
  { value: 'apothecary', label: 'Apothecary' },
  { value: 'inn', label: 'Inn' },
  { value: 'general', label: 'General' },
  { value: 'curios', label: 'Curios' },
  { value: 'stable', label: 'Stable' },
  { value: 'scribe', label: 'Scribe' },
  { value: 'jewels', label: 'Jewels' },
] as const satisfies readonly Option[]

/**
 * The spread keeps order, so `mixed` comes first and the shop categories follow as listed above. A
 * category added there is offered here too.
 */
export const marketCategoryOptions = [{ value: 'mixed', label: 'Mixed market' }, ...shopCategoryOptions] as const

export const wealthOptions = [
  { value: 'poor', label: 'Poor' },
  { value: 'modest', label: 'Modest' },
  { value: 'rich', label: 'Rich' },
  { value: 'princely', label: 'Princely' },
] as const satisfies readonly Option[]

export const rarityOptions = [
  { value: 'common', label: 'Common' },
  { value: 'uncommon', label: 'Uncommon' },
  { value: 'rare', label: 'Rare' },
  { value: 'magic', label: 'Magic' },
] as const satisfies readonly Option[]

export const nameKindOptions = [
  { value: 'person', label: 'Person' },
  { value: 'place', label: 'Place' },
  { value: 'shop', label: 'Shop' },
  { value: 'region', label: 'Region' },
  { value: 'country', label: 'Country' },
  { value: 'continent', label: 'Continent' },
] as const satisfies readonly Option[]

/** A value that the list doesn't know reads as itself. */
export function optionLabel(options: readonly Option[], value: string): string {
  // The first match wins, and matching is exact: with `rarityOptions`, `rare` gives "Rare" while
  // `Rare` or `epic` comes back unchanged. `??` falls back only for a missing entry, so an empty
  // label would stay empty.
  return options.find((option) => option.value === value)?.label ?? value
}
