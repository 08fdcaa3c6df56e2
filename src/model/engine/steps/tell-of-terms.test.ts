/*
 * Runs commands of the DM and compares, word for word, what a player can read of them afterwards.
 * Nearly all cases go through toldOf, which applies one command, builds the player's view of the
 * result and flattens its news into a list of texts and lines. Empty lists count as much as full
 * ones: they pin down which changes stay silent. Several cases start from the same table, which
 * works because applyCommand returns a new one.
 */
import { expect, test } from 'vitest'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { campaign, dm, holding, player, purse, stockLine } from '../../testing/campaign.ts'
import { barnJob, estate, inMill } from '../../testing/estate.ts'
import { coast } from '../../testing/sea-chart.ts'
import { gullOf, harbour } from '../../testing/ship.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { characterSheetView } from '../../rules/characters/character-sheet-view.ts'
import { partyLayoutFingerprint } from '../../rules/party/group-members.ts'
import { shipFingerprint } from '../../rules/fleet/ship-fingerprint.ts'
import { greta, staffedMill } from '../../testing/staffed-mill.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { playerView } from '../../view/player-view.ts'
import { applyCommand } from '../apply-command.ts'

/** What a player reads of a command of the DM's, and each line of it. */
function toldOf(table: CampaignTable, command: object, ...purseIds: string[]): string[] {
  // The id is only a default: a command that brings its own overwrites it.
  const after = applyCommand(table, dm, unchecked({ id: 'c', ...command }))
  // Other kinds of answers and news marked as told by another are left out, so an empty result
  // doesn't mean that the player was shown nothing at all.
  const news = toldAnswers(playerView(after, player(...purseIds)), purseIds).filter(
    ({ kind, toldByOther }) => kind === 'news' && !toldByOther,
  )
  // Each text is followed by its own lines, and news already in the table comes along too.
  return news.flatMap(({ text, lines = [] }) => [text, ...lines])
}

/**
 * 30 copper are the 3 sp that the cases below expect as the old amount. Whether the tax is active
 * is added wherever it is used.
 */
const tax = {
  id: 'tax',
  name: 'Tax',
  purseId: 'ana',
  kind: 'expense',
  copper: 30,
  periodDays: 30,
  holdingId: '',
} as const
/**
 * The terms stand apart from the running debt, because the command that changes a loan carries
 * only terms. A rate of 250 reads as 2.5%.
 */
const pledge = { name: 'Pledge', purseId: 'ana', lenderId: 'ben', rateBps: 250, periodDays: 30, compound: false }
const debt = { id: 'pledge', principal: 900, interest: 0, due: 0, carryDays: 0, interestRemainder: 0, paid: 0 }
const rules = [{ ...tax, active: true, carryDays: 0, arrears: 0 }]
/**
 * The payment of 20 copper is the installment of 2 sp that the loan case names as the old one.
 */
const finance = { ...emptyFinance(), day: 5, rules, loans: [{ ...pledge, ...debt, payment: 20 }] }
const mill = staffedMill({ journal: { finance } })
const rental = { propertyId: 'mill', tenant: 'Ivo', occupied: true, active: true, periodDays: 7, notes: '' }

// A line names the old terms only where there were some, so the new rent has no "until now". In
// the loan case the new rate is 0, and the interest is therefore missing from the new half of the
// line.
test.each([
  [
    'a rent',
    { kind: 'estate-rent', before: null, rental: { ...rental, incomeCopper: 50, upkeepCopper: 0 } },
    ['Old mill: rent: +5 sp every 7 days'],
  ],
  [
    'a higher tax',
    { kind: 'finance-rule', rule: { ...tax, copper: 90, active: true } },
    ['Tax: −9 sp every 30 days, until now −3 sp every 30 days'],
  ],
  ['the end of a tax', { kind: 'finance-rule-delete', ruleId: 'tax' }, ['Tax: no longer −3 sp every 30 days']],
  [
    'a loan that is called in',
    { kind: 'finance-terms', loanId: 'pledge', terms: { ...pledge, rateBps: 0, payment: 900 } },
    ['Pledge: an installment of 9 gp every 30 days, until now 2.5% interest and an installment of 2 sp every 30 days'],
  ],
])('whoever has to pay or gets paid hears of %s', (_, command, lines) => {
  expect(toldOf(mill, command, 'ana')).toEqual(['The DM changed what Ana regularly pays or gets', ...lines])
})

