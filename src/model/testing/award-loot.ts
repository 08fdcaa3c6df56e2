/*
 * Runs a single loot row through awardEncounter as the dungeon master and hands back the resulting
 * table.
 */
import { awardEncounter } from '../engine/award-encounter.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { type EncounterLoot, newLootRow } from '../records/encounters/encounter-loot.ts'
import { newEncounter } from '../records/encounters/encounter.ts'
import { dm } from './campaign.ts'

/** Ana gets one thing that the goblins left behind; its line is `r-item-0`. */
export function awardLoot(table: CampaignTable, fields: Partial<EncounterLoot>): CampaignTable {
  // The given fields come last, so they can replace even the receiving purse.
  const loot = [{ ...newLootRow('loot'), purseId: 'ana', ...fields }]
  const body = { ...newEncounter(), name: 'Goblins', loot }
  const kept = { id: 'local-a', status: 'review', revision: 1, award: null, body } as const
  // The revision must agree with the one in kept.
  return awardEncounter(table, dm, kept, { revision: 1, receiptId: 'r' }).table
}
