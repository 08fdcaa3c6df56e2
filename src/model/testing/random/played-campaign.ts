/*
 * Plays 400 rounds of made-up commands on the random campaign, each on the table that the rounds
 * before it left behind. The makers take turns by round number, and a refused command leaves the
 * table as it was.
 */
import { Refusal } from '../../base/refusal.ts'
import { inIdOrder } from '../../checks/in-id-order.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { dm } from '../campaign.ts'
import { unchecked } from '../unchecked.ts'
import { Chance } from './chance.ts'
import { randomCampaign } from './random-campaign.ts'
import { randomCommands } from './random-commands.ts'

/** A campaign in which much has happened. */
export function playedCampaign(): CampaignTable {
  const chance = new Chance(7)
  let table = inIdOrder(randomCampaign())
  for (let round = 0; round < 400; round += 1) {
    try {
      const command = randomCommands[round % randomCommands.length]?.(table, chance)
      // Pictures come with their bytes, which these don't have.
      if (command?.kind === 'map-render') continue
      // Round 12 makes the id "r12", so no two commands share one.
      table = applyCommand(table, dm, unchecked({ ...command, id: `r${round}` }), { source: 'local' })
    } catch (error) {
      // A random command may well be refused; anything else thrown ends the run.
      if (!(error instanceof Refusal)) throw error
    }
  }
  return table
}
