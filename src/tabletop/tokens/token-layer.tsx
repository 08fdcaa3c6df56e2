/*
 * Draws what stands on a map's grid for one seat: the tokens, the reach of the acting one, the
 * ghosts of waiting and planned moves, the tokens being dragged and the notice for a token whose
 * turn it is not. Facts that depend on the whole list, such as piles and crowding, are worked out
 * once per render and handed to each button by token id. Drags live in a store outside React, and
 * the layer listens to the ids in it rather than to the positions, so that a drag does not render
 * all tokens at each step.
 */
import { type MouseEvent, useCallback, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { clamp } from '#model/base/clamp.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { MoveRequest } from '#model/records/world/move-request.ts'
import { isOwnToken } from '#model/rules/maps/movement.ts'
import { tokenBox } from '#model/rules/maps/tokens.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import type { Size } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import type { TurnStatus } from '../tools/scene-tool.ts'
import type { GroupTools } from '../tools/use-group-tools.ts'
import { type TokenMoving, useIsRefused } from '../tools/use-token-moving.ts'
import type { TokenSelection } from '../tools/use-token-selection.ts'
import { PlacementGhosts, WaitingGhosts } from './ghost-tokens.tsx'
import { MapTokenButton } from './map-token.tsx'
import { MovingTokens, SelectionRectangle } from './moving-tokens.tsx'
import {
  actingPhrase,
  crowdedTokens,
  isPlayedBy,
  namedAbove,
  pilesOf,
  pixelBox,
  shownName,
  tellingWords,
} from './token-look.ts'
import { usePortraits } from './use-portraits.ts'
import './tokens.css'

const Reach = lazyPart(async () => (await import('./reach.tsx')).Reach, Nothing)

interface TokenLayerProps {
  map: MapRecord
  /** Those to draw: what this seat may see, without ships. */
  tokens: readonly MapToken[]
  tools: {
    selection: Pick<TokenSelection, 'ids' | 'box'>
    moving: Pick<TokenMoving, 'moves' | 'refused' | 'notTurn'>
    group: Pick<GroupTools, 'placing' | 'plan'>
  }
  /** Moves that wait for the DM. */
  requests: readonly MoveRequest[]
  /** The DM looks at one of them. */
  onPressRequest: (requestId: string, event: MouseEvent) => void
  /** For players: how the fight on this map goes, and how far their character walks. */
  turn?: TurnStatus | undefined
  speedFeet?: number | undefined
  /** A press by pointer or keyboard; the drag that it may have ended is the view's to tell. */
  onActivate: (token: MapToken, event: MouseEvent) => void
  camera: Pick<MapCameraControl, 'read'>
}

/** The tokens on a map's grid. Stands inside a `StandingLayer`. */
export function TokenLayer(props: TokenLayerProps) {
  const { map, tokens, tools, requests, onPressRequest, turn, speedFeet, onActivate, camera } = props
  const seat = useSeat()
  const purses = useLedgerValue((table) => table.purses)
  const portraits = usePortraits()
  const { selection, group } = tools
  const { moves, notTurn } = tools.moving
  const moving = useMovingIds(moves)
  const isRefused = useIsRefused(tools.moving)
  // The snapshot is the list of tokens itself, so a new placement that keeps the same list causes
  // no render here.
  const placed = useSyncExternalStore(group.placing.subscribe, () => group.placing.read()?.tokens)
  const activate = useUnchanging(onActivate)
  const { grid } = map
  // Stands below all the hooks, since React needs the same hooks in the same order whether or not
  // the map has a grid.
  if (!grid) return null

  const isCombat = turn?.combat === true
  // Stays undefined outside a fight, and also when the acting token is not among those this seat
  // is given.
  const acting = isCombat ? findById(tokens, turn.acting?.tokenId ?? '') : undefined
  // Whoever plays a hero and a familiar moves each on its own turn.
  const isWaiting = (token: MapToken) => isCombat && token !== acting
  // notTurn may still name a token whose turn has come meanwhile or whose fight is over; the
  // second condition takes the notice away then.
  const refused = tokens.find((token) => token.id === notTurn && isWaiting(token))
  // This and the next three look at all tokens together, because a name or a pile depends on the
  // neighbours.
  const above = namedAbove(tokens)
  const crowded = crowdedTokens(tokens)
  const piles = pilesOf(tokens)
  const telling = tellingWords(tokens)
  return (
    <>
      {acting && turn?.myTurn && speedFeet && moving.length === 0 && (
        <Reach grid={grid} token={acting} speedFeet={speedFeet} />
      )}
      {tokens.map((token) => {
        // A token that is being placed with a group also counts as moving for its button, but its
        // name takes only the drag into account.
        const [isSelected, isMoving] = [selection.ids.includes(token.id), moving.includes(token.id)]
        const isMine = isOwnToken(token, seat)
        return (
          <MapTokenButton
            key={token.id}
            token={token}
            grid={grid}
            name={shownName(token, { seat, isSelected, isMoving, isCombat })}
            telling={telling.get(token.id) ?? 0}
            isNamedAbove={above.has(token.id)}
            isCrowded={crowded.has(token.id)}
            pile={piles.get(token.id) ?? 0}
            portrait={portraits.get(token.entityId ?? '')}
            isSelected={isSelected}
            isMoving={isMoving || placed?.some(({ id }) => id === token.id) === true}
            isMine={isMine}
            isPlayed={isPlayedBy(token, seat)}
            isActing={token === acting}
            isFallen={turn?.fallen?.includes(token.id) === true}
            isWaiting={isMine && isWaiting(token)}
            onActivate={activate}
          />
        )
      })}
      {refused && turn && <NotYourTurnNotice map={map} token={refused} turn={turn} camera={camera} />}
      <WaitingGhosts
        map={map}
        grid={grid}
        requests={requests}
        portraits={portraits}
        nameOf={({ purseId }) => findById(purses ?? [], purseId)?.name ?? 'A player'}
        onPress={seat.role === 'dm' ? onPressRequest : undefined}
      />
      <PlacementGhosts map={map} grid={grid} group={group} portraits={portraits} />
      <SelectionRectangle box={selection.box} />
      <MovingTokens
        camera={camera}
        map={map}
        grid={grid}
        ids={moving}
        moves={moves}
        isRefused={isRefused}
        portraits={portraits}
        isDm={seat.role === 'dm'}
      />
    </>
  )
}

interface NotYourTurnProps extends Pick<TokenLayerProps, 'map' | 'camera'> {
  token: MapToken
  turn: TurnStatus
}

/** The notice keeps so many pixels from the edges of the map. */
const edge = 8

/**
 * Tells a player why a token did not move, and keeps itself in sight. Its wording differs when the
 * seat is on turn with another of its tokens.
 */
function NotYourTurnNotice({ map, token, turn, camera }: NotYourTurnProps) {
  const element = useRef<HTMLParagraphElement>(null)
  const { grid, tokens = [] } = map
  const place = useCallback(
    (picture: Size) => {
      // Both can be absent: the element before it is mounted, the grid by the type of the map.
      if (!element.current || !grid) return
      const { left, top, width, height } = pixelBox(grid, tokenBox(token), picture)
      const { camera: at, viewport } = camera.read()
      const { offsetWidth, offsetHeight } = element.current
      // What stands along the map's lower edge would cover it.
      const foot = element.current.closest('.map-chart')?.querySelector<HTMLElement>('.map-foot')
      // Without such a foot the lower edge of the viewport is the limit.
      const lowest = Math.min(viewport.height, foot?.offsetTop ?? viewport.height)
      // Positions count from the camera's start, so a place on the screen is start plus the
      // result, and both limits have start taken off. With a start of -100, a room of 400 and a
      // notice 200 wide, the result lies between 108 and 292; a wanted 50 becomes 108, which shows
      // 8 pixels from the edge. The inner Math.max keeps the upper limit from falling below the
      // lower one when the notice is larger than the room.
      const inside = (wanted: number, start: number, room: number, size: number) =>
        clamp(wanted, edge - start, Math.max(edge, room - size - edge) - start)
      // Begins 40 pixels left of the token's middle, and below 28 pixels under its lower edge.
      const x = inside(left + width / 2 - 40, at.x, viewport.width, offsetWidth)
      const y = inside(top + height + 28, at.y, lowest, offsetHeight)
      element.current.style.translate = `${x}px ${y}px`
    },
    [grid, token, camera],
  )
  usePlace(place)
  return (
    <p ref={element} role="status" className="map-turn-notice" data-tone="paper">
      <strong>{turn.myTurn ? `Not ${token.label}’s turn.` : 'Not your turn.'}</strong> {actingPhrase(turn, tokens)}. You
      can move {token.label} on their turn. Pings, measuring and <TextLink href="/characters">your sheet</TextLink>{' '}
      still work.
    </p>
  )
}

/** It changes when a drag begins and when it ends, not while it goes on. */
function useMovingIds(moves: TokenMoving['moves']): readonly string[] {
  // useSyncExternalStore compares snapshots by identity, so a fresh array from each read would
  // render without end. The last array is kept here and given back as long as the ids and their
  // order are the same: a guard dragged from one square to the next leaves ['guard'] as it was.
  const last = useRef<readonly string[]>([])
  return useSyncExternalStore(moves.subscribe, () => {
    const now = moves.read()
    const isSame =
      now.length === last.current.length && now.every(({ tokenId }, index) => tokenId === last.current[index])
    if (!isSame) last.current = now.map(({ tokenId }) => tokenId)
    return last.current
  })
}

/** The same function for as long as the component lives, so that no token is drawn again for a new one. */
function useUnchanging<Args extends unknown[]>(callback: (...args: Args) => void): (...args: Args) => void {
  // Holds the newest callback, while the function given out reads it at the moment of the call.
  // The first render is covered by the initial value.
  const latest = useRef(callback)
  // Without a list of dependencies this runs after each commit, and before the browser paints, so
  // a press after a render meets the callback of that render.
  useLayoutEffect(() => {
    latest.current = callback
  })
  // The empty list is what keeps the identity; the ref makes up for it, as nothing from a render
  // is captured but the ref itself.
  return useCallback((...args) => latest.current(...args), [])
}
