import type { CommandInput } from '../../engine/vocabulary.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Chance } from './chance.ts'

export type CommandKind = CommandInput['kind']

/** What isn't there in some campaign is missing in the command, too. */
type Partly<T> = T extends readonly (infer One)[]
  ? readonly Partly<One | undefined>[]
  : T extends object
    ? { [Field in keyof T]?: Partly<T[Field]> }
    : T

type Attempts = {
  [Each in CommandKind]: { kind: Each } & Partly<Omit<Extract<CommandInput, { kind: Each }>, 'id' | 'kind'>>
}

export type Attempt<Made extends CommandKind = CommandKind> = Attempts[Made]

/** Makes one command, without its id, that somebody might send in this campaign; it may as well be refused. */
export interface CommandMaker<Made extends CommandKind = CommandKind> {
  (table: CampaignTable, chance: Chance): Attempt<Made>
  /** Nobody else does this. */
  isPlayersAlone?: true
}

/** The kinds that these makers make. One that might make anything says nothing. */
export type MadeBy<Maker extends CommandMaker> = Maker extends CommandMaker
  ? CommandKind extends ReturnType<Maker>['kind']
    ? never
    : ReturnType<Maker>['kind']
  : never

export function byPlayersAlone<Maker extends CommandMaker>(maker: Maker): Maker & { isPlayersAlone: true } {
  return Object.assign(maker, { isPlayersAlone: true } as const)
}
