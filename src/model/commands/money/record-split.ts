/*
 * Holds what commands that split coins share: the record kept with the event, the search for an
 * earlier equal split, the turn for the next leftover, and the note that tells of it. The search
 * ignores the order of the recipients and skips the record with the command's own id.
 */
import { findById } from '../../base/index-of-id.ts'
import { cutText, joinNames } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { SplitRecord } from '../../records/journal/coin-split.ts'
import { publicName } from '../../rules/party/public-name.ts'
import type { SplitPlan } from '../../rules/splits/plan-coin-split.ts'
import { splitLeftoverText } from '../../rules/splits/split-text.ts'
import type { CommandContext } from '../command-context.ts'

/** The split as its event keeps it. */
export function splitRecord(commandId: string, plan: SplitPlan & { sourceId: string }): SplitRecord {
  const { sourceId, copper: amount, share, n, remainder, remainderTo, rule, recipientIds } = plan
  // The recipients are copied, so the record doesn't share its array with the plan.
  return {
    id: commandId,
    sourceId,
    copper: amount,
    share,
    n,
    remainder,
    remainderTo,
    rule,
    recipientIds: [...recipientIds],
  }
}

/** The latest split of as much among the same. */
export const sameSplit = (
  { journal: { events } }: CampaignTable,
  { id, ...sent }: Pick<SplitRecord, 'id' | 'sourceId' | 'copper'> & { recipientIds: readonly string[] },
) =>
  events.findLast(
    ({ split }) =>
      split &&
      split.id !== id &&
      split.sourceId === sent.sourceId &&
      split.copper === sent.copper &&
      split.recipientIds.length === sent.recipientIds.length &&
      split.recipientIds.every((purseId) => sent.recipientIds.includes(purseId)),
  )

/** Keeps whose turn it is for the next leftover; a section without settings isn't kept. */
export function keepRotation({ draft }: CommandContext, lastPurseId: string | null): void {
  // Null means that this split doesn't move the turn, so an earlier rotation stays as it was.
  if (lastPurseId !== null) draft.journal.coinSplit = { ...draft.journal.coinSplit, rotation: { lastPurseId } }
  if (Object.keys(draft.journal.coinSplit ?? {}).length === 0) delete draft.journal.coinSplit
}

/** Tells the party, or only the DM when one of the DM's characters took part. */
export function writeSplitNote(context: CommandContext, plan: SplitPlan, sourceId: string, beginning: string): void {
  // Names come from the state before the command, and an id without a purse there still gets a
  // readable text.
  const nameOf = (purseId: string) => {
    const purse = findById(context.before.purses, purseId)
    return purse ? publicName(context.before, purse) : 'a removed purse'
  }
  const leftover = splitLeftoverText(plan, nameOf)
  const to = plan.n === 1 ? 'to' : 'each to'
  const told = (names: string) => [`${beginning} ${to} ${names}.`, leftover].filter(Boolean).join(' ')
  const text = told(joinNames(plan.recipientIds.map(nameOf)))
  // A note about the DM's character is filed under the first such recipient, any other under the
  // purse that paid.
  const npcId = plan.npc ? plan.recipientIds.find((purseId) => context.isNpc(purseId)) : undefined
  // A note holds at most 500 characters. If the names make it longer, their number takes their
  // place, and only then is the text cut.
  context.writeNote({
    to: plan.npc ? 'dm' : 'party',
    purseId: npcId ?? sourceId,
    text: text.length <= 500 ? text : cutText(told(`${plan.n} characters`), 500),
  })
}
