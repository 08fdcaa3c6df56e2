import { useMemo } from 'react'
import { clamp } from '#model/base/clamp.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { TabletopSession } from '#model/records/world/tabletop-session.ts'
import { defaultFormation, type Formation, mostSpacing, type PlacementPlan } from '#model/rules/maps/formation.ts'
import type { Store } from '#platform/store.ts'
import { type Placement, planPlacement } from './placement.ts'

export interface GroupTools {
  placing: Store<Placement | undefined>
  /** Where everybody would stand. */
  plan: Pick<Store<PlacementPlan | undefined>, 'read' | 'subscribe'>
  /** How the party stands. */
  formation: Formation
  /** Begins; without a formation of its own, the group stands as the party does. */
  start: (group: Omit<Placement, 'formation'>) => void
  /** Changes the formation, and says whether there is a group to set down. */
  form: (change: (formation: Formation) => Partial<Formation>) => boolean
  /** Says whether there was a group to set down. */
  stop: () => boolean
}

const nextTurn = { 0: 90, 90: 180, 180: 270, 270: 0 } as const

/** A quarter further round. */
export function turned({ rotation }: Formation): Pick<Formation, 'rotation'> {
  return { rotation: nextTurn[rotation] }
}

/** One place more or less between neighbours. */
export const spread =
  (by: number) =>
  ({ spacing }: Formation): Pick<Formation, 'spacing'> => ({ spacing: clamp(spacing + by, 0, mostSpacing) })

interface GroupToolsInput {
  map: MapRecord
  session: TabletopSession
  placing: Store<Placement | undefined>
  /** Takes up the tool that sets groups down; false when something objects. */
  takeUp: () => boolean
  putAway: () => void
}

/** What buttons and keys do with a group that is being set down. */
export function useGroupTools({ map, session, placing, takeUp, putAway }: GroupToolsInput): GroupTools {
  // Everybody who draws the plan asks for it, at every square that the pointer comes to.
  const plan = useMemo(() => {
    let last: { of?: Placement | undefined; plan?: PlacementPlan | undefined } = {}
    return {
      subscribe: placing.subscribe,
      read: () => {
        const of = placing.read()
        if (of !== last.of) last = { of, plan: planPlacement(map, of) }
        return last.plan
      },
    }
  }, [map, placing])
  const formation = session.partyFormation ?? defaultFormation
  return {
    placing,
    plan,
    formation,
    start(group) {
      if (takeUp()) placing.write({ formation, ...group })
    },
    form(change) {
      const now = placing.read()
      if (now) placing.write({ ...now, formation: { ...now.formation, ...change(now.formation) } })
      return now !== undefined
    },
    stop() {
      const isRunning = placing.read() !== undefined
      if (isRunning) putAway()
      return isRunning
    },
  }
}
