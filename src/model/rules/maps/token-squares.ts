import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { SquarePosition } from '../../records/world/square-position.ts'
import { readWorld } from '../../records/world/world-state.ts'

// Moves that wait for somebody's word are asked for, compared and made by these.

export function squarePosition({ column, row, offsetX, offsetY }: SquarePosition): SquarePosition {
  return { column, row, ...(offsetX !== undefined && { offsetX }), ...(offsetY !== undefined && { offsetY }) }
}

export function moveTokenTo({ offsetX: _, offsetY: _y, ...token }: MapToken, position: SquarePosition): MapToken {
  return { ...token, ...squarePosition(position) }
}

/** A character's token on a map. */
export function tokenOf({ tokens = [] }: Pick<MapRecord, 'tokens'>, purseId: string): MapToken | undefined {
  return tokens.find(({ kind, entityId }) => kind === 'character' && entityId === purseId)
}

/** The purse in whose name somebody asks to move a token. */
export function tokenActingPurse(
  { kind, entityId, controllerPurseIds = [] }: MapToken,
  { purseIds }: Pick<Actor, 'purseIds'>,
): string | undefined {
  const isOwn = (id: string | undefined) => id !== undefined && purseIds.includes(id)
  if (kind === 'character' && isOwn(entityId)) return entityId
  return controllerPurseIds.find(isOwn) ?? entityId ?? purseIds[0]
}

/** Where a character's token stands on a map, as a text that changes whenever it moves. */
export function tokenAtFingerprint({ journal }: CampaignTable, purseId: string, mapId: string | null): string {
  const token = tokenOf(findById(readWorld(journal.world).maps, mapId ?? '') ?? {}, purseId)
  if (!token) return canonicalJson(null)
  const { column, row, offsetX = 0, offsetY = 0 } = token
  return canonicalJson({ mapId, column, row, offsetX, offsetY })
}
