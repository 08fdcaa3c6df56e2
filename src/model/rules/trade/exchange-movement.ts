import { derivedId } from '../../base/derived-id.ts'
import { coinsAfter } from '../../base/money/pay-coins.ts'
import { refuse } from '../../base/refusal.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

export const treasurySentence = 'An exchange needs its own non-party NPC treasury, separate from player funds.'

/** Whether a purse can be an exchange's: no player may ever spend from it. */
export function isTreasuryPurse(purse: Purse | undefined): purse is Purse {
  return purse?.kind === 'character' && purse.control === 'npc' && purse.nonParty === true
}

type Movement = Pick<LedgerLine, 'purseId' | 'copper' | 'summary' | 'at' | 'transactionType' | 'trade'>

/** Moves money of an exchange's trade in one purse and books it; what comes to nothing leaves no line. */
export function postExchangeMovement(draft: TableDraft, commandId: string, suffix: string, movement: Movement): void {
  const { purseId, copper } = movement
  const purse = draft.purses.find(({ id }) => id === purseId) ?? refuse('The exchange account is missing.')
  purse.coins = coinsAfter(purse.coins, copper, 'The exchange amount exceeds the supported copper limit.')
  if (copper !== 0) draft.ledger.push({ id: derivedId(commandId, suffix), shopId: null, ...movement })
}
