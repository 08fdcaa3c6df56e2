import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { ApplyOptions } from './apply-options.ts'

/** One command on its way through the engine: what every step of it may know. */
export interface CommandRun {
  readonly command: { readonly id: string; readonly kind: string }
  readonly actor: Actor
  readonly options: ApplyOptions
  /** The one time that everything of this command is written with: when it was done, even if it had no connection then. */
  readonly now: number
  /**
   * When it came to where the campaign is. It counts for what others had a part in meanwhile: a vote that goes by the
   * clock, and the messages and quests that they have read up to a certain time, or what came late would never be new.
   */
  readonly arrivedAt: number
  /** The campaign as it was before this command. */
  readonly before: CampaignTable
  /** How many events it has written about whom: `writeEvent` numbers them. */
  readonly written: Map<string, number>
}

/** What follows from a command, told by the campaign before and after it. Gives back the very table when nothing does. */
export type ClosingStep = (after: CampaignTable, run: CommandRun) => CampaignTable
