import { type ReactNode, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Select } from '#ui/controls/select.tsx'

interface Writer {
  /** The character whose page it is; empty for the DM, and until somebody says who writes. */
  writerId: string
  /** Asks for it, where several could. */
  question: ReactNode
  /** Whoever writes next may be somebody else. */
  askAgain: () => void
}

/** Players who share a device keep private pages from each other: each is read later by whoever plays its writer. */
export function useWriter(among: readonly Purse[] = []): Writer {
  const { role, purseIds } = useSeat()
  const [chosen, choose] = useState('')
  const own = role === 'dm' ? [] : among.filter(({ id, kind }) => kind === 'character' && purseIds.includes(id))
  const writerId = chosenOrOnly(own, chosen)?.id ?? ''
  return {
    writerId,
    question: own.length > 1 && (
      <Select required aria-label="Written by" prompt="Who writes?" options={own} value={writerId} onChange={choose} />
    ),
    askAgain: () => choose(''),
  }
}
