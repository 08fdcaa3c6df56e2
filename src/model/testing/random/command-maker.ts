import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Chance } from './chance.ts'

/** Makes one command, without its id, that somebody might send in this campaign; it may as well be refused. */
export interface CommandMaker {
  (table: CampaignTable, chance: Chance): { kind: string; [field: string]: unknown }
  /** Nobody else does this. */
  isForPlayers?: true
}

export function forPlayers(maker: CommandMaker): CommandMaker {
  return Object.assign(maker, { isForPlayers: true } as const)
}
