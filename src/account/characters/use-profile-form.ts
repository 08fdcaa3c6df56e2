import { useState } from 'react'
import type { AccountCharacter } from '#contract/accounts/account-operations.ts'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'

interface WrittenProfile extends Omit<AccountCharacter, 'id'> {
  /** A save that is tried again must not make another character. */
  requestKey: string
}

function startOf({ name, description, portrait }: AccountCharacter): WrittenProfile {
  return { name, description, portrait, requestKey: '' }
}

/** A character profile being written: a new one, or one of the library. */
export function useProfileForm(characters: readonly AccountCharacter[]) {
  const [id, setId] = useState<string>()
  const [round, setRound] = useState(0)
  const stored = id === undefined ? undefined : findById(characters, id)
  const edit = useDraft<WrittenProfile>({
    form: `character-profile/${id ?? 'new'}`,
    subject: 'character profile',
    stored: stored && startOf(stored),
    blank: () => ({ name: '', description: '', portrait: '', requestKey: randomId() }),
  })

  return {
    /** None for a new one. */
    id,
    /** Another number after each beginning. */
    round,
    edit,
    /** Begins again: with a profile of the library, or with an empty form. */
    begin: (character?: AccountCharacter) => {
      edit.discard()
      setRound((count) => count + 1)
      setId(character?.id)
    },
    /** Whether what was written may go. */
    mayDiscard: async (title: string, body?: string) =>
      !edit.isDirty || askConfirm({ title, ...(body && { body }), tone: 'discard' }),
  }
}

export type ProfileForm = ReturnType<typeof useProfileForm>
