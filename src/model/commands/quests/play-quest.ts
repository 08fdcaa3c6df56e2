/*
 * Carries out what the DM does with a quest in play: deciding who knows it, marking objectives,
 * adding to its chronicle and closing or reopening it. Each command opens the quest as a pair,
 * `stored` for what held before and `quest` for what is written, and compares the two to see whom
 * a change reaches. A change then goes into the chronicle and, where asked for, into private
 * messages, and `finishQuest` comes last to count the revision. Commands that would alter nothing
 * return `nothingChanged` before they write.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { allDistinct, id, trimmed } from '../../records/fields.ts'
import { objectiveStates, type Quest, questAudienceSchema, questStatuses } from '../../records/quests/quest.ts'
import { currentSessionStamp } from '../../rules/journal/current-session-stamp.ts'
import { isPlayerCharacter } from '../../rules/party/character-placement.ts'
import { questAudienceText } from '../../rules/quests/quest-audience-text.ts'
import { isQuestShared } from '../../rules/quests/quest-lists.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import {
  changedElsewhere,
  finishQuest,
  message,
  openQuest,
  questChange,
  questFields,
  type SeenQuest,
  sendQuestMessage,
  withdrawQuestMessages,
  words,
  writeLog,
} from './draft-quest.ts'
import { applyRenownRewards } from './quest-rewards.ts'

/** Decides who knows of a quest. */
export const questReveal = defineCommand({
  kind: 'quest-reveal',
  anyTurn: true,
  schema: z.strictObject({
    ...questFields,
    audience: questAudienceSchema,
    text: words,
    message,
  }),
  ...questChange(({ audience }) => audience),
  run(context, { audience, text, message: sends, ...key }) {
    const { stored, quest } = openQuest(context, key)
    const { before, now } = context
    // This applies only if the DM last saw another audience than the one now chosen. If the seen
    // audience was already the same, the command goes on and writes a further line, so its words
    // aren't lost.
    const isSame = (known: Quest) => sameCanonical(known.audience, audience)
    // The DM told them on another device already.
    if (key.seenRecord && !isSame(key.seenRecord) && isSame(stored)) return nothingChanged
    if (audience.kind === 'characters') {
      must(allDistinct(audience.purseIds), 'Each character can be listed once.')
      for (const purseId of audience.purseIds) {
        const purse = findById(before.purses, purseId)
        must(purse && isPlayerCharacter(before, purse), 'Choose player characters to tell about this quest.')
      }
    }
    // The audience must be set before messages are withdrawn: `withdrawQuestMessages` compares who
    // knew `stored` with who knows `quest`, and takes the notes only of those who dropped out.
    quest.audience = audience
    withdrawQuestMessages(context, stored, quest)
    const shared = isQuestShared(quest)
    if (shared) {
      const learned = `${isQuestShared(stored) ? 'More of the party' : 'The party'} learned of this quest.`
      // The first reveal counts. A quest that is hidden and shown again keeps its original time.
      quest.revealedAt ??= now
      writeLog(context, quest, {
        text: text || learned,
        shared: true,
        kind: 'revealed',
      })
      if (sends) sendQuestMessage(context, quest, text || 'New quest in your quest log.')
    }
    // Hiding a quest writes no chronicle line and passes false as `noticed`, so `updatedAt` stays
    // as it was.
    const state = shared ? 'revealed' : 'hidden again'
    return finishQuest(
      context,
      quest,
      `Quest ${state}: ${stored.title} · ${questAudienceText(before, audience)}`,
      shared,
    )
  },
})

const stateLabels = {
  open: 'Reopened',
  done: 'Done',
  failed: 'Failed',
} as const

