import { isCount } from '../base/as-seen.ts'
import { createDraft, current, finishDraft, isDraft } from '../base/draft.ts'
import { deepFreeze } from '../base/frozen.ts'
import { findById } from '../base/index-of-id.ts'
import { isRecord } from '../base/is-record.ts'
import { mergeUnlessClashing } from '../base/merge-changes.ts'
import { parseOrRefuse, Refusal, refuse } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import { sameParts } from '../base/same-parts.ts'
import { assertCampaign } from '../checks/assert-campaign.ts'
import { inIdOrder } from '../checks/in-id-order.ts'
import type { ApplyOptions } from '../commands/apply-options.ts'
import { CommandContext } from '../commands/command-context.ts'
import type { CommandRun } from '../commands/command-run.ts'
import { type CommandDefinition, type CommandTraits, nothingChanged } from '../commands/define-command.ts'
import { assertNotDone, type Terms, termsFault } from '../commands/terms.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable, TableDraft } from '../records/campaign-table.ts'
import { readJournal } from '../records/journal/journal.ts'
import { gatherLikeLots } from '../rules/items/like-lots.ts'
import { seatOf } from '../view/seat-of.ts'
import { closingSteps } from './steps/closing-steps.ts'
import { withoutUnseenIds } from './unseen-ids.ts'
import { type Command, type CommandInput, commandDefinition, unknownAction } from './vocabulary.ts'

/**
 * The one place where a campaign changes: applies a command and gives back the new table, or refuses with the sentence
 * for the user. The given table is never touched, and whatever the command leaves alone is the same object in both.
 */
export function applyCommand(
  table: CampaignTable,
  actor: Actor,
  input: CommandInput,
  options: ApplyOptions = {},
): CampaignTable {
  const definition = commandDefinition(input) ?? refuse(unknownAction)
  try {
    return runCommand(table, actor, definition, input, options)
  } catch (error) {
    // Only a room answers devices that lack what is hidden.
    if (!(error instanceof Refusal) || actor.role === 'dm' || options.source !== 'server') throw error
    const command = parseOrRefuse(definition.schema, input) as Command
    const seen = withoutUnseenIds(table, actor, command)
    if (seen === command) throw error
    return runCommand(table, actor, definition, seen, options)
  }
}

/** The same for a command that only the server gives, so that it is part of no vocabulary. */
export function runCommand(
  table: CampaignTable,
  actor: Actor,
  definition: CommandDefinition,
  input: unknown,
  options: ApplyOptions = {},
): CampaignTable {
  const command = parseOrRefuse(definition.schema, input) as Command
  const before = inIdOrder(withReadJournal(table))
  const run: CommandRun = {
    command,
    actor: definition.forHidden ? actor : seatOf(before, actor),
    options,
    ...timesOf(before, definition, options),
    before,
    written: new Map(),
  }

  const gathered = definition.takes ? gatherLikeLots(before, definition.takes(command, before)) : before
  const draft = createDraft(gathered) as TableDraft
  const context = new CommandContext({ ...run, before: gathered }, draft)
  // Whatever else it is refused for could tell a player what there is.
  if (!definition.forPlayers) context.assertDm(definition.onlyDm)
  const found: unknown = definition.run(context, command)
  if (found === nothingChanged) return before
  // It may be a part of the draft, which nobody can read any more once that is finished.
  const outcome = isDraft(found) ? current(found) : found
  assertNotDone(definition.alike?.(gathered, command), command, run)
  const terms = termsOf(definition, context, command, outcome)
  const fault = termsFault(terms)
  if (fault) {
    // The DM did the same on another device, as while this one had no line: it stands, and is told.
    const mayBeDone = actor.role === 'dm' && (definition.saves || run.now < run.arrivedAt)
    if (mayBeDone && sameParts(finishDraft(draft), gathered, isTold)) return before
    const merged = withOthersChanges(definition, command, terms) ?? refuse(fault)
    return runCommand(table, actor, { ...definition, saves: undefined }, merged, options)
  }
  placeNotes(draft, gathered, run)
  let after = finishDraft(draft) as CampaignTable
  for (const step of closingSteps) after = step(after, run)
  if (definition.closingStep) after = definition.closingStep(after, run)

  // What a command wrote is read as strictly as what is stored: a section that fails later would lock the campaign.
  after = inIdOrder(withReadJournal(after), before)
  // The DM's copy lacks nothing: what waits there for days has to hold in the room, too.
  const relaxed = options.preview && actor.role === 'player'
  assertCampaign(after, { relaxed, before, groupsLater: options.emptiedGroups !== undefined })
  return after
}

function termsOf({ terms }: CommandDefinition, context: CommandContext, command: Command, outcome: unknown): Terms {
  if (typeof terms === 'string') return { [terms]: [outcome, 'before' in command && command.before] }
  return terms?.(context.before, command, outcome as never, context) ?? {}
}

/** The command with what others changed elsewhere in the record that it saves; nothing where they changed the same. */
function withOthersChanges({ saves }: CommandDefinition, command: Command, terms: Terms): object | undefined {
  if (!saves) return undefined
  const [[now, seen] = []] = Object.values(terms)
  const sent: unknown = saves === true ? command : Reflect.get(command, saves)
  if (!isRecord(seen) || !isRecord(sent) || !isRecord(now)) return undefined
  const merged = mergeUnlessClashing(seen, sent, now)
  const seenAs = 'before' in command ? 'before' : 'seenRecord'
  return merged && { ...command, ...(saves === true ? merged : { [saves]: merged }), [seenAs]: now }
}

/** New notes come after all that the campaign has, though the command waited on its device, or a clock was set back. */
function placeNotes(draft: TableDraft, { notes }: CampaignTable, { now, arrivedAt }: CommandRun): void {
  const latest = latestNote(notes)
  const at = latest > arrivedAt ? latest + 1 : arrivedAt
  if (now >= at) return
  // It may have taken others back: new ones stand at the end.
  const lastKnown = draft.notes.findLastIndex(({ id }) => findById(notes, id))
  for (const note of draft.notes.slice(lastKnown + 1)) Object.assign(note, { at, writtenAt: now })
}

const latestNote = remembered((notes: CampaignTable['notes']) => notes.reduce((last, { at }) => Math.max(last, at), 0))

/** What only tells of a change: its news, and its count and time. */
const isTold = (name: string, value: unknown) => name === 'events' || name === 'news' || isCount(name, value)

/** When a command was done, and when it arrived. */
function timesOf(
  { journal, ledger }: CampaignTable,
  { comesLast }: CommandTraits,
  { arrivedAt = Date.now(), doneAt = arrivedAt }: ApplyOptions,
): Pick<CommandRun, 'now' | 'arrivedAt'> {
  if (doneAt >= arrivedAt) return { now: arrivedAt, arrivedAt }
  const held = comesLast
    ? [
        ...journal.sessions.map(({ startedAt, endedAt = startedAt }) => endedAt),
        ...[...ledger, ...journal.events].map(({ at }) => at),
      ]
    : []
  const now = held.reduce((latest, at) => Math.max(latest, at), doneAt)
  return { now: Math.min(arrivedAt, now), arrivedAt }
}

/** The table with its journal's defaults in place; a journal that doesn't read refuses the command. */
function withReadJournal(table: CampaignTable): CampaignTable {
  // Frozen first: readers remember what they read only of records that can't change.
  const journal = readJournal(deepFreeze(table).journal)
  return journal === table.journal ? table : deepFreeze({ ...table, journal })
}
