import { useEffect, useState } from 'react'
import { sameParts } from '#model/base/same-parts.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'

interface FactionDraftOptions {
  /** The faction's. */
  revision: number
  /** Names the draft where it could be lost. */
  subject: string
  onDirty?: ((isDirty: boolean) => void) | undefined
}

/**
 * A form's copy of a part of a faction, as that was when the form opened. Other parts may change meanwhile. Where this
 * one did, the save goes over the older revision and is refused, and nobody's change is lost.
 */
export function useFactionDraft<Draft extends object>(stored: Draft, options: FactionDraftOptions) {
  const { revision, subject, onDirty } = options
  const [opened] = useState({ stored, revision })
  const [draft, setDraft] = useState(stored)
  const dirty = !sameParts(draft, stored)
  useDraftGuard(dirty, subject)
  useEffect(() => onDirty?.(dirty), [onDirty, dirty])
  return {
    draft,
    dirty,
    revision: sameParts(stored, opened.stored) ? revision : opened.revision,
    set: (change: Partial<Draft>) => setDraft((now) => ({ ...now, ...change })),
    /** For the next one. */
    clear: () => setDraft(stored),
  }
}
