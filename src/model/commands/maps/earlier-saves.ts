import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import type { ConnectedMap } from '../../records/world/connected-map.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { sameRecord } from '../../rules/maps/same-map.ts'

interface Versions<T> {
  /** As the campaign has it. */
  stored: T
  /** As the client saw it. */
  seen: T
  sent: T
}

/** What a client of an earlier version made of a map, with all that such a client doesn't know. */
export function withNewerMapFields({ stored, seen, sent }: Versions<MapRecord>): MapRecord {
  const { connected, tokens, scale, grid } = sent
  const isPlainGrid = grid?.diagonal === 'equal' && seen.grid?.diagonal === 'equal'
  const keptScale = scale ?? (seen.scale ? undefined : stored.scale)
  const refusal = "Open the updated website before changing a configured token's identity."
  return {
    ...sent,
    ...(connected && { connected: withStyles(connected, stored.connected) }),
    ...(keptScale && { scale: keptScale }),
    ...(isPlainGrid && stored.grid?.diagonal === 'alternating' && { grid: { ...grid, diagonal: 'alternating' } }),
    ...(!sameRecord(stored.tokens, seen.tokens) && {
      tokens: tokens?.map((token) => {
        const [before, known] = [seen, stored].map((map) => findById(map.tokens ?? [], token.id))
        return before && known ? withNewerTokenFields({ stored: known, seen: before, sent: token }, refusal) : token
      }),
    }),
  }
}

function withStyles(connected: ConnectedMap, stored: ConnectedMap | undefined): ConnectedMap {
  const placements = connected.placements.map((pin) => {
    const style = pin.style ?? findById(stored?.placements ?? [], pin.id)?.style
    return { ...pin, ...(style && { style }) }
  })
  return { ...connected, placements }
}

/** The same for a token. Such a client holds a wide one by another square: it goes as far as it was moved. */
export function withNewerTokenFields({ stored, seen, sent }: Versions<MapToken>, refusal: string): MapToken {
  must(sent.kind === stored.kind && sent.entityId === stored.entityId, refusal)
  return {
    ...stored,
    ...sent,
    column: stored.column + sent.column - seen.column,
    row: stored.row + sent.row - seen.row,
  }
}
