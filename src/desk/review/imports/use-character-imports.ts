import { createContext, useCallback, useEffect, useState } from 'react'
import type { CharacterImport, SheetDetail } from '#contract/accounts/sheets.ts'
import { failureText } from '#platform/failure-text.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { AccountError } from '#rooms/account-service/account-request.ts'
import { notifyCharacterSheetChange } from '#rooms/account-service/character-sheet-change.ts'

const failed = 'Unable to review import.'
const targetGone =
  'The character that this was for isn’t in the campaign any more. Deny this request: the player can then ask for another one.'

export type WaitingImport = Extract<CharacterImport, { status: 'pending' }>

/** The campaign's sheet that an import would replace, or why it can't be read. */
type ImportTarget = SheetDetail | string

interface ReadImports {
  code: string
  asked: string
  waiting: readonly WaitingImport[]
  /** By purse. */
  targets: ReadonlyMap<string, ImportTarget>
  error: string
}

async function readImports(
  code: string,
  signal: AbortSignal,
): Promise<Pick<ReadImports, 'waiting' | 'targets' | 'error'>> {
  const { requests } = await SheetRouter('sheets/imports', { code }, signal)
  const waiting = requests.filter((request) => request.status === 'pending')
  const readTarget = async (purseId: string): Promise<[string, ImportTarget]> => {
    try {
      return [purseId, await SheetRouter('sheets/detail', { id: `campaign:${code}:${purseId}` }, signal)]
    } catch (error) {
      const isGone = error instanceof AccountError && error.status === 404
      const fault = `Current target unavailable: ${failureText(error, failed)} Refresh before approving.`
      return [purseId, isGone ? targetGone : fault]
    }
  }
  const purseIds = new Set(waiting.map((request) => request.purse_id))
  return { waiting, targets: new Map(await Promise.all([...purseIds].map(readTarget))), error: '' }
}

/**
 * The characters that players ask to bring into a shared campaign; without a code, nothing is asked. They are read again
 * whenever `news` is another one.
 */
export function useCharacterImports(code: string | undefined, news = 0) {
  const [readings, read] = useState(0)
  const asked = [code, news, readings].join(' ')
  const [kept, setKnown] = useState<ReadImports>()
  const [isBusy, setBusy] = useState(false)
  const [decided, setDecided] = useState<readonly string[]>([])
  useEffect(() => {
    if (!code) return undefined
    const keep = (next: Partial<ReadImports>) =>
      setKnown((last) => ({ waiting: [], targets: new Map(), error: '', ...ofRoom(last, code), ...next, code, asked }))
    return whileWanted(
      (signal) => readImports(code, signal),
      keep,
      (error) => keep({ error: failureText(error, failed) }),
    )
  }, [code, asked])
  // What is being looked through stays open while news are read.
  const known = ofRoom(kept, code)
  const isLoading = code !== undefined && known?.asked !== asked
  const reload = useCallback(() => read((count) => count + 1), [])

  /** Gives the reason when the decision didn't count. */
  const decide = async (
    { id, body: { name } }: WaitingImport,
    decision: 'approved' | 'denied',
  ): Promise<string | undefined> => {
    setBusy(true)
    setKnown((now) => now && { ...now, error: '' })
    try {
      await SheetRouter('sheets/review-import', { id, decision })
      setDecided((last) => [...last, `${name} ${decision}`])
      setKnown((now) => now && { ...now, waiting: now.waiting.filter((request) => request.id !== id) })
      reload()
      notifyCharacterSheetChange()
      return undefined
    } catch (error) {
      return failureText(error, failed)
    } finally {
      setBusy(false)
    }
  }
  return {
    /** Undefined until they were read once. */
    waiting: known?.waiting,
    targets: known?.targets ?? new Map<string, ImportTarget>(),
    error: known?.error ?? '',
    isLoading,
    isBusy,
    /** What was answered here, in words. */
    decided,
    reload,
    decide,
  }
}

function ofRoom(known: ReadImports | undefined, code: string | undefined): ReadImports | undefined {
  return known?.code === code ? known : undefined
}

export type CharacterImports = ReturnType<typeof useCharacterImports>

/** The inbox reads them once, for its count and for the card on which they are decided. */
export const CharacterImportsContext = createContext<CharacterImports | null>(null)
