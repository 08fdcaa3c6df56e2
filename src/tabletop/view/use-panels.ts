import { useState } from 'react'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'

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
  return {
    open,
    toggle: (panel: MapPanel) => setState({ ...closed, open: open === panel ? undefined : panel, mapId }),
    show: (panel: MapPanel) => setState({ ...closed, open: panel, mapId }),
    close: () => setState({ ...closed, mapId }),
    /** What was pressed on the map, or found by searching. */
    records,
    showRecords: (next: readonly MapPlaceRecord[]) => setState({ ...closed, records: next, mapId }),
    /** The group of settings to go to. */
    jump,
    openSettings(group: string) {
      setState({ ...closed, open: 'settings', mapId })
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
