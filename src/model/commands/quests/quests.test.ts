/*
 * Runs the quest commands through applyCommand on a small campaign table and reads back the quest,
 * the notes, the receipt labels or what one player's view holds. For a single command, known
 * builds the table, send fills in the id and revision, and only picks the quest out again. The
 * cases with two devices build each command on the table its own device shows, then replay the
 * commands on one shared table in the order they arrive. Refusals are matched by part of their
 * sentence, so rewording one in a command breaks a case here.
 */
import { describe, expect, test, vi } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { copperToCoins } from '../../base/money/coins.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { commandDefinition } from '../../engine/vocabulary.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { Quest, QuestObjective, QuestRenownReward } from '../../records/quests/quest.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, dm, faction, player, position, purse, quest } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * An objective without the hidden flag: players know it as soon as the quest is shared with them.
 */
const find: QuestObjective = { id: 'find', text: 'Find the clerk', state: 'open' }
/**
 * The hidden flag keeps this one from players even when the quest itself is shared, so the pair
 * covers both sides of each rule about what players know.
 */
const trap: QuestObjective = { id: 'trap', text: 'Survive', state: 'open', hidden: true }
/**
 * Spread into known, this makes a quest that players have already been told of. Without it the
 * quest is a draft, which can still be deleted.
 */
const party = { audience: { kind: 'party' }, revealedAt: 2 } as const

/** Ana and Ben travel together, and the DM runs Mira. */
const known = (fields: Partial<Quest> = {}, journal: Partial<Journal> = {}) =>
  campaign({
    purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'mira', name: 'Mira', control: 'npc' })],
    journal: { quests: { quests: [quest({ objectives: [find, trap], ...fields })] }, ...journal },
  })

/**
 * Works on a player's view as well as on the DM's table, and gives undefined when there is no
 * quest, which is how a case shows that a player sees none.
 */
const only = ({ journal }: CampaignTable) => journal.quests?.quests[0]
/**
 * The revision is read from the table that is passed in, so a command is up to date unless a case
 * overrides it. The given fields are spread last and can replace the id, questId and revision too.
 * Cases that send several commands in a row often give an id of their own, since records such as
 * notes derive their ids from it.
 */
const send = (table: CampaignTable, fields: object, actor: Actor = dm) =>
  applyCommand(
    table,
    actor,
    unchecked({ id: 'c', questId: 'ledger', revision: only(table)?.revision ?? null, ...fields }),
  )

/**
 * A body that changes nothing in the quest of known's objectives: the same two, with their state
 * taken off, because a save carries what is written and not how play went. The hidden flag stays
 * on trap, or saving would reveal it.
 */
const body = (fields: object = {}) => ({
  kind: 'quest-save' as const,
  quest: {
    title: 'The missing ledger',
    summary: '',
    objectives: [find, trap].map(({ state: _, ...rest }) => rest),
    ...fields,
  },
})

