import { useEffect, useState, useSyncExternalStore } from 'react'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { keepEncounter, type KeptEncounter } from './encounter-keeper.ts'

type Keeper = ReturnType<typeof keepEncounter>

/** What the screens of one encounter are given. */
export interface OpenEncounter
  extends
    Pick<KeptEncounter, 'isBusy' | 'error' | 'notice' | 'rolls' | 'hasOlderRolls'>,
    Omit<Keeper, 'id' | 'subscribe' | 'current' | 'open'> {
  id: string
  /** As its place has it; undefined until the first answer, or with an `error` when there is none. */
  saved: EncounterDetail | undefined
  /** What the fields show: the saved one with what the DM changed on top. */
  encounter: Encounter | undefined
  isDirty: boolean
  /** A roll whose answer was lost: `retryRoll` brings the same one. */
  isRollPending: boolean
}

/**
 * An encounter to edit and to play from. Call it once for a screen and hand it on: each call keeps changes of its own.
 * They stay on the device, however the screen is left. A guest's campaign alone ends with the page.
 */
export function useOpenEncounter(id: string): OpenEncounter {
  const [held, setHeld] = useState(() => keepEncounter(id))
  const keeper = held.id === id ? held : keepEncounter(id)
  if (keeper !== held) setHeld(keeper)
  useEffect(() => keeper.open(), [keeper])
  const { saved, changed, pendingRoll, ...kept } = useSyncExternalStore(keeper.subscribe, keeper.current)
  const { subscribe: _, current: _current, open: _open, ...actions } = keeper
  return {
    ...actions,
    ...kept,
    saved,
    encounter: changed?.draft ?? saved?.body,
    isDirty: changed !== undefined,
    isRollPending: pendingRoll !== undefined,
  }
}
