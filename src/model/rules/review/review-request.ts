/** What the DM is asked for, by type, in the order in which types are shown. */
const typeLabels = {
  payments: 'Payments',
  loans: 'Loans',
  hires: 'Hires',
  downtime: 'Downtime',
  journeys: 'Journeys',
  services: 'Services',
  pool: 'Pool',
  training: 'Training',
  barter: 'Barter',
  messages: 'Messages',
  favors: 'Favors',
  groups: 'Group moves',
  moves: 'Token moves',
  property: 'Property',
  ships: 'Ships',
  imports: 'Imports',
} as const

export type ReviewType = keyof typeof typeLabels

export const reviewTypes = Object.keys(typeLabels) as readonly ReviewType[]

export function reviewTypeLabel(type: ReviewType): string {
  return typeLabels[type]
}

/**
 * What players ask the DM for. The type check wants to know of each new kind: its rule, its card, what its asker is told,
 * and where its list ends.
 */
export type AskedKind =
  | 'payment'
  | 'loan'
  | 'service'
  | 'journey'
  | 'group'
  | 'move'
  | 'zone'
  | 'training'
  | 'pool'
  | 'hire'
  | 'job'
  | 'withdrawal'
  | 'boarding'
  | 'voyage'
  | 'barter'
  | 'trade'
  | 'message'
  | 'favor'

/** All that waits for the DM. */
export type ReviewKind =
  | AskedKind
  | 'held-letter'
  | 'days'
  | 'season'
  | 'schedule'
  | 'arrival'
  | 'imports'
  | UnaskedKind

/** What stands still, though nobody asked for anything. */
export type UnaskedKind = 'delivery' | 'order' | 'letter' | 'held-work' | 'held-voyage' | 'dues' | 'setup'

/** Something that waits for the DM, as every list of such things shows it. */
export interface ReviewRequest {
  /** The kind and the id: the same from one queue to the next. */
  key: string
  kind: ReviewKind
  type: ReviewType
  id: string
  who: string
  what: string
  /** What it was about, where `what` tells how things stand: that isn't so any more once it is done. */
  about?: string
  copper?: number
  /** Money leaves the purse, or arrives; absent where the amount moves none yet. */
  direction?: 'in' | 'out'
  purseId?: string
  /** What the purse would hold then; below 0 when it is short. */
  balanceAfter?: number
  at?: number
  /** How many things the row stands for. */
  count: number
  /** The property or ship that it is about. */
  propertyId?: string
  /** The DM began it, and needs not be told. */
  isOwn?: boolean
}

/** What became of a request. */
export type ReviewOutcome = 'approved' | 'denied' | 'cancelled' | 'withdrawn' | 'resolved'