describe('a quest on two devices of the DM', () => {
  const shared = known({ ...party, summary: 'A ledger is gone.' })
  // Sends the whole quest as the device sees it, with only the given fields changed. Everything
  // else equals the seen record, so the merge can tell an edit from text that was merely sent
  // along.
  const edit = (table: CampaignTable, fields: object) => {
    const { title = '', summary = '', objectives = [], dmNotes } = only(table) ?? {}
    return { kind: 'quest-save', quest: { title, summary, objectives: objectives.map(textOf), dmNotes, ...fields } }
  }
  // Drops state and the other marks of play, which a save doesn't carry.
  const textOf = ({ id, text, hidden }: QuestObjective) => ({ id, text, hidden })
  /** Does something on a device that may not have heard of the others, and gives what it shows then, and what it sends. */
  const onDevice = (table: CampaignTable, id: string, fields: object) => {
    // The command is first made without a seen record, because the definition's own shown function
    // derives that record from the table and the command.
    const command = unchecked({ id, questId: 'ledger', revision: only(table)?.revision, ...fields })
    // What this device saw when it acted. It travels with the command, so that a table that has
    // moved on can compare three versions: seen, sent and stored.
    const seenRecord = commandDefinition(command)?.shown?.(table, command)
    const sent = unchecked({ ...command, seenRecord })
    return { shown: applyCommand(table, dm, sent), sent }
  }
  // Applies the commands one after another, each to the result of the one before, so the order of
  // the arguments is the order of arrival.
  const play = (table: CampaignTable, ...commands: CommandInput[]) =>
    commands.reduce((now, command) => applyCommand(now, dm, command as never), table)

  // One device writes DM notes twice and adds to the chronicle; the phone changes the summary and
  // marks an objective. All of them start from the same table, and the phone's two commands arrive
  // first.
  test('keeps what each of them wrote and marked, however often', () => {
    const first = onDevice(shared, 'a', edit(shared, { dmNotes: 'The clerk lies.' }))
    const second = onDevice(first.shown, 'b', edit(first.shown, { dmNotes: 'The clerk lies, and drinks.' }))
    const third = onDevice(second.shown, 'c', { kind: 'quest-log', text: 'The inn burned.', shared: true })
    const phone = onDevice(shared, 'd', edit(shared, { summary: 'A ledger is gone, and so is the clerk.' }))
    const mark = onDevice(phone.shown, 'e', { kind: 'quest-objective', objectiveId: 'find', action: 'done' })
    // By the time first arrives, the revision it was made on is outdated. It still goes through,
    // because it changed dmNotes while the phone changed summary. The second edit then finds the
    // notes just as its own device had seen them.
    const now = play(shared, phone.sent, mark.sent, first.sent, second.sent, third.sent)
    expect(only(now)).toMatchObject({
      summary: 'A ledger is gone, and so is the clerk.',
      dmNotes: 'The clerk lies, and drinks.',
      objectives: [{ state: 'done' }, { state: 'open' }],
      log: [{ text: 'Done: Find the clerk' }, { text: 'The inn burned.' }],
    })
  })

  test('is told once, though both told the same players', () => {
    const draft = known()
    // Each call starts from the untouched draft, so the second device doesn't know that the first
    // has told the party.
    const tell = (id: string) => onDevice(draft, id, { kind: 'quest-reveal', audience: { kind: 'party' } }).sent
    const once = play(draft, tell('a'))
    // Equal as a whole: the repeated reveal leaves no second log entry, no new revision and no
    // other trace in the table.
    expect(play(once, tell('b'))).toEqual(once)
  })

  test('is completed once, and hands back what the second device wrote to it', () => {
    const close = (id: string, text?: string) =>
      onDevice(shared, id, { kind: 'quest-close', status: 'completed', text }).sent
    const once = play(shared, close('a', 'They paid in silver.'))
    // Closing again with the same status and no text adds nothing, so it is accepted without a
    // change.
    expect(play(once, close('b'))).toEqual(once)
    // The third closing carries a text of its own. Dropping that silently would lose what the DM
    // wrote, so the command is refused instead.
    expect(() => play(once, close('c', 'And the clerk wept.'))).toThrow('changed on another device')
  })

  // Both devices change the same summary, one to "Old." and then "Older.", the other to "New.". No
  // merge can keep both, so whichever arrives later is refused.
  test('refuses the older of two that decided on the same, and all that built on it', () => {
    const first = onDevice(shared, 'a', edit(shared, { summary: 'Old.' }))
    const second = onDevice(first.shown, 'b', edit(first.shown, { summary: 'Older.' }))
    // Made on top of the two edits, and in conflict by itself too: it wants the objective failed
    // where the phone marked it done.
    const failed = onDevice(second.shown, 'c', { kind: 'quest-objective', objectiveId: 'find', action: 'failed' })
    const phone = onDevice(shared, 'd', edit(shared, { summary: 'New.' }))
    const mark = onDevice(phone.shown, 'e', { kind: 'quest-objective', objectiveId: 'find', action: 'done' })
    const now = play(shared, phone.sent, mark.sent)
    // Each is tried on the same table, so every one of the three has to be refused by itself and
    // not merely because an earlier one was.
    for (const { sent } of [first, second, failed]) expect(() => play(now, sent)).toThrow('changed on another device')
  })
})

