/*
 * Holds the commands by which the DM writes, archives and deletes quests. A save is first checked
 * against the campaign and then either drafts a new quest or edits a stored one. Edits, archiving
 * and deletion all go through openQuest, which gives the stored quest to compare with and the
 * draft to write to; edits and archiving end in finishQuest. An edit that brings the record its
 * sender had seen is merged into the quest as it is now, and everything after that works on the
 * merged text.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { allDistinct, id } from '../../records/fields.ts'
import { readMarket } from '../../records/places/market-state.ts'
import {
  mostQuests,
  type Quest,
  type QuestBody,
  questBodySchema,
  type QuestObjective,
} from '../../records/quests/quest.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { questDraftFromQuest } from '../../rules/quests/quest-draft.ts'
import { isQuestShared } from '../../rules/quests/quest-lists.ts'
import { pinFinder } from '../../rules/quests/quest-map.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { changedElsewhere, finishQuest, openQuest, questChange, questFields, writeLog } from './draft-quest.ts'

/** Drafts a new quest, which is the DM's alone, or changes what is written in one. */
export const questSave = defineCommand({
  kind: 'quest-save',
  anyTurn: true,
  schema: z.strictObject({
    questId: id.nullable(),
    revision: questFields.revision.nullable(),
    seenRecord: questFields.seenRecord,
    quest: questBodySchema,
  }),
  ...questChange(() => null),
  run(context, { id: commandId, questId, quest: body, seenRecord }) {
    // Comes before any write, and for new and edited quests alike, so a refused body leaves the
    // draft untouched.
    validateQuestBody(context.before, body)
    if (questId !== null) return editQuest(context, { questId }, body, seenRecord)

    // The campaign has no quest list until the first quest is drafted.
    const { quests } = (context.draft.journal.quests ??= { quests: [] })
    // The command's id becomes the quest's id, so the same command sent twice is refused instead
    // of making two drafts.
    must(!findById(quests, commandId), 'This quest already exists.')
    // Archived quests count too. With 299 there is room for one more; with 300 there is none.
    must(quests.length < mostQuests, 'This campaign has 300 quests. Archive is kept; nothing was saved.')
    // Everything that play changes starts out fixed here and can't come from the sender: no
    // audience, open objectives, an empty log and revision 0.
    quests.push({
      id: commandId,
      ...storedBody(body),
      status: 'active',
      audience: { kind: 'none' },
      objectives: body.objectives.map((objective) => ({
        ...storedObjective(objective),
        state: 'open',
      })),
      rewardLinks: [],
      log: [],
      createdAt: context.now,
      updatedAt: context.arrivedAt,
      editedAt: context.now,
      revision: 0,
    })
    return context.writeEvent({
      dmOnly: true,
      summary: `Quest drafted: ${body.title}`,
    })
  },
})

/**
 * Works out what players would notice of the change, logs objectives that become known to them,
 * and keeps the state that objectives gained in play. Compare with stored and write to quest: once
 * the draft is changed it can't tell what was there before.
 */
function editQuest(context: CommandContext, key: { questId: string }, sent: QuestBody, seen?: Quest): void {
  const { stored, quest } = openQuest(context, key)
  const body = seen ? withEdited(context.before, { stored, seen, sent }) : sent
  const shared = isQuestShared(stored)
  // Players know an objective only if the quest is shared and the objective isn't hidden. An
  // undefined one counts as unknown, which lets the lookups below pass their result straight in.
  const isKnown = (objective: Pick<QuestObjective, 'hidden'> | undefined) => shared && objective && !objective.hidden
  // Looks in the merged body, so an objective added elsewhere doesn't count as dropped. A hidden
  // one may go without a word, as may any in a draft.
  const dropped = stored.objectives.find((objective) => isKnown(objective) && !findById(body.objectives, objective.id))
  if (dropped) refuse(`Players know "${dropped.text}". Mark it done or failed instead of removing it.`)

  // Only the title, the summary and the main flag are compared here. Reward text and DM notes are
  // saved without counting as noticed. A missing flag equals false.
  let noticed =
    body.title !== stored.title || body.summary !== stored.summary || (body.main ?? false) !== (stored.main ?? false)
  const objectives = body.objectives.map((objective): QuestObjective => {
    const before = findById(stored.objectives, objective.id)
    // How play went isn't part of a save: it is taken from the stored objective with the same id,
    // and a new objective starts as open.
    const { state = 'open', changedAt, sessionId } = before ?? {}
    // True for a new visible objective and for one that was hidden until now, so each is announced
    // once, when it becomes known.
    if (isKnown(objective) && !isKnown(before)) {
      const entry = {
        text: `New objective: ${objective.text}`,
        shared: true,
        kind: 'objective',
      } as const
      // The objective's id keeps apart the entries of one save: command "c" revealing "trap" gives
      // "c-objective-trap".
      const entryId = derivedId(context.run.command.id, `-objective-${objective.id}`)
      writeLog(context, quest, { ...entry, objectiveId: objective.id }, entryId)
      noticed = true
    } else if (isKnown(objective)) {
      // Here the objective was known before as well, so only a changed text or optional flag is
      // news.
      noticed ||= objective.text !== before?.text || (objective.optional ?? false) !== (before.optional ?? false)
    }
    return {
      ...storedObjective(objective),
      state,
      ...(changedAt !== undefined && { changedAt }),
      ...(sessionId !== undefined && { sessionId }),
    }
  })
  // storedBody leaves out empty fields, and Object.assign can't remove a key. Without this, DM
  // notes that were cleared would stay in the quest.
  for (const field of ['main', 'giverNpcId', 'rewardText', 'dmNotes'] as const) delete quest[field]
  Object.assign(quest, storedBody(body), { objectives })
  // Saving a quest that isn't shared is never marked as noticed, whatever was changed in it.
  finishQuest(context, quest, `Quest saved: ${body.title}`, noticed && shared)
}

