import { useSyncExternalStore } from 'react'
import type { SceneTools } from '../tools/scene-tools.ts'

/** What a press on the map does now. */
export function ToolLine({ text, measurement }: { text: string; measurement: SceneTools['measurement'] }) {
  const length = useSyncExternalStore(measurement.subscribe, measurement.read)
  return (
    <p role="status" className="map-tool-line">
      {length ? `${text} · ${length}` : text}
    </p>
  )
}
