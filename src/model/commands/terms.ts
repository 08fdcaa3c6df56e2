import { isAsSeen } from '../base/as-seen.ts'
import { formatCopper } from '../base/money/money-text.ts'
import { refuseFor } from '../base/refusal.ts'
import type { z } from '../base/schema.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { id } from '../records/fields.ts'
import type { LedgerLine } from '../records/ledger/ledger-line.ts'
import { newestLines } from '../records/ledger/newest-lines.ts'
import type { CommandContext } from './command-context.ts'
import type { CommandRun } from './command-run.ts'
import type { Done } from './define-command.ts'

/*
 * What its user saw is a part of a command's definition: `terms` names what they decided on, as it is now and as they saw
 * it. The engine compares the two, and nobody else does.
 *
 * - Others buy, fight and write at the same moment. So a term is what was agreed and nothing beside it: of a deal, what and
 *   for how much, but not how much is left, what a purse holds or who wears the thing. Name the fields that count, or each
 *   new one becomes a term by itself. Who saves a record whole has decided on what they changed in it: `saves`.
 * - Terms come last: what a command refuses by itself says it better, and of what players don't see no term tells them.
 *   So `run` never asks whether something changed, only whether it can be done. Where dice fall in it, it has its terms
 *   asserted before: refused afterwards, they would fall twice. Figures on a map are moved from where they were seen, too.
 * - Each stands under the sentence that refuses once it is otherwise. `inCoins` adds what it costs by now.
 * - Devices send what was seen as it is, as its canonical JSON, or as a hash where that would be too long. `isAsSeen` takes
 *   all of them. What a device sends stays as it is: commands wait there for weeks, and older clients go on sending theirs.
 *   Where less counts than a hash tells, devices send a new one, and `or` gives what the former one was made of.
 * - Clients from before a term send nothing for it: then the definition leaves it out.
 *
 * `testing/random/everyday-acts.ts` does something everyday before each command of the random run: whatever is refused then
 * names too much here.
 */

/**
 * How a command names its terms. Who saves a record whole sends it along as `before`: there the sentence is enough, and
 * `run` gives back what it is held against.
 */
export type TermsOf<Command, Outcome> =
  | (Command extends { before?: unknown } ? string : never)
  | ((table: CampaignTable, command: Command, outcome: Outcome, context: CommandContext) => Terms | undefined)

/** Each thing that was decided on, by the sentence that refuses when it is otherwise by now. */
export type Terms = Readonly<Record<string, Term>>

export type Term = readonly [now: unknown, seen: unknown, more?: TermDetails]

interface TermDetails {
  /** What there is now, for whoever saw something else. */
  told?: string
  /** The same as older clients tell it, or whose copy lacks what is hidden. */
  or?: () => readonly unknown[]
}

/** A price, which the refusal tells, and what it is for. */
export function inCoins(now: number, seen: number | undefined, goodsNow?: unknown, goodsSeen?: unknown): Term {
  const isTold = seen !== undefined && seen !== now
  const told = isTold ? { told: `It is ${formatCopper(now)} by now, not ${formatCopper(seen)}.` } : {}
  return [[now, goodsNow], [seen, goodsSeen], told]
}

/** The latest entry of the ledger, say, that is so. It lies in the order of its ids, which tells nothing of time. */
export function latestOf<Entry extends Done>(
  entries: readonly Entry[],
  isSo: (entry: Entry) => boolean,
): Entry | undefined {
  let latest: Entry | undefined
  for (const entry of entries) if (entry.at >= (latest?.at ?? 0) && isSo(entry)) latest = entry
  return latest
}

/** The latest payment just like one, by another command. */
export function samePayment(
  { ledger }: CampaignTable,
  paid: Pick<LedgerLine, 'id' | 'purseId' | 'copper' | 'summary' | 'owedFor'>,
): Done | undefined {
  return latestOf(
    ledger,
    ({ id: lineId, purseId, copper, summary, owedFor }) =>
      lineId !== paid.id &&
      purseId === paid.purseId &&
      copper === paid.copper &&
      summary === paid.summary &&
      owedFor === paid.owedFor,
  )
}

/** The latest of the same that the user's window showed, for commands with `alike`; null where there was none. */
export const seenAlike = id.nullable().optional()

/** What a command asks for, which stays the same when it is sent again: its window may have seen by then what came of it. */
export function askedFor(command: object): object {
  const { seenAlike: _, seenRecord: _record, ...asked } = command as { seenAlike?: unknown; seenRecord?: unknown }
  return asked
}

/** Whoever has a line has heard of it by then, though players may see it otherwise. */
const recently = 3_600_000

/**
 * Two DMs who press for the same at once mean it once: whoever comes second decided on a table where it wasn't done yet.
 * Who has seen it means it again. The engine asserts this, before the command's own terms.
 */
export function assertNotDone(
  latest: Done | undefined,
  command: object,
  { actor, now, arrivedAt, before: { ledger } }: Pick<CommandRun, 'actor' | 'now' | 'arrivedAt' | 'before'>,
): void {
  const seen = 'seenAlike' in command ? command.seenAlike : undefined
  if (seen === undefined || !latest || latest.id === seen) return
  if (now - latest.at > recently) {
    // A device that had no line for hours lacks all that was done since. Of what is older, it holds the newest.
    const mayHaveNoLine = actor.role === 'dm' || now < arrivedAt
    if (!mayHaveNoLine || ledger.filter(({ at }) => at > latest.at).length >= newestLines) return
  }
  const told = 'Somebody else has just done the same. Look at it, and do it again if it is meant twice.'
  assertTerms({ [told]: [latest.id, seen] })
}

/** What was seen of a quote, as JSON tells it. Whoever sends something else agreed to nothing. */
export function readSeen<Part extends z.ZodType>(text: string, name: string, part: Part): z.output<Part> | undefined {
  try {
    return part.safeParse(Object(JSON.parse(text))[name]).data
  } catch {
    return undefined
  }
}

/** Refuses what was decided on something that is otherwise by now. */
export const assertTerms = (terms: Terms): void => refuseFor(termsFault(terms))

export function termsFault(terms: Terms): string | undefined {
  for (const [sentence, [now, seen, { told, or } = {}]] of Object.entries(terms)) {
    if (isAsSeen(now, seen) || or?.().some((then) => isAsSeen(then, seen))) continue
    return told ? `${sentence} ${told}` : sentence
  }
  return undefined
}
