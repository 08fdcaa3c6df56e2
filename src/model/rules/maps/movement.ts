import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { Actor, Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CombatPresentation } from '../../records/world/combat-presentation.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { type TabletopSession, tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { mapTabletopSettings, type TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isCharacterVisible } from '../party/character-placement.ts'
import { playerSightTest, sightPoints } from './sight.ts'

export type MovementMode = NonNullable<TabletopSettings['movement']>

/** Whose turn it is in the fight on a map, as the room's server knows it. */
export type MapTurnState =
  | 'unavailable'
  | { encounterId: string; status: 'draft' | 'active' | 'concluded'; activeId?: string | undefined }

/** Whether players may open a map now: only shared ones, and while browsing is off only the active scene. */
export function isSceneOpen({ playerBrowsing, activeMapId }: TabletopSession, { id, visible }: MapRecord): boolean {
  return visible && (playerBrowsing || activeMapId === null || activeMapId === id)
}

export function mapOpenToActor(table: CampaignTable, map: MapRecord, { role }: Pick<Actor, 'role'>): boolean {
  return role === 'dm' || isSceneOpen(tabletopSessionOf(readWorld(table.journal.world)), map)
}

/** A player's own character, or one that the player may move. */
export function isOwnToken({ kind, entityId, controllerPurseIds }: MapToken, { role, purseIds }: Rights): boolean {
  if (role === 'dm') return false
  const isOwn = (id: string | undefined) => id !== undefined && purseIds.includes(id)
  return (kind === 'character' && isOwn(entityId)) || controllerPurseIds?.some(isOwn) === true
}

/** Whether players move tokens by themselves, not at all, or by asking the DM. */
export function mapMovementMode({ tabletop }: Pick<MapRecord, 'tabletop'>): MovementMode {
  if (!tabletop) return 'auto'
  return tabletop.movement ?? (tabletop.playerMovement ? 'auto' : 'off')
}

/** A map from before there were three modes, on which players can't move: the editor offers to change that. */
export function legacyMovementOff({ tabletop }: Pick<MapRecord, 'tabletop'>): boolean {
  return tabletop !== undefined && tabletop.movement === undefined && !tabletop.playerMovement
}

/** How a character may leave one map for another: freely, never by itself, or with the DM's word. */
export function leaveOf(maps: readonly MapRecord[], purseId: string): MovementMode {
  if (maps.some((map) => mapMovementMode(map) === 'off' || map.tabletop?.lockedPurseIds?.includes(purseId)))
    return 'off'
  return maps.some((map) => mapMovementMode(map) === 'approval') ? 'approval' : 'auto'
}

/** The characters of a player that the DM hasn't locked on a map. */
export function unlockedPurseIds(map: MapRecord, { purseIds }: Pick<Actor, 'purseIds'>): string[] {
  const locked = map.tabletop?.lockedPurseIds ?? []
  return purseIds.filter((id) => !locked.includes(id))
}

export function canPlayerMoveToken(table: CampaignTable, map: MapRecord, token: MapToken, actor: Rights): boolean {
  return actor.role === 'dm' || (mapMovementMode(map) === 'auto' && isPlayersToMove(table, map, token, actor))
}

/** Whether a token would be a player's to move, if the map's mode let players move at all. */
function isPlayersToMove(table: CampaignTable, map: MapRecord, token: MapToken, actor: Rights): boolean {
  if (!mapOpenToActor(table, map, actor) || token.locked || token.visibility !== 'party') return false
  const free = unlockedPurseIds(map, actor)
  const isVisible = (purseId: string | undefined) => {
    const purse = purseId === undefined ? undefined : findById(table.purses, purseId)
    return purse?.kind === 'character' && isCharacterVisible(table, purse)
  }
  if (token.kind === 'character' && token.entityId !== undefined) {
    // Of some companions, a player's copy has nothing but the figure.
    if (findById(table.purses, token.entityId) && !isVisible(token.entityId)) return false
    if (free.includes(token.entityId)) return true
    // Whoever else may move it can't lift the DM's lock.
    if (actor.purseIds.includes(token.entityId)) return false
  }
  return token.controllerPurseIds?.some((id) => free.includes(id) && isVisible(id)) ?? false
}

/** Whether a player may ask the DM for a token's move: where such moves need the DM's word, and else would be free. */
export function approvalMoveAllowed(table: CampaignTable, map: MapRecord, token: MapToken, actor: Rights): boolean {
  return actor.role === 'player' && mapMovementMode(map) === 'approval' && isPlayersToMove(table, map, token, actor)
}

/** The fight that is played on a map now. */
export function activeCombatOnMap({ journal }: CampaignTable, mapId: string): CombatPresentation | undefined {
  const { combat } = readWorld(journal.world)
  return combat?.phase === 'active' && combat.mapId === mapId ? combat : undefined
}

/** The fight that players know of. One that the DM keeps from them holds nobody back: whoever it did would learn of it. */
export function shownCombat({ journal }: CampaignTable): CombatPresentation | undefined {
  const { combat } = readWorld(journal.world)
  return combat?.phase === 'active' && combat.showPlayers ? combat : undefined
}

export function isActingToken(
  { kind, entityId, encounterId: boundTo, combatantId }: MapToken,
  encounterId: string,
  activeId: string | undefined,
): boolean {
  if (activeId === undefined) return false
  if (combatantId !== undefined) return boundTo === encounterId && combatantId === activeId
  return kind === 'character' && entityId === activeId
}

interface TurnOptions {
  mapCombat?: MapTurnState | undefined
  /** A projection on a copy that can't know whose turn it is. */
  preview?: boolean | undefined
}

/** In a fight a player moves only the token whose turn it is. */
export function assertPlayersTurn(
  table: CampaignTable,
  map: MapRecord,
  tokens: readonly MapToken[],
  actor: Rights,
  { mapCombat: turn, preview = false }: TurnOptions,
): void {
  const fight = shownCombat(table)
  if (actor.role === 'dm' || fight?.mapId !== map.id || (preview && !turn)) return
  if (!turn || turn === 'unavailable' || turn.encounterId !== fight.encounterId)
    return refuse('The turn order is unavailable — ask the DM.')
  const { status, encounterId, activeId } = turn
  if (status !== 'active') return
  const isActing = (token: MapToken) => isActingToken(token, encounterId, activeId)
  must(activeId !== undefined, 'Not your turn — nobody is acting yet.')
  must(tokens.every(isActing), `Not your turn — ${actingLabel(table, map, actor, isActing)} is acting.`)
}

function actingLabel(table: CampaignTable, map: MapRecord, actor: Rights, isActing: (token: MapToken) => boolean) {
  const { grid, tokens = [] } = map
  const acting = tokens.find((token) => token.visibility === 'party' && isActing(token))
  const isSeen =
    grid && acting && sightPoints(grid, acting, mapTabletopSettings(map)).some(playerSightTest(table, map, actor))
  return isSeen ? acting.label : 'another combatant'
}

/** Settings that replace others keep what they don't say about who may move; older clients don't know all of it. */
export function carryMovementSettings(
  settings: TabletopSettings,
  previous: TabletopSettings | undefined,
): TabletopSettings {
  const movement = settings.movement ?? (previous ? previous.movement : 'auto')
  const locked = settings.lockedPurseIds ?? (previous?.lockedPurseIds?.length ? previous.lockedPurseIds : undefined)
  return {
    ...settings,
    ...(movement && { movement, playerMovement: movement !== 'off' }),
    ...(locked && { lockedPurseIds: locked }),
  }
}
