import { firstOfEach, listIn, textOf, timeOf } from './stored-list.ts'

/** Something bought from the market on a player's own device; the DM's device takes it off the market's stock. */
export interface SaleRecord {
  id: string
  at: number
  listingId: string
  purseId: string
  quantity: number
}

export function readSaleRecords(stored: unknown): SaleRecord[] {
  const sales = listIn(stored, 'sales').map((entry) => ({
    id: textOf(entry['id']),
    at: timeOf(entry['at']),
    listingId: textOf(entry['listingId']),
    purseId: textOf(entry['purseId']),
    quantity: Math.floor(Number(entry['quantity'])),
  }))
  const readable = sales.filter(
    ({ id, listingId, purseId, quantity }) => id && listingId && purseId && Number.isFinite(quantity) && quantity >= 1,
  )
  return firstOfEach(readable, 'id')
}
