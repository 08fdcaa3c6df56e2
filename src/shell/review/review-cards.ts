import { type ComponentType, createContext } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ReviewKind, ReviewOutcome, ReviewRequest } from '#model/rules/review/review-request.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import type { DenyReasons } from './use-deny-reasons.ts'

/** The DM's answer, which may wait for a room. */
export interface ReviewDecision extends Partial<CommandOutcome> {
  outcome: ReviewOutcome
  /** It is heard already: a message says it, or the focus goes to it. */
  isTold?: boolean
}

export const reviewOutcomeLabels: Readonly<Record<ReviewOutcome, string>> = {
  approved: 'Approved',
  denied: 'Denied',
  cancelled: 'Cancelled',
  withdrawn: 'Withdrawn by the player',
  resolved: 'Done',
}

/** What every card of a request gets. */
export interface ReviewCardProps {
  /** The campaign, as it is now: what was asked for may be gone from it. */
  table: CampaignTable
  row: ReviewRequest
  decided: ReviewDecision | undefined
  onDecided: (decision: ReviewDecision) => void
  savedReasons: DenyReasons
}

/** The card of each kind of request, on which the DM decides it. */
export type ReviewCards = Record<ReviewKind, ComponentType<ReviewCardProps>>

/** The key of the request that comes next in a list: the one with the focus, else the first that waits. */
export const InHandContext = createContext<string | undefined>(undefined)

/** The application hands down what shows any request on its card, so that every list has the same ones. */
export const ReviewCardContext = createContext<ComponentType<ReviewCardProps> | undefined>(undefined)
