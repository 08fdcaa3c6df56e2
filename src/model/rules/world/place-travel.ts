import { canonicalJson } from '../../base/canonical-json.ts'
import { defaultSplitRule, type SplitRule } from '../../records/party/split-rule.ts'
import { travelSettings } from '../../records/party/travel-settings.ts'
import type { Zone } from '../../records/party/zone.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { enclosingPlaceKey, locationPlaceKey, mapsAtPlace, placeOfKey, type Places } from './place-keys.ts'

/** How one travels in a place of each kind, unless its zone says otherwise. */
export const placeKindTravel: Readonly<Record<Zone['kind'], Pick<Zone['settings'], 'travel' | 'sizeMiles'>>> = {
  district: { travel: 'free' },
  town: { travel: 'free', sizeMiles: 1 },
  city: { travel: 'free', sizeMiles: 3 },
  dungeon: { travel: 'free' },
  wilderness: { travel: 'journey', sizeMiles: 10 },
  region: { travel: 'journey', sizeMiles: 50 },
  custom: { travel: 'free' },
}

export function placeKindOf(table: Places, key: string): Zone['kind'] {
  if (key.startsWith('zone:')) return placeOfKey(table, key).zone?.kind ?? 'custom'
  const { location, map } = placeOfKey(table, key)
  if (key.startsWith('loc:')) return location && location.kind !== 'area' ? location.kind : 'district'
  if (map?.type === 'regional') return 'region'
  return map?.type === 'dungeon' ? 'dungeon' : 'custom'
}

export function placeTravelSettings(table: Places, key: string): Zone['settings'] {
  return placeOfKey(table, key).zone?.settings ?? placeKindTravel[placeKindOf(table, key)]
}

/** Whether one gets from place to place without a journey: as the DM says, else where their maps lead to each other. */
export function placesAdjacent(table: Places, a: string, b: string): boolean {
  if (a === b) return true
  const [one, other] = [placeTravelSettings(table, a), placeTravelSettings(table, b)]
  if (one.notAdjacent?.includes(b) || other.notAdjacent?.includes(a)) return false
  return one.adjacent?.includes(b) || other.adjacent?.includes(a) || mapsLeadTo(table, a, b) || mapsLeadTo(table, b, a)
}

/** Only ways that players know count: by trying, they would find the others. */
function mapsLeadTo(table: Places, from: string, to: string): boolean {
  const shown = (key: string) => mapsAtPlace(table, key).filter(({ visible }) => visible)
  const there = new Set(shown(to).map(({ id }) => id))
  return shown(from).some(
    ({ connected, anchors }) =>
      connected?.links.some(({ targetMapId, visibility }) => visibility === 'party' && there.has(targetMapId)) ||
      there.has(connected?.parentMapId ?? '') ||
      anchors.some(({ locationId }) => locationPlaceKey(table, locationId) === to),
  )
}

export interface DistanceEstimate {
  miles: number
  days: number
  /** Miles a day. */
  pace: number
}

/** How far apart two places are, roughly: most of the land around them, else what it takes to cross both. */
export function placeDistanceEstimate(table: Places, from: string, to: string): DistanceEstimate {
  const pace = travelSettings(readWorld(table.journal.world).travel).paces.normal
  const around = enclosingPlaceKey(table, to) ?? enclosingPlaceKey(table, from)
  const size = (key: string, usual: number) => placeTravelSettings(table, key).sizeMiles ?? usual
  const miles = Math.round(around === undefined ? size(to, 10) + size(from, 10) : size(around, 50) * 0.9)
  return { miles, days: Math.max(1, Math.ceil(miles / pace)), pace }
}

/** The campaign's rule for moves that would split the party. */
export function partySplitRule({ journal }: Places): Readonly<SplitRule> {
  return readWorld(journal.world).splitRule ?? defaultSplitRule
}

/** The rule for leaving a place. */
export interface PlaceSplitRule extends Readonly<SplitRule> {
  /** Characters split off from here at once. */
  allow?: true
}

export function placeSplitRule(table: Places, key: string): PlaceSplitRule {
  const rule = partySplitRule(table)
  const { splitRule } = placeTravelSettings(table, key)
  if (splitRule === undefined) return rule
  return splitRule === 'allow' ? { ...rule, allow: true } : { ...rule, rule: splitRule }
}

/** Changes whenever the zones or the campaign's rule for splits do. */
export function zonesFingerprint({ journal }: Places): string {
  const { zones = [], splitRule = null } = readWorld(journal.world)
  return canonicalJson({ zones, splitRule })
}