test('whoever is hired is told of by name, and what nobody agreed on anew isn’t news', () => {
  const hans = { ...greta, id: 'hans', name: 'Hans', manager: false, duties: [] }
  // A wage that begins is left out of the changed terms, so hiring Hans adds no line here.
  expect(toldOf(mill, { kind: 'estate-staff', before: null, staff: hans }, 'ana')).toEqual([])
  // Only the name differs. Amount and period give the same text as before, and without a
  // difference in the text there is no line.
  expect(toldOf(mill, { kind: 'finance-rule', rule: { ...tax, name: 'Toll', active: true } }, 'ana')).toEqual([])
})

test('whoever the DM buys or sells something for hears what it cost or brought, each time', () => {
  // The rope is worth 40 copper and sells for 2 sp, which is half of that.
  const table = campaign({
    stock: [stockLine({ id: 'ale', name: 'Ale', copper: 7 })],
    holdings: [holding({ unitCopper: 40 })],
  })
  const buy = { id: 'first', kind: 'buy', stockId: 'ale', purseId: 'ana', quantity: 1 } as const
  const bought = 'Bought 1 Ale from The Full Sack: −7 cp'
  const sold = 'Sold 1 Rope to The Full Sack: +2 sp'
  // The purchases differ in nothing but their ids, and yet both lines have to be kept.
  const twice = applyCommand(applyCommand(table, dm, buy), dm, { ...buy, id: 'second' })
  const told = toldOf(twice, { kind: 'sell', holdingId: 'rope', shopId: 'shop', quantity: 1 }, 'ana')
  // Three commands share one heading, with their lines in the order in which they were given.
  expect(told).toEqual(['The DM acted for Ana', bought, bought, sold])
  // What Ana buys herself leaves no news behind.
  expect(applyCommand(table, player('ana'), buy).journal.news).toBeUndefined()
})

test('whoever the DM takes goods or coins from on their sheet hears what, and a new name is no news', () => {
  // Players know the relic only as "Old cup", so the line about its loss must not give away the
  // real name.
  const relic = holding({ id: 'relic', name: 'Relic of Doom', quantity: 1, unidentified: { name: 'Old cup' } })
  const farm = holding({ id: 'farm', name: 'Farm', quantity: 1, kind: 'property' })
  const table = campaign({ holdings: [holding({ quantity: 5 }), relic, farm] })
  const [ana] = table.purses
  // This narrows the type for what follows and stops the test at once if the fixture has no purse.
  if (!ana) throw new Error('Nobody is here.')
  const before = characterSheetView(ana, table.holdings, undefined)
  const save = (change: Partial<typeof before>) => ({
    kind: 'character',
    purseId: 'ana',
    before,
    sheet: { ...before, ...change },
  })
  const isRope = ({ name }: { name: string }) => name === 'Rope'
  // The saved sheet replaces the whole equipment. A list with nothing but 2 ropes therefore takes
  // away the farm and the cup as well, and 3 of the 5 ropes.
  const fewer = before.equipment.filter(isRope).map((rope) => ({ ...rope, quantity: 2 }))
  const renamed = before.equipment.map((line) => (isRope(line) ? { ...line, name: 'Cord' } : line))
  const coins = { ...before.coins, gp: before.coins.gp - 10 }
  const text = 'The DM changed what Ana has'
  const lines = ['Lost 10 gp', 'Lost a Farm', 'Lost an Old cup', 'Lost 3 × Rope']
  const saved = save({ coins, equipment: fewer })
  expect(toldOf(table, saved, 'ana')).toEqual([text, ...lines])
  // The same a minute ago doesn't swallow any of it.
  const news = [{ id: 'earlier', at: Date.now(), purseId: 'ana', text, lines }]
  // The earlier entry has the same text and purse and is only moments old, so the new lines join
  // it: one heading, and each line twice.
  const again = toldOf({ ...table, journal: { ...table.journal, news } }, saved, 'ana')
  expect(again).toEqual([text, ...lines, ...lines])
  // Each line keeps its quantity, so nothing was gained or lost.
  expect(toldOf(table, save({ equipment: renamed }), 'ana')).toEqual([])
})