describe('writing a quest', () => {
  test('drafts it for the DM alone, until 300 are there', () => {
    // A null questId asks for a new quest, and there is no revision to compare yet. Both replace
    // the values that send would fill in.
    const fresh = { ...body(), questId: null, revision: null }
    const drafted = send(campaign(), fresh)
    // The new quest takes the id of the command, "c", and starts with an audience of none.
    expect(only(drafted)).toMatchObject({ id: 'c', status: 'active', audience: { kind: 'none' as const }, revision: 0 })
    expect(playerView(drafted, player('ana')).journal).not.toHaveProperty('quests')
    // The same command id again would mean the same quest id, so a repeated command can't make a
    // second draft.
    expect(() => send(drafted, fresh)).toThrow('This quest already exists.')
    // All 300 are archived, which shows that archived quests count towards the limit as well.
    const many = Array.from({ length: 300 }, (_, index) => quest({ id: `q${index}`, archived: true }))
    expect(() => send(campaign({ journal: { quests: { quests: many } } }), fresh)).toThrow('has 300 quests')
  })

  test.each([
    ['of an older screen', { revision: 4 }, dm, 'Quest changed on another device. Nothing was saved.'],
    ['by a player', {}, player('ana'), 'Only the DM can change quests.'],
    [
      'without what players know',
      body({ objectives: [] }),
      dm,
      'Players know "Find the clerk". Mark it done or failed',
    ],
    ['with a giver who is gone', body({ giverNpcId: 'x' }), dm, 'Choose an existing NPC as the quest giver.'],
    ['with a place that is gone', body({ locationIds: ['x'] }), dm, 'Choose existing locations for this quest.'],
    ['with an invented pin', body({ markers: [{ mapId: 'm', markerId: 'x' }] }), dm, 'Choose existing map pins'],
    [
      'with an area nowhere',
      body({ areas: [{ id: 'a', mapId: 'm', x: 0, y: 0, r: 1 }] }),
      dm,
      'Choose an existing map',
    ],
  ])('isn’t saved %s', (_, fields, actor, sentence) => {
    // The quest is shared with the party in each row, and the row's fields replace those of a
    // valid body. So a row breaks one rule only, and its sentence shows which check refused it.
    expect(() => send(known(party), { ...body(), ...fields }, actor)).toThrow(sentence)
  })

  test('tells players what they can notice, and nothing of the rest', () => {
    // A reward text and DM notes are saved and raise the revision to 1, but updatedAt stays at 1
    // and the log stays empty: players aren't pointed to a change they can't notice.
    const quiet = only(send(known(party), body({ rewardText: '90 gp', dmNotes: 'A trap.' })))
    expect(quiet).toMatchObject({ revision: 1, updatedAt: 1, log: [], rewardText: '90 gp' })
    // The same two objectives in another order, with trap no longer hidden. Find was known before,
    // so only trap counts as new.
    const objectives = [
      { id: 'trap', text: 'Survive' },
      { id: 'find', text: 'Find the clerk' },
    ]
    const told = only(send(known(party), body({ objectives })))
    // The entry's id is made of the command's id "c" and the objective's id "trap", so one save
    // can reveal several objectives without their entries colliding.
    expect(told?.log).toMatchObject([{ id: 'c-objective-trap', text: 'New objective: Survive', shared: true }])
    // A change that players can notice moves updatedAt along with editedAt.
    expect(told?.updatedAt).toBe(told?.editedAt)
  })
})

