/*
 * Tests the edits that bring characters into a campaign: new ones, ones that return after a
 * removal, profiles from an account and sheets from files. Each edit is built first and then run
 * by `applyEdit`, which gives the next table and the edit's own result, so that a test can feed
 * one table into the next edit. The last group puts a party aboard a ship and follows where
 * newcomers, removed members and new funds end up.
 */
import { describe, expect, test } from 'vitest'
import { emptyCoins } from '#model/base/money/coins.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { type ImportedSheet, normalizeImportedSheet } from '#model/records/characters/imported-sheet.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { groupMembers } from '#model/rules/party/group-members.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { campaign, dm, holding, player, purse } from '#model/testing/campaign.ts'
import { afterAtGull, gull, harbour, type Step } from '#model/testing/ship.ts'
import { applyEdit } from '../rules/apply-edit.ts'
import { addCampaignCharacter, detachAccountProfile, importCharacterProfile, importSheet } from './character-edits.ts'
import { newPurseTemplate, removePurse, storeNewPurse } from './purse-edits.ts'

const sword = {
  name: 'Sword',
  kind: 'item',
  quantity: 1,
  unitCopper: 1500,
  notes: '',
  weight: 3,
  equipped: true,
} as const
/**
 * The 7 gp and the sword let the tests see whether possessions leave the sheet for the purse and
 * the holdings.
 */
const sheet = { ...blankCharacterSheet(), name: 'Cleo', coins: { ...emptyCoins(), gp: 7 }, equipment: [sword] }

test('a new character owns what its sheet says', () => {
  const { table, result } = applyEdit(campaign(), dm, addCampaignCharacter(sheet))
  const purse = table.purses.find(({ id }) => id === result)
  // The money is on the purse and the sword among the holdings, while the stored sheet keeps
  // neither; otherwise both would be counted twice.
  expect(purse).toMatchObject({ name: 'Cleo', coins: { gp: 7 }, sheet: { coins: emptyCoins(), equipment: [] } })
  expect(table.holdings).toMatchObject([{ name: 'Sword', purseId: result, unitCopper: 1500 }])
  expect(table.purses).toHaveLength(2)
})

test('whoever is brought back is the same again, with what only the DM knows, and a second one of them somebody else', () => {
  // The attunement limit and the ring's true name aren't on the sheet, so they can come back only
  // through `earlier`.
  const earlier = purse({ id: 'cleo', name: 'Cleo', attunementLimit: 5, sheet, copper: 700 })
  const ring = holding({ purseId: 'cleo', name: 'Cursed ring', unitCopper: 9000, unidentified: { name: 'Ring' } })
  const back = addCampaignCharacter(sheet, { purse: earlier, carried: [ring] })
  const { table, result } = applyEdit(campaign(), dm, back)
  // The edit drops the ids of carried goods, so the ring comes back under another id and is
  // compared without it.
  const { id: _, ...kept } = ring
  expect(table.purses).toContainEqual(expect.objectContaining({ id: 'cleo', attunementLimit: 5, coins: sheet.coins }))
  expect(table.holdings).toMatchObject([kept])
  // The id `cleo` is in use by now, so `earlier` is passed over as a whole: the newcomer gets an
  // id of its own and the sheet's sword instead of a second ring. That makes three purses: the
  // first one, Cleo and her double.
  const again = applyEdit(table, dm, back)
  expect([result, new Set(again.table.purses.map(({ id }) => id)).size]).toEqual(['cleo', 3])
  expect(again.table.holdings.map(({ name }) => name).toSorted()).toEqual(['Cursed ring', 'Sword'])
})

test('a profile replaces a sheet, never money or goods, until it is detached', () => {
  const start = campaign({ holdings: [holding()] })
  const { table } = applyEdit(start, dm, importCharacterProfile('ana', 'profile', sheet))
  expect(table.purses).toMatchObject([{ name: 'Cleo', coins: purse().coins, profileId: 'profile', sheetRevision: 1 }])
  // The very same array, not just an equal one: a profile doesn't touch the holdings.
  expect(table.holdings).toBe(start.holdings)
  // The last argument asks to keep an existing sheet. There is one since the first import, so the
  // edit returns early and the table stays the same object.
  expect(applyEdit(table, dm, importCharacterProfile('ana', 'other', sheet, true)).table).toBe(table)
  expect(applyEdit(table, dm, detachAccountProfile('profile')).table.purses[0]).not.toHaveProperty('profileId')
})

