import { useCallback, useEffect, useRef, useState } from 'react'
import type { AccountLibrary, SentTo } from '#contract/accounts/account-operations.ts'
import { failureText } from '#platform/failure-text.ts'
import { askConfirm, type SaveCopy } from '#platform/dialogs.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import {
  AccountError,
  accountRequest,
  clearAccountSessionCache,
  isTold,
  sessionEndedEvent,
} from '#rooms/account-service/account-request.ts'
import { accountTokenKey, activeAccountKey } from '#rooms/account-service/account-markers.ts'
import { isAnswered } from '#rooms/account-service/is-answered.ts'
import { readValue } from '#platform/device-values.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { showChange } from './lost-answer.ts'
import { type AccountTab, tabsWithPictures } from './account-tabs.ts'
import { useAccountTab } from './use-account-tab.ts'

interface Kept {
  library: AccountLibrary
  /** Without them, every portrait is empty: they may be many megabytes, and few tabs show any. */
  hasPictures: boolean
  /** The session is over: the page asks to sign in again, and keeps what was typed until then. */
  hasEnded?: boolean
}

const ended = (kept: Kept | undefined) => kept && { ...kept, hasEnded: true }

export interface Account {
  /** What the account keeps; none while nobody is signed in. */
  library: AccountLibrary | undefined
  hasPictures: boolean
  loading: boolean
  busy: boolean
  error: string
  status: string
  /** Runs one action at a time, and shows why it failed. The functions below are steps of such an action. */
  run: (action: () => Promise<unknown>) => Promise<void>
  /** Reads again all that the account keeps. */
  reload: () => Promise<AccountLibrary>
  /** The same without the pictures: those that are here stay. */
  refresh: () => Promise<AccountLibrary>
  /** Asks before it takes something out of the library. A membership goes by its room's code. */
  removeFromLibrary: (kind: SentTo<'remove'>['kind'], id: string, copy?: SaveCopy) => Promise<void>
  selectTab: (tab: AccountTab) => void
  forget: () => void
  showError: (text: string) => void
  showStatus: (text: string) => void
}

