import { useEffect, useState } from 'react'
import { failureText } from '#ledger/run.ts'
import type { SheetRequests } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import type { RollLogPage } from '#model/records/characters/character-roll.ts'

/** Whose rolls: those of a character by its sheet, or of everybody in the shared campaign with this code. */
export type LogOwner = { id: string; code?: undefined } | { id?: undefined; code: string }

interface ShownLog extends RollLogPage {
  owner: string
  /** The reading, from the newest roll on, that the pages belong to. */
  reading: string
  fault: string
}

/** A log of rolls, page by page. It is read again from the newest one on whenever `refresh` changes. */
export function useRollLog({ id, code }: LogOwner, refresh: number) {
  const [retries, setRetries] = useState(0)
  const owner = id ?? `campaign ${code}`
  const reading = [owner, refresh, retries].join(' ')
  const blank: ShownLog = { owner, reading: '', rolls: [], more: false, fault: '' }
  const [kept, setKept] = useState(blank)
  const log = kept.owner === owner ? kept : blank
  const [readingOlder, setReadingOlder] = useState('')

  useEffect(() => {
    let isWanted = true
    void readPage({ id, code }).then((page) => {
      if (isWanted)
        setKept((now) => ({ ...(now.owner === owner ? now : { owner, rolls: [], more: false }), ...page, reading }))
    })
    return () => {
      isWanted = false
    }
  }, [id, code, owner, reading])

  const loadOlder = async () => {
    setReadingOlder(reading)
    const page = await readPage({ id, code }, log.rolls.at(-1)?.seq)
    // Read again in the meantime, the list has no place for this page any more.
    setKept((now) =>
      now.reading === reading ? { ...now, ...page, rolls: [...now.rolls, ...(page.rolls ?? [])] } : now,
    )
    setReadingOlder((now) => (now === reading ? '' : now))
  }

  const isLoading = log.reading !== reading || readingOlder === reading
  return { ...log, isLoading, loadOlder, loadNewest: () => setRetries((count) => count + 1) }
}

async function readPage(
  owner: SheetRequests['sheets/log']['request'],
  before?: number,
): Promise<Partial<RollLogPage> & { fault: string }> {
  try {
    return { ...(await SheetRouter('sheets/log', { ...owner, before })), fault: '' }
  } catch (error) {
    return { fault: failureText(error, 'Unable to complete the request.') }
  }
}
