import { useCallback, useEffect, useRef, useState } from 'react'
import type { AccountLibrary, SentTo } from '#contract/accounts/account-operations.ts'
import { failureText } from '#ledger/run.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { AccountError, accountRequest } from '#rooms/account-service/account-request.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import type { AccountTab } from './account-tabs.ts'
import { useAccountTab } from './use-account-tab.ts'

export interface Account {
  /** What the account keeps; none while nobody is signed in. */
  library: AccountLibrary | undefined
  loading: boolean
  busy: boolean
  error: string
  status: string
  /** Runs one action at a time, and shows why it failed. The functions below are steps of such an action. */
  run: (action: () => Promise<unknown>) => Promise<void>
  /** Reads again all that the account keeps. */
  reload: () => Promise<AccountLibrary>
  /** The same without the pictures, which may be many megabytes: those that are here stay. */
  refresh: () => Promise<AccountLibrary>
  /** Asks before it takes something out of the library. A membership goes by its room's code. */
  removeFromLibrary: (kind: SentTo<'remove'>['kind'], id: string) => Promise<void>
  selectTab: (tab: AccountTab) => void
  forget: () => void
  showError: (text: string) => void
  showStatus: (text: string) => void
}

/** The signed-in account, and what all parts of the account page share. */
export function useAccount() {
  const [library, setLibrary] = useState<AccountLibrary>()
  const [loading, setLoading] = useState(true)
  const [busy, setBusy] = useState(false)
  const [error, showError] = useState('')
  const [status, showStatus] = useState('')
  const running = useRef(false)
  const keepFocus = useKeptFocus(busy)
  const { tab, selectTab, showPlace } = useAccountTab(library?.user.role)

  useEffect(() => {
    let isOpen = true
    async function loadAccountSession() {
      try {
        const { user } = await accountRequest('auth/get-session')
        const found = user && (await accountRequest('library'))
        if (isOpen) setLibrary(found)
      } catch (fault) {
        if (!isOpen) return
        showError(failureText(fault, 'Please try again.'))
        if (fault instanceof AccountError && [401, 403].includes(fault.status)) setLibrary(undefined)
      }
      if (isOpen) setLoading(false)
    }
    const load = () => void loadAccountSession()
    load()
    window.addEventListener('coinreckon-monitor-sign-in', load)
    return () => {
      isOpen = false
      window.removeEventListener('coinreckon-monitor-sign-in', load)
    }
  }, [])

  const runAccountAction = useCallback(
    async (action: () => Promise<unknown>) => {
      if (running.current) return
      running.current = true
      keepFocus()
      setBusy(true)
      showError('')
      showStatus('')
      try {
        await action()
      } catch (fault) {
        showError(failureText(fault, 'Please try again.'))
      } finally {
        running.current = false
        setBusy(false)
      }
    },
    [keepFocus],
  )

  const reload = useCallback(async () => {
    const found = await accountRequest('library')
    setLibrary(found)
    return found
  }, [])

  const refresh = useCallback(async () => {
    const found = await accountRequest('library?brief=1')
    setLibrary((before) => withPictures(found, before))
    return found
  }, [])

  const removeFromLibrary: Account['removeFromLibrary'] = useCallback(
    async (kind, id) => {
      const isSure = await askConfirm({
        title: `Remove this ${kind} from your account library?`,
        body: 'Device copies and shared rooms will remain.',
        tone: 'danger',
        confirmLabel: `Remove ${kind}`,
      })
      if (!isSure) return
      await accountRequest('remove', { kind, id })
      await refresh()
    },
    [refresh],
  )

  const forget = useCallback(() => setLibrary(undefined), [])
  const account: Account = {
    library,
    loading,
    busy,
    error,
    status,
    run: runAccountAction,
    reload,
    refresh,
    removeFromLibrary,
    selectTab,
    forget,
    showError,
    showStatus,
  }
  return { account, tab, showPlace }
}

function withPictures(library: AccountLibrary, before: AccountLibrary | undefined): AccountLibrary {
  const portraits = new Map(before?.characters.map(({ id, portrait }) => [id, portrait]))
  return {
    ...library,
    characters: library.characters.map((one) => ({ ...one, portrait: portraits.get(one.id) ?? '' })),
    profile: { ...library.profile, portrait: before?.profile.portrait ?? '' },
  }
}