/** The signed-in account, and what all parts of the account page share. */
export function useAccount() {
  const [kept, setKept] = useState<Kept>()
  const { hasPictures = false, hasEnded = false } = kept ?? {}
  const library = hasEnded ? undefined : kept?.library
  const [loading, setLoading] = useState(true)
  const [busy, setBusy] = useState(false)
  const [error, showError] = useState('')
  const [status, showStatus] = useState('')
  const [isUnreached, setUnreached] = useState(false)
  const running = useRef(false)
  const keepFocus = useKeptFocus(busy)
  const { tab, selectTab, showPlace } = useAccountTab(library?.user.role)

  useEffect(() => {
    let isOpen = true
    async function loadAccountSession() {
      try {
        const { user } = await accountRequest('auth/get-session')
        const found = user && (await accountRequest('library?brief=1'))
        if (isOpen) setKept((before) => (found ? withPictures(found, before) : ended(before)))
      } catch (fault) {
        if (!isOpen) return
        if (!isTold(fault)) showError(failureText(fault, 'Please try again.'))
        if (endsSession(fault)) setKept(ended)
        // Without an answer, whoever was signed in on this device still is.
        setUnreached(!isAnswered(fault) && readValue(activeAccountKey) === 'yes')
      }
      if (isOpen) setLoading(false)
    }
    const load = () => void loadAccountSession()
    load()
    window.addEventListener('coinreckon-monitor-sign-in', load)
    const onStorage = ({ key, newValue }: StorageEvent) => {
      if (key !== accountTokenKey) return
      // A session that ended by itself leaves its token. Whoever signed out leaves nothing for the next one to read.
      if (newValue === null) setKept(undefined)
      // Somebody signed in or out in another window: what was told here of the last time isn't true any more.
      clearAccountSessionCache()
      showStatus('')
      load()
    }
    window.addEventListener('storage', onStorage)
    return () => {
      isOpen = false
      window.removeEventListener('storage', onStorage)
      window.removeEventListener('coinreckon-monitor-sign-in', load)
    }
  }, [])

  const hasAccount = kept !== undefined
  useEffect(() => {
    if (!hasAccount) return undefined
    const end = (event: Event) => {
      // A form's error would still stand there when somebody is back.
      event.preventDefault()
      setKept(ended)
    }
    window.addEventListener(sessionEndedEvent, end)
    return () => window.removeEventListener(sessionEndedEvent, end)
  }, [hasAccount])

  const lacksPictures = library !== undefined && !hasPictures && tabsWithPictures.has(tab)
  useEffect(() => {
    // What was read meanwhile is newer than pictures that were asked for before: those are asked for again.
    if (!lacksPictures || !library) return undefined
    return whileWanted(
      () => accountRequest('library'),
      (found) => setKept({ library: found, hasPictures: true }),
      (fault) => !isTold(fault) && showError(failureText(fault, 'Please try again.')),
    )
  }, [lacksPictures, library])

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
        // It may have told that it is under way.
        showStatus('')
        if (!isTold(fault)) showError(failureText(fault, 'Please try again.'))
      } finally {
        running.current = false
        setBusy(false)
      }
    },
    [keepFocus],
  )

  const read = useCallback(async (operation: 'library' | 'library?brief=1') => {
    try {
      return await accountRequest(operation)
    } catch (fault) {
      if (endsSession(fault)) {
        setKept(ended)
        setUnreached(false)
      }
      throw fault
    }
  }, [])

  const reload = useCallback(async () => {
    const found = await read('library')
    setKept({ library: found, hasPictures: true })
    return found
  }, [read])

  const refresh = useCallback(async () => {
    const found = await read('library?brief=1')
    setKept((before) => withPictures(found, before))
    return found
  }, [read])

  // Pictures that are on their way would be asked for anew.
  const isFollowing = library !== undefined && !lacksPictures
  useEffect(() => {
    if (!isFollowing) return undefined
    let isOpen = true
    // Another device may have saved a copy meanwhile, or closed a room: nobody should take an older one for the newest.
    const look = async () => {
      if (running.current) return
      const found = await read('library?brief=1').catch(() => undefined)
      // Whoever signed out meanwhile is gone.
      if (found && isOpen) setKept((before) => withPictures(found, before))
    }
    const stop = whileSeen(() => void look())
    return () => {
      isOpen = false
      stop()
    }
  }, [isFollowing, read])

  const removeFromLibrary: Account['removeFromLibrary'] = useCallback(
    async (kind, id, copy) => {
      const isSure = await askConfirm({
        title: `Remove this ${kind} from your account library?`,
        body: 'Device copies and shared rooms will remain.',
        tone: 'danger',
        copy: copy ?? null,
        confirmLabel: `Remove ${kind}`,
      })
      if (!isSure) return
      await accountRequest('remove', { kind, id })
      await showChange(refresh())
    },
    [refresh],
  )

  const forget = useCallback(() => setKept(undefined), [])
  const account: Account = {
    library,
    hasPictures,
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
  /** What the account kept when its session ended, until somebody signs in. */
  const left = hasEnded ? kept?.library : undefined
  return { account, left, isUnreached: isUnreached && !kept, tab, showPlace }
}

const endsSession = (fault: unknown) => fault instanceof AccountError && [401, 403].includes(fault.status)

/** The pictures that are here go on with what was read without them, unless some of it is new. */
function withPictures(library: AccountLibrary, before: Kept | undefined): Kept {
  const { characters, profile, user } = library
  const known = before?.hasPictures && before.library.user.id === user.id ? before.library : undefined
  const portraits = new Map(known?.characters.map(({ id, portrait }) => [id, portrait]))
  return {
    library: {
      ...library,
      characters: characters.map((one) => ({ ...one, portrait: portraits.get(one.id) ?? '' })),
      profile: { ...profile, portrait: known?.profile.portrait ?? '' },
    },
    hasPictures: known !== undefined && characters.every(({ id }) => portraits.has(id)),
  }
}
