import { useEffect, useRef } from 'react'
import type { Encounter } from '#model/records/encounters/encounter.ts'

type Turn = Pick<Encounter, 'activeId' | 'round'>

export const isSameTurn = (one: Turn | undefined, other: Turn | undefined) =>
  one?.activeId === other?.activeId && one?.round === other?.round

/** As long as a hand still does what its eyes read before. */
const glance = 600

/**
 * Tells whether the turn on the screen could be read yet. Another device may have passed it at this moment (`isNews`): whoever
 * presses "Next turn" means the turn before, and the one who has just got theirs would be passed over.
 */
export function useReadTurn(turn: Turn | undefined, isNews: boolean): () => boolean {
  const last = useRef(turn)
  const newsAt = useRef(-Infinity)
  useEffect(() => {
    if (last.current && !isSameTurn(last.current, turn)) newsAt.current = isNews ? performance.now() : -Infinity
    last.current = turn
  }, [turn, isNews])
  return () => performance.now() >= newsAt.current + glance
}
