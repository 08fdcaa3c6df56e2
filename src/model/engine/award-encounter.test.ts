/*
 * Checks that an encounter's coins, items, pooled goods and experience reach the campaign together
 * and no more than once. A shared campaign with empty purses and one reviewed encounter feed most
 * tests, which pass them to awardEncounter or awardEncounterXp and read the returned table. Each
 * call leaves its input as it was, so the award must be carried over by hand, as whoever keeps the
 * encounter would do, before a second call can know of the first. The later tests cover what
 * players may read, refusals, experience given afterwards or taken back, and 400 random awards
 * compared with their preview.
 */
import { expect, test } from 'vitest'
import { canonicalJson } from '../base/canonical-json.ts'
import { coinsToCopper } from '../base/money/coins.ts'
import { Refusal } from '../base/refusal.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Encounter } from '../records/encounters/encounter.ts'
import { newLootRow } from '../records/encounters/encounter-loot.ts'
import { newEncounter } from '../records/encounters/encounter.ts'
import type { EncounterXpRequest } from '../records/encounters/encounter-xp-request.ts'
import { emptyWorld } from '../records/world/world-state.ts'
import { characterXp } from '../rules/characters/experience.ts'
import { coinShares, encounterSplitPlan, previewLootRecipients } from '../rules/encounters/loot-review.ts'
import { campaign, dm, money, player, position, purse } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import { randomAward } from '../testing/random/random-encounter.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { playerView } from '../view/player-view.ts'
import { applyCommand } from './apply-command.ts'
import { awardEncounter, awardEncounterXp } from './award-encounter.ts'

/**
 * Everybody starts at 0 copper, so the money read after an award is exactly what the award gave.
 */
const table = campaign({
  purses: [
    purse({ copper: 0 }),
    purse({ id: 'ben', name: 'Ben', copper: 0 }),
    purse({ id: 'cleo', name: 'Cleo', copper: 0 }),
    purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 0 }),
  ],
})
/**
 * Status review, revision 3 and no award are what awardEncounter needs to go on; requests below
 * repeat revision 3 to match.
 */
const inReview = (body: Partial<Encounter>) =>
  ({ id: 'local-a', status: 'review', revision: 3, award: null, body: { ...newEncounter(), ...body } }) as const
const relic = { ...newLootRow('relic'), name: 'Relic of Doom', notes: 'It ends the world.' }
/**
 * The coins come to 7 + 50 + 300 = 357 copper. Split between Ana and Ben that is 178 each, and the
 * odd copper goes to the party fund.
 */
const spoils = inReview({
  name: 'The toll bridge (copy) (copy 2)',
  notes: 'The troll is a spy.',
  coins: { cp: 7, sp: 0, ep: 1, gp: 3, pp: 0 },
  coinSplit: { purseIds: ['ana', 'ben'], remainderRule: 'party-fund' },
  loot: [
    { ...relic, purseId: 'ana', unidentified: { name: 'Old bone' } },
    { ...newLootRow('arrows'), name: 'Arrows', quantity: 20, pool: true },
  ],
})
/**
 * 1000 among three is 333 each, with 1 left over.
 */
const xp: EncounterXpRequest = { unit: 'xp', purseIds: ['ana', 'ben', 'cleo'], total: 1000 }

test('coins, items, pool and experience arrive together, once', () => {
  const first = awardEncounter(table, dm, spoils, { revision: 3, xp, receiptId: 'r' })
  const after = first.table
  expect(['ana', 'ben', 'cleo', 'fund'].map((id) => money(after, id))).toEqual([178, 178, 0, 1])
  // Item ids are built from the receipt id, so the r passed above shows up in both. Pooled arrows
  // go to the fund and not to a character.
  expect(after.holdings.map(({ id, purseId, quantity }) => [id, purseId, quantity])).toEqual([
    ['r-item-0', 'ana', 1],
    ['r-pool-0', 'fund', 20],
  ])
  // 178 copper reads as 1 gp, 7 sp, 8 cp. The copy suffixes are gone from the encounter's name,
  // and the relic goes by its unidentified name.
  expect(after.journal.news?.map(({ text, lines = [] }) => [text, ...lines])).toEqual([
    ['Ana got 1 gp, 7 sp, 8 cp, an Old bone: The toll bridge', '333 XP'],
    ['Ben got 1 gp, 7 sp, 8 cp: The toll bridge', '333 XP'],
    ['Cleo got 333 XP: The toll bridge'],
  ])
  expect(after.purses.map((owner) => characterXp(after, owner))).toEqual([333, 333, 333, 0])
  // The total counts what was really given, 3 × 333 = 999, and not the 1000 that was asked for.
  expect(first.award).toMatchObject({ receiptId: 'r', poolFundId: 'fund', xp: { total: 999, remainder: 1 } })

  // The encounter is now at revision 4 while the request still says 3. An existing award is
  // returned before the revision is compared, so a late repeat gets the old answer instead of a
  // refusal.
  const awarded = { ...spoils, status: 'awarded', revision: 4, award: first.award } as const
  const again = awardEncounter(after, dm, awarded, { revision: 3, xp, receiptId: 's' })
  expect(again).toEqual({ table: after, award: first.award, duplicate: true })
  expect(awardEncounterXp(after, dm, awarded, xp)).toEqual({ table: after, award: first.award, duplicate: true })

  const seen = canonicalJson(playerView(after, player('ben')))
  expect(seen).toContain('Old bone')
  for (const secret of ['Relic', 'ends the world', 'spy']) expect(seen).not.toContain(secret)
})

