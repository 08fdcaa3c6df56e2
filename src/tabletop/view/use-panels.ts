import { useState } from 'react'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { useOwnStore } from '#platform/store.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'

export type MapPanel = 'settings' | 'layers' | 'inspector' | 'journey' | 'review'

const nobody: readonly MapPlaceRecord[] = []
const closed = { open: undefined as MapPanel | undefined, records: nobody }

/** What lies open beside the map. Settings, layers, a journey and what was pressed on the map take each other's place. */
export function usePanels(mapId: string) {
  const [state, setState] = useState({ ...closed, mapId })
  const [hasOptions, showOptions] = useState(false)
  const [isHidden, hideInterface] = useState(false)
  const [jump, setJump] = useState<{ group: string }>()
  let shown = state
  // Another map: what told of the last one goes.
  if (state.mapId !== mapId) {
    shown = { ...closed, mapId }
    setState(shown)
    showOptions(false)
  }
  const { open, records } = shown
  const isEdited = useOwnStore(() => false)
  const turnTo = (next: Partial<typeof closed>) => {
    const go = () => setState({ ...closed, ...next, mapId })
    if (open === 'inspector' && next.open !== open && isEdited.read()) runWithContextGuard(go)
    else go()
  }
  return {
    open,
    toggle: (panel: MapPanel) => turnTo({ open: open === panel ? undefined : panel }),
    show: (panel: MapPanel) => turnTo({ open: panel }),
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
