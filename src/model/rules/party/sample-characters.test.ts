/*
 * Checks who shares coins and joins fights by default when a campaign still holds sample
 * characters, people of its own, or the dead. Each test builds a table from a few purses and
 * compares the usual recipients with the leftover sample, the player's view or the party's
 * combatants.
 */
import { expect, test } from 'vitest'
import { campaign, purse } from '../../testing/campaign.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { partyCombatants } from '../encounters/party-combatants.ts'
import { playerView } from '../../view/player-view.ts'
import { usualRecipients } from '../splits/plan-coin-split.ts'
import { leftoverSample } from './sample-characters.ts'

const hemi = purse({ id: 'hemi', name: 'Hemi' })
const ana = purse()
const sheet = blankCharacterSheet()

// Hemi is left over only once a player character without a sample name is there and Hemi has no
// sheet. An NPC doesn't count as such a character, so in the last case Hemi still shares.
test.each([
  ['the sample alone shares', [hemi], ['hemi'], 0],
  ['beside people of the campaign’s own, it doesn’t', [hemi, ana], ['ana'], 1],
  [
    'also where one of it has a sheet already',
    [hemi, purse({ id: 'kaito', name: 'Kaito', sheet })],
    ['hemi', 'kaito'],
    0,
  ],
  ['unless the DM keeps it', [{ ...hemi, sheet }, ana], ['ana', 'hemi'], 0],
  ['and a DM’s character isn’t one of the party', [hemi, { ...ana, control: 'npc' as const }], ['hemi'], 0],
])('%s', (_, purses, sharing, left) => {
  const table = campaign({ purses })
  expect(usualRecipients(table, 'dm')).toEqual(sharing)
  expect(leftoverSample(table)).toHaveLength(left)
})

test('a player shares with the same people as the DM, whose sheets they can’t read', () => {
  const innkeeper = purse({ id: 'vex', name: 'Vex', control: 'npc', nonParty: true, sheet })
  // Ana's name isn't a sample one, so Kaito without a sheet is left aside, while Hemi's sheet
  // keeps Hemi in.
  const party = [ana, { ...hemi, sheet }, purse({ id: 'kaito', name: 'Kaito' }), innkeeper]
  const company = { purseId: 'vex', inParty: true, locationId: null, visible: true, sheetVisible: false }
  const known = { description: '', locationId: 'inn', visible: true, barterAllowed: false, controllerPurseId: null }
  const world = { ...emptyWorld(), npcs: [{ ...known, id: 'vex', name: 'Vex' }], characterPositions: [company] }
  const table = campaign({ purses: party, journal: { ...campaign().journal, world } })
  const seen = playerView(table, { id: '', role: 'player', purseIds: ['ana'] }, { directory: true })
  // The check for sample characters accepts `hasSheet` in place of a sheet, so a copy that lacks
  // Hemi's sheet can still give the DM's answer.
  expect(usualRecipients(seen, 'player')).toEqual(usualRecipients(table, 'dm'))
  expect(usualRecipients(table, 'dm')).toEqual(['ana', 'hemi'])
  // Which of their own people has a sheet, and may fight, only the DM knows.
  expect(seen.purses.map(({ id, hasSheet }) => [id, hasSheet])).toContainEqual(['vex', undefined])
})

// Both cases keep three failed death saves, so only the hit points decide: at 0 Ben is left out,
// at 1 he is back.
test.each([
  [0, ['ana']],
  [1, ['ana', 'ben']],
])('who has died takes no share and joins no fight, until they are back: %s hit points', (hp, taking) => {
  const ben = purse({ id: 'ben', name: 'Ben', sheet: { ...sheet, hp, maxHp: 9, deathFailures: 3 } })
  const table = campaign({ purses: [ana, ben] })
  expect(usualRecipients(table, 'dm')).toEqual(taking)
  expect(partyCombatants(table, []).map(({ id }) => id)).toEqual(taking)
})
