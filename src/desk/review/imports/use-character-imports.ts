import { createContext, useCallback, useEffect, useState } from 'react'
import type { CharacterImport, SheetDetail } from '#contract/accounts/sheets.ts'
import { failureText } from '#ledger/run.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { notifyCharacterSheetChange } from '#rooms/account-service/character-sheet-change.ts'

const failed = 'Unable to review import.'

export type WaitingImport = Extract<CharacterImport, { status: 'pending' }>

/** The campaign's sheet that an import would replace, or why it can't be read. */
export type ImportTarget = SheetDetail | string

interface ReadImports {
  asked: string
  waiting: readonly WaitingImport[]
  /** By purse. */
  targets: ReadonlyMap<string, ImportTarget>
  error: string
}

async function readImports(code: string, signal: AbortSignal): Promise<Omit<ReadImports, 'asked'>> {
  const { requests } = await SheetRouter('sheets/imports', { code }, signal)
  const waiting = requests.filter((request) => request.status === 'pending')
  const readTarget = async (purseId: string): Promise<[string, ImportTarget]> => {
    try {
      return [purseId, await SheetRouter('sheets/detail', { id: `campaign:${code}:${purseId}` }, signal)]
    } catch (error) {
      return [purseId, failureText(error, failed)]
    }
  }
  const purseIds = new Set(waiting.map((request) => request.purse_id))
  return { waiting, targets: new Map(await Promise.all([...purseIds].map(readTarget))), error: '' }
}

/** The characters that players ask to bring into a shared campaign; without a code, nothing is asked. */
export function useCharacterImports(code: string | undefined) {
  const [readings, read] = useState(0)
  const asked = `${code} ${readings}`
  const [known, setKnown] = useState<ReadImports>()
  const [isBusy, setBusy] = useState(false)
  useEffect(() => {
    if (!code) return undefined
    const abort = new AbortController()
    const keep = (next: Omit<ReadImports, 'asked'>) => !abort.signal.aborted && setKnown({ asked, ...next })
    readImports(code, abort.signal).then(keep, (error: unknown) =>
      keep({ waiting: [], targets: new Map(), error: failureText(error, failed) }),
    )
    return () => abort.abort()
  }, [code, asked])
  const isLoading = known?.asked !== asked
  const reload = useCallback(() => read((count) => count + 1), [])

  const decide = async (id: string, decision: 'approved' | 'denied') => {
    const show = (error: string) => setKnown((now) => now && { ...now, error })
    setBusy(true)
    show('')
    try {
      await SheetRouter('sheets/review-import', { id, decision })
      reload()
      notifyCharacterSheetChange()
    } catch (error) {
      show(failureText(error, failed))
    }
    setBusy(false)
  }
  return {
    waiting: isLoading ? [] : known.waiting,
    targets: known?.targets ?? new Map<string, ImportTarget>(),
    error: isLoading ? '' : known.error,
    isLoading,
    isBusy,
    reload,
    decide,
  }
}

export type CharacterImports = ReturnType<typeof useCharacterImports>

/** The inbox reads them once, for its count and for the card on which they are decided. */
export const CharacterImportsContext = createContext<CharacterImports | null>(null)
