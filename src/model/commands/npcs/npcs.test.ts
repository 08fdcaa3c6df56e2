/*
 * Runs NPC commands through `applyCommand` on small tables and checks the resulting table, or the
 * sentence with which a command is refused. The tests share `table`, which has one inn, and
 * `command`, which wraps people into an import prepared for that table. Later tests import
 * somebody first and then save, address or lend them, reading the NPC's id from the result. A test
 * that imports into a table with other purses or NPCs has to supply its own `before`, unless the
 * refusal is what it wants to see.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { deepFreeze } from '../../base/frozen.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { askDmForAbsent } from '../../engine/steps/ask-dm-for-absent.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import type { Actor } from '../../records/actor.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { npcImportFingerprint } from '../../rules/npcs/import-identity.ts'
import { waitingReviews } from '../../rules/review/review-queue.ts'
import { campaign, dm, player, purse, shop } from '../../testing/campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'

const inn = { id: 'inn', kind: 'region', parentId: null, name: 'Inn', description: '' } as const
/**
 * The party is nowhere in particular here, which doesn't hinder an import. The test about absent
 * speakers puts the party at the inn instead, because a message needs the NPC to be present.
 */
const table = campaign({ journal: { market: { locations: [inn], currentLocationId: null } } })
const maps = { name: 'Map', quantity: 2, unitCopper: 30, notes: '' }
const mira = { name: ' Mira ', description: 'Sells maps.', locationId: 'inn', copper: 250, inventory: [maps] }
const tom = { name: 'Tom', description: '', locationId: 'inn' }
type Imported = Extract<CommandInput, { kind: 'npc-import' }>['document']['npcs'][number]
/**
 * The id is the same on every call, so the ids derived for the imported people can be compared
 * between two runs.
 */
const command = (...npcs: Imported[]) => ({
  id: 'i',
  kind: 'npc-import' as const,
  before: npcImportFingerprint(table),
  document: { format: 'coinreckon.npcs' as const, schemaVersion: 1 as const, npcs },
})

test('imported people come with money and goods, under the same ids wherever the command runs', () => {
  const after = applyCommand(table, dm, command(mira, tom))
  const [first, second] = after.journal.world?.npcs ?? []
  expect([first, second]).toMatchObject([
    { name: 'Mira', visible: true },
    { name: 'Tom', controllerPurseId: null },
  ])
  // 250 copper come out as 2 gp and 5 sp: 2 × 100 + 5 × 10. The name has lost the spaces that
  // `mira` has around hers.
  const miraPurse = { id: first?.id, name: 'Mira', control: 'npc', nonParty: true, coins: { gp: 2, sp: 5 } }
  expect(after.purses.slice(-2)).toMatchObject([miraPurse, { id: second?.id }])
  expect(after.holdings.at(-1)).toMatchObject({
    ...maps,
    id: `${first?.id}-item-0`,
    purseId: first?.id,
    kind: 'item' as const,
  })
  // A second run from the same table stands for another device that replays the command: it must
  // arrive at the same world, ids included.
  expect(applyCommand(table, dm, command(mira, tom)).journal.world).toEqual(after.journal.world)
  // With the old fingerprint the command would be refused as outdated. A fresh one lets it get as
  // far as the clash of ids.
  const again = { ...command(mira, tom), before: npcImportFingerprint(after) }
  expect(() => applyCommand(after, dm, again)).toThrow('NPC ID already exists.')
})

test('the example that people download comes in once it names a place', () => {
  const example = readFileSync('public/download/location-npcs.sample.json', 'utf8')
  // `command()` supplies the id, kind and fingerprint; its empty document is replaced by the
  // parsed example.
  const given = (text: string) => ({ ...command(), document: JSON.parse(text) })
  expect(() => applyCommand(table, dm, given(example))).toThrow('NPC account or location is invalid.')
  const placed = example.replaceAll('REPLACE_WITH_EXISTING_CITY_OR_AREA_ID', inn.id)
  const people = applyCommand(table, dm, given(placed)).journal.world?.npcs.map(({ name }) => name)
  expect(people).toEqual(['Nedda Pell', 'Tam Harrow'])
})

// Each row gives who acts, the table at that moment, the people and a part of the refusal. The
// second row renames a purse, so the fingerprint taken from `table` no longer fits. In the third,
// Mira alone would be accepted, but one unknown location refuses the whole import.
test.each([
  ['by a player', player('ana'), table, [tom], 'Only the DM can perform this action.'],
  [
    'prepared before somebody was renamed',
    dm,
    { ...table, purses: [purse({ name: 'Anna' })] },
    [tom],
    'Review a fresh',
  ],
  [
    'with one stranger to all places',
    dm,
    table,
    [mira, { ...tom, locationId: 'x' }],
    'account or location is invalid.',
  ],
  ['spoken for by nobody', dm, table, [{ ...tom, controllerPurseId: 'x' }], 'Choose an existing player character'],
])('an import %s is refused', (_, actor, campaignNow, npcs, sentence) => {
  expect(() => applyCommand(campaignNow, actor, command(...npcs))).toThrow(sentence)
})

test('the DM takes a portrait away again, from the NPC and their purse', () => {
  const portrait = 'data:image/png;base64,AAAA'
  const there = applyCommand(table, dm, command({ ...tom, portrait }))
  const before = there.journal.world?.npcs[0]
  // `before` still has the portrait and `npc` lacks it. That difference is what makes the save
  // delete the picture instead of leaving it alone.
  const { portrait: _, ...npc } = before ?? {}
  const after = applyCommand(there, dm, unchecked({ id: 's', kind: 'npc-save', before, npc }))
  for (const { id, portrait: left } of [...(after.journal.world?.npcs ?? []), ...after.purses])
    if (id === before?.id) expect(left).toBeUndefined()
})

