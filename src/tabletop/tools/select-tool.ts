/*
 * Turns presses, drags and keys on the map into selecting, moving and claiming tokens. A press on
 * a token selects it at once, and the `Press` it gives back remembers the selection and grid of
 * that moment, while each later call brings the current desk. Dragging writes to the stores
 * `moving.moves` and `selection.box`; commands leave through `sendMoves` on release, or through
 * `act` for a claim.
 */
import type { KeyboardEvent } from 'react'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { imageToGrid } from '#model/rules/maps/geometry.ts'
import { approvalMoveAllowed, canPlayerMoveToken } from '#model/rules/maps/movement.ts'
import { partyToken } from '#model/rules/maps/party-move.ts'
import { squarePosition } from '#model/rules/maps/token-squares.ts'
import { freeTokenPosition, snappedTokenPosition, tokenBox, tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { randomId } from '#contract/cryptography.ts'
import { tellOutcome } from '#ledger/run.ts'
import type { Press, SceneTool, ToolDesk } from './scene-tool.ts'
import { draggedMoves, sendMoves } from './token-moves.ts'

/** How many squares an arrow key leads along and down. */
export const arrowSteps: Partial<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

export const selectTool: SceneTool = {
  label: 'Select / move',
  press: (desk, point, { tokenId, additive }) =>
    tokenId === undefined ? pressGround(desk, point, additive) : pressToken(desk, point, tokenId, additive),
  key(desk, event, centre) {
    const step = arrowSteps[event.key]
    // An arrow with Alt, or with nothing selected, falls through to `claimByKey`, which takes
    // Enter alone and so leaves the arrow untaken.
    if (!step || event.altKey || desk.selection.ids.length === 0) return claimByKey(desk, event, centre)
    desk.moving.step(...step)
    return true
  },
}

export const panTool: SceneTool = {
  label: 'Pan',
  // A token under the pointer switches the box off, so that press moves the map too.
  press: (desk, point, { tokenId, additive }) => pressGround(desk, point, additive && tokenId === undefined),
  key: claimByKey,
}

/** Selects the token. Who may move it drags it along, with all that are selected. */
function pressToken(desk: ToolDesk, start: MapPoint, tokenId: string, additive: boolean): Press | undefined {
  const { map, table, seat, selection, turn } = desk
  const { grid } = map
  const token = findById(map.tokens ?? [], tokenId)
  if (!token) return undefined
  const wasSelected = selection.ids.includes(tokenId)
  // With a and b selected, pressing b keeps both, so the group can be dragged; pressing c gives c
  // alone, or a, b and c when additive.
  const ids = wasSelected ? selection.ids : [...(additive ? selection.ids : []), tokenId]
  selection.select(ids, tokenId)
  const undo: Press['undo'] = (now) => {
    if (!wasSelected) now.selection.select(selection.ids)
  }
  // An additive tap takes a selected token out only here, not on the press: otherwise dragging by
  // that token would leave it behind.
  const release: Press['release'] = (now, _, isMoved) => {
    if (isMoved) return
    if (!additive) now.selection.inspect()
    else if (wasSelected) now.selection.select(ids.filter((id) => id !== tokenId))
  }
  const isMovable = [canPlayerMoveToken, approvalMoveAllowed].some((allows) => allows(table, map, token, seat))
  // While one is on its way, the next can be taken.
  const isUnderWay = desk.isBusy && desk.moving.moves.read().some((move) => ids.includes(move.tokenId))
  // Without `drag` the token can still be selected and inspected, but stays where it is.
  if (!grid || desk.isClosed || isUnderWay || !isMovable) return { release, undo }
  if (turn?.combat && turn.acting?.tokenId !== tokenId) {
    desk.moving.refuseTurn(tokenId)
    // The inspector would cover on a phone why it can't be moved.
    return additive ? { release, undo } : { release() {}, undo }
  }
  // `grab` is how far from the token's top left corner it was taken: a corner at 3, 2 pressed at
  // 3.5, 2.25 gives 0.5, 0.25. `seen` keeps the grid as it was at the press, and goes along with
  // the move.
  const [at, { left, top }, seen] = [imageToGrid(grid, start), tokenBox(token), canonicalJson(grid)]
  const held = { token, ids, grab: { x: at.x - left, y: at.y - top } }
  return {
    drag: ({ map: now, moving: { moves } }, point) => {
      const next = draggedMoves(now, held, point)
      // Most steps of the pointer stay on the same square.
      if (!sameParts(next, moves.read())) moves.write(next)
    },
    // What is sent is what the last drag wrote, not a place worked out anew from this point; an
    // empty list sends nothing.
    release: (now, point, isMoved) => {
      if (isMoved) sendMoves(now, now.moving.moves.read(), { seen })
      else release(now, point, isMoved)
    },
    undo,
  }
}

/**
 * Nothing given back leaves the press to the map, which then moves.
 */
function pressGround({ seat, map }: ToolDesk, start: MapPoint, additive: boolean): Press | undefined {
  if (!additive || seat.role !== 'dm' || !map.grid) return undefined
  return {
    drag: ({ selection }, point) => selection.box.write({ a: start, b: point }),
    release: (desk, point) => {
      const { ids, select, box } = desk.selection
      box.write(undefined)
      // The box only adds to the selection; the set keeps a token that was already selected from
      // appearing twice.
      select([...new Set([...ids, ...tokensBetween(desk, start, point)])])
    },
  }
}

function tokensBetween({ map: { grid, tokens = [] } }: ToolDesk, a: MapPoint, b: MapPoint): string[] {
  // The corners may come in either order: dragged from 0.7 to 0.2, 0.5 still lies between. The
  // edges count.
  const isBetween = (value: number, one: number, other: number) =>
    value >= Math.min(one, other) && value <= Math.max(one, other)
  return tokens
    .filter((token) => {
      const at = grid && tokenImagePoint(grid, token)
      return at && isBetween(at.x, a.x, b.x) && isBetween(at.y, a.y, b.y)
    })
    .map(({ id }) => id)
}

function claimByKey(desk: ToolDesk, { key }: KeyboardEvent, centre: MapPoint | undefined): boolean {
  if (key !== 'Enter' || !desk.claimed || !centre) return false
  claimAt(desk, desk.claimed, centre)
  return true
}

/** Somebody puts a character on the map. */
export function claimAt({ table, map, act, endClaim }: ToolDesk, purseId: string, point: MapPoint): void {
  const { id: mapId, grid } = map
  if (!grid) return
  act(
    () => {
      // Built inside `act`, so that a refused place is told like any other refusal.
      const place = mapTabletopSettings(map).snap ? snappedTokenPosition : freeTokenPosition
      const token = partyToken(table, { id: purseId, name: '' }, randomId())
      const at = place(grid, token, point) ?? refuse('Choose a square inside the grid.')
      return {
        kind: 'map-token-claim',
        mapId,
        grid: canonicalJson(grid),
        purseId,
        tokenId: token.id,
        at: squarePosition(at),
      }
    },
    (outcome) => {
      // Runs on success only: after a refusal the character still waits for a place.
      endClaim()
      tellOutcome(outcome, 'Your token is on the map')
    },
    // The message says it.
    '',
  )
}
