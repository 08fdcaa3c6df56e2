import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { refuse } from '#model/base/refusal.ts'
import { type MergedDraftOptions, useMergedDraft } from '#shell/drafts/use-merged-draft.ts'

/**
 * The DM's own copy of something that trade or another window changes meanwhile. What the DM left alone follows; where
 * both changed a value, the first save is refused and the new value shown.
 */
export function useEconomyDraft<T extends object>({
  merge = mergeUnlessClashing,
  ...options
}: Omit<MergedDraftOptions<T>, 'merge'> & Partial<Pick<MergedDraftOptions<T>, 'merge'>>) {
  const form = useMergedDraft({ ...options, merge })
  return {
    ...form,
    change: (changes: Partial<T>) => form.setDraft((last) => ({ ...last, ...changes })),
    mustBeFresh: () => {
      if (!form.isClashing) return
      form.decide('theirs')
      refuse('The economy changed. Review fresh values before saving.')
    },
  }
}