test('whoever was deleted since the coins were shared out leaves them to the others', () => {
  const coinSplit: Encounter['coinSplit'] = { purseIds: ['ana', 'gone', 'ben'], remainderRule: 'rotate' }
  const { table: after } = awardEncounter(table, dm, inReview({ coins: spoils.body.coins, coinSplit }), {
    revision: 3,
    receiptId: 'r',
  })
  // Without the deleted purse 357 copper falls to two, as 178 and 179. Sorting keeps the test from
  // depending on who gets the odd copper.
  expect(['ana', 'ben'].map((id) => money(after, id)).toSorted()).toEqual([178, 179])
})

test('players read nothing of what somebody hidden received, nor what the DM called a loot table', () => {
  const hidden = campaign({
    ...table,
    purses: [...table.purses, purse({ id: 'shade', name: 'Shade' })],
    journal: { world: { ...emptyWorld(), characterPositions: [position({ purseId: 'shade', visible: false })] } },
  })
  // The last line of the notes names the loot table, which only the DM should read. The holding
  // must keep just the text before it.
  const loot = { ...newLootRow('gem'), name: 'Gem', notes: 'Red.\nLoot table: The traitor’s hoard', sourceTableId: 't' }
  const tables = [{ id: 't', name: 'The traitor’s hoard', selected: 0, entries: [{ weight: 1, loot }] }]
  const coins = { cp: 7, sp: 0, ep: 0, gp: 0, pp: 0 }
  // Shade gets all the coins and the crown, Ben only the gem, so anything about Shade in Ben's
  // view would have leaked from this award.
  const kept = inReview({
    coins,
    coinPurseId: 'shade',
    tables,
    loot: [
      { ...loot, purseId: 'ben' },
      { ...loot, id: 'crown', name: 'Black crown', purseId: 'shade' },
    ],
  })
  const { table: after } = awardEncounter(hidden, dm, kept, { revision: 3, receiptId: 'r' })
  expect(after.holdings[0]?.notes).toBe('Red.')
  const seen = canonicalJson(playerView(after, player('ben')))
  expect(seen).toContain('Gem')
  for (const secret of ['Shade', 'shade', 'Black crown', 'traitor', '-coins']) expect(seen).not.toContain(secret)
})

// Each row gives part of the expected sentence, the encounter and, where needed, what to change in
// the request. Shares of 1, 2 and 3 add up to 6 and not 1000.
test.each<[string, Parameters<typeof awardEncounter>[2], object?]>([
  ['Conclude and review', { ...spoils, status: 'active' }],
  ['Encounter changed in another tab.', spoils, { revision: 2 }],
  ['Choose an existing recipient', inReview({ loot: [{ ...relic, purseId: 'gone' }] })],
  ['Choose an existing party fund', inReview({ ...spoils.body, poolFundId: 'gone' })],
  ['must add up', spoils, { xp: { ...xp, shares: [1, 2, 3] } }],
  ['Award exceeds', inReview({ coins: { cp: 1, sp: 0, ep: 0, gp: 0, pp: 0 }, coinPurseId: 'rich' })],
])('“%s” refuses all of it', (sentence, kept, request) => {
  // This purse already holds the largest exact integer in copper, so even the single copper of the
  // last row is too much.
  const most = { cp: Number.MAX_SAFE_INTEGER, sp: 0, ep: 0, gp: 0, pp: 0 }
  const richer = campaign({ ...table, purses: [...table.purses, purse({ id: 'rich', coins: most })] })
  // The row's request is spread last so that it can override revision 3; a row without one changes
  // nothing.
  expect(() => awardEncounter(richer, dm, kept, { revision: 3, receiptId: 'r', ...request })).toThrow(sentence)
})

test('experience can follow the loot, but no XP where the party levels by milestones', () => {
  const sheet = { level: 2, milestoneLevel: 2 }
  const marked = awardEncounterXp
  const { award } = awardEncounter(table, dm, spoils, { revision: 3, receiptId: 'r' })
  const awarded = { ...spoils, status: 'awarded', award } as const
  expect(() => marked(table, dm, spoils, xp)).toThrow("Transfer this encounter's loot first.")
  // A blank reason counts as none: the summary below says Encounter in its place.
  const given = marked(table, dm, awarded, { unit: 'milestone', purseIds: ['ana'], reason: ' ' })
  expect(given.table.journal.events.at(-1)?.summary).toBe('Milestone award (Encounter): a milestone to Ana')
  expect(given.table.purses[0]?.sheet).toMatchObject({ milestoneLevel: sheet.milestoneLevel })
  // The award passed here is still the one without experience, so the call gets past the check for
  // duplicates and is refused by the milestone rule itself.
  expect(() => marked(given.table, dm, awarded, xp)).toThrow('This party levels by milestones.')
})

