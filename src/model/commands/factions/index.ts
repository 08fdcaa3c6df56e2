import { favorDecision, favorEntry, favorPurchase, favorRequest, favorWithdraw } from './favors.ts'
import { factionDelete, factionSave, factionVisibility } from './save-faction.ts'
import { factionFavorGrant, factionRenown } from './standing.ts'

/** Who has a say in the campaign, what they think of the party, and what they do for those whom they owe. */
export const factionCommands = [
  factionSave,
  factionVisibility,
  factionDelete,
  factionRenown,
  factionFavorGrant,
  favorEntry,
  favorRequest,
  favorWithdraw,
  favorDecision,
  favorPurchase,
] as const
