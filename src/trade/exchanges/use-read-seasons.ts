import { useLayoutEffect, useState } from 'react'
import { breathe } from '#contract/breathe.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { type PastSeason, readPastSeasons } from '#model/records/trade/past-season.ts'
import { readSeasonPrices } from '#model/rules/trade/season/read-past-season.ts'

/** For how many milliseconds the page may wait at a stretch. */
const breath = 8

/** The past seasons, once what they say of prices is read. After years of play that takes a while, and nobody waits. */
export function useReadSeasons(isWanted: boolean): readonly PastSeason[] | undefined {
  const pastSeasons = useLedgerValue(({ journal }) => readPastSeasons(journal.pastSeasons))
  const [read, setRead] = useState<readonly PastSeason[]>()
  // Before the page is drawn: seasons that were read already are there at once.
  useLayoutEffect(() => {
    if (!isWanted || !pastSeasons) return undefined
    const rest = [...pastSeasons]
    let isOver = false
    const readOn = () => {
      const end = performance.now() + breath
      while (rest[0] && performance.now() < end) readSeasonPrices(rest.shift() as PastSeason)
      if (isOver) return
      if (rest.length === 0) setRead(pastSeasons)
      else void breathe().then(readOn)
    }
    readOn()
    return () => {
      isOver = true
    }
  }, [isWanted, pastSeasons])
  return isWanted ? read : undefined
}
