import { useEffect, useState } from 'react'
import { breathe } from '#contract/breathe.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { ActivityRow } from '#model/view/recap/activity-rows.ts'
import { momentWords } from '#platform/format-moment.ts'
import { matcher } from '#model/base/search.ts'
import { whileWanted } from '#platform/while-wanted.ts'

/** How many rows are looked through before whoever types gets an answer. */
const breath = 2000

/** The rows in which a search finds its text, or whose account it names. It runs beside typing; until it has ended, the last ones show. */
export function useFoundRows(rows: readonly ActivityRow[], query: string): readonly ActivityRow[] {
  const wanted = query.trim()
  const [last, setLast] = useState<readonly ActivityRow[]>()
  const purses = useLedgerValue((table) => table.purses)
  useEffect(() => {
    if (wanted === '') return undefined
    return whileWanted((signal) => search(rows, purses ?? [], wanted, signal), setLast)
  }, [rows, purses, wanted])
  return wanted === '' ? rows : (last ?? rows)
}

async function search(rows: readonly ActivityRow[], purses: readonly Purse[], wanted: string, signal: AbortSignal) {
  const found: ActivityRow[] = []
  const match = matcher(wanted)
  for (let start = 0; start < rows.length && !signal.aborted; start += breath) {
    const part = rows.slice(start, start + breath)
    found.push(...part.filter((row) => match(row.summary, momentWords(row.at), accountOf(row, purses))))
    await breathe()
  }
  return found
}

const accountOf = (row: ActivityRow, purses: readonly Purse[]) =>
  'purseId' in row && row.purseId !== undefined ? findById(purses, row.purseId)?.name : undefined
