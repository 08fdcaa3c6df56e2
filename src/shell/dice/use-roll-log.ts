import { useEffect, useState } from 'react'
import { failureText } from '#ledger/run.ts'
import type { SheetRequests } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import type { RollLogPage } from '#model/records/characters/character-roll.ts'

interface ShownLog extends RollLogPage {
  id: string
  /** The reading, from the newest roll on, that the pages belong to. */
  reading: string
  fault: string
}

/** A character's rolls, page by page. They are read again from the newest on whenever `refresh` changes. */
export function useRollLog(id: string, refresh: number) {
  const [retries, setRetries] = useState(0)
  const reading = [id, refresh, retries].join(' ')
  const blank: ShownLog = { id, reading: '', rolls: [], more: false, fault: '' }
  const [kept, setKept] = useState(blank)
  const log = kept.id === id ? kept : blank
  const [readingOlder, setReadingOlder] = useState('')

  useEffect(() => {
    let isWanted = true
    void readPage({ id }).then((page) => {
      if (isWanted) setKept((now) => ({ ...(now.id === id ? now : { id, rolls: [], more: false }), ...page, reading }))
    })
    return () => {
      isWanted = false
    }
  }, [id, reading])

  const loadOlder = async () => {
    setReadingOlder(reading)
    const page = await readPage({ id, before: log.rolls.at(-1)?.seq })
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
  request: SheetRequests['sheets/log']['request'],
): Promise<Partial<RollLogPage> & { fault: string }> {
  try {
    return { ...(await SheetRouter('sheets/log', request)), fault: '' }
  } catch (error) {
    return { fault: failureText(error, 'Unable to complete the request.') }
  }
}
