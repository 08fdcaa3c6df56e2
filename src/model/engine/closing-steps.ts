import type { CommandRun } from '../commands/command-run.ts'
import type { CampaignTable } from '../records/campaign-table.ts'

/**
 * What follows from a command whatever its kind was, told by comparing the campaign before and after. A step gives back
 * the very table when nothing follows.
 */
export type ClosingStep = (after: CampaignTable, run: CommandRun) => CampaignTable

export const closingSteps: readonly ClosingStep[] = []