describe('telling of a quest', () => {
  // Takes the purse ids one by one, so a case can also name an NPC or the same character twice.
  const reveal = (...purseIds: string[]) => ({
    kind: 'quest-reveal' as const,
    audience: { kind: 'characters', purseIds },
  })

  test('reaches those characters alone, with a private message', () => {
    // The message flag sends the text as a private note to the characters in the audience, besides
    // telling them of the quest.
    const table = send(known(), { ...reveal('ana'), text: 'New quest', message: true })
    expect(table.notes).toMatchObject([{ id: 'c-quest-note-ana', purseId: 'ana', to: 'dm' }])
    expect(table.notes[0]?.text).toBe('Quest · The missing ledger: New quest')
    const [ana, ben] = [playerView(table, player('ana')), playerView(table, player('ben'))]
    // Ana now knows the quest, but trap is hidden and is left out of her view.
    expect(only(ana)?.objectives).toEqual([find])
    // Searches the whole view of Ben, not just his quests, since the title could also leak through
    // a note or an event. The colon matches the way the title stands in the message.
    expect(JSON.stringify(ben)).not.toContain('ledger:')
    expect(only(ben)).toBeUndefined()
    // Mira is run by the DM, so she can't be told as a player character.
    expect(() => send(known(), reveal('mira'))).toThrow('Choose player characters to tell about this quest.')
    expect(() => send(known(), reveal('ana', 'ana'))).toThrow('Each character can be listed once.')
  })

  test('can be taken back, but the quest stays on record', () => {
    const hidden = send(known(party), { kind: 'quest-reveal' as const, audience: { kind: 'none' as const } })
    // The audience goes back to none while revealedAt stays at 2. That mark is the lasting record
    // that players have once seen the quest.
    expect(only(hidden)).toMatchObject({ revealedAt: 2, updatedAt: 1, log: [] })
    // Nobody can see the quest now, yet revealedAt still blocks the deletion. The quest of known
    // without party has no such mark and can go.
    expect(() => send(hidden, { kind: 'quest-delete' as const })).toThrow('Players have seen this quest.')
    expect(only(send(known(), { kind: 'quest-delete' as const }))).toBeUndefined()
  })

  test('takes its messages back from whoever isn’t to know it any more', () => {
    // Shortens each note to its purse and the part after the title, as in "ana: Survive". The
    // order of the list is kept, so the cases check that newer messages come first.
    const told = (table: CampaignTable) => table.notes.map(({ purseId, text }) => `${purseId}: ${text.split(': ')[1]}`)
    // Two messages about the quest itself, one for each character. The commands below have ids of
    // their own, as the notes' ids are built from them.
    const all = send(known(), { ...reveal('ana', 'ben'), text: 'New', message: true, id: 'r' })
    const shown = { kind: 'quest-objective' as const, objectiveId: 'trap', action: 'reveal', message: true, id: 'o' }
    const more = send(all, shown)
    expect(told(more)).toEqual(['ana: Survive', 'ben: Survive', 'ana: New', 'ben: New'])
    const hidden = { kind: 'quest-objective' as const, objectiveId: 'trap', action: 'hide', id: 'h' }
    // Hiding the objective takes back only the messages that told of it; those about the quest
    // remain.
    expect(told(send(more, hidden))).toEqual(['ana: New', 'ben: New'])
    // Narrowing the audience to Ana removes both of Ben's messages, the one about the objective
    // included, and leaves hers alone.
    expect(told(send(more, { ...reveal('ana'), id: 'n' }))).toEqual(['ana: Survive', 'ana: New'])
    const none = { kind: 'quest-reveal' as const, audience: { kind: 'none' as const }, id: 'n' }
    // With an audience of none, no message about the quest is left.
    expect(told(send(more, none))).toEqual([])
  })
})

describe('playing a quest', () => {
  test.each([
    ['the party knows', 'find', { text: 'Done: Find the clerk', shared: true }],
    ['stays hidden', 'trap', { text: 'Done: Survive', shared: false }],
  ])('an objective that %s is marked as done', (_, objectiveId, entry) => {
    // The outcome is logged in both rows, but for a hidden objective the entry isn't shared, as
    // its text would give the objective away.
    const table = send(known(party), { kind: 'quest-objective' as const, objectiveId, action: 'done' })
    expect(only(table)?.log).toMatchObject([entry])
    // updatedAt moves from 1 only if players can see the entry.
    expect(only(table)?.updatedAt === 1).toBe(!entry.shared)
    // Compared by identity: marking what is already done must hand back the very same journal, not
    // an equal copy with a new revision.
    expect(send(table, { kind: 'quest-objective' as const, objectiveId, action: 'done' }).journal).toBe(table.journal)
  })

  test('has a full chronicle at 500 entries, and can still be closed and taken up again', () => {
    // Fills the chronicle exactly to its limit of 500 entries.
    const log = Array.from({ length: 500 }, (_, index) => ({ id: `${index}`, at: 1, text: 'Rain.', shared: true }))
    const noted = { kind: 'quest-log' as const, text: 'More rain.', shared: true }
    expect(() => send(known({ log }), noted)).toThrow('500 chronicle entries. Close it')
    // Closing may write one entry past the limit, which gives 501. Otherwise a quest with a full
    // chronicle could never be ended.
    const closed = send(known({ log }), { kind: 'quest-close' as const, status: 'failed', text: 'Washed away.' })
    expect(only(closed)).toMatchObject({ status: 'failed', log: { length: 501 } })
    // Taking it up again has to work as well, although the log is already over the limit by then.
    expect(only(send(closed, { kind: 'quest-close' as const, status: 'active', id: 'd' }))?.status).toBe('active')
  })

  test('moves renown once, when it is first completed, and tells the title to nobody who doesn’t know it', () => {
    // The first reward gives 50 to the party, the third another 50 to Ana alone, and the one
    // between them names a faction that is deleted.
    const reward: QuestRenownReward = { factionId: 'guild', delta: 50, target: { kind: 'party' } }
    const ana: QuestRenownReward = { ...reward, target: { kind: 'characters', purseIds: ['ana'] } }
    const gone = { ...reward, factionId: 'gone' }
    const table = known(
      { audience: { kind: 'characters', purseIds: ['ana'] }, renownRewards: [reward, gone, ana] },
      { factions: [faction({ standing: {} }), faction({ id: 'gone', deleted: true })] },
    )
    const completed = send(table, { kind: 'quest-close' as const, status: 'completed' })
    // Ana gets 50 with the party and 50 by herself, which makes 100; Ben gets the 50 of the party,
    // though he doesn't know the quest.
    expect(completed.journal.factions?.[0]?.standing).toMatchObject({ ana: [100, 100], ben: [50, 50] })
    // Lists rewards by their place in renownRewards: index 1 is the one for the deleted faction.
    // It is skipped, and doesn't stop the others or the closing.
    expect(only(completed)?.renownSkipped).toEqual([1])
    // Ben's standing changed, so his view has something to tell about it, but the title of a quest
    // outside his knowledge must not appear in it.
    expect(JSON.stringify(playerView(completed, player('ben')))).not.toContain('missing ledger')
    // Reopened and completed a second time: the standings must equal those after the first
    // completion, or reopening would be a way to gain renown again.
    const again = send(send(completed, { kind: 'quest-close' as const, status: 'active' }), {
      kind: 'quest-close' as const,
      status: 'completed',
    })
    expect(again.journal.factions).toEqual(completed.journal.factions)
    // Once applied, the rewards can't be changed. Sending the same list again along with a new
    // giver faction is accepted, as the next case shows.
    expect(() => send(completed, { kind: 'quest-renown' as const, giverFactionId: null, rewards: [] })).toThrow(
      'were applied',
    )
    expect(
      only(send(completed, { kind: 'quest-renown' as const, giverFactionId: 'guild', rewards: [reward, gone, ana] })),
    ).toMatchObject({ giverFactionId: 'guild' })
  })
})

