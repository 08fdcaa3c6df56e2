import { readNumber } from '#model/base/money/read-number.ts'
import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import { onWaitingOver } from '#ledger/guards.ts'
import { failureText } from '#platform/failure-text.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { useRequestKey } from '#ledger/use-request-key.ts'
import { type CharacterRoll, largestManualTotal, type RollRequest } from '#model/records/characters/character-roll.ts'
import { onePress } from '#platform/one-press.ts'
import { publishRoll } from '#platform/roll-bus.ts'

interface Results {
  /** What came of the last roll at each place of the sheet. */
  byPlace: Readonly<Record<string, CharacterRoll | undefined>>
  /** The place that was rolled last, which has the paper. */
  last: string
}

interface Shared extends Results {
  /** Without a roll, the place is empty again. */
  keep: (place: string, roll?: CharacterRoll) => void
}

const SheetRollsContext = createContext<Shared | null>(null)

/** Lies around a sheet, so that all its rolls know which of them was the last; results outlive a change of tabs. */
export function SheetRolls({ children }: { children: ReactNode }) {
  const [results, setResults] = useState<Results>({ byPlace: {}, last: '' })
  const keep = (place: string, roll?: CharacterRoll) =>
    setResults(({ byPlace, last }) => ({
      byPlace: { ...byPlace, [place]: roll },
      last: roll ? place : last === place ? '' : last,
    }))
  return <SheetRollsContext value={{ ...results, keep }}>{children}</SheetRollsContext>
}

interface SheetRoll {
  /** Where on the sheet it is rolled. */
  place: string
  ask: Omit<RollRequest, 'requestKey' | 'revision'>
  /** Told what was rolled. */
  onDone: (roll: CharacterRoll) => void
}

/** One roll of a sheet. Asked again with the same inputs after a lost answer, it is still the same roll. */
export function useSheetRoll(open: OpenSheet, { place, ask, onDone }: SheetRoll) {
  const shared = use(SheetRollsContext)
  if (!shared) throw new Error('Rolls of a sheet stand within SheetRolls.')
  const { keyFor, settled } = useRequestKey()
  const [isRolling, setRolling] = useState(false)
  const [fault, setFault] = useState('')
  useEffect(() => onWaitingOver(() => setFault('')), [])
  const rollNow = async () => {
    if (isRolling) return
    const request = { id: open.id, revision: open.revision, ...ask }
    setRolling(true)
    setFault('')
    try {
      const done = await SheetRouter('sheets/roll', { ...request, requestKey: keyFor(request) })
      settled()
      shared.keep(place, done)
      publishRoll(done)
      onDone(done)
    } catch (error) {
      // The roll before would pass for this one.
      shared.keep(place)
      setFault(failureText(error))
    } finally {
      setRolling(false)
    }
  }
  return { result: shared.byPlace[place], last: shared.last, isRolling, fault, setFault, roll: () => onePress(rollNow) }
}

export const manualTotals = { min: -largestManualTotal, max: largestManualTotal }

/** What somebody read off their own dice; undefined unless it is a whole number that can be recorded. */
export const readManualTotal = (typed: string) => readNumber(typed, manualTotals).number
