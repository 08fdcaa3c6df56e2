import { type MouseEvent, useCallback, useRef, useSyncExternalStore } from 'react'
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

/**
 * One shared list, because `useSyncExternalStore` compares snapshots by identity: a new empty
 * array at each read would look like a change every time and render without end.
 */
const nobody: readonly MapToken[] = []

/** Where a group would stand. It is drawn when that begins; then only the places are written. */
export function PlacementGhosts({ group, ...rest }: GhostsProps & { group: Pick<GroupTools, 'placing' | 'plan'> }) {
  // Subscribes to `placing` alone. Changes of the plan are left to each ghost's `place`.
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
      // A token that the plan has no place for is hidden, not removed, so the same element can
      // show again once a later plan includes it.
      current.hidden = !there
      if (!there) return
      const box = pixelBox(grid, tokenBox(there), picture)
      layOver(current, box)
      sizeFace(current.firstElementChild, discSize(box, there))
      const { fog } = mapTabletopSettings(map)
      // Judged by where the token would stand, not by where it stands now, so a ghost changes its
      // look as it crosses the edge of the fog.
      current.classList.toggle('fogged', !isFogRevealed(tokenImagePoint(grid, there), fog))
    },
    [map, grid, token, plan],
  )
  // `place` reads the plan itself rather than through a render, so the store is handed over for
  // its changes to be followed.
  usePlace(place, plan)
  return (
    <div ref={foot} className="map-token-foot target" aria-hidden>
      <GhostFace token={token} portrait={portrait} />
    </div>
  )
}

/**
 * The class names match those of a token on the map, so a ghost gets the look of its kind.
 */
function GhostFace({ token, portrait }: Pick<GhostProps, 'token' | 'portrait'>) {
  return (
    <span className={`map-token-face map-token-${token.kind}`}>
      <TokenFace token={token} portrait={portrait} />
    </span>
  )
}

interface WaitingGhostsProps extends GhostsProps {
  requests: readonly MoveRequest[]
  /** Who asks for a move; only the DM is told. */
  nameOf: (request: MoveRequest) => string
  /** For the DM, who decides. */
  onPress: ((requestId: string, event: MouseEvent) => void) | undefined
}

/** Where players would like to go, until the DM decides. */
export function WaitingGhosts({ requests, nameOf, onPress, ...rest }: WaitingGhostsProps) {
  return requests.map((request) => {
    const { id, tokenId, after, toMapId, purseId } = request
    // Whoever asks to come here has a token on another map.
    const guest: MapToken = {
      id: tokenId,
      kind: 'character',
      entityId: purseId,
      label: nameOf(request),
      column: 0,
      row: 0,
      visibility: 'party',
    }
    // A token of this map comes first. The guest is used when the request names a map to go to; a
    // request without one, whose token is gone from here, draws nothing.
    const token = findById(rest.map.tokens ?? nobody, tokenId) ?? (toMapId === undefined ? undefined : guest)
    if (!token) return null
    return (
      <WaitingGhost
        key={id}
        grid={rest.grid}
        token={moveTokenTo(token, after)}
        portrait={rest.portraits.get(token.entityId ?? '')}
        {...(onPress && { asker: nameOf(request), onPress: (event: MouseEvent) => onPress(id, event) })}
      />
    )
  })
}

interface WaitingGhostProps extends Pick<GhostProps, 'grid' | 'token' | 'portrait'> {
  /**
   * Given together with `onPress` or not at all, so the button's words always have a name to begin
   * with.
   */
  asker?: string
  onPress?: (event: MouseEvent) => void
}

function WaitingGhost({ grid, token, portrait, asker, onPress }: WaitingGhostProps) {
  const foot = useRef<HTMLElement>(null)
  const place = useCallback(
    (picture: Size) => {
      if (!foot.current) return
      const box = pixelBox(grid, tokenBox(token), picture)
      layOver(foot.current, box)
      // The face is found as the first child, so it must stay ahead of the words in both forms
      // below.
      sizeFace(foot.current.firstElementChild, discSize(box, token))
    },
    [grid, token],
  )
  usePlace(place)
  // One ref has to serve a button or a div, whose types differ; a function that takes either does.
  const attach = (element: HTMLElement | null) => {
    foot.current = element
  }
  const face = <GhostFace token={token} portrait={portrait} />
  // Who can decide gets a button. Everybody else gets an image with a label, which can't be
  // pressed.
  if (onPress)
    return (
      <button ref={attach} type="button" className="map-token-foot target waiting" onClick={onPress}>
        {face}
        <span className="map-drop-line">{asker} asks to move here</span>
      </button>
    )
  return (
    <div
      ref={attach}
      className="map-token-foot target waiting"
      role="img"
      aria-label={`${token.label}: move waiting for the DM`}
    >
      {face}
      <span className="map-drop-line">Waiting for the DM</span>
    </div>
  )
}
