import { useReducer, useState } from 'react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { useOwnStore } from '#platform/store.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'

export type MapPanel =
  | 'settings'
  | 'layers'
  | 'inspector'
  | 'journey'
  | 'review'
  | 'encounter'
  | 'initiative'
  | 'quests'
  | 'here'
  | 'creatures'
  | 'characters'

/** A fight goes on while somebody looks at a token, or at other maps. */
const ofFights: readonly (MapPanel | undefined)[] = ['encounter', 'initiative']

interface Shown {
  open: MapPanel | undefined
  records: readonly MapPlaceRecord[]
  /** The point of the map from which the panel was opened. */
  at: MapPoint | undefined
  isByKey: boolean
}

const closed: Shown = { open: undefined, records: [], at: undefined, isByKey: false }

/** What lies open beside the map. Settings, layers, a journey and what was pressed on the map take each other's place. */
export function usePanels(mapId: string) {
  const [state, setState] = useState({ ...closed, mapId })
  const [openings, countOpening] = useReducer((count: number) => count + 1, 0)
  const [hasOptions, showOptions] = useState(false)
  const [isHidden, hideInterface] = useState(false)
  const [jump, setJump] = useState<{ group: string }>()
  let shown = state
  // Another map: what told of the last one goes.
  if (state.mapId !== mapId) {
    shown = { ...closed, open: ofFights.includes(state.open) ? state.open : undefined, mapId }
    setState(shown)
    showOptions(false)
  }
  const { open, records, at, isByKey } = shown
  const isEdited = useOwnStore(() => false)
  const turnTo = (next: Partial<Shown>) => {
    const go = () => {
      setState({ ...closed, ...next, mapId })
      if (next.at) countOpening()
    }
    const isLeft = next.open !== open && (open === 'quests' || (open === 'inspector' && isEdited.read()))
    const hasDraft = open === 'encounter' || records.length > 0 || isLeft
    if (hasDraft) runWithContextGuard(go)
    else go()
  }
  return {
    open,
    toggle: (panel: MapPanel, byKey = false) => turnTo({ open: open === panel ? undefined : panel, isByKey: byKey }),
    isByKey,
    /** Opens a panel, as it was asked for at a point of the map or by a button. */
    show: (panel: MapPanel, from?: MapPoint, byKey = false) => turnTo({ open: panel, at: from, isByKey: byKey }),
    isOfFight: ofFights.includes(open),
    at,
    /** Counts the panels that were opened at a point: each begins anew. */
    openings,
    close: () => turnTo({}),
    /** Told whether the inspector has something that isn't saved: it then closes only after a question. */
    keepInspector: isEdited.write,
    /** What was pressed on the map, or found by searching. */
    records,
    showRecords: (next: readonly MapPlaceRecord[]) => turnTo({ records: next }),
    /** The group of settings to go to. */
    jump,
    openSettings(group: string) {
      turnTo({ open: 'settings' })
      setJump({ group })
    },
    /** The settings of the tool in hand. */
    hasOptions,
    showOptions,
    /** Only the map is left. */
    isHidden,
    hideInterface,
  }
}

export type Panels = ReturnType<typeof usePanels>
