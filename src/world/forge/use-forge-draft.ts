import { mergeChanges } from '#model/base/merge-changes.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { useMergedDraft } from '#shell/drafts/use-merged-draft.ts'

/** A forge with ids in its lists, by which their entries are told apart. */
function withIds(forge: SmithProfile) {
  return {
    ...forge,
    materials: forge.materials.map((material) => ({ id: material.materialKey, ...material })),
    items: forge.items.map((item) => ({ id: item.key, ...item })),
    enchantments: forge.enchantments.map((enchantment) => ({ id: enchantment.key, ...enchantment })),
  }
}

/** What was edited here, on what the forge became meanwhile: every commission takes material from its stock. */
export function mergedForge(base: SmithProfile, mine: SmithProfile, theirs: SmithProfile): SmithProfile {
  const merged = mergeChanges(withIds(base), withIds(mine), withIds(theirs), (edited) => edited)
  const withoutId = <T extends { id: string }>({ id: _, ...record }: T) => record
  return {
    ...merged,
    materials: merged.materials.map(withoutId),
    items: merged.items.map(withoutId),
    enchantments: merged.enchantments.map(withoutId),
  }
}

/** The DM's own copy of a forge, which is half written for as long as they like. */
export function useForgeDraft(stored: SmithProfile | undefined, blank: () => SmithProfile) {
  return useMergedDraft({ stored, blank, merge: mergedForge })
}
