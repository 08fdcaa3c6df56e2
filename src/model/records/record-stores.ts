/** The parts of a campaign whose records are stored one by one. */
export const recordStores = ['purses', 'holdings', 'shops', 'stock', 'ledger'] as const

export type RecordStore = (typeof recordStores)[number]
