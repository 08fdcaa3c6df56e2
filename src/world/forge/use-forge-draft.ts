import { mergeByKeys } from '#model/base/merge-changes.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'

/** What was edited here, on what the forge became meanwhile: every commission takes material from its stock. */
export const mergedForge = mergeByKeys<SmithProfile>({ materials: 'materialKey', items: 'key', enchantments: 'key' })

/** The DM's own copy of a forge, which is half written for as long as they like. */
export function useForgeDraft(shopId: string, stored: SmithProfile | undefined, blank: () => SmithProfile) {
  return useDraft({ form: `forge/${shopId}`, subject: 'blacksmith services', stored, blank, merge: mergedForge })
}
