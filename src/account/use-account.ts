import { useCallback, useEffect, useRef, useState } from 'react'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { failureText } from '#ledger/run.ts'
import { AccountError, accountRequest } from '#rooms/account-service/account-request.ts'

export interface Account {
  /** What the account keeps; none while nobody is signed in. */
  library: AccountLibrary | undefined
  loading: boolean
  busy: boolean
  error: string
  status: string
  /** Runs one action at a time, and shows why it failed. */
  run: (action: () => Promise<unknown>) => Promise<void>
  reload: () => Promise<AccountLibrary>
  forget: () => void
  showError: (text: string) => void
  showStatus: (text: string) => void
}

/** The signed-in account, and the lines that all actions of the account page share. */
export function useAccount(): Account {
  const [library, setLibrary] = useState<AccountLibrary>()
  const [loading, setLoading] = useState(true)
  const [busy, setBusy] = useState(false)
  const [error, showError] = useState('')
  const [status, showStatus] = useState('')
  const running = useRef(false)

  useEffect(() => {
    let isOpen = true
    const load = () => void read()
    async function read() {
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
    load()
    window.addEventListener('coinreckon-monitor-sign-in', load)
    return () => {
      isOpen = false
      window.removeEventListener('coinreckon-monitor-sign-in', load)
    }
  }, [])

  const run = useCallback(async (action: () => Promise<unknown>) => {
    if (running.current) return
    running.current = true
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
  }, [])
  const reload = useCallback(async () => {
    const found = await accountRequest('library')
    setLibrary(found)
    return found
  }, [])
  const forget = useCallback(() => setLibrary(undefined), [])
  return { library, loading, busy, error, status, run, reload, forget, showError, showStatus }
}
