/*
 * Compares the campaign clock with the minute of an attempt.
 */
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { parseFinance } from '../../../records/finance/finance-state.ts'
import type { NpcBarterAttempt } from '../../../records/npcs/npc-barter-attempt.ts'
import { campaignMinute } from '../../finance/campaign-minute.ts'

/** Whether an NPC waits no longer for the answer to a counter-offer. */
export function isCounterOver({ journal }: CampaignTable, { minute }: Pick<NpcBarterAttempt, 'minute'>): boolean {
  const cooldownMinutes = journal.world?.npcBarter?.rules.cooldownMinutes ?? 0
  // Strictly later: with a cooldown of 60, an attempt of minute 100 still waits at 160 and is over
  // at 161.
  return cooldownMinutes > 0 && campaignMinute(parseFinance(journal.finance)) > minute + cooldownMinutes
}