describe('a linked receipt', () => {
  // A receipt of 9000 copper, which the labels show as 90 gp.
  const line = (fields: Partial<LedgerLine>): LedgerLine => ({
    id: 'paid',
    at: 1,
    purseId: 'ana',
    shopId: null,
    summary: 'Bounty',
    copper: 9000,
    ...fields,
  })
  const share = { summary: 'Encounter loot share: Rats', transactionType: 'adjustment' } as const
  const split = { id: 'award', role: 'share' } as const
  // The two shares carry the same split id, "award", so linking that award covers both lines: 100
  // and 100 copper make the 2 gp of the label.
  const ledger = [
    line({}),
    line({ id: 'a1', copper: 100, ...share, split }),
    line({ id: 'a2', copper: 100, ...share, split, purseId: 'ben' }),
  ]
  const link = (kind: string, id: string) => ({ kind: 'quest-link-reward' as const, link: { kind, id } })
  const labels = (table: CampaignTable) => only(table)?.rewardLinks.map(({ label }) => label)

  test('tells the coins that were split as well, and each player only of money that is no secret', () => {
    // Ben is away from the party here, which makes his share something that Ana isn't told of.
    const away = { ...emptyWorld(), characterPositions: [position({ purseId: 'ben', inParty: false })] }
    const linked = send({ ...known(party, { world: away }), ledger }, link('encounter-award', 'award'))
    expect(labels(linked)).toEqual(['Encounter loot share · 2 gp'])
    const view = playerView(linked, player('ana'))
    // Ana's label adds up only the lines she may know of: her own 100 copper, so 1 gp instead of
    // the DM's 2 gp.
    expect(labels(view)).toEqual(['Encounter loot share · 1 gp'])
    // Projects a view that was projected before and has no ledger left. The labels must stay as
    // they were instead of being worked out anew from the missing lines.
    expect(labels(playerView({ ...view, ledger: [] }, player('ana'), { tabletopProjected: true }))).toEqual(
      labels(view),
    )
    expect(() => send(linked, link('ledger', 'x'))).toThrow('That receipt is not in this campaign.')
  })

  test('tells what is left of it once the DM took some of it back, and is linked no longer without any', () => {
    const linked = send({ ...known(party), ledger }, link('ledger', 'paid'))
    const both = send(linked, { ...link('encounter-award', 'award'), id: 'd' })
    // Gives each purse 90,000 copper, far more than the 9000 and 100 that are taken back below.
    const rich = { ...both, purses: both.purses.map((each) => ({ ...each, coins: copperToCoins(90_000) })) }
    const takeBack = (table: CampaignTable, id: string) => {
      // A void states the receipt as its sender saw it, in canonical form, together with a reason.
      const reviewed = { before: canonicalJson(findById(ledger, id)), reason: 'A slip' }
      const target = { kind: 'ledger', id }
      return applyCommand(table, dm, unchecked({ id: `void-${id}`, kind: 'ledger-void', target, ...reviewed }))
    }
    expect(labels(rich)).toEqual(['Bounty · 90 gp', 'Encounter loot share · 2 gp'])
    // Voids the bounty and one of the two shares, so one link loses all its money and the other
    // half of it.
    const less = takeBack(takeBack(rich, 'paid'), 'a1')
    // The bounty's link is gone, and the award went from 2 gp to 1 gp, for the DM and for Ana
    // alike.
    expect(labels(less)).toEqual(['Encounter loot share · 1 gp'])
    expect(labels(playerView(less, player('ana')))).toEqual(['Encounter loot share · 1 gp'])
    // With the second share voided too, nothing of the award is left, and its link goes as well.
    expect(labels(takeBack(less, 'a2'))).toEqual([])
    // A receipt that was taken back counts as no receipt, so it can't be linked anew.
    expect(() => send(less, { ...link('ledger', 'paid'), id: 'e' })).toThrow('That receipt is not in this campaign.')
  })

  test('is found in an ended session, which is read only once', () => {
    const reports = ['one', 'two'].map((id) => {
      // Only the report "two" holds the ledger; the running campaign has none of these lines, so
      // the receipt can be found nowhere else.
      const snapshot = JSON.stringify(campaign({ ledger: id === 'two' ? ledger : [] }))
      return { id, name: id, at: 1, snapshot }
    })
    const linked = send(known(party, { reports }), link('ledger', 'paid'))
    // The spy starts after the link was made, so any reading of the snapshot up to then isn't
    // counted.
    const parse = vi.spyOn(JSON, 'parse')
    expect(labels(playerView(linked, player('ana')))).toEqual(['Bounty · 90 gp'])
    // An unrelated payment makes a new table with a changed ledger. The label must still come out
    // without reading the ended session again.
    const bought = applyCommand(linked, dm, { kind: 'post', id: 'p', purseId: 'ana', copper: 5, summary: 'Found' })
    expect(labels(playerView(bought, player('ana')))).toEqual(['Bounty · 90 gp'])
    // Counts only calls with the very text of that snapshot, so JSON parsed for other reasons
    // doesn't matter.
    expect(parse.mock.calls.filter(([text]) => text === reports[1]?.snapshot)).toEqual([])
    parse.mockRestore()
  })
})

