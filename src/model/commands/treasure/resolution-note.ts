/*
 * Builds the sentence that sums up a resolution, with `lotText` wording each lot, and falls back
 * to bare counts when the full text runs past 500 characters.
 */
import { findById } from '../../base/index-of-id.ts'
import { countOf, joinNames } from '../../base/text.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { LootResolution } from '../../records/treasure/loot-resolution.ts'

type Lot = LootResolution['lots'][number]

/** What the party reads of a resolution: who got what, and how the dice fell. */
export function resolutionNote(purses: readonly Purse[], lots: readonly Lot[], isFavoured: boolean): string {
  const nameOf = (id: string) => findById(purses, id)?.name ?? 'a character'
  const items = lots.length === 1 ? 'treasure-pool item' : 'treasure-pool items'
  const whole = `The DM resolved ${lots.length} ${items}: ${lots.map((lot) => lotText(lot, nameOf)).join(', ')}.`
  const text = isFavoured ? `${whole} Favoured whoever was behind.` : whole
  if (text.length <= 500) return text
  const awards = lots.flatMap((lot) => lot.awards)
  // Someone who got several lots counts once here, while the units below are added up over all
  // awards.
  const characters = new Set(awards.map(({ purseId }) => purseId)).size
  const units = awards.reduce((sum, { quantity }) => sum + quantity, 0)
  return `The DM resolved ${lots.length} ${items} for ${countOf(characters, 'character')} (${countOf(units, 'item')}). See Activity for each line.`
}

function lotText({ name, awards, rolls }: Lot, nameOf: (id: string) => string): string {
  const recipients = awards.map(({ purseId, quantity }) => `${nameOf(purseId)}${quantity > 1 ? ` × ${quantity}` : ''}`)
  // Highest last roll first, since later rolls in a list decide over earlier ones. Rolls of [40],
  // [55, 12] and [55, 80] have the last values 40, 12 and 80, and read as 55/80 vs 40 vs 55/12.
  const totals = rolls.map(({ d100 }) => d100).toSorted((a, b) => (b.at(-1) ?? 0) - (a.at(-1) ?? 0))
  const dice = totals.length > 0 ? ` (${totals.map((d100) => d100.join('/')).join(' vs ')})` : ''
  return `${name} to ${joinNames(recipients)}${dice}`
}
