import type { CharacterSheet, SheetEquipmentLine } from '../../records/characters/character-sheet.ts'
import type { SrdItemIndex } from './srd-index.ts'
import type { ValuedEquipment } from './value-equipment.ts'

let loading: Promise<SrdItemIndex> | undefined

/** Reads the price list once, when the first sheet needs it. After a failure the next one asks again. */
export function loadSrdIndex(): Promise<SrdItemIndex> {
  loading ??= readSrdIndex().catch((cause: unknown) => {
    loading = undefined
    throw cause
  })
  return loading
}

async function readSrdIndex(): Promise<SrdItemIndex> {
  const [{ buildSrdIndex }, { srdItems }] = await Promise.all([import('./srd-index.ts'), import('./srd-items.ts')])
  return buildSrdIndex(srdItems)
}

type ItemValuer = (lines: readonly SheetEquipmentLine[], edition: CharacterSheet['edition']) => ValuedEquipment

/** Brings `valueEquipment` with its prices, which no screen needs to be drawn. */
export async function loadItemValuer(): Promise<ItemValuer> {
  const [{ valueEquipment }, index] = await Promise.all([import('./value-equipment.ts'), loadSrdIndex()])
  return (lines, edition) => valueEquipment(index, lines, edition)
}