/** The quest as it is by now, with what was edited in it. */
function withEdited(table: CampaignTable, { stored, seen, sent }: { stored: Quest; seen: Quest; sent: QuestBody }) {
  // Both versions go through the same conversion, so that they differ only where someone changed
  // the text.
  const [now, before] = [questDraftFromQuest(table, stored), questDraftFromQuest(table, seen)]
  // Empty texts and unset flags are dropped as they would be in storage, so they don't pass for
  // edits.
  const after = { ...storedBody(sent), objectives: sent.objectives.map(storedObjective) }
  // Changes to different fields are combined. If the summary was seen as "A", sent as "B" and is
  // "C" by now, the save is refused.
  return mergeUnlessClashing<QuestBody>(before, after, now) ?? refuse(changedElsewhere)
}

/** An archived quest is out of the way; everything of it is kept. */
export const questArchive = defineCommand({
  kind: 'quest-archive',
  anyTurn: true,
  schema: z.strictObject({ ...questFields, archived: z.boolean() }),
  ...questChange(() => null),
  run(context, { archived, ...key }) {
    const { stored, quest } = openQuest(context, key)
    // A missing flag means not archived. Asking for what is already so changes nothing, not even
    // the revision.
    if ((stored.archived ?? false) === archived) return nothingChanged
    if (archived) quest.archived = true
    else delete quest.archived
    return finishQuest(context, quest, `Quest ${archived ? 'archived' : 'restored'}: ${stored.title}`, false)
  },
})

/** Takes away a draft that no player ever saw. */
export const questDelete = defineCommand({
  kind: 'quest-delete',
  anyTurn: true,
  schema: z.strictObject(questFields),
  ...questChange(({ log: _, revision: _revision, ...quest }) => quest),
  run(context, key) {
    const { stored } = openQuest(context, key)
    // Both conditions are needed: a quest that was taken back is no longer shared, but its
    // revealedAt still tells that players saw it.
    must(
      !isQuestShared(stored) && stored.revealedAt === undefined,
      'Players have seen this quest. Archive it instead; its history is kept.',
    )
    // The filter below compares by identity, so it has to go through the list that stored itself
    // belongs to, not through copies in the draft.
    const quests = context.before.journal.quests?.quests ?? []
    context.draft.journal.quests = {
      quests: quests.filter((quest) => quest !== stored),
    }
    context.writeEvent({
      dmOnly: true,
      summary: `Quest draft deleted: ${stored.title}`,
    })
  },
})

/** Without empty texts and flags that aren't set. */
function storedBody({
  title,
  summary,
  locationIds,
  markers,
  areas,
  ...body
}: QuestBody): Omit<QuestBody, 'objectives'> {
  // Spreading a falsy value adds no key, so an empty note or a main flag of false leaves no trace
  // in the stored quest.
  const { main, giverNpcId, rewardText, dmNotes } = body
  return {
    title,
    summary,
    locationIds,
    markers,
    areas,
    ...(main && { main }),
    ...(giverNpcId && { giverNpcId }),
    ...(rewardText && { rewardText }),
    ...(dmNotes && { dmNotes }),
  }
}

function storedObjective({ hidden, optional, ...objective }: QuestBody['objectives'][number]) {
  return {
    ...objective,
    ...(hidden && { hidden }),
    ...(optional && { optional }),
  }
}

/** Whether a quest speaks only of what the campaign has. */
function validateQuestBody({ journal }: CampaignTable, body: QuestBody): void {
  const { npcs, maps } = readWorld(journal.world)
  const { locations } = readMarket(journal.market)
  // Locations and pins may come from the quest or from its objectives; both are gathered into one
  // list for each check, and objectives without any add nothing.
  const { giverNpcId, locationIds, markers, areas, objectives } = body
  must(!giverNpcId || findById(npcs, giverNpcId), 'Choose an existing NPC as the quest giver.')
  must(
    [...locationIds, ...objectives.flatMap(({ locationId }) => locationId ?? [])].every((locationId) =>
      findById(locations, locationId),
    ),
    'Choose existing locations for this quest.',
  )
  // Only the quest's own list must be free of repeats; several objectives may share one location.
  must(allDistinct(locationIds), 'Each location can be linked once.')
  must(
    [...markers, ...objectives.flatMap(({ marker }) => marker ?? [])].every(pinFinder(maps)),
    'Choose existing map pins for this quest.',
  )
  // Edits match objectives by id, so of two with the same id only the first would ever be found.
  must(allDistinct(objectives.map((objective) => objective.id)), 'Each objective needs its own ID.')
  must(allDistinct(areas.map((area) => area.id)), 'Each radius marker needs its own ID.')
  // An area needs a map that exists, but its objective is optional; if it names one, that must be
  // in this same body.
  for (const { mapId, objectiveId } of areas) {
    must(findById(maps, mapId), 'Choose an existing map for each radius marker.')
    must(
      objectiveId === undefined || findById(objectives, objectiveId),
      'A radius marker belongs to an objective that is not in this quest.',
    )
  }
}