test('a sheet that the DM saves tells of experience and of goods, and whoever leaves the party hears that', () => {
  const sheet = { ...blankCharacterSheet(), name: 'Ana', xp: 300 }
  const table = campaign({ purses: [purse({ sheet })], holdings: [holding({ quantity: 5 })] })
  const [ana] = table.purses
  if (!ana) throw new Error('Nobody is here.')
  const before = characterSheetView(ana, table.holdings, undefined)
  // One save changes two things, from 300 to 900 XP and from 5 ropes to none, and the player must
  // hear of both.
  const saved = { kind: 'character', purseId: 'ana', before, sheet: { ...before, xp: 900, equipment: [] } }
  expect(toldOf(table, saved, 'ana')).toEqual(['Ana has 900 XP, until now 300', 'Lost 5 × Rope'])
  const placed = characterPlacement(table, ana)
  // The present placement serves as the state before and as the base of the new one, so that only
  // the place in the party differs.
  const away = { kind: 'character-position', ...placed, before: placed, inParty: false }
  expect(toldOf(table, away, 'ana')).toEqual(['The DM changed where Ana is', 'No longer with the party'])
})

test('whoever the DM sends with another group hears that, and when all are together again', () => {
  const table = campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] })
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', locationId: null, memberIds: ['ana'] }
  // The fingerprint has to come from the table that the command runs on. The merge below takes its
  // own from the table after the split, where the groups are others.
  const split = { kind: 'party-split', before: partyLayoutFingerprint(table), groups: [scouts] }
  expect(toldOf(table, split, 'ana')).toEqual(['The DM changed where Ana is', 'In the group “Scouts”'])
  // Ben stays in his group, so the split is no news to him.
  expect(toldOf(table, split, 'ben')).toEqual([])
  const apart = applyCommand(table, dm, unchecked({ id: 'split', ...split }))
  const merge = {
    kind: 'party-merge',
    before: partyLayoutFingerprint(apart),
    groupIds: ['main', 'scouts'],
    intoLocationId: null,
  }
  // Only the last line is looked at, since Ana's news of the split is already in this table.
  expect(toldOf(apart, merge, 'ana').at(-1)).toBe('The whole party is together again')
})

test('whoever the DM stores goods for hears that', () => {
  const table = estate({ goods: [holding({ id: 'bars', name: 'Iron bar', quantity: 4, weight: 1 })] })
  const store = { kind: 'estate-storage', propertyId: 'mill', holdingId: 'bars', quantity: 3, direction: 'deposit' }
  // The line names the 3 bars that were moved, not the 4 that there were.
  expect(toldOf(table, { ...store, purseId: 'ana', override: true }, 'ana')).toEqual([
    'The DM changed what Ana has',
    'Put into storage: 3 × Iron bar',
  ])
})

/**
 * 40 copper are the 4 sp a day that the dearer port is compared with.
 */
const ship = harbour({ vessel: { dockedCopper: 40 } })
/**
 * The fingerprint fits this one table, so the cases that use it have to run on the same ship.
 */
const gullNow = { propertyId: 'gull', before: shipFingerprint(ship, 'gull') }

