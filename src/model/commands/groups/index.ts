import { partyGroupAssign, partyGroupEdit } from './arrange-groups.ts'
import { partyGroupRequest, partyGroupRequestReview, partyGroupRequestWithdraw } from './group-requests.ts'
import { partyMerge } from './party-merge.ts'
import { partySplit } from './party-split.ts'
import { zoneRequest, zoneRequestResolve, zoneRequestWithdraw, zoneVote } from './zone-requests.ts'

/** The party splits into groups, each with its own place, and comes together again. */
export const groupCommands = [
  partySplit,
  partyGroupEdit,
  partyGroupAssign,
  partyMerge,
  partyGroupRequest,
  partyGroupRequestWithdraw,
  partyGroupRequestReview,
  zoneRequest,
  zoneRequestWithdraw,
  zoneVote,
  zoneRequestResolve,
] as const
