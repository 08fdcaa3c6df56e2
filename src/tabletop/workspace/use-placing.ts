import { useState } from 'react'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'
import type { MapMarker, MapRecord } from '#model/records/world/map-record.ts'
import { useChanged } from '#platform/use-changed.ts'
import type { EntranceDraft } from '#maps/connections/connection-form.ts'
import type { MapViewportProps, PlacementKind, SetupTool } from '../view/viewport-props.ts'

interface Placing {
  readonly tool?: SetupTool | undefined
  readonly kind?: PlacementKind | undefined
  readonly point?: MapPoint | undefined
  /** The marker that is being changed. */
  readonly marker?: MapMarker | undefined
}

const nothing: Placing = {}

/** What a tap on the map places while a tool is chosen. */
const placedBy: Readonly<Partial<Record<SetupTool, PlacementKind>>> = {
  party: 'party',
  marker: 'marker',
  entrance: 'record',
  record: 'record',
  anchor: 'anchor',
  token: 'token',
}

/**
 * What the DM is about to put on the map: with a setup tool, which has a panel of its own, or for a form of the settings
 * that asked for a place.
 */
export function usePlacing(map: MapRecord | undefined, select: (mapId: string) => void) {
  const [placing, setPlacing] = useState(nothing)
  const [token, setToken] = useState('')
  /** While its view is looked for on the map behind it, and until it is saved. */
  const [entrance, setEntrance] = useState<EntranceDraft>()

  const mapId = map?.id ?? ''
  if (useChanged(mapId)) {
    setToken('')
    // Whoever comes back to the entrance goes on with it.
    setPlacing(entrance?.mapId === mapId ? { tool: 'entrance', kind: 'record', point: entrance.point } : nothing)
  }

  const pickEntry = (draft: EntranceDraft) => {
    setEntrance(draft)
    setPlacing(nothing)
    // The form has to be gone first: it would ask whether its draft may be lost.
    setTimeout(() => select(draft.target))
  }
  const returnWith = (draft: EntranceDraft) => {
    setEntrance(draft)
    select(draft.mapId)
  }
  const entryPick: MapViewportProps['entryPick'] =
    entrance?.target === mapId
      ? {
          label: entrance.label,
          use: (entry: MapCamera) => returnWith({ ...entrance, entry }),
          cancel: () => returnWith(entrance),
        }
      : undefined

  return {
    ...placing,
    token,
    /** For a form that the DM fills in elsewhere. */
    begin: (kind: PlacementKind) => setPlacing({ kind }),
    arm: (tool: SetupTool, point?: MapPoint, marker?: MapMarker) =>
      setPlacing({ tool, kind: placedBy[tool], point, marker }),
    // With a marker that was changed, its tool is done, too.
    setPoint: (point?: MapPoint) => setPlacing((last) => (last.marker && !point ? nothing : { ...last, point })),
    stop: () => setPlacing(nothing),
    chooseToken: (tokenId: string) => {
      setToken(tokenId)
      // A tool stays chosen; what it was about to place doesn't. Once no token is chosen, new ones are placed again.
      if (tokenId) setPlacing(({ tool }) => ({ tool }))
      else setPlacing((last) => (last.tool === 'token' ? { ...last, kind: 'token' } : last))
    },
    /** The draft of the entrance that is being placed on this map. */
    entrance: entrance?.mapId === mapId ? entrance : undefined,
    forgetEntrance: () => setEntrance(undefined),
    pickEntry,
    entryPick,
  }
}
