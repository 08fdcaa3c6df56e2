import { Radio, ScrollText } from 'lucide-react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapMarker } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { PartyMoveOptions } from '#model/rules/maps/party-move.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import type { ViewActions } from '../view/use-view-actions.ts'
import type { MapViewportProps } from '../view/viewport-props.ts'
import type { PartyPlacement } from '../groups/use-party-placement.tsx'
import type { ActionEntry } from './action-menu.ts'
import type { TokenActions } from './token-actions.ts'

export interface ActionScene {
  props: Pick<MapViewportProps, 'map' | 'maps' | 'table' | 'setup' | 'selectMap'>
  partyPlacement: PartyPlacement
  seat: Seat
  camera: MapCameraControl
  tools: Toolbox
  actions: ViewActions
  tokenActions: TokenActions
  /** The spot that was meant, and the tokens, if it was them. */
  point: MapPoint
  tokens: readonly MapToken[]
  /** Those that stand there. */
  markers: readonly MapMarker[]
  /** How the party would go to another map. */
  party: PartyMoveOptions
  setParty: (options: PartyMoveOptions) => void
  /** What the DM's tokens fight in, and which of them do. */
  encounterId: string | undefined
  isFighting: (token: MapToken) => boolean
  /** A character of this seat that has no token here and may get one. */
  ownPurseId: string | undefined
  openSheet: (purseId: string) => void
  openEncounter: (encounterId: string, combatantId: string) => void
}

/** Why something can't be done here. */
export const without = (there: unknown, hint: string) => (there ? {} : { disabled: true, hint })

/** Shows the others this spot. */
export const ping = ({ actions, point }: ActionScene, label: string): ActionEntry => ({
  id: 'ping',
  icon: Radio,
  label,
  short: 'Ping',
  shortcut: 'P',
  keys: 'P',
  disabled: actions.isSilent,
  run: () => actions.pingAt(point),
})

export const mySheet = (run: () => void): ActionEntry => ({
  id: 'my-sheet',
  icon: ScrollText,
  label: 'Open my sheet',
  short: 'My sheet',
  run,
})
