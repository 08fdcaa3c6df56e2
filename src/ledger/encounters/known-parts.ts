import { findById } from '#model/base/index-of-id.ts'
import { settled, settledWhole } from '#model/base/settled.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'

/** With all that stayed the same as the very same objects, so that only what changed is drawn again. */
export function withKnownParts(encounter: Encounter, known: Encounter | undefined): Encounter {
  if (!known) return encounter
  const share = <T extends { id: string }>(list: readonly T[], before: readonly T[]) =>
    settled(
      list.map((entry) => settled(entry, findById(before, entry.id))),
      before as T[],
    )
  const parts = {
    coins: settled(encounter.coins, known.coins),
    combatants: share(encounter.combatants, known.combatants),
    loot: share(encounter.loot, known.loot),
    tables: share(encounter.tables, known.tables),
  }
  return settledWhole({ ...encounter, ...parts }, known)
}
