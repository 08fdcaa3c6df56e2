import { useEffect, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import type { SheetRequests } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { must } from '#model/base/refusal.ts'
import type { RollLogPage } from '#model/records/characters/character-roll.ts'
import { subscribeRolls } from '#platform/roll-bus.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { whileWanted } from '#platform/while-wanted.ts'

/** Whose rolls: those of a character by its sheet, or of everybody in the shared campaign with this code. */
export type LogOwner = { id: string; code?: undefined } | { id?: undefined; code: string }

interface ShownLog extends RollLogPage {
  owner: string
  /** The reading, from the newest roll on, that the pages belong to. */
  reading: string
  fault: string
}

/** A log of rolls, page by page. What is rolled meanwhile, here or elsewhere, joins it. */
export function useRollLog({ id, code }: LogOwner) {
  const [retries, setRetries] = useState(0)
  const owner = id ?? `campaign ${code}`
  const reading = [owner, retries].join(' ')
  const blank: ShownLog = { owner, reading: '', rolls: [], more: false, fault: '' }
  const [kept, setKept] = useState(blank)
  const log = kept.owner === owner ? kept : blank
  const [readingOlder, setReadingOlder] = useState('')

  useEffect(() => {
    const show = (page: Awaited<ReturnType<typeof readPage>>) =>
      setKept((now) => ({ ...(now.owner === owner ? now : { owner, rolls: [], more: false }), ...page, reading }))
    return whileWanted(() => readPage({ id, code }), show)
  }, [id, code, owner, reading])

  useEffect(() => {
    let isWanted = true
    const readNews = async () => {
      const { rolls, more = false, fault } = await readPage({ id, code })
      // What fails is made up for by the next look.
      if (!isWanted || !rolls) return
      setKept((now) => {
        if (now.reading !== reading) return now
        const known = now.rolls[0]
        if (!known) return { ...now, rolls, more, fault }
        const end = rolls.findIndex(({ id: roll }) => roll === known.id)
        // Between these and what is shown, others are missing.
        if (end === -1) return { ...now, rolls, more, fault }
        return end === 0 && !now.fault ? now : { ...now, fault, rolls: [...rolls.slice(0, end), ...now.rolls] }
      })
    }
    const stops = [subscribeRolls(() => void readNews()), whileSeen(() => void readNews())]
    return () => {
      isWanted = false
      for (const stop of stops) stop()
    }
  }, [id, code, reading])

  const loadOlder = async () => {
    setReadingOlder(reading)
    const before = log.rolls.at(-1)?.seq
    const page = await readPage({ id, code }, before)
    // Read anew in the meantime, the list may have no place for this page any more.
    setKept((now) =>
      now.owner === owner && now.rolls.at(-1)?.seq === before
        ? { ...now, ...page, rolls: [...now.rolls, ...(page.rolls ?? [])] }
        : now,
    )
    setReadingOlder((now) => (now === reading ? '' : now))
  }

  const isLoading = log.reading !== reading || readingOlder === reading
  return { ...log, isLoading, loadOlder, loadNewest: () => setRetries((count) => count + 1) }
}

const unreadable = 'The rolls could not be read. Try again in a moment.'

async function readPage(
  owner: SheetRequests['sheets/log']['request'],
  before?: number,
): Promise<Partial<RollLogPage> & { fault: string }> {
  try {
    const page = await SheetRouter('sheets/log', { ...owner, before })
    must(Array.isArray(page.rolls), unreadable)
    return { ...page, fault: '' }
  } catch (error) {
    return { fault: failureText(error, unreadable) }
  }
}
