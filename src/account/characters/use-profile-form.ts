import { useState } from 'react'
import type { AccountCharacter } from '#contract/accounts/account-operations.ts'
import { randomId } from '#contract/cryptography.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'

type ProfileFields = Omit<AccountCharacter, 'id'>

const blank: ProfileFields = { name: '', description: '', portrait: '' }

/** A character profile being written: a new one, or one of the library. */
export function useProfileForm() {
  const [id, setId] = useState<string>()
  const [fields, setFields] = useState(blank)
  const [begun, setBegun] = useState(blank)
  /** A save that is tried again must not make another character. */
  const [requestKey, setRequestKey] = useState(randomId)
  const [round, setRound] = useState(0)
  const isDirty =
    fields.name !== begun.name || fields.description !== begun.description || fields.portrait !== begun.portrait
  useDraftGuard(isDirty, 'character profile')

  return {
    /** None for a new one. */
    id,
    requestKey,
    /** Another number after each beginning. */
    round,
    fields,
    change: (part: Partial<ProfileFields>) => setFields((before) => ({ ...before, ...part })),
    /** Begins again: with a profile of the library, or with an empty form. */
    begin: (character?: AccountCharacter) => {
      const { name, description, portrait } = character ?? blank
      setRound((count) => count + 1)
      setId(character?.id)
      setRequestKey(randomId())
      setFields({ name, description, portrait })
      setBegun({ name, description, portrait })
    },
    /** Whether what was written may go. */
    mayDiscard: async (title: string, body?: string) =>
      !isDirty || askConfirm({ title, ...(body && { body }), tone: 'discard' }),
  }
}

export type ProfileForm = ReturnType<typeof useProfileForm>
