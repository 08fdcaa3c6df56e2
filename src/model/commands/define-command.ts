import { z } from '../base/schema.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { id } from '../records/fields.ts'
import type { TakenLot } from '../rules/items/like-lots.ts'
import type { ReviewKind } from '../rules/review/review-request.ts'
import type { CommandContext } from './command-context.ts'
import type { ClosingStep } from './command-run.ts'
import type { SoughtLines } from './money/recorded-lines.ts'
import { seenAlike, type TermsOf } from './terms.ts'

/** What a handler returns when the campaign already is as the command wants it: the table comes back as it was. */
export const nothingChanged = Symbol('nothing changed')

/** What is left of a command: an event or a line of the ledger. */
export interface Done {
  id: string
  at: number
}

/** What the rest of the program has to know of some commands. Most need none of it. */
export interface CommandTraits {
  /** Players may send it, too; `run` says who of them. Without it, they are refused before that. */
  forPlayers?: true
  /** What players hear then, where it can say more than usual. */
  onlyDm?: string
  /** May go in a batch, all or none: a turn of the clock or of the finances, and what moves along with it. */
  batchable?: true
  /** One hears coins once it is done, or once such a command is. */
  ringsCoins?: true | ((command: object) => boolean)
  /** The sentence that refuses it on a player's own device: the campaign there is a copy, and the DM's would differ. */
  playerLinkRefusal?: string
  /**
   * In a shared room it needs no turn, and goes there at once instead of waiting for the end of one; with `players`, only
   * if one of them sends it. That is what they do on a map, which tells at once where it failed: it never waits for a line.
   */
  anyTurn?: true | 'players'
  /**
   * By turns, it counts at once where the DM does it, as on a map, where everybody looks on; with all that waited for the end
   * of the turn before it. The turn goes on after that. A player may still take back what else the turn brought.
   */
  countsAtOnce?: true
  /** Players also send it for a character that the DM has hidden. */
  forHidden?: true
  /**
   * In a shared room it goes there at once and by itself, after all that waits on the device. The sentence refuses it while
   * something still does.
   */
  goesAlone?: string | ((command: object) => string | undefined)
  /** Without a connection it is refused instead of waiting: it is made anew from what the room has by then. */
  needsConnection?: true
  /**
   * Evenings and days follow each other, and end what was recorded until then. So it counts as done after all that the
   * campaign holds, even if it waited for a connection while others went on playing.
   */
  comesLast?: true
  /** Whether it counts what ended sessions tell: a server reads those before it holds up the room for the command. */
  readsArchives?: (command: object) => boolean
  /** The movements that it looks for in ended sessions: a server reads those before, as well. */
  findsLines?: (command: object, table: CampaignTable) => SoughtLines
  /** Players see as much of `alike` as the DM, and send it along, too: the DM may do it for them at the same moment. */
  alikeForPlayers?: true
  /** The DM sees what comes of it while the disk still writes it. Not for what a form holds: it would seem somebody else's. */
  showsAhead?: true
  /**
   * The field with the record as it is to be, beside `before`; true where its parts are fields of the command. Where others
   * changed something else in the record meanwhile, both count: the DM writes on one device and plays on another.
   */
  saves?: string | true
  /** The kind of request in the review queue that the DM decides on with it: the same answer on two devices is one. */
  answers?: ReviewKind
  /** What follows from this command alone, after the steps that close every command. */
  closingStep?: ClosingStep
}

/** A command that leaves to others what they changed, too. */
interface Yielding<Fields = unknown> {
  command: Fields
  /** What they changed, for whoever sent it. */
  told: string
  /** What that person had entered there. */
  left: string
}

