/*
 * Checks what an encounter keeps and what it loses when it is imported, copied, fought again or
 * carried into a campaign whose people have changed. Each test builds a small encounter, sends it
 * through the functions of encounter-file.ts and looks at the recipients, ids and hit points that
 * come out. One also follows a copy through encounterOfToday.
 */
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { type Encounter, encounterSchema, newEncounter } from '#model/records/encounters/encounter.ts'
import { encounterOfToday } from '#model/rules/encounters/encounter-of-today.ts'
import { partyCombatants } from '#model/rules/encounters/party-combatants.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { encounterCopy, encounterFileName, encounterFromFile, withoutGone, withOwnCreatures } from './encounter-file.ts'

test('a file is imported without recipients and results of its old campaign, and a copy without what tables gave', () => {
  const loot = (name: string) => ({ ...newLootRow(name), name })
  // Only the hit points are set. The maximum stays at the 10 of a new enemy, so 3 is wounded and
  // 11 is refused.
  const enemy = (hp: number) => ({ ...newCustomEnemy('a'), hp })
  const mine = { ...loot('Sword'), purseId: 'ana' }
  const body: Encounter = {
    ...newEncounter(),
    loot: [mine, { ...loot('Gem'), sourceTableId: 't' }],
    tables: [{ id: 't', name: 'Hoard', selected: 0, entries: [{ weight: 1, loot: mine }] }],
    coinPurseId: 'ana',
    combatants: [enemy(3)],
  }
  const imported = encounterFromFile({ body, status: 'awarded', award: {} })
  // The exported wrapper and the bare record must come out alike: status and award change nothing.
  expect(imported).toEqual(encounterFromFile(body))
  // Arrays must match in length here too, so a lone Sword proves that the Gem with its
  // sourceTableId is gone.
  expect(imported).toMatchObject({
    coinPurseId: '',
    loot: [{ name: 'Sword', purseId: '' }],
    tables: [{ selected: null }],
  })
  expect(imported.combatants).toEqual(body.combatants)
  // Unlike an import, a copy keeps 'ana' as the recipient of the Sword. The enemy goes from 3 back
  // to 10.
  expect(encounterCopy(body, 'Copy')).toMatchObject({ name: 'Copy', combatants: [{ hp: 10 }], loot: [mine] })
  expect(encounterFileName('Goblin Ambush!')).toBe('Goblin_Ambush_.json')
  expect(() => encounterFromFile({ body: { ...body, combatants: [enemy(11)] } })).toThrow(
    'HP cannot exceed maximum HP.',
  )
  for (const junk of [null, [], 'text', {}, { kind: 'velto', version: 2 }])
    expect(() => encounterFromFile(junk)).toThrow('This file is no encounter.')
})

test('a copy has its characters whole, and as their sheets say by the time it is played', () => {
  const joined = partyCombatants(campaign({ purses: [purse()] }), []).map((ana) => ({ ...ana, hp: 2, maxHp: 10 }))
  const copy = encounterCopy({ ...newEncounter(), activeId: 'ana', combatants: joined }, 'Copy')
  const purses = [purse({ sheet: { ...blankCharacterSheet(), hp: 9, maxHp: 12 } })]
  expect(copy.combatants).toMatchObject([{ hp: 10 }])
  // The copy rests at its old maximum of 10, yet a draft takes the 9 of 12 that the sheet has by
  // now.
  expect(encounterOfToday({ status: 'draft', body: copy }, campaign({ purses })).combatants).toMatchObject([
    { hp: 9, maxHp: 12 },
  ])
})

test('a fight that is fought again has its characters, and creatures of its own', () => {
  const combatants = [...partyCombatants(campaign({ purses: [purse()] }), []), newCustomEnemy('wolf')]
  const again = withOwnCreatures({ ...newEncounter(), activeId: 'wolf', combatants })
  const [ana, wolf] = again.combatants
  // The turn must move to the new id together with the creature, or it would point at nobody.
  expect(again.activeId).toBe(wolf?.id)
  expect([ana?.id, wolf?.id]).toEqual(['ana', expect.not.stringContaining('wolf')])
})

test('what is used again leaves behind whoever is gone from the campaign', () => {
  const [ana, ben, fund] = [purse(), purse({ id: 'ben' }), purse({ id: 'fund', kind: 'party' })]
  const loot = { ...newLootRow('gem'), purseId: 'ben' }
  const body: Encounter = {
    ...newEncounter(),
    combatants: [...partyCombatants(campaign({ purses: [ana, ben] }), []), newCustomEnemy('wolf')],
    activeId: 'ben',
    loot: [loot],
    tables: [{ id: 't', name: 'Hoard', selected: null, entries: [{ weight: 1, loot }] }],
    coinSplit: { purseIds: ['ana', 'ben'], remainderRule: 'recipient', remainderPurseId: 'ben' },
    poolFundId: 'fund',
  }
  expect(withoutGone(body, campaign({ purses: [ana, ben, fund] }))).toEqual(body)
  expect(withoutGone(body, undefined)).toEqual(body)
  const left = withoutGone(body, campaign({ purses: [ana] }))
  // What is left must still be a valid record, not merely one without the missing ids.
  expect(encounterSchema.parse(left)).toEqual(left)
  expect(left.combatants.map(({ id }) => id)).toEqual(['ana', 'wolf'])
  expect(left.coinSplit).toEqual({ purseIds: ['ana'], remainderRule: 'recipient' })
  // Searching the whole text covers turn, loot, table entries, coin split and fund at once.
  expect(JSON.stringify(left)).not.toMatch(/"(?:ben|fund)"/)
  // With no recipient left, the split goes altogether instead of staying with an empty list.
  expect(withoutGone(body, campaign({ purses: [] })).coinSplit).toBeUndefined()
})
