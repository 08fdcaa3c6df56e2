import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { type MergedDraftOptions, useMergedDraft } from '#shell/drafts/use-merged-draft.ts'

/**
 * A record of the fleet in work, which takes over what ships do meanwhile: a day that passes doesn't cost the DM what was
 * typed.
 */
export function useRecordDraft<T extends object>(
  stored: T | undefined,
  blank: () => T,
  merge: MergedDraftOptions<T>['merge'] = mergeUnlessClashing,
) {
  const { draft, base, isDirty, isClashing, setDraft, begin, settle, decide } = useMergedDraft({ stored, blank, merge })
  return {
    draft,
    /** What the command has to find in the campaign. */
    before: stored ? base : null,
    isDirty,
    isStale: isClashing,
    change: (changes: Partial<T>) => setDraft((last) => ({ ...last, ...changes })),
    release: () => settle(draft),
    /** The next new record is another one. */
    renew: () => begin(blank()),
    reload: async (title: string): Promise<boolean> => {
      if (!(await askConfirm({ title, tone: 'discard' }))) return false
      decide('theirs')
      return true
    },
  }
}
