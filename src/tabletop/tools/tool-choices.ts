import type { AreaTemplate, MapWall } from '#model/records/world/tabletop-settings.ts'
import { type Store, useStored } from '#platform/store.ts'

/** What was chosen for each tool; it stays while another one is in hand. Distances are in the map's own unit. */
export interface ToolChoices {
  readonly reveal: boolean
  readonly radius: number
  readonly wall: MapWall['kind']
  readonly blocksMovement: boolean
  readonly lightRadius: number
  readonly lightColor: string
  readonly area: AreaTemplate['kind']
  readonly distance: number
  readonly width: number
  readonly direction: number
  readonly angle: number
}

export const firstChoices: ToolChoices = {
  reveal: true,
  radius: 0.03,
  wall: 'wall',
  blocksMovement: false,
  lightRadius: 30,
  lightColor: '#ffcf80',
  area: 'circle',
  distance: 20,
  width: 5,
  direction: 0,
  angle: 90,
}

export function useChoices(store: Store<ToolChoices>): [ToolChoices, (changed: Partial<ToolChoices>) => void] {
  return [useStored(store), (changed) => store.write({ ...store.read(), ...changed })]
}