/** Marks an objective, or decides whether those who know the quest know it. */
export const questObjective = defineCommand({
  kind: 'quest-objective',
  anyTurn: true,
  schema: z.strictObject({
    ...questFields,
    objectiveId: id,
    action: z.enum([...objectiveStates, 'reveal', 'hide']),
    text: words,
    message,
  }),
  ...questChange(({ objectives }, { objectiveId, action }: SeenQuest & { objectiveId: string; action: string }) => {
    // Showing and marking are separate matters. If one device marks an objective done, another can
    // still hide it, because only `hidden` is compared then.
    const { state, hidden = false } = findById(objectives, objectiveId) ?? {}
    return action === 'reveal' || action === 'hide' ? hidden : state
  }),
  run(context, { objectiveId, action, text, message: sends, ...key }) {
    const { stored, quest } = openQuest(context, key)
    const objective = quest.objectives.find((candidate) => candidate.id === objectiveId) ?? refuse(changedElsewhere)
    const isHidden = objective.hidden ?? false
    const entry = { kind: 'objective', objectiveId } as const
    // Both branches end here, after their chronicle line is written. The message falls back to the
    // objective's bare text, without a label such as 'Done'.
    const finish = (change: string, noticed: boolean) => {
      if (noticed && sends) sendQuestMessage(context, quest, text || objective.text)
      finishQuest(context, quest, `Quest objective ${change}: ${stored.title} · ${objective.text}`, noticed)
    }
    if (action === 'reveal' || action === 'hide') {
      // Hiding what is hidden gives true === true, and revealing what is visible false === false;
      // either way there is nothing to do.
      if (isHidden === (action === 'hide')) return nothingChanged
      if (action === 'hide') objective.hidden = true
      else delete objective.hidden
      // With an objective's id, everyone who knew the quest loses the unread notes about that
      // objective, even though they still know the quest.
      if (action === 'hide') withdrawQuestMessages(context, stored, quest, objectiveId)
      // In a quest nobody knows yet, revealing an objective just clears its flag, with no
      // chronicle line and no message.
      const noticed = action === 'reveal' && isQuestShared(stored)
      if (noticed)
        writeLog(context, quest, {
          text: text || `New objective: ${objective.text}`,
          shared: true,
          ...entry,
        })
      return finish(action === 'hide' ? 'hidden' : 'revealed', noticed)
    }
    if (objective.state === action) return nothingChanged
    const { sessionId } = currentSessionStamp(context.before.journal)
    Object.assign(objective, { state: action, changedAt: context.now })
    // An objective marked outside a session must not keep the session of an earlier mark.
    if (sessionId === undefined) delete objective.sessionId
    else objective.sessionId = sessionId
    // A hidden objective can be marked too. Its line is then kept from players, as it is in a
    // quest that isn't shared.
    const noticed = isQuestShared(stored) && !isHidden
    const label = stateLabels[action]
    writeLog(context, quest, {
      text: text || `${label}: ${objective.text}`,
      shared: noticed,
      ...entry,
    })
    return finish(label.toLowerCase(), noticed)
  },
})

/** Adds to the chronicle: for those who know the quest, or for the DM. */
export const questLog = defineCommand({
  kind: 'quest-log',
  anyTurn: true,
  schema: z.strictObject({
    ...questFields,
    text: trimmed(1, 1000),
    shared: z.boolean(),
    message,
  }),
  ...questChange(() => null),
  // `part` is always null here, so with a `seenRecord` other edits of the quest don't block a new
  // entry. A deleted quest still does, as undefined isn't null.
  run(context, { text, shared, message: sends, ...key }) {
    const { stored, quest } = openQuest(context, key)
    // An entry can be marked as shared before the quest is. It keeps that mark, but sends nothing
    // and leaves `updatedAt` alone.
    const noticed = shared && isQuestShared(stored)
    writeLog(context, quest, { text, shared, kind: 'entry' })
    if (noticed && sends) sendQuestMessage(context, quest, text)
    finishQuest(context, quest, `Quest chronicle ${shared ? 'entry' : 'DM note'}: ${stored.title}`, noticed)
  },
})

const statusLabels = {
  active: 'Reopened',
  completed: 'Completed',
  failed: 'Failed',
} as const

/** Closes a quest or takes it up again. What it moves in renown, it moves once, when it is first completed. */
export const questClose = defineCommand({
  kind: 'quest-close',
  anyTurn: true,
  schema: z.strictObject({
    ...questFields,
    status: z.enum(questStatuses),
    text: words,
    message,
  }),
  ...questChange(({ status }) => status),
  run(context, { status, text, message: sends, ...key }) {
    const { stored, quest } = openQuest(context, key)
    // Words that somebody wrote to it are refused, and so handed back, where another device was first.
    if (stored.status === status && !text) return nothingChanged
    const label = statusLabels[status]
    quest.status = status
    // Reopening clears the closing time. Closing again, or adding words to a closed quest, sets it
    // anew.
    if (status === 'active') delete quest.closedAt
    else quest.closedAt = context.now
    // Lines of kind 'status' are measured against `mostLogEntriesInAll`, not the limit for other
    // entries.
    writeLog(context, quest, {
      text: text || `${label}.`,
      shared: true,
      kind: 'status',
    })
    // Payment goes by `stored`, so a quest that is completed, reopened and completed again finds
    // `renownAppliedAt` set and pays nothing more.
    if (status === 'completed') applyRenownRewards(context, quest, stored)
    const noticed = isQuestShared(stored)
    if (noticed && sends) sendQuestMessage(context, quest, text || label)
    return finishQuest(context, quest, `Quest ${label.toLowerCase()}: ${stored.title}`, noticed)
  },
})
