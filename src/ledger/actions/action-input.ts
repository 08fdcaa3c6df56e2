import type { Command } from '#model/engine/vocabulary.ts'

/** What a screen gives for a command; its action adds the rest. */
export type CommandFields<Kind extends Command['kind']> = Omit<Extract<Command, { kind: Kind }>, 'id' | 'kind'>

export interface OnceOptions {
  /** The same id counts once, however often the button is pressed. */
  commandId?: string
}
