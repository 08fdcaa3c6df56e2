import { Anchor, DoorOpen, Flag, Grid3x3, type LucideIcon, MapPinPlus, MapPinned, UserRound } from 'lucide-react'
import type { SetupTool } from './viewport-props.ts'

interface SetupToolLook {
  tool: SetupTool
  /** What it is called aloud. */
  label: string
  name: string
  letter: string
  group: 'Place' | 'Combat'
  icon: LucideIcon
}

/** What the DM puts on a map, or sets up on it; the letter works with Shift. */
export const setupTools: readonly SetupToolLook[] = [
  { tool: 'party', label: 'Party position', name: 'Party position', letter: 'P', group: 'Place', icon: MapPinned },
  { tool: 'marker', label: 'Place marker', name: 'Marker', letter: 'M', group: 'Place', icon: Flag },
  { tool: 'entrance', label: 'Entrance', name: 'Entrance', letter: 'E', group: 'Place', icon: DoorOpen },
  { tool: 'record', label: 'Place record', name: 'Place record', letter: 'R', group: 'Place', icon: MapPinPlus },
  { tool: 'anchor', label: 'Location link', name: 'Location link', letter: 'L', group: 'Place', icon: Anchor },
  { tool: 'token', label: 'Combat token', name: 'Combat token', letter: 'T', group: 'Combat', icon: UserRound },
  { tool: 'grid', label: 'Grid & scale', name: 'Grid & scale', letter: 'G', group: 'Combat', icon: Grid3x3 },
]

/** These show their panel at once; the others wait for a point of the map. */
export const opensAtOnce = (tool: SetupTool) => tool === 'token' || tool === 'grid'
