/*
 * Checks what happens to a quest's texts and references on the way from stored quest to draft,
 * through tidying, merging and the save command, and back. The stored state is read as a draft
 * again, so that what went in and what came out have the same shape. The last test plays two
 * windows that type and save in turn against one table, which each save replaces.
 */
import { expect, test } from 'vitest'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { QuestBody } from '../../records/quests/quest.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, dm, quest } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { campaignQuests } from './quest-lists.ts'
import { questDraftFromQuest, tidyQuestBody } from './quest-draft.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const objective = (id: string, text = id) => ({ id, text, state: 'open' as const })

function stored(table: CampaignTable): QuestBody {
  // The default stands in only when the campaign has no quest, so a test with several would see
  // just the first.
  const [only = quest()] = campaignQuests(table)
  return questDraftFromQuest(table, only)
}

test('what is gone from the campaign doesn’t keep a quest from being saved', () => {
  // None of these ids are in the campaign. The area names no objective, so it is its map "m" that
  // decides whether it stays.
  const left = { markers: [{ mapId: 'm', markerId: 'x' }], areas: [{ id: 'a', mapId: 'm', x: 0, y: 0, r: 1 }] }
  const old = quest({ ...left, giverNpcId: 'x', locationIds: ['x'] })
  const table = campaign({ journal: { quests: { quests: [old] }, world: emptyWorld() } })
  const command = {
    kind: 'quest-save',
    id: 'c',
    questId: old.id,
    revision: 0,
    quest: stored(table),
  } satisfies CommandInput
  expect(stored(applyCommand(table, dm, command))).toMatchObject({ locationIds: [], markers: [], areas: [] })
})

test('objectives without words aren’t stored, with what belongs to them, unless players know them', () => {
  const body = stored(campaign({ journal: { quests: { quests: [quest()] } } }))
  const draft = {
    ...body,
    objectives: [
      { id: 'a', text: ' Find it ' },
      { id: 'b', text: ' ' },
      { id: 'known', text: '' },
    ],
    areas: [{ id: 'area', mapId: 'm', x: 0, y: 0, r: 1, objectiveId: 'b' }],
  }
  // The quest is shared and its objective isn't hidden, which is what lets the emptied text fall
  // back to "Go there". Without a quest there is nothing to fall back to, and "known" goes the way
  // of "b".
  const told = quest({ audience: { kind: 'party' }, objectives: [objective('known', 'Go there')] })
  const texts = (of?: typeof told) => tidyQuestBody(draft, of).objectives.map(({ text }) => text)
  expect([texts(), texts(told)]).toEqual([['Find it'], ['Find it', 'Go there']])
  expect(tidyQuestBody(draft).areas).toEqual([])
})

test('who decides a clash gets the one or the other, and the rest of both', () => {
  const base = stored(campaign({ journal: { quests: { quests: [quest({ objectives: [objective('a')] })] } } }))
  const mine = { ...base, title: 'Mine', dmNotes: 'Trap', objectives: [] }
  const theirs = { ...base, title: 'Theirs', summary: 'Go', objectives: [{ id: 'a', text: 'Changed' }] }
  // Title and objectives were changed on both sides, so no merge comes back until a side is named.
  // The summary and the notes were each changed on one side only, and survive either choice.
  expect(mergeUnlessClashing(base, mine, theirs)).toBeUndefined()
  expect(mergeUnlessClashing(base, mine, theirs, 'mine')).toEqual({ ...mine, summary: 'Go' })
  expect(mergeUnlessClashing(base, mine, theirs, 'theirs')).toEqual({ ...theirs, dmNotes: 'Trap' })
})

/** Every text that somebody typed into a quest. */
const textsOf = (body: QuestBody) => [
  body.title,
  body.summary,
  body.dmNotes,
  ...body.objectives.map(({ text }) => text),
]

test.each([1, 2, 3])('of two windows that edit one quest, neither loses the other’s words untold (seed %i)', (seed) => {
  const chance = new Chance(seed * 7907)
  const objectives = ['a', 'b', 'c'].map((id) => objective(id))
  let table = campaign({ journal: { quests: { quests: [quest({ objectives })] } } })
  const start = stored(table)
  // In each window `base` is the stored state it last took over and `draft` what it holds now; the
  // difference between them is its own typing.
  const windows = [0, 1].map(() => ({ base: start, draft: start }))
  let [saves, clashes] = [0, 0]
  for (let round = 0; round < 400; round += 1) {
    const window = windows[chance.below(2)]
    if (!window) continue
    const now = stored(table)
    const merged = mergeUnlessClashing(window.base, window.draft, now)
    // What this window has had on screen: its old base, and either the merged draft or, at a
    // clash, the stored state. Only these texts may it overwrite.
    const seen = new Set([window.base, merged ?? now].flatMap(textsOf))
    if (merged) Object.assign(window, { base: now, draft: merged })
    const { draft } = window
    const [words, place] = [`typed ${round}`, chance.below(draft.objectives.length + 1)]
    const field = chance.pick(['title', 'summary', 'dmNotes', 'objectives'] as const)
    // A place equal to the length replaces nothing and adds an objective with a new id; any lower
    // one swaps the text and keeps the id. With three objectives, place 3 adds a fourth.
    const steps = draft.objectives.toSpliced(place, 1, { id: draft.objectives[place]?.id ?? `o${round}`, text: words })
    window.draft = { ...draft, [field ?? 'title']: field === 'objectives' ? steps.slice(0, 9) : words }
    // Most rounds end without saving, so edits pile up in both windows and clashes can arise.
    if (chance.below(3)) continue
    if (!merged) {
      // It was told, and takes what the other wrote.
      clashes += 1
      Object.assign(window, { base: now, draft: now })
      continue
    }
    const revision = campaignQuests(table)[0]?.revision
    const save = { kind: 'quest-save' as const, id: `s${round}`, questId: 'ledger', revision, quest: window.draft }
    table = applyCommand(table, dm, unchecked(save))
    saves += 1
    // Whatever the other one saved is still there, unless this window had shown it before it was written over.
    const kept = new Set(textsOf(stored(table)))
    for (const text of textsOf(now)) expect(kept.has(text) || seen.has(text)).toBe(true)
    // What was sent becomes the base, so that the next merge counts only later typing as this
    // window's own.
    window.base = window.draft
  }
  // Without enough saves and clashes the loop would pass while proving little.
  expect(Math.min(saves, clashes)).toBeGreaterThan(5)
})
