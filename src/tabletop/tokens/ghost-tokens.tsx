import { useCallback, useRef, useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { MoveRequest } from '#model/records/world/move-request.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { isFogRevealed } from '#model/rules/maps/fog.ts'
import { moveTokenTo } from '#model/rules/maps/token-squares.ts'
import { tokenBox, tokenImagePoint } from '#model/rules/maps/tokens.ts'
import type { Size } from '../camera/camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import type { GroupTools } from '../tools/use-group-tools.ts'
import { layOver, sizeFace, TokenFace } from './map-token.tsx'
import { discSize, pixelBox } from './token-look.ts'

interface GhostsProps {
  map: MapRecord
  grid: MapGrid
  portraits: ReadonlyMap<string, string | undefined>
}

const nobody: readonly MapToken[] = []

/** Where a group would stand. It is drawn when that begins; then only the places are written. */
export function PlacementGhosts({ group, ...rest }: GhostsProps & { group: Pick<GroupTools, 'placing' | 'plan'> }) {
  const tokens = useSyncExternalStore(group.placing.subscribe, () => group.placing.read()?.tokens ?? nobody)
  return tokens.map((token) => (
    <PlacementGhost
      key={token.id}
      token={token}
      plan={group.plan}
      portrait={rest.portraits.get(token.entityId ?? '')}
      {...rest}
    />
  ))
}

interface GhostProps extends Omit<GhostsProps, 'portraits'> {
  token: MapToken
  portrait: string | undefined
}

function PlacementGhost({ map, grid, token, plan, portrait }: GhostProps & Pick<GroupTools, 'plan'>) {
  const foot = useRef<HTMLDivElement>(null)
  const place = useCallback(
    (picture: Size) => {
      const { current } = foot
      if (!current) return
      const there = findById(plan.read()?.tokens ?? nobody, token.id)
      current.hidden = !there
      if (!there) return
      const box = pixelBox(grid, tokenBox(there), picture)
      layOver(current, box)
      sizeFace(current.firstElementChild, discSize(box, there))
      const { fog } = mapTabletopSettings(map)
      current.classList.toggle('fogged', !isFogRevealed(tokenImagePoint(grid, there), fog))
    },
    [map, grid, token, plan],
  )
  usePlace(place, plan)
  return (
    <div ref={foot} className="map-token-foot target" aria-hidden>
      <GhostFace token={token} portrait={portrait} />
    </div>
  )
}

function GhostFace({ token, portrait }: Pick<GhostProps, 'token' | 'portrait'>) {
  return (
    <span className={`map-token-face map-token-${token.kind}`}>
      <TokenFace token={token} portrait={portrait} />
    </span>
  )
}

/** Where players would like to go, until the DM decides. */
export function WaitingGhosts({ requests, ...rest }: GhostsProps & { requests: readonly MoveRequest[] }) {
  return requests.map(({ id, tokenId, after }) => {
    const token = findById(rest.map.tokens ?? nobody, tokenId)
    if (!token) return null
    const portrait = rest.portraits.get(token.entityId ?? '')
    return <WaitingGhost key={id} token={moveTokenTo(token, after)} portrait={portrait} {...rest} />
  })
}

function WaitingGhost({ grid, token, portrait }: GhostProps) {
  const foot = useRef<HTMLDivElement>(null)
  const place = useCallback(
    (picture: Size) => {
      if (!foot.current) return
      const box = pixelBox(grid, tokenBox(token), picture)
      layOver(foot.current, box)
      sizeFace(foot.current.firstElementChild, discSize(box, token))
    },
    [grid, token],
  )
  usePlace(place)
  return (
    <div
      ref={foot}
      className="map-token-foot target waiting"
      role="img"
      aria-label={`${token.label}: move waiting for the DM`}
    >
      <GhostFace token={token} portrait={portrait} />
      <span className="map-drop-line">Waiting for the DM</span>
    </div>
  )
}
