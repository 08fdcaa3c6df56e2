/*
 * Joins the command lists of all the domains into one tuple, from which both the static types and
 * a runtime map by kind are drawn. The map is built once, as the module loads, so a kind that
 * stands in two lists stops the import with an error. Validation takes two steps: the raw value's
 * kind picks a definition, and that definition's own schema then judges the whole value.
 */
import { z } from '../base/schema.ts'
import { characterCommands } from '../commands/characters/index.ts'
import type { CommandDefinition } from '../commands/define-command.ts'
import { estateCommands } from '../commands/estates/index.ts'
import { factionCommands } from '../commands/factions/index.ts'
import { financeCommands } from '../commands/finance/index.ts'
import { fleetCommands } from '../commands/fleet/index.ts'
import { groupCommands } from '../commands/groups/index.ts'
import { itemCommands } from '../commands/items/index.ts'
import { journalCommands } from '../commands/journal/index.ts'
import { libraryCommands } from '../commands/library/index.ts'
import { mapCommands } from '../commands/maps/index.ts'
import { moneyCommands } from '../commands/money/index.ts'
import { npcCommands } from '../commands/npcs/index.ts'
import { patchCommands } from '../commands/patch/index.ts'
import { placeCommands } from '../commands/places/index.ts'
import { propertyCommands } from '../commands/properties/index.ts'
import { questCommands } from '../commands/quests/index.ts'
import { serviceCommands } from '../commands/services/index.ts'
import { shopCommands } from '../commands/shops/index.ts'
import { smithingCommands } from '../commands/smithing/index.ts'
import { tabletopCommands } from '../commands/tabletop/index.ts'
import { tradeCommands } from '../commands/trade/index.ts'
import { trainingCommands } from '../commands/training/index.ts'
import { travelCommands } from '../commands/travel/index.ts'
import { treasureCommands } from '../commands/treasure/index.ts'

/** Every command there is, domain by domain. */
const definitions = [
  ...moneyCommands,
  ...characterCommands,
  ...itemCommands,
  ...financeCommands,
  ...journalCommands,
  ...placeCommands,
  ...groupCommands,
  ...factionCommands,
  ...questCommands,
  ...npcCommands,
  ...serviceCommands,
  ...shopCommands,
  ...propertyCommands,
  ...estateCommands,
  ...fleetCommands,
  ...smithingCommands,
  ...libraryCommands,
  ...treasureCommands,
  ...mapCommands,
  ...tabletopCommands,
  ...tradeCommands,
  ...trainingCommands,
  ...travelCommands,
  ...patchCommands,
] as const

/**
 * A command as its schema gives it back after parsing. The tuple keeps each definition's own
 * schema type, so a definition added to a domain's list joins this union by itself.
 */
export type Command = z.output<(typeof definitions)[number]['schema']>

/**
 * A command as it may be written before parsing; it differs from `Command` wherever a schema fills
 * in or transforms a field.
 */
export type CommandInput = z.input<(typeof definitions)[number]['schema']>

/** Joins the definitions by their kind; two handlers for one kind would leave one of them silently unused. */
function byKind(commands: readonly CommandDefinition[]): ReadonlyMap<string, CommandDefinition> {
  const kinds = new Map<string, CommandDefinition>()
  for (const command of commands) {
    if (kinds.has(command.kind)) throw new Error(`The command "${command.kind}" is defined twice.`)
    kinds.set(command.kind, command)
  }
  return kinds
}

export const vocabulary = byKind(definitions)

/** What carries out a command, told by its kind alone. */
export function commandDefinition(command: unknown): CommandDefinition | undefined {
  // Runs before anything is validated, so null, a bare string or an object without a kind must end
  // as undefined instead of throwing.
  const kind = typeof command === 'object' && command !== null && 'kind' in command ? command.kind : undefined
  return typeof kind === 'string' ? vocabulary.get(kind) : undefined
}

export const unknownAction = 'This version of Coinreckoner doesn’t know that action. Reload the page and try again.'

/** The single validator of every command, by its kind. */
export const commandSchema: z.ZodType<Command> = z.unknown().transform((value, context) => {
  // Only the schema of the matching kind runs, so the issues concern that one command and not
  // every member of a union.
  const definition = commandDefinition(value)
  if (!definition) {
    context.addIssue({ code: 'custom', message: unknownAction })
    // The issue added above is what fails the parse; this return value merely satisfies the types.
    return z.NEVER
  }
  const result = definition.schema.safeParse(value)
  if (result.success) return result.data as Command
  // Each issue keeps its path, so a caller still learns which field failed, but its original code
  // gives way to `custom`.
  for (const issue of result.error.issues)
    context.addIssue({ code: 'custom', path: issue.path, message: issue.message })
  return z.NEVER
})