test('experience that was taken back can be given anew, once', () => {
  const first = awardEncounter(table, dm, spoils, { revision: 3, xp, receiptId: 'r' })
  // Undoes the latest event that carries an award. The encounter's own award isn't touched and
  // still lists the experience, so whether it stands has to be told from the campaign.
  const takenBack = (now: CampaignTable) => {
    const eventId = now.journal.events.findLast(({ award }) => award)?.id ?? ''
    return applyCommand(now, dm, { id: `undo ${eventId}`, kind: 'xp-award-undo', eventId })
  }
  const give = (now: CampaignTable, { award }: typeof first) =>
    awardEncounterXp(now, dm, { ...spoils, status: 'awarded', award }, xp)
  // The first entry keeps its id r-xp after the undo. The new one is therefore built on that id
  // and becomes r-xp-xp, which avoids a clash.
  const again = give(takenBack(first.table), first)
  expect([again.duplicate, give(again.table, again).duplicate]).toEqual([false, true])
  const xpOf = (now: CampaignTable) => now.purses.map(({ sheet }) => sheet?.xp)
  expect(xpOf(again.table)).toEqual(xpOf(first.table))
  expect(again.table.journal.news?.at(-1)?.text).toBe('Cleo got 333 XP: The toll bridge')
  expect(give(takenBack(again.table), again).duplicate).toBe(false)
  // Sends two session commands, first with end false and then with end true. A session in between
  // must change neither answer: what was taken back can be given again, and what stands can't.
  const played = (now: CampaignTable) =>
    [false, true].reduce(
      (last, end) => applyCommand(last, dm, { id: `end: ${end}`, kind: 'session', name: 'Evening', end }),
      now,
    )
  expect(give(played(takenBack(again.table)), again).duplicate).toBe(false)
  expect(give(played(again.table), again).duplicate).toBe(true)
})

const pieces = ({ holdings }: CampaignTable, purseId: string) =>
  holdings.reduce((sum, holding) => sum + (holding.purseId === purseId ? holding.quantity : 0), 0)

test('whatever is awarded adds up to what the review showed, or nothing happened', () => {
  const chance = new Chance(40)
  // This campaign is never replaced, so every round awards against the same start and its text can
  // prove that a refusal changed nothing.
  const now = randomCampaign()
  const text = canonicalJson(now)
  const outcomes = { done: 0, refused: 0 }
  for (let round = 0; round < 400; round += 1) {
    const { encounter, xp: earned } = randomAward(now, chance)
    // The preview is worked out before the award and outside the try, so a refusal there fails the
    // test instead of being counted.
    const plan = encounterSplitPlan(now, encounter)
    const shares = typeof plan === 'object' ? coinShares(plan) : undefined
    const { recipients, pool } = previewLootRecipients(encounter, now.purses, shares, null)
    try {
      const request = { revision: 3, receiptId: `r${round}`, xp: earned }
      const { table: after, award } = awardEncounter(now, dm, inReview(encounter), request)
      for (const { id, coins } of now.purses) {
        const received = recipients.find(({ purse: owner }) => owner.id === id)
        // Pooled items are listed apart from the recipients, so they are added for the purse that
        // the award names as its fund.
        const items = [...(received?.items ?? []), ...(award.poolFundId === id ? (pool?.items ?? []) : [])]
        expect(money(after, id) - coinsToCopper(coins)).toBe(received?.coins ? coinsToCopper(received.coins) : 0)
        expect(pieces(after, id) - pieces(now, id)).toBe(items.reduce((sum, { quantity }) => sum + quantity, 0))
      }
      const known = (campaignNow: CampaignTable) =>
        campaignNow.purses.reduce((sum, owner) => sum + characterXp(campaignNow, owner), 0)
      expect(known(after) - known(now)).toBe(award.xp?.total ?? 0)
      expect(canonicalJson([after.ledger, after.notes, after.journal.events])).not.toContain('Relic of Doom')
      outcomes.done += 1
    } catch (error) {
      // Failed expectations are no Refusal either, so they are thrown on and can't pass for a
      // refused award.
      if (!(error instanceof Refusal)) throw error
      expect(canonicalJson(now)).toBe(text)
      outcomes.refused += 1
    }
  }
  // Both outcomes must come up more than 60 times in 400 rounds, or one of the two branches would
  // hardly have been tested.
  expect(Math.min(outcomes.done, outcomes.refused)).toBeGreaterThan(60)
})
