import { useEffect } from 'react'
import { type DraftOptions, useDraft } from '#shell/drafts/use-draft.ts'

interface FactionDraftOptions<T> extends Pick<DraftOptions<T>, 'form' | 'subject' | 'stored' | 'blank'> {
  onDirty?: ((isDirty: boolean) => void) | undefined
}

/** A form's copy of a part of a faction. Tells whoever shows the form whether something would be lost with it. */
export function useFactionDraft<T extends object>({ onDirty, ...options }: FactionDraftOptions<T>) {
  const edit = useDraft(options)
  const { isDirty } = edit
  useEffect(() => onDirty?.(isDirty), [onDirty, isDirty])
  return edit
}