test('a note belongs only to a quest that its writer knows', () => {
  const note = { kind: 'journal-note' as const, title: 'Notes', text: 'Hm.', visibility: 'player', purseId: 'ana' }
  // Here the quest is shared with the party, so Ana may attach her note to it; the same note on a
  // draft is refused below.
  const written = send(known(party), note, player('ana'))
  expect(playerView(written, player('ana')).journal.entries).toMatchObject([{ questId: 'ledger' }])
  expect(() => send(known(), note, player('ana'))).toThrow('This quest is not in your quest log.')
})

test('a quest forgets the people and places that are taken away', () => {
  const port = { id: 'port', kind: 'region', parentId: null, name: 'Port', description: '' } as const
  const market = { currentLocationId: null, locations: [port] }
  // The place is linked twice, by the quest and by one of its objectives, since both can hold a
  // location.
  const places = { locationIds: ['port'], objectives: [{ ...find, locationId: 'port' }] }
  const table = known({ ...places, audience: { kind: 'characters', purseIds: ['ana', 'ben'] } }, { market })
  // Removes Ben's purse with a plain patch, so the quest has to be tidied up without any quest
  // command being sent.
  const change = { store: 'purses', id: 'ben', before: table.purses.find(({ id }) => id === 'ben'), after: null }
  const alone = applyCommand(table, dm, unchecked({ kind: 'patch', id: 'p', changes: [change] }))
  // Only Ben leaves the audience; Ana still knows the quest.
  expect(only(alone)?.audience).toEqual({ kind: 'characters', purseIds: ['ana'] })
  const removal = {
    kind: 'market-location',
    id: 'm',
    locationId: 'port',
    before: port,
    after: null,
  } satisfies CommandInput
  expect(only(applyCommand(table, dm, removal))).toMatchObject({ locationIds: [], objectives: [find] })
})
