import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { encounterOfToday } from '#model/rules/encounters/encounter-of-today.ts'
import { subscribeSnapshot } from '../snapshot.ts'
import { campaignOfEncounter, keepEncounter, type KeptEncounter } from './encounter-keeper.ts'

type Keeper = ReturnType<typeof keepEncounter>

/** What the screens of one encounter are given. */
export interface OpenEncounter
  extends
    Pick<KeptEncounter, 'isGone' | 'isBusy' | 'error' | 'notice' | 'rolls' | 'hasOlderRolls'>,
    Omit<Keeper, 'id' | 'subscribe' | 'current' | 'open'> {
  id: string
  /** As its place has it; undefined until the first answer, or with an `error` when there is none. */
  saved: EncounterDetail | undefined
  /** What the fields show: the saved one with what the DM changed on top, and its characters as they are today. */
  encounter: Encounter | undefined
  isDirty: boolean
  /** A roll whose answer was lost: `retryRoll` brings the same one. */
  isRollPending: boolean
}

/**
 * An encounter to edit and to play from. Its changes are one draft on the device, however many windows add to it and
 * however they are left. A guest's campaign alone ends with the page.
 */
export function useOpenEncounter(id: string): OpenEncounter {
  const [held, setHeld] = useState(() => keepEncounter(id))
  const keeper = held.id === id ? held : keepEncounter(id)
  if (keeper !== held) setHeld(keeper)
  useEffect(() => keeper.open(), [keeper])
  const { saved, changed, pendingRoll, ...kept } = useSyncExternalStore(keeper.subscribe, keeper.current)
  const campaign = useSyncExternalStore(subscribeSnapshot, () => saved && campaignOfEncounter(saved))
  const status = saved?.status
  const body = changed?.draft ?? saved?.body
  const encounter = useMemo(
    () => status && body && encounterOfToday({ status, body }, campaign),
    [status, body, campaign],
  )
  const { subscribe: _, current: _current, open: _open, ...actions } = keeper
  return {
    ...actions,
    ...kept,
    saved,
    encounter,
    isDirty: changed !== undefined,
    isRollPending: pendingRoll !== undefined,
  }
}
