import type { Holding } from '../../records/items/holding.ts'

/**
 * The charges of a lot that is split off another. The lot's count belongs to the unit in use: it goes along only when
 * everything goes.
 */
export function usesForNewLot(source: Pick<Holding, 'uses'>, unitsLeftInSource: number): Holding['uses'] {
  if (!source.uses || unitsLeftInSource <= 0) return source.uses
  return { ...source.uses, current: source.uses.max }
}
