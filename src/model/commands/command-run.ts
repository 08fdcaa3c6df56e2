import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { ApplyOptions } from './apply-options.ts'

/** One command on its way through the engine: what every step of it may know. */
export interface CommandRun {
  readonly command: { readonly id: string; readonly kind: string }
  readonly actor: Actor
  readonly options: ApplyOptions
  /** The one time that everything of this command is written with. */
  readonly now: number
  /** The campaign as it was before this command. */
  readonly before: CampaignTable
}

/** What follows from a command, told by the campaign before and after it. Gives back the very table when nothing does. */
export type ClosingStep = (after: CampaignTable, run: CommandRun) => CampaignTable