/**
 * The reader can come back with nothing, so the helper throws rather than let a test go on without
 * a sheet.
 */
const imported = (): ImportedSheet => {
  const file = { edition: '2014', purseId: 'ana', name: 'Cleo', equipment: 'Sword', coins: { gp: 3 } }
  const read = normalizeImportedSheet(file)
  if (!read) throw new Error('The sheet was not read.')
  return read
}

test('a file brings money and goods for the DM, where there are none yet', () => {
  // No coins and no goods: the two are judged separately, and each is filled from the file only
  // where it is empty.
  const poor = campaign({ purses: [purse({ copper: 0 })] })
  const byDm = applyEdit(poor, dm, importSheet(imported()))
  expect(byDm.table.purses).toMatchObject([{ coins: { gp: 3 } }])
  expect(byDm.table.holdings.map(({ name }) => name)).toEqual(['Sword'])
  // The result holds the labels of what the sheet still leaves blank, here the first three of
  // them.
  expect(byDm.result.slice(0, 3)).toEqual(['Class', 'Race', 'Armor class'])

  // This character has a rope and money of its own, so neither the sword nor the 3 gp is taken
  // over.
  const rich = campaign({ holdings: [holding()] })
  expect(applyEdit(rich, dm, importSheet(imported())).table).toMatchObject({
    holdings: [{ name: 'Rope' }],
    purses: [{ coins: purse().coins }],
  })
  // The same poor character, but a player at the device: the sheet is saved, and the step that
  // brings in possessions is left out.
  const byPlayer = applyEdit(poor, player('ana'), importSheet({ ...imported(), name: 'Ana' }))
  expect([byPlayer.table.holdings, byPlayer.table.purses[0]?.coins.gp]).toEqual([[], 0])
})

test('a second file takes away nothing that it doesn’t tell', () => {
  // The file's text '17' is stored as the number 17 under `ac`, and its race under `species`. The
  // second file names neither, so both have to come from what was kept of the first.
  const first = applyEdit(campaign(), dm, importSheet({ ...imported(), armorClass: '17', race: 'Elf' })).table
  const { table, result } = applyEdit(first, dm, importSheet({ ...imported(), classLevel: 'Bard 2' }))
  expect(table.purses[0]?.sheet).toMatchObject({ ac: 17, species: 'Elf', classes: 'Bard 2' })
  // Class, race and armor class are filled in after the two files, so the list of blanks now
  // starts further down.
  expect(result[0]).toBe('Hit points')
})

test('of a file that is brought again, the notes get only what changed', () => {
  // Imports the two texts one after the other into the same table. The line about the gulls is
  // there after the first, so the second adds only 'Age: 21', and the older age stays.
  const notes = ['Age: 20\nGrew up among gulls.', 'Age: 21\nGrew up among gulls.'].reduce(
    (table, other) => applyEdit(table, dm, importSheet({ ...imported(), other })).table,
    campaign(),
  ).purses[0]?.sheet?.notes
  expect(notes).toBe('Sword\n\nAge: 20\nGrew up among gulls.\n\nAge: 21')
})

test('a second file brings no money or goods that only the first one told of, and that are spent', () => {
  const first = applyEdit(campaign({ purses: [purse({ copper: 0 })] }), dm, importSheet(imported())).table
  const [ana] = first.purses
  // Empties the purse and the holdings after the first import, as if the 3 gp and the sword had
  // been used up.
  const spent = campaign({ ...first, purses: ana ? [{ ...ana, coins: emptyCoins() }] : [], holdings: [] })
  // This page tells of no possessions. The edit fills in the sheet from the earlier file, but
  // takes money and goods from the new reading alone; with the combined one, the sword and the 3
  // gp would come back.
  const page = { ...imported(), equipment: '', coins: emptyCoins(), race: 'Elf' }
  const { purses, holdings } = applyEdit(spent, dm, importSheet(page)).table
  expect([purses[0]?.sheet?.species, purses[0]?.coins, holdings]).toEqual(['Elf', emptyCoins(), []])
})

