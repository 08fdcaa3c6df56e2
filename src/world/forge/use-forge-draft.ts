import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'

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
export function mergedForge(
  base: SmithProfile,
  mine: SmithProfile,
  theirs: SmithProfile,
  prefer?: 'mine' | 'theirs',
): SmithProfile | undefined {
  const merged = mergeUnlessClashing(withIds(base), withIds(mine), withIds(theirs), prefer)
  if (!merged) return undefined
  const withoutId = <T extends { id: string }>({ id: _, ...record }: T) => record
  return {
    ...merged,
    materials: merged.materials.map(withoutId),
    items: merged.items.map(withoutId),
    enchantments: merged.enchantments.map(withoutId),
  }
}

/** The DM's own copy of a forge, which is half written for as long as they like. */
export function useForgeDraft(shopId: string, stored: SmithProfile | undefined, blank: () => SmithProfile) {
  return useDraft({ form: `forge/${shopId}`, subject: 'blacksmith services', stored, blank, merge: mergedForge })
}