// Damage of 30 takes the sails from 100 to 70. The last case changes only the DM's notes, which
// must not reach the players, not even as an empty piece of news.
test.each([
  [
    'hit',
    { kind: 'ship-damage', ...gullNow, componentId: 'sails', damage: 30, reason: 'A storm' },
    ['Sails: 70 of 100 HP, until now 100'],
  ],
  [
    'moved',
    { kind: 'ship-teleport', ...gullNow, destinationId: 'mill', facilityId: null, reason: '' },
    ['Now at Mill'],
  ],
  [
    'made dearer',
    { kind: 'ship-configure', before: gullOf(ship), vessel: { ...gullOf(ship), dockedCopper: 90 } },
    ['A day in port costs 9 sp, until now 4 sp'],
  ],
  ['only given a note', { kind: 'ship-configure', before: gullOf(ship), vessel: { ...gullOf(ship), dmNotes: '' } }, []],
])('whoever may use a ship hears that it was %s', (_, command, lines) => {
  // Without lines the heading has to be missing too.
  expect(toldOf(ship, command, 'ben')).toEqual(lines.length > 0 ? ['The DM changed Gull', ...lines] : [])
})

test('whoever keeps goods behind a door that closes to them hears what is there, once', () => {
  const table = estate({ goods: [holding({ id: 'bars', name: 'Iron bar', quantity: 4, custody: inMill })] })
  const still = 'Still yours there: 4 × Iron bar. The DM can get it out.'
  const handover = { kind: 'estate-handover', propertyId: 'mill', toId: 'ben', reason: 'Bought out' }
  // The goods are named under the handover's own news, without a second heading about a closed
  // mill, and only once although the news is read for two purses.
  expect(toldOf(table, handover, 'ana', 'fund')).toEqual([
    'Old mill now belongs to Ben: Bought out',
    'Goods there: none',
    still,
  ])
  const [site] = table.journal.propertyOperations?.sites ?? []
  // With only Ben on the list, Ana loses the access she had.
  const shut = { kind: 'estate-site', before: site, site: { ...site, access: 'selected', accessPurseIds: ['ben'] } }
  expect(toldOf(table, shut, 'ana')).toEqual(['Old mill is closed to you now', still])
  // The site changes here as well, but Ana is on the list and can still get in, so there is
  // nothing to tell.
  const open = { kind: 'estate-site', before: site, site: { ...site, access: 'selected', accessPurseIds: ['ana'] } }
  expect(toldOf(table, open, 'ana')).toEqual([])
})

test('whoever works behind such a door, or is aboard, hears who can bring them out', () => {
  const jobs = [barnJob({ status: 'active', assignments: [{ purseId: 'ana', share: 100 }] })]
  const to = { kind: 'estate-handover', toId: 'ben', reason: 'Lost at dice' }
  // The handover brings other lines too; this case asks only for the one about the work.
  expect(toldOf(estate({ operations: { jobs } }), { ...to, propertyId: 'mill' }, 'ana')).toContain(
    'Ana still works there: A barn. The DM can end it.',
  )
  expect(toldOf(coast(), { ...to, propertyId: 'gull' }, 'ana')).toContain(
    'Ana is still aboard. The DM can bring them ashore.',
  )
})

test('players hear whom they speak for by now, and for whom no longer', () => {
  const [mira] = ship.journal.world?.npcs ?? []
  // Whoever speaks for the NPC is the only difference between the two records of the command.
  const lend = (before: object | undefined, purseId: string | null) =>
    ({ kind: 'npc-save', before, npc: { ...before, controllerPurseId: purseId } }) as const
  const lent = applyCommand(ship, dm, unchecked({ id: 'lend', ...lend(mira, 'ana') }))
  const about = 'The DM changed who speaks for Mira'
  // The second command has to start from Mira as the first one left her.
  const again = lend(lent.journal.world?.npcs[0], 'ben')
  expect(toldOf(ship, lend(mira, 'ana'), 'ana')).toEqual([about, 'You do from now on'])
  expect(toldOf(lent, again, 'ben')).toEqual([about, 'You do from now on'])
  // Ana's list may still have what she heard at the first lending, so only the new line is looked
  // for.
  expect(toldOf(lent, again, 'ana')).toContain('You no longer do')
})