/** What can be said of a command beside what it does. */
interface CommandParts<Command> extends CommandTraits {
  /** What it does, for somebody who finds it unsent or refused: a line that needs no campaign to be understood. */
  describe(command: Command): string
  /** What was entered with it, to be entered again where a room refuses it. Without this, it is the texts in it. */
  written?(command: Command): string[]
  /**
   * Makes it one with an earlier one that the room was never sent, of the last that wait. The earlier one's id stays.
   * Undefined where it has to wait by itself. Commands of other kinds that have this may lie between.
   */
  joined?(waiting: readonly Command[], command: Command): Command | undefined
  /**
   * What the room gets instead of one that waited, where it refuses that for what others changed meanwhile. Undefined where
   * nothing but all of it can be taken back.
   */
  yielding?(command: Command, fault: string): Yielding<Command> | undefined
  /** The goods of which it takes some: of a lot and those like it, as `like-lots.ts` says. */
  takes?(command: Command, table: CampaignTable): readonly TakenLot[]
  /** The latest that was done just like it, by others: what the DM's window shows of that goes along as `seenAlike`. */
  alike?(table: CampaignTable, command: Command): Done | undefined
  /** The record that it changes, as the DM's window shows it: it goes along as `seenRecord`. */
  shown?(table: CampaignTable, command: Command): object | undefined
}

/** One user action: its name, the fields it carries, and what it does. */
export interface CommandDefinition<
  Kind extends string = string,
  Fields extends z.ZodObject = z.ZodObject,
> extends CommandParts<z.output<Fields>> {
  kind: Kind
  schema: Fields
  /** What its user saw and decided on: `terms.ts`. */
  terms?: TermsOf<z.output<Fields>, never>
  /** Changes the draft in the context, or refuses with a sentence and leaves no trace. What it came to is for `terms`. */
  run(context: CommandContext, command: z.output<Fields>): unknown
}

/** Whether a seat of a shared room may do this on any turn. */
export function isForAnyTurn(definition: CommandDefinition | undefined, { role }: Pick<Actor, 'role'>): boolean {
  const anyTurn = definition?.anyTurn
  return anyTurn === true || (anyTurn === 'players' && role === 'player')
}

/** Whether the others see it before the turn ends in which this seat does it. */
export const countsAtOnce = (definition: CommandDefinition | undefined, { role }: Pick<Actor, 'role'>): boolean =>
  role === 'dm' && definition?.countsAtOnce === true

/** Why a command waits for those that were done before it; undefined where it may go along with others. */
export function goesAlone(definition: CommandDefinition | undefined, command: object): string | undefined {
  const alone = definition?.goesAlone
  return typeof alone === 'function' ? alone(command) : alone
}

/** A command as it is sent, by its own fields. */
export type Sent<
  Kind extends string,
  Shape extends z.core.$ZodLooseShape,
  Config extends z.core.$ZodObjectConfig,
> = z.output<z.ZodObject<Shape, Config>> & { id: string; kind: Kind }

/** What whoever defines a command says of it; its own fields tell the types of all else. */
export interface WrittenCommand<
  Kind extends string,
  Shape extends z.core.$ZodLooseShape,
  Config extends z.core.$ZodObjectConfig,
  Outcome = unknown,
> extends CommandParts<NoInfer<Sent<Kind, Shape, Config>>> {
  kind: Kind
  schema: z.ZodObject<Shape, Config>
  terms?: TermsOf<NoInfer<Sent<Kind, Shape, Config>>, NoInfer<Outcome>>
}

/**
 * Defines a command by its own fields; `id` and `kind` are added here, and `seenAlike` where it has `alike`. Use
 * `z.strictObject` where unknown fields must be refused and `z.object` where they are dropped.
 */
export function defineCommand<
  const Kind extends string,
  Shape extends z.core.$ZodLooseShape,
  Config extends z.core.$ZodObjectConfig,
  Outcome = void,
>(
  command: WrittenCommand<Kind, Shape, Config, Outcome> & {
    run(context: CommandContext, command: Sent<Kind, Shape, Config>): Outcome | typeof nothingChanged
  },
) {
  const schema = command.schema.extend({ id, kind: z.literal(command.kind) })
  const sent = command.alike ? schema.extend({ seenAlike }) : schema
  return { ...command, schema: sent } as CommandDefinition<Kind, typeof schema>
}
