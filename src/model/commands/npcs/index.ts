import { npcBarterClearWait, npcBarterDecide, npcBarterResolve } from './barter-decisions.ts'
import { npcBarterOffer } from './barter-offer.ts'
import { npcBarterNpc, npcBarterRules } from './barter-settings.ts'
import { npcImport } from './npc-import.ts'
import {
  companionFundsVisibility,
  npcCreate,
  npcFunds,
  npcItem,
  npcMessage,
  npcMessageHeard,
  npcRemoveItem,
  npcSave,
} from './npcs.ts'
import { tradeDecision, tradeOffer } from './trades.ts'

/** The world's people, and the trade that people do with each other. */
export const npcCommands = [
  npcImport,
  npcCreate,
  npcSave,
  npcFunds,
  npcItem,
  npcRemoveItem,
  npcMessage,
  npcMessageHeard,
  companionFundsVisibility,
  tradeOffer,
  tradeDecision,
  npcBarterRules,
  npcBarterNpc,
  npcBarterOffer,
  npcBarterDecide,
  npcBarterResolve,
  npcBarterClearWait,
] as const
