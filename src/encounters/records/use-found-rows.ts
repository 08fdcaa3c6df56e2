import { useEffect, useState } from 'react'
import { breathe } from '#contract/breathe.ts'
import type { ActivityRow } from '#model/view/recap/activity-rows.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { matcher } from '#model/base/search.ts'

/** How many rows are looked through before whoever types gets an answer. */
const breath = 2000

/** The rows in which a search finds its text. It runs beside typing; until it has ended, the last ones show. */
export function useFoundRows(rows: readonly ActivityRow[], query: string): readonly ActivityRow[] {
  const wanted = query.trim()
  const [last, setLast] = useState<readonly ActivityRow[]>()
  useEffect(() => {
    if (wanted === '') return undefined
    let isWanted = true
    void search(rows, wanted, () => isWanted).then((found) => isWanted && setLast(found))
    return () => {
      isWanted = false
    }
  }, [rows, wanted])
  return wanted === '' ? rows : (last ?? rows)
}

async function search(rows: readonly ActivityRow[], wanted: string, isWanted: () => boolean) {
  const found: ActivityRow[] = []
  const match = matcher(wanted)
  for (let start = 0; start < rows.length && isWanted(); start += breath) {
    const part = rows.slice(start, start + breath)
    found.push(...part.filter(({ summary, at }) => match(summary, formatMoment(at))))
    await breathe()
  }
  return found
}
