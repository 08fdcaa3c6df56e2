import { clamp } from '../../base/clamp.ts'
import { isRecord } from '../../base/is-record.ts'
import { remembered } from '../../base/remembered.ts'
import type { RealmConditions } from '../../records/realm.ts'

export const seasonNames = ['Winter', 'Spring', 'Summer', 'Harvest', 'Autumn'] as const

/** Each setting's range and the value it has when none is stored. */
const ranges: { readonly [K in keyof RealmConditions]: readonly [least: number, most: number, usual: number] } = {
  inflation: [0.5, 2.5, 1],
  scarcity: [0, 2, 1],
  gpDollars: [25, 2000, 250],
  season: [0, 4, 1],
  shortage: [0, 2, 0],
  war: [0, 2, 0],
  plague: [0, 2, 0],
  roads: [0, 2, 1],
}

const readRealm = remembered((stored: Partial<Record<string, unknown>>): RealmConditions => {
  const read = (field: keyof RealmConditions) => {
    const [least, most, usual] = ranges[field]
    return clamp(stored[field] === undefined ? Number.NaN : Number(stored[field]), least, most, usual)
  }
  return Object.freeze({
    inflation: read('inflation'),
    scarcity: read('scarcity'),
    gpDollars: read('gpDollars'),
    season: Math.round(read('season')),
    shortage: read('shortage'),
    war: read('war'),
    plague: read('plague'),
    roads: read('roads'),
  })
})

export const realmDefaults: Readonly<RealmConditions> = readRealm({})

/** Reads a stored realm. No price rule trusts the record itself: whatever it holds, there is a price. */
export function normalizeRealm(value: unknown): RealmConditions {
  return readRealm(isRecord(value) ? value : {})
}

export function seasonName(season: number): string {
  return seasonNames[season] ?? seasonNames[1]
}

/** The realm's troubles as whoever sets them reads them, with the names of their levels 0, 1 and 2. */
export const realmTroubles = [
  { label: 'Shortage', field: 'shortage', levels: ['None', 'Tight', 'Severe'] },
  { label: 'War', field: 'war', levels: ['Peace', 'Unrest', 'Open war'] },
  { label: 'Plague', field: 'plague', levels: ['Clear', 'Sickness', 'Plague'] },
  { label: 'Roads', field: 'roads', levels: ['Shut', 'Open', 'Busy'] },
  { label: 'Scarcity', field: 'scarcity', levels: ['Flat', 'Standard', 'Severe'] },
] as const

/** The level that a value between two of them counts as. */
export function troubleLevel(value: number): 0 | 1 | 2 {
  if (value < 0.5) return 0
  return value > 1.5 ? 2 : 1
}
