import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import {
  type Formation,
  formationPlacement,
  type PlacementPlan,
  sameShapePlacement,
} from '#model/rules/maps/formation.ts'
import { isFogRevealed } from '#model/rules/maps/fog.ts'
import type { GridSquare } from '#model/rules/maps/measure.ts'
import { inParts, takeBackTokens, type TokenPlacement } from '#model/rules/maps/token-placements.ts'
import { squarePosition } from '#model/rules/maps/token-squares.ts'
import { snappedTokenPosition, tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { reportCommand, reportFailure, runCommands, tellOutcome } from '#ledger/run.ts'
import { bringPartyAlong } from '../groups/bring-party.ts'
import type { ToolDesk } from './scene-tool.ts'
import { sendMoves } from './token-moves.ts'

/** Tokens that are being set down together. */
export interface Placement {
  /** Those on the map are taken as they are there by then. */
  readonly tokens: readonly MapToken[]
  /** Those that aren't on the map yet. */
  readonly newIds?: ReadonlySet<string>
  /** The party's characters who come here by it: from then on, players see them. */
  readonly heroIds?: ReadonlySet<string>
  readonly mode: 'formation' | 'same shape'
  readonly formation: Formation
  /** The party stands like this from now on. */
  readonly makeDefault?: boolean
  /** The DM chooses beside the map who of the party comes along. */
  readonly isParty?: boolean
  /** The square that is pointed at. */
  readonly at?: GridSquare | undefined
}

function currentTokens({ tokens = [] }: MapRecord, placement: Placement): MapToken[] {
  const { newIds, heroIds } = placement
  return placement.tokens.flatMap((token) => {
    const stored = findById(tokens, token.id) ?? (newIds?.has(token.id) ? token : undefined)
    if (!stored) return []
    return heroIds?.has(stored.entityId ?? '') && stored.visibility === 'dm'
      ? { ...stored, visibility: 'party' }
      : stored
  })
}

/** Where everybody would stand; nothing before a square is pointed at. */
export function planPlacement(map: MapRecord, placement: Placement | undefined): PlacementPlan | undefined {
  const { grid } = map
  if (!grid || !placement?.at) return undefined
  const { at, mode, formation } = placement
  const tokens = currentTokens(map, placement)
  if (mode === 'same shape') return sameShapePlacement(grid, tokens, at)
  const others = (map.tokens ?? []).filter(({ id }) => !findById(tokens, id))
  return formationPlacement({ grid, others, tokens, anchor: at, formation, walls: mapTabletopSettings(map).walls })
}

/** The square that a point of the map lies in. */
export function squareAt({ grid }: Pick<MapRecord, 'grid'>, point: MapPoint): GridSquare | undefined {
  return grid && snappedTokenPosition(grid, { column: 0, row: 0 }, point)
}

/** Points at the square under the pointer; most steps of the pointer stay on the same one. */
export function aimPlacement({ map, placing, isBusy }: ToolDesk, point: MapPoint): void {
  const now = placing.read()
  if (!now || !map.grid || isBusy) return
  const at = squareAt(map, point)
  if (!sameParts(at, now.at)) placing.write({ ...now, at })
}

/** Sets the group down where it is pointed at. */
export function placeGroup(desk: ToolDesk): void {
  const { map, table, placing, act, putAway } = desk
  const now = placing.read()
  const plan = planPlacement(map, now)
  if (!now || !plan || desk.isBusy) return
  const { tokens } = plan
  const steps = tokens.map((token): PlaceStep => ({ before: findById(map.tokens ?? [], token.id) ?? null, token }))
  if (now.mode === 'same shape') {
    putAway()
    const moves = steps.map(({ before, token }) => ({
      tokenId: token.id,
      before: squarePosition(before ?? token),
      after: squarePosition(token),
    }))
    sendMoves(desk, moves, { hasUndo: true })
    return
  }
  const { id: mapId, grid } = map
  if (!grid) return
  const commands = placeCommands(mapId, grid, steps)
  act(
    () => {
      must(plan.unplaced === 0, 'There is no room here for every token. Choose another spot.')
      must(steps.length > 0, 'Choose tokens to place.')
      return commands
    },
    (outcome) => {
      putAway()
      tellOutcome(outcome, `Placed ${steps.length} on ${map.name}${fogOver(map, commands)}`, {
        undo: () => void reportFailure(() => runCommands(takeBackTokens(commands))),
        next: now.heroIds && bringPartyAlong(mapId),
      })
      if (now.makeDefault) rememberFormation(table, now.formation)
    },
    // The message says it.
    '',
  )
}

/** Whoever arrives under fog is out of sight for their own player, too. */
export function fogOver(target: MapRecord, placements: readonly TokenPlacement[]): string {
  const { fog } = mapTabletopSettings(target)
  const isSeen = placements.flatMap(({ grid, place }) =>
    place
      .filter(({ token }) => token.visibility === 'party')
      .map(({ token }) => isFogRevealed(tokenImagePoint(grid, token), fog)),
  )
  const covered = isSeen.filter((each) => !each).length
  if (covered === 0) return ''
  return `; the fog there hides ${covered < isSeen.length ? `${covered} of them` : 'them'} from players`
}

interface PlaceStep {
  /** Null for one that wasn't on the map. */
  before: MapToken | null
  token: MapToken
}

export function placeCommands(mapId: string, grid: MapGrid, steps: readonly PlaceStep[]): TokenPlacement[] {
  return inParts(steps).map((part) => ({
    kind: 'map-tokens-place',
    mapId,
    grid,
    place: part.map(({ before, token }) => ({ tokenId: token.id, before, token })),
  }))
}

function rememberFormation({ journal }: CampaignTable, partyFormation: Formation): void {
  const world = readWorld(journal.world)
  const session = tabletopSessionOf(world)
  if (sameParts(session.partyFormation, partyFormation)) return
  void reportCommand(
    { kind: 'tabletop-session', before: world.tabletop ?? null, session: { ...session, partyFormation } },
    { fallback: "The party's formation could not be saved." },
  )
}
