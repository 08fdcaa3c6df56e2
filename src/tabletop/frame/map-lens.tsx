import { LocateFixed, Maximize, Minus, Plus } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { IconButton } from '#ui/controls/icon-button.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'

const zoomStep = 1.4

interface MapLensProps {
  camera: MapCameraControl
  /** Brings what is selected into the middle, or the party. */
  onCentre: () => void
  canCentre: boolean
}

/** How close the map is seen. */
export function MapLens({ camera, onCentre, canCentre }: MapLensProps) {
  return (
    <div className="map-lens" role="group" aria-label="Map navigation">
      <IconButton label="Zoom out" title="Zoom out (−)" aria-keyshortcuts="-" onClick={() => camera.zoom(1 / zoomStep)}>
        <Minus className="ico" aria-hidden />
      </IconButton>
      <ZoomOutput camera={camera} />
      <IconButton label="Zoom in" title="Zoom in (+)" aria-keyshortcuts="+" onClick={() => camera.zoom(zoomStep)}>
        <Plus className="ico" aria-hidden />
      </IconButton>
      <IconButton label="Fit map" title="Fit map (Home)" aria-keyshortcuts="Home" onClick={camera.fit}>
        <Maximize className="ico" aria-hidden />
      </IconButton>
      <IconButton
        label="Center on party or selection"
        title="Center on party or selection"
        disabled={!canCentre}
        onClick={onCentre}
      >
        <LocateFixed className="ico" aria-hidden />
      </IconButton>
    </div>
  )
}

/** Follows the camera by itself, as the map does. */
function ZoomOutput({ camera }: { camera: MapCameraControl }) {
  const output = useRef<HTMLOutputElement>(null)
  useLayoutEffect(() => {
    // It changes with each frame while fingers zoom: one text with other words takes less than a new text.
    const shown = document.createTextNode('')
    const write = () => {
      const text = `${Math.round(camera.read().camera.scale * 100)}%`
      // While the map is only moved there is nothing new to read aloud.
      if (shown.data !== text) shown.data = text
    }
    write()
    output.current?.append(shown)
    const leave = camera.subscribe(write)
    return () => {
      leave()
      shown.remove()
    }
  }, [camera])
  return <output ref={output} aria-label="Map zoom" />
}
