import { useCallback, useEffect, useRef, useState } from 'react'
import type { DeskShortcuts } from '#contract/accounts/account-operations.ts'
import { failureText } from '#platform/failure-text.ts'
import { refuse } from '#model/base/refusal.ts'
import { accountChangedEvent, accountRequest } from '#rooms/account-service/account-request.ts'
import type { DeskPin } from './desk-pins.ts'

/** Told to the whole window when the account has other pins. */
export const pinsChangedEvent = 'coinreckon:shortcuts-changed'

interface AccountPins extends DeskShortcuts {
  /** Whose pins they are; none while nobody is signed in. */
  identity?: string
  /** Whether the account service has been asked, with or without an answer. */
  loaded: boolean
  /** Why there was no answer; the pins are then those from before. */
  fault?: string
}

interface DeskPins extends AccountPins {
  /** Refused when the pins were changed elsewhere since they were read. */
  save: (items: readonly DeskPin[]) => Promise<void>
  reload: () => Promise<AccountPins>
}

const none: AccountPins = { items: [], revision: 0, loaded: false }
const unavailable = 'Shortcuts unavailable.'

/** What stands between here and the server may answer in its place. The Desk is drawn with this: it must be a list. */
function readAnswer(answer: Partial<DeskShortcuts> | null): DeskShortcuts {
  const { items, revision } = answer ?? {}
  return Array.isArray(items) && typeof revision === 'number' ? { items, revision } : refuse(unavailable)
}

async function readPins(): Promise<AccountPins> {
  const { user } = await accountRequest('auth/get-session')
  if (!user) return { ...none, loaded: true }
  return { ...readAnswer(await accountRequest('shortcuts?role=dm')), identity: user.id, loaded: true }
}

/** The DM's pins, which belong to the account and are the same on all its devices. */
export function useDeskPins(): DeskPins {
  const [pins, setPins] = useState(none)
  const asked = useRef(0)
  const reload = useCallback(async () => {
    asked.current += 1
    const turn = asked.current
    const read = await readPins()
    if (turn === asked.current) setPins(read)
    return read
  }, [])
  useEffect(() => {
    const load = () => {
      reload().catch((error: unknown) => {
        const fault = failureText(error, unavailable)
        setPins((before) => ({ ...before, fault, loaded: true }))
      })
    }
    load()
    window.addEventListener(pinsChangedEvent, load)
    window.addEventListener(accountChangedEvent, load)
    return () => {
      window.removeEventListener(pinsChangedEvent, load)
      window.removeEventListener(accountChangedEvent, load)
    }
  }, [reload])
  const save = async (items: readonly DeskPin[]) => {
    const saved = await accountRequest('shortcuts', { role: 'dm', revision: pins.revision, items: [...items] })
    setPins((before) => ({ ...before, ...readAnswer(saved) }))
    window.dispatchEvent(new Event(pinsChangedEvent))
  }
  return { ...pins, save, reload }
}
