import { findById } from '#model/base/index-of-id.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { TradeSide } from '#model/records/npcs/barter-trade.ts'
import { toldHoldingJson } from '#model/rules/items/told-holding.ts'
import { readLot } from '#model/rules/npcs/barter/trade-side.ts'

export interface Laid {
  lot: Holding
  count: number
}

/** What one side lays on the table. */
export interface Tray {
  /**
   * By the lots' ids, in the order in which they were laid there: each as it was then. It may leave the inventory or
   * become another thing, and what was laid out is what is sent, or refused.
   */
  picked: ReadonlyMap<string, Laid>
  copper: number
}

export const emptyTray: Tray = { picked: new Map(), copper: 0 }

/** The tray with so many of a lot, as it is now. */
export function lay(tray: Tray, lot: Holding, count: number): Tray {
  const picked = new Map(tray.picked)
  if (count > 0) picked.set(lot.id, { lot, count })
  else picked.delete(lot.id)
  return { ...tray, picked }
}

/** What lies there that its owner no longer has. */
export function goneFromTray({ picked }: Tray, lots: readonly Holding[]): Holding[] {
  return [...picked.values()].flatMap(({ lot }) => (findById(lots, lot.id) ? [] : lot))
}

export function trayValue({ picked, copper }: Tray): number {
  return [...picked.values()].reduce((sum, { lot, count }) => sum + lot.unitCopper * count, copper)
}

/** The tray as it is sent. */
export function sideOfTray(purseId: string, { picked, copper }: Tray): TradeSide {
  const items = [...picked.values()].map(({ lot, count }) => ({
    holdingId: lot.id,
    quantity: count,
    before: toldHoldingJson(lot),
  }))
  return { purseId, copper, items }
}

/** What was sent, to be changed. */
export function trayOfSide({ copper, items }: TradeSide): Tray {
  const laid = items.flatMap(({ holdingId, quantity, before }) => {
    const lot = readLot(before)
    return lot ? [[holdingId, { lot, count: quantity }] as const] : []
  })
  return { copper, picked: new Map(laid) }
}