// "Tomas" begins with "Tom" and must stay as he is in both rows: a keeper is matched by the whole
// name. The hidden Tom's new name must not reach the shop.
test.each([
  ['', true, ['Old Tom', 'Tomas']],
  [', unless players don’t see them', false, ['Tom', 'Tomas']],
])('who gets another name keeps their shop under it%s', (_, visible, keepers) => {
  const shops = [shop({ id: 'a', keeper: 'Tom' }), shop({ id: 'b', keeper: 'Tomas' })]
  // Adding shops leaves the fingerprint of `table` valid, so `command` needs no other `before`
  // here.
  const there = applyCommand({ ...table, shops }, dm, command({ ...tom, visible }))
  const before = there.journal.world?.npcs[0]
  const renamed = unchecked({ id: 's', kind: 'npc-save', before, npc: { ...before, name: 'Old Tom' } })
  expect(applyCommand(there, dm, renamed).shops.map(({ keeper }) => keeper)).toEqual(keepers)
  expect(() => applyCommand(table, dm, renamed)).toThrow('NPC no longer exists.')
})

test('what the DM needs to answer nothing of is heard once, and another device that saw less takes none of it back', () => {
  const messages = ['hello', 'goodbye'].map((id) => ({ id, author: 'character' as const, text: id, at: 1 }))
  const { journal, ...rest } = applyCommand(table, dm, command(tom))
  const { world = emptyWorld() } = journal
  const thread = { npcId: world.npcs[0]?.id ?? '', purseId: 'ana' }
  const conversations = [{ ...thread, id: `${thread.npcId}:ana`, messages }]
  // Freezing the table makes a command that writes into its input throw, instead of quietly
  // changing what the later expectations start from.
  const said = deepFreeze({ ...rest, journal: { ...journal, world: { ...world, conversations } } })
  const heard = (messageId: string) =>
    ({ ...thread, id: `${messageId}-heard`, kind: 'npc-message-heard', messageId }) as const
  expect(waitingReviews(applyCommand(said, dm, heard('hello'))).map(({ id }) => id)).toEqual(['goodbye'])
  const all = applyCommand(said, dm, heard('goodbye'))
  expect(waitingReviews(all)).toEqual([])
  // `toBe` asks for the very same object: hearing an earlier message after a later one must not
  // even produce a new table.
  expect(applyCommand(all, dm, heard('hello'))).toBe(all)
  expect(() => applyCommand(said, player('ana'), heard('hello'))).toThrow('Only the DM')
})

test('the DM answers for somebody whose speaker isn’t at the table, until they are back', () => {
  const [ana, ben] = [player('ana'), { ...player('ben'), id: 'ben-seat' }]
  const start = campaign({
    purses: [purse(), purse({ id: 'ben', name: 'Ben' })],
    journal: { market: { locations: [inn], currentLocationId: 'inn' } },
  })
  // `start` has other purses than `table`, so the import needs a fingerprint of its own.
  const lent = applyCommand(start, dm, {
    ...command({ ...tom, controllerPurseId: 'ben' }),
    before: npcImportFingerprint(start),
  })
  const npcId = lent.journal.world?.npcs[0]?.id ?? ''
  const ask = { id: 'm', kind: 'npc-message', npcId, purseId: 'ana', asNpc: false, text: 'Who rang the bell?' } as const
  // Lists the headings of what waits for the DM, which is empty as long as Tom's speaker can
  // answer for himself.
  const asked = (now: typeof table) => waitingReviews(now).map(({ what }) => what)
  const besideBen = applyCommand(lent, ana, ask, { playerSeats: [ana, ben] })
  const alone = applyCommand(lent, ana, ask, { playerSeats: [ana] })
  const seat = (now: typeof table, ...playerSeats: Actor[]) => askDmForAbsent(now, { options: { playerSeats } })
  const left = seat(besideBen, ana)
  const back = [alone, left].map((now) => seat(now, ana, ben))
  // In order: Ben is seated, so nothing waits; only Ana is seated, so the DM is asked; Ben leaves
  // after the message, so the DM is asked then; and in both cases his return clears the list.
  expect([besideBen, alone, left, ...back].map(asked)).toEqual([[], ['To Tom'], ['To Tom'], [], []])
  // A new message sent while Ben is seated also takes the older one, written in his absence, off
  // the DM's list.
  const handedOn = applyCommand(alone, ana, { ...ask, id: 'again' }, { playerSeats: [ana, ben] })
  expect(asked(handedOn)).toEqual([])
  // The DM lets somebody else speak for him.
  const lendToAna = (now: typeof table, there: typeof ana | typeof ben) => {
    const [before] = now.journal.world?.npcs ?? []
    const npc = before && { ...before, controllerPurseId: 'ana' }
    return applyCommand(now, dm, unchecked({ id: 'lend', kind: 'npc-save', before, npc }), { playerSeats: [there] })
  }
  // First Tom passes from Ben, who is seated, to Ana, who isn't, and the DM has to step in. Then
  // he passes from the absent Ben to Ana, who is seated, and nothing waits any more.
  expect([lendToAna(besideBen, ben), lendToAna(alone, ana)].map(asked)).toEqual([['To Tom'], []])
})
