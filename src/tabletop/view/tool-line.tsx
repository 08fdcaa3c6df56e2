/*
 * Puts into one line of status text what a press on the map would do at this moment. An armed
 * setup tool comes first, then personal sketches, then the planning of a journey, and last the
 * tool in hand; a measured length is added to whichever of them won.
 */
import { useSyncExternalStore } from 'react'
import { useStored } from '#platform/store.ts'
import { setupTools } from '../frame/setup-tools.ts'
import type { MapPings } from '../pings/map-pings.ts'
import { pingName } from '../pings/ping-shapes.ts'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface ToolLineProps extends Pick<MapViewportProps, 'setup' | 'point'> {
  tools: Pick<Toolbox, 'tool' | 'toolLabel' | 'measurement'>
  pings: Pick<MapPings, 'color'>
  sketches: Pick<PersonalSketches, 'active'>
  /** A journey's way is being drawn. */
  isPlanning: boolean
}

/** What a press on the map does now. */
export function ToolLine({ setup, point, tools, pings, sketches, isPlanning }: ToolLineProps) {
  const { measurement, toolLabel } = tools
  const color = useStored(pings.color)
  // Only the ping tool names its color as well, so the line changes as soon as another color is
  // stored.
  const inHand = tools.tool === 'ping' ? `Ping · ${pingName(color).toLowerCase()}` : toolLabel
  // The measurement lives outside React's state; subscribing here renders this line anew when the
  // length changes.
  const length = useSyncExternalStore(measurement.subscribe, measurement.read)
  const own = sketches.active ? 'Personal annotations' : isPlanning ? 'Plan journey' : inHand
  const armed = setupTools.find(({ tool }) => tool === setup?.tool)
  const text = armed ? armedText(armed, point) : own
  return (
    // A phone has room for it only while nothing else says what to do.
    <p role="status" className="map-tool-line" data-waiting={(armed && !armed.opensPanel && !point) || undefined}>
      {length ? `${text} · ${length}` : text}
    </p>
  )
}

/**
 * `opensPanel` is asked first, since such a tool needs no point. A tool named 'Marker' without it
 * gives 'Marker: press the map to place it' until there is a point.
 */
function armedText({ label, name = label, opensPanel }: (typeof setupTools)[number], point: ToolLineProps['point']) {
  if (opensPanel) return name
  return point ? `${name}: fill in its panel, or press the map to move the pin` : `${name}: press the map to place it`
}
