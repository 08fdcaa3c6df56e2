/*
 * Turns a creature entry of an imported pack into a combatant. Entries of another kind, with
 * warnings, or with notes that grow too long are refused before the combatant is put together, so
 * a caller gets either a parsed combatant or an error.
 */
import { findById } from '#model/base/index-of-id.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { type Combatant, combatantSchema, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import type { ResourcePack, ResourcePackEntry } from '#model/records/library/resource-pack.ts'
import { creatureEntryWarnings } from '#model/rules/resource-packs/preview-resource-pack.ts'

/** A creature out of a book that the DM imported, with what the book says beside it in its notes. */
export function creatureEntryToCombatant(pack: ResourcePack, entry: ResourcePackEntry, id: string): Combatant {
  if (entry.kind !== 'creature') refuse(`${entry.name} is no creature.`)
  const warnings = creatureEntryWarnings(entry)
  must(warnings.length === 0, `${entry.name}: ${warnings.join(' ')}`)
  // A related id that the pack lacks doesn't stop the creature; a sentence stands in its place.
  const related = (entry.relatedIds ?? []).map((relatedId) => {
    const found = findById(pack.entries, relatedId)
    return found ? `${found.name}\n${found.text}` : 'A related source reference is missing.'
  })
  const notes = [entry.text, ...related].join('\n\n')
  must(
    notes.length <= 16_000,
    'This creature and its related notes exceed the encounter-note limit. Review the reference in Library and add a custom enemy with shorter notes.',
  )
  const pages = entry.sources.map(
    ({ pdfPage, printedPage }) => `PDF p. ${pdfPage}${printedPage ? ` (print ${printedPage})` : ''}`,
  )
  const { hp, ac, cr, xp, initiativeBonus } = entry.stats
  // The entry's values are laid over a new custom enemy, so they must come after the spread. The
  // one hp fills maxHp too: the creature joins unhurt.
  return parseOrRefuse(combatantSchema, {
    ...newCustomEnemy(id),
    name: entry.name,
    hp,
    maxHp: hp,
    ac,
    cr,
    xp,
    initiativeBonus,
    notes,
    source: `${pack.title} · ${pages.join(', ')}`,
    sourceKey: entry.id,
  })
}
