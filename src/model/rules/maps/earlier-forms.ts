import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { playerGridForm } from '../../records/world/player-grid-form.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { expandedFogHistories } from './fog.ts'
import { millionths, tokenBox } from './tokens.ts'

// Clients of earlier versions hold maps without some of today's fields. What they saw is compared with these forms.

/** A token where sizes aren't known: a wide one takes one square, and its middle stays where it was. */
function legacyTokenPosition(token: MapToken): MapToken {
  const { sizeClass, footprint, anchor, ...rest } = token
  if (sizeClass === undefined && footprint === undefined && anchor === undefined) return token
  const size = tokenFootprint(token)
  if (size <= 1) return rest
  const { offsetX, offsetY, ...seated } = rest
  const { left, top } = tokenBox(token)
  const [x, y] = [left + (size - 1) / 2, top + (size - 1) / 2]
  const [column, row] = [Math.floor(x + 0.5 - 1e-9), Math.floor(y + 0.5 - 1e-9)]
  const [dx, dy] = [millionths(x - column), millionths(y - row)]
  return { ...seated, column, row, ...(dx !== 0 && { offsetX: dx }), ...(dy !== 0 && { offsetY: dy }) }
}

export function tokenWithoutTabletopFields(token: MapToken): MapToken {
  const { locked, controllerPurseIds, offsetX, offsetY, style, vision, cameFrom, ...rest } = legacyTokenPosition(token)
  return rest
}

function mapWithExpandedFog(map: MapRecord): MapRecord {
  return map.tabletop ? { ...map, tabletop: expandedFogHistories(map.tabletop) } : map
}

function mapWithoutPlacementStyles(map: MapRecord): MapRecord {
  const { connected } = map
  if (!connected) return map
  return { ...map, connected: { ...connected, placements: connected.placements.map(({ style, ...pin }) => pin) } }
}

export function mapWithoutScale({ scale, ...map }: MapRecord): MapRecord {
  return map
}

function mapWithoutConnected({ connected, ...map }: MapRecord): MapRecord {
  return map
}

export function mapWithoutTabletop({ connected, tabletop, tokens, ...map }: MapRecord): MapRecord {
  return { ...map, ...(tokens && { tokens: tokens.map(tokenWithoutTabletopFields) }) }
}

/** A map as clients of each earlier version hold it, the newest first. */
export function earlierMapForms(map: MapRecord): MapRecord[] {
  const unscaled = mapWithoutScale(map)
  const plain = mapWithoutPlacementStyles(unscaled)
  const whole = playerGridForm(mapWithExpandedFog(plain))
  return [unscaled, plain, whole, mapWithoutConnected(whole), playerGridForm(mapWithoutTabletop(plain))]
}
