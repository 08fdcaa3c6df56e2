/** Where the party's money comes from, as the DM reads it. */
export const faucetLabels = {
  encounter: 'Encounter loot',
  sales: 'Sales and trade',
  income: 'Property, ship and other income',
  quests: 'Quest rewards',
  loans: 'Loans received',
  grants: 'DM grants',
  'from-others': 'From people outside the party',
} as const

/** Where it goes. */
export const sinkLabels = {
  purchases: 'Purchases',
  upkeep: 'Upkeep, wages and rent',
  services: 'Services and fees',
  travel: 'Travel and provisions',
  repayments: 'Loan repayments',
  deductions: 'DM deductions and recorded payments',
  'to-others': 'To people outside the party',
} as const

export type Faucet = keyof typeof faucetLabels
export type Sink = keyof typeof sinkLabels
/** `transfer` only moves money within the party. */
export type Bucket = Faucet | Sink | 'transfer' | 'unclassified'

export interface Placement {
  bucket: Bucket
  /** Why an entry couldn't be placed. */
  reason: string | undefined
}

const unclassified = (reason: string): Placement => Object.freeze({ bucket: 'unclassified', reason })

export const unplaced = {
  agreementGone: unclassified('A finance entry whose agreement is no longer recorded'),
  unknownKind: unclassified('An entry of a kind this view does not know'),
  noKind: unclassified('An older entry recorded without a kind'),
  halfTransfer: unclassified('A transfer whose other side is not on the ledger'),
  reversalAlone: unclassified('A reversal of an entry that is not loaded'),
}

export const isFaucet = (bucket: Bucket): bucket is Faucet => bucket in faucetLabels
export const isSink = (bucket: Bucket): bucket is Sink => bucket in sinkLabels

const placements = new Map<Bucket, Placement>()

/** The same one for all lines of a kind. */
export function placedIn(bucket: Bucket): Placement {
  const known = placements.get(bucket) ?? Object.freeze({ bucket, reason: undefined })
  placements.set(bucket, known)
  return known
}