describe('a new character of a party that is aboard a ship', () => {
  const board = (purseId: string): Step => [dm, { kind: 'ship-board', purseId, action: 'board' }]
  // Adds a character and spreads its placement into the answer, so that a test can ask for the
  // purse, the ship and the party directly.
  const join = (table: CampaignTable) => {
    const { table: after, result } = applyEdit(table, dm, addCampaignCharacter(sheet))
    const purse = after.purses.find(({ id }) => id === result) ?? refuse('Nobody came.')
    return { after, ...characterPlacement(after, purse) }
  }

  test('is aboard, too, and lands with the others as one party', () => {
    // Ana goes aboard first; the newcomer is to follow because nobody else of the party stayed
    // ashore.
    const aboard = afterAtGull(harbour(), board('ana'))
    const { after, purseId, shipId } = join(aboard)
    expect(shipId).toBe('gull')
    // In a room, the edit travels with what follows from it.
    const inRoom = applyCommand(aboard, dm, { id: 'p', ...diffToPatch(aboard, after) }, { source: 'server' })
    // The patch is the difference between the two tables. Applied to the earlier one as a command,
    // it must lead to the same fleet as the edit did.
    expect(inRoom.journal.fleet).toEqual(after.journal.fleet)
    // One that was added by mistake goes again, though nobody lands at sea.
    expect(applyEdit(after, dm, removePurse(purseId)).table.journal.fleet?.aboard).toHaveLength(1)
    // The ship has to reach the mill before anybody disembarks, so this step comes first in the
    // list below.
    const teleport = { kind: 'ship-teleport', destinationId: 'mill', facilityId: null, reason: '' }
    const land = (id: string): Step => [dm, { kind: 'ship-board', purseId: id, action: 'disembark' }]
    const landed = afterAtGull(after, [dm, teleport], land('ana'), land(purseId))
    // Asks only that these two are among the members, in whatever order.
    expect(groupMembers(landed, 'main').map(({ id }) => id)).toEqual(expect.arrayContaining(['ana', purseId]))
    expect(groupPlace(landed, 'main').locationId).toBe('mill')
  })

  test('and a group ends with the last of those who boarded one by one', () => {
    const aboard = afterAtGull(harbour(), board('ben'), board('cleo'))
    // Removes Ben and then Cleo, each from the table that the removal before left. With the
    // second, nobody of the group remains, and it counts as merged.
    const left = ['ben', 'cleo'].reduce((table, id) => applyEdit(table, dm, removePurse(id)).table, aboard)
    expect(left.journal.world?.groups).toMatchObject([{ id: 'scouts', status: 'merged' }])
  })

  test('and a new fund isn’t: money goes nowhere', () => {
    const aboard = afterAtGull(harbour(), board('ana'))
    const { table } = applyEdit(aboard, dm, storeNewPurse(newPurseTemplate('party')))
    expect(table.purses).toHaveLength(aboard.purses.length + 1)
    // The same object as before: a fund adds a purse and leaves the fleet alone.
    expect(table.journal.fleet).toBe(aboard.journal.fleet)
  })

  // In the first case a newcomer joins before Ana boards and remains ashore, so the next one has
  // company there. In the second, Ana takes the only passenger's place. Both must leave the
  // newcomer in the party.
  test.each([
    ['others of the party are ashore', join(harbour()).after, [board('ana')]],
    [
      'the ship has no room for one more',
      harbour({ vessel: { stats: { ...gull.stats, passengers: 1 } } }),
      [board('ana')],
    ],
  ])('stays ashore while %s', (_, start, steps) => {
    expect(join(afterAtGull(start, ...steps))).toMatchObject({ inParty: true })
  })
})
