/*
 * Checks the edits a DM makes to purses and holdings by running them on small campaigns and
 * looking at the table that comes back. An edit such as `removePurse('ana')` does nothing by
 * itself: it is a function that applyEdit runs for a table and an actor, and the next step of a
 * test takes up the resulting `table`. Refusals are checked by their sentence, side effects
 * through ledger, journal, news and the views built on them. Many tests start from the same
 * `table`, so they count on applyEdit leaving its input as it was.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { debtFromLoanRequest } from '#model/records/finance/finance-loan.ts'
import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { normalizeImportedSheet } from '#model/records/characters/imported-sheet.ts'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { campaign, dm, holding, mapRecord, position, purse } from '#model/testing/campaign.ts'
import { millOperations, workingMill } from '#model/testing/mill.ts'
import { emptyCoins } from '#model/base/money/coins.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { applyEdit, type CampaignEdit } from '../rules/apply-edit.ts'
import { sampleCampaign } from '../rules/sample-campaign.ts'
import { whatGoes } from '#model/rules/journal/what-goes.ts'
import { economyView } from '#model/rules/finance/health/economy-view.ts'
import { characterName } from '#model/rules/party/character-name.ts'
import { isSheetClosed } from '#model/rules/party/can-view-sheet.ts'
import { defaultPartyFundId, partyFunds } from '#model/rules/party/party-funds.ts'
import { leftoverSample } from '#model/rules/party/sample-characters.ts'
import { lootReturnFingerprint } from '#model/rules/treasure/loot-return.ts'
import { buildSessionRecap } from '#model/view/recap/session-recap.ts'
import { newPurseTemplate, removePurse, savePurse, settleSample, storeNewPurse } from './purse-edits.ts'
import { removeHolding, saveHolding } from './holding-edits.ts'

const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party' })
/**
 * Ana holds the rope and the fund holds the tent, so a test that removes one purse can tell what
 * went from what has to stay. normalizeImportedSheet may give no sheet, and the flatMap turns that
 * into an empty list instead of an entry without content.
 */
const table = campaign({
  purses: [purse(), fund],
  holdings: [holding(), holding({ id: 'tent', purseId: 'fund' })],
  sheets: [normalizeImportedSheet({ edition: '2014', purseId: 'ana' })].flatMap((sheet) => sheet ?? []),
})

describe('purses', () => {
  // The second save names `control` alone, and the name and portrait of the first must survive it:
  // savePurse assigns just the keys it is given. A form that sent every field would write old
  // values back.
  test('a new one can be kept as it is, and goes with all that it holds', () => {
    const character = newPurseTemplate('character')
    const { table: added } = applyEdit(table, dm, storeNewPurse(character))
    expect(added.journal.events.at(-1)).toMatchObject({ summary: 'Created account: New character' })
    const named = applyEdit(added, dm, savePurse(character.id, { name: 'Ben', portrait: '/art/elf.webp' })).table
    const { table: renamed } = applyEdit(named, dm, savePurse(character.id, { control: 'npc' }))
    const now = { name: 'Ben', portrait: '/art/elf.webp', control: 'npc' }
    expect(renamed.purses.find(({ id }) => id === character.id)).toMatchObject(now)
    const { table: without } = applyEdit(renamed, dm, removePurse('ana'))
    // The tent in the fund is the one holding left, and Ana's sheet was the only one.
    expect([without.holdings, without.sheets].map((list) => list.length)).toEqual([1, 0])
    // The template's id is random, so its place relative to 'fund' can't be foreseen; both sides
    // are sorted before they are compared.
    expect(without.purses.map(({ id }) => id).toSorted()).toEqual([character.id, 'fund'].toSorted())
  })

  // Puts Ana's purse back with her coins but keeps the ledger of the removal, as when somebody
  // returns out of a copy. The line booked when she left says -10,000 copper. Reversing it would
  // pay her 10,000 on top of the coins that came back with the purse, so the void has to be
  // refused.
  test('who comes back brings the coins along, and the ledger doesn’t give them once more', () => {
    const { table: without } = applyEdit(table, dm, removePurse('ana'))
    const back = { ...without, purses: table.purses }
    const [line] = back.ledger
    expect(line).toMatchObject({ purseId: 'ana', copper: -10_000 })
    const undo = { kind: 'ledger-void', target: { kind: 'ledger', id: line?.id ?? '' }, reason: 'A slip' } as const
    expect(() => applyCommand(back, dm, { id: 'undo', before: canonicalJson(line), ...undo })).toThrow(
      'cannot be reversed',
    )
  })

  // Two different flows must not be mixed up here. The 4,000 copper that Ana hands back is a
  // transfer, and stays one after her purse is gone. The coins she still has are booked out by
  // takeOut as an adjustment; were that line counted as spending, `net` would drop below 0, and
  // were it unknown to the view, `unclassified` would rise.
  test('what the dead gave back stays the party’s own once they are removed, and what goes with them is no expense', () => {
    const journal = { world: { ...emptyWorld(), characterPositions: [position({ inParty: false })] } }
    const away = { ...table, journal: { ...table.journal, ...journal } }
    // The fingerprint has to be taken from the very table that the command is applied to, since
    // the command carries it along as what it expects to find.
    const expected = lootReturnFingerprint(away, 'ana', 'fund')
    const returned = { purseId: 'ana', to: { fundId: 'fund', pool: false }, copper: 4000, items: [], expect: expected }
    const given = applyCommand(away, dm, { id: 'back', kind: 'loot-return', ...returned })
    const { transfers, net, unclassified } = economyView(applyEdit(given, dm, removePurse('ana')).table).campaign
    expect({ moved: transfers.moved, net, unclassified: unclassified.count }).toEqual({
      moved: 4000,
      net: 0,
      unclassified: 0,
    })
  })

  // Hemi gets 500 copper and is then removed. For one of the sample's people takeOut leaves
  // `leftParty` off the event, and the reward must not remain in the campaign's figures as income:
  // `net` is 0, not 500.
  test('what was tried out with the sample’s people leaves with them', () => {
    const start = campaign({ purses: [purse({ id: 'hemi', name: 'Hemi' }), purse()] })
    const tried = applyCommand(start, dm, { id: 'c', kind: 'post', purseId: 'hemi', copper: 500, summary: 'A reward' })
    expect(economyView(applyEdit(tried, dm, removePurse('hemi')).table).campaign.net).toBe(0)
  })

  test('what they are given while the DM removes them isn’t lost unasked', () => {
    // Passing `table` as `seen` turns on the comparison between what the DM agreed to and what is
    // there when the edit runs. Without it, removePurse takes out whatever the purse holds by
    // then.
    const removal = removePurse('fund', table)
    const rope = holding({ id: 'rope', purseId: 'fund' })
    const richer = { ...table, purses: [purse(), { ...fund, coins: { ...fund.coins, gp: fund.coins.gp + 1 } }] }
    // Either kind of gift is enough to stop the removal. One more gp makes the fund worth 100
    // copper more than was seen. The rope was known too, but in Ana's bag, so hasReceived counts
    // it as new to the fund: it compares the owner as well as the id.
    for (const now of [richer, { ...table, holdings: [...table.holdings, rope] }])
      expect(() => applyEdit(now, dm, removal)).toThrow('just received something')
    // Here the tent has left the fund since. Having less than was seen loses nothing unasked, so
    // the removal goes through and Ana's is the one purse left.
    const poorer = { ...table, holdings: [holding()] }
    for (const now of [table, poorer]) expect(applyEdit(now, dm, removal).table.purses).toHaveLength(1)
  })

  test('what was written in a sheet stays closed to the other players when the DM plays the character on', () => {
    // A template starts with sheetRevision 0, which stands for a sheet that nobody wrote in.
    // Turning that character into an NPC leaves the sheet open. At revision 1 savePurse stores a
    // placement with `sheetVisible: false` along with the change of control, and the sheet is
    // closed.
    const isClosed = [0, 1].map((sheetRevision) => {
      const kaito = { ...newPurseTemplate('character'), sheetRevision }
      const { table: after } = applyEdit(campaign({ purses: [kaito] }), dm, savePurse(kaito.id, { control: 'npc' }))
      return after.purses.map((each) => isSheetClosed(after, each))
    })
    expect(isClosed).toEqual([[false], [true]])
  })

  // The two ids sort to either side of 'fund': 'chest' before it and 'ship' after it. With
  // 'chest', going by the order of ids would make the new fund the default, so storeNewPurse
  // writes the present default into `coinSplit` before it adds another.
  test.each(['chest', 'ship'])('a further fund, %s, leaves what the party finds to the one that it has', (id) => {
    const { table: after } = applyEdit(table, dm, storeNewPurse({ ...newPurseTemplate('party'), id }))
    expect([defaultPartyFundId(table), defaultPartyFundId(after)]).toEqual(['fund', 'fund'])
    // Forms for loot begin with the first.
    expect(partyFunds(after).map((each) => each.id)).toEqual(['fund', id])
    // The stored default must not outlive its fund: once 'fund' is removed, the remaining one
    // takes over.
    expect(defaultPartyFundId(applyEdit(after, dm, removePurse('fund')).table)).toBe(id)
  })

  test('some of the sample leave with all that they hold, and the others are characters like all', () => {
    const sample = ['Hemi', 'Kaito', 'Hrogvir'].map((name) => purse({ id: name, name, copper: 100 }))
    const held = sample.map(({ id }) => holding({ id: `${id}’s`, purseId: id }))
    const start = campaign({ purses: [purse(), ...sample], holdings: [holding(), ...held] })
    const { table: after } = applyEdit(start, dm, settleSample(['Hemi', 'Kaito']))
    expect(after.purses.map(({ id }) => id).toSorted()).toEqual(['Hrogvir', 'ana'])
    expect(after.holdings.map(({ purseId }) => purseId).toSorted()).toEqual(['Hrogvir', 'ana'])
    // Hrogvir is still in the campaign, yet no longer counts as one of the sample. settleSample
    // gives whoever stays a blank sheet under their own name, so the question who should leave has
    // been answered for good.
    expect(leftoverSample(after)).toEqual([])
    // Two people with 100 copper each make the 2 gp. There is no party fund in this campaign, so
    // emptySampleFund finds nothing to take and adds nothing to the list.
    expect(whatGoes(start, after)).toEqual(['2 characters', '2 items', '2 gp'])
    expect(after.ledger.map(({ purseId, copper }) => [purseId, copper])).toEqual([
      ['Hemi', -100],
      ['Kaito', -100],
    ])
  })

  test('the coins and goods of the sample’s fund leave with its people, unless somebody used them', () => {
    // Counting ids instead of random ones make 'sample-1' predictable, which the ledger line below
    // needs: it has to belong to the sample's fund for its copper to be added up.
    let count = 0
    const { purses, holdings } = sampleCampaign(() => `sample-${(count += 1)}`)
    let left = campaign({ purses, holdings })
    const leaving = purses.filter(({ kind }) => kind === 'character').map(({ id }) => id)
    // `used` changes the fund's purse and `line` the single ledger line that goes with it.
    // emptySampleFund compares the two: the coins go if they are worth the sample's own plus what
    // was booked since, and what was booked isn't negative.
    const settled = (used: Partial<Purse>, line: Partial<LedgerLine> = {}) => {
      const held = purses.map((each) => (each.kind === 'party' ? { ...each, ...used } : each))
      const ledger = [{ id: 'loot', purseId: 'sample-1', shopId: null, summary: '', copper: 0, at: 1, ...line }]
      const start = campaign({ purses: [purse(), ...held], holdings, ledger })
      return whatGoes(start, applyEdit(start, dm, settleSample(leaving)).table)
    }
    // The fund has its original coins, worth 4,710 copper, and the line books 0, so the sum fits.
    // Item, property and coins go with the five people.
    expect(settled({})).toEqual(['5 characters', '1 item', '1 property', '47 gp, 1 sp'])
    // The DM set it to what the party really has.
    const recount = { copper: 5190, transactionType: 'adjustment' } as const
    // 99 gp are 9,900 copper, which is exactly 4,710 + 5,190. Only because a plain adjustment is
    // left out of the sum does this not match: booked stays 0, 9,900 isn't 4,710, and the DM's
    // count is kept with the goods.
    expect(settled({ coins: { ...emptyCoins(), gp: 99 } }, recount)).toEqual(['5 characters'])
    // The first hoard often comes before the party's own people.
    const hoard = { ...emptyCoins(), gp: 2395, sp: 25, cp: 30 }
    // The hoard makes the fund 239,780 copper, of which 235,070 were booked as coming in. The
    // remaining 4,710 are the sample's and go; the 235,070 stay with the party.
    expect(settled({ coins: hoard }, { copper: 235_070 })).toEqual([
      '5 characters',
      '1 item',
      '1 property',
      '47 gp, 1 sp',
    ])
    // 47 gp are 4,700 copper, and 4,710 - 10 would match. The rule that booked must not be below 0
    // keeps the fund as it is: somebody has paid out of it, so it is in use.
    expect(settled({ coins: { ...emptyCoins(), gp: 47 } }, { copper: -10 })).toEqual(['5 characters'])
    // Removing the five singly has to end the same way as settling them together. The table is
    // carried on in `left`, because the fund is emptied only by the removal that isLastOfSample
    // recognises as the last.
    const oneByOne = leaving.map((id) => {
      const next = applyEdit(left, dm, removePurse(id)).table
      const gone = whatGoes(left, next)
      left = next
      return gone.length
    })
    // Each of the first four tells of one character. The fifth adds the fund's item, its property
    // and its coins, which makes four entries.
    expect(oneByOne).toEqual([1, 1, 1, 1, 4])
    // The sample's people carry no coins, and takeOut writes no line for an amount of 0. Emptying
    // the fund writes none either, as it would look like an expense of the party's.
    expect(left.ledger).toEqual([])
  })

  test('takes its token, its pin and its NPC along, and leaves no empty group, no journey and no open offer behind', () => {
    // The scout is tied to the token, the group, the journey and the request, the NPC to the pin
    // and the record among the world's people. The offer runs between the two, so it is touched by
    // both removals.
    const [npc, scout] = [purse({ id: 'npc', control: 'npc' }), purse({ id: 'scout' })]
    const land = { id: 'coast', name: 'Coast', kind: 'region', parentId: null, description: '' } as const
    const token = { id: 't', label: 'Scout', kind: 'character', entityId: 'scout', column: 0, row: 0 } as const
    const map = mapRecord('m', {
      name: 'Inn',
      grid: mapGridSchema.parse({ columns: 4, rows: 4 }),
      tokens: [{ ...token, visibility: 'party' }],
      connected: { placements: [{ id: 'p', x: 0, y: 0, record: { kind: 'npc', id: 'npc' }, visibility: 'party' }] },
    })
    const group = { id: 'g', name: 'Scouts', colour: 'blue', status: 'active', locationId: null, createdAt: 1 } as const
    const position = { purseId: 'scout', inParty: true, locationId: null, visible: true, sheetVisible: true }
    const person = { id: 'npc', name: 'Ana', description: '', locationId: 'coast', visible: true, barterAllowed: true }
    const way: Journey = {
      id: 'way',
      status: 'active',
      requestedBy: 'scout',
      groupId: 'g',
      mapId: 'm',
      points: [
        { x: 0, y: 0 },
        { x: 1, y: 1 },
      ],
      legs: [{ environment: 'Roads' }],
      pace: { preset: 'normal', milesPerDay: 24 },
      forcedMarchHours: 0,
      costs: { rations: false, mounts: false, payerId: null, mountHoldingIds: [] },
      frozen: { durationMinutes: 4320, travellerIds: ['scout'] },
      elapsedMinutes: 1440,
      downtimeIds: [],
      createdAt: 1,
    }
    const wish = {
      id: 'w',
      groupId: 'g',
      purseId: 'scout',
      locationId: 'coast',
      status: 'pending',
      createdAt: 1,
    } as const
    const offer = { left: { purseId: 'scout', copper: 5, items: [] }, right: { purseId: 'npc', copper: 0, items: [] } }
    const world = {
      ...emptyWorld(),
      maps: [map],
      groups: [group],
      journeys: [way],
      groupRequests: [wish],
      mainGroup: { name: 'Party', colour: 'green' as const },
      characterPositions: [{ ...position, groupId: 'g' }],
      npcs: [{ ...person, controllerPurseId: null }],
      trades: [{ ...offer, id: 'offer', revision: 0, status: 'pending' as const, awaitingId: 'npc', note: '', at: 1 }],
    }
    const start = campaign({
      purses: [npc, scout],
      journal: { world, market: { locations: [land], currentLocationId: null } },
    })
    // Checking the start as well shows that the fixture itself is valid, so that a failure of the
    // same check further down points to the removals.
    assertCampaign(start)
    const face = { name: 'Tom', portrait: '/art/elf.webp' }
    // savePurse writes to the purse, but the world keeps a record of its own under the same id.
    // Both have to show the new name and portrait once the edit is done.
    expect(applyEdit(start, dm, savePurse('npc', face)).table.journal.world?.npcs).toMatchObject([face])
    expect(() => applyEdit(start, dm, savePurse('npc', { control: 'player' }))).toThrow('add a new character')

    // The scout goes first, which cancels the offer and raises its revision from 0 to 1. The NPC's
    // removal then meets a cancelled offer and must leave it alone, so the revision is still 1 at
    // the end.
    const { table: after } = applyEdit(applyEdit(start, dm, removePurse('scout')).table, dm, removePurse('npc'))
    assertCampaign(after)
    expect(after.journal.world).toMatchObject({
      maps: [{ tokens: [], connected: { placements: [] } }],
      groups: [{ status: 'merged', mergedInto: 'main' }],
      journeys: [{ status: 'stopped' }],
      groupRequests: [{ status: 'withdrawn' }],
      npcs: [],
      trades: [{ status: 'cancelled', revision: 1 }],
    })
  })

  test('leaves the work that it did and the properties that it was let into', () => {
    // Pending withdrawals block the removal, as the last expectation shows with the mill as it
    // comes. They are emptied here to get at the cleaning up behind that check.
    const propertyOperations = { ...millOperations, withdrawals: [] }
    const start = campaign({ ...workingMill, journal: { propertyOperations } })
    // Calls `context.remove` directly and so passes by the checks in takeOut. The mill's records
    // have to let go of Ben even then: he vanishes from the site's access list and from the
    // assignments of both jobs, while the jobs remain. removePurse itself refuses him while his
    // projects are open.
    const without: CampaignEdit = (context) => context.remove('purses', 'ben')
    const { sites, jobs } = readPropertyOperations(applyEdit(start, dm, without).table.journal.propertyOperations)
    expect([sites[0]?.accessPurseIds, ...jobs.map(({ assignments }) => assignments)]).toEqual([[], [], []])
    expect(() => applyEdit(start, dm, removePurse('ben'))).toThrow("Resolve this character's property projects")
    expect(() => applyEdit(workingMill, dm, without)).toThrow('Cancel pending storage withdrawals')
  })

  const loan = debtFromLoanRequest({ id: 'l', purseId: 'ana', copper: 5, note: 'Boat' })
  const rent = { id: 'r', name: 'Rent', purseId: 'ana', kind: 'expense', copper: 5, periodDays: 7 } as const
  const away = { purseId: 'ana', inParty: false, locationId: null, visible: true, sheetVisible: true }
  const study = { id: 's', name: 'Study', startedMinute: 0, finishMinute: 9, returnInParty: true }
  const guide = { id: 'npc', name: 'Guide', description: '', locationId: 'coast', visible: true, barterAllowed: true }
  // Each row adds one tie that would be left dangling without Ana. Debt counts from both ends: in
  // the first row she owes, in the second she is the lender of Ben's loan.
  test.each([
    ['owes money', { finance: { loans: [loan] } }, "Settle this account's loans"],
    ['is owed money', { finance: { loans: [{ ...loan, purseId: 'ben', lenderId: 'ana' }] } }, 'Settle this account'],
    [
      'pays rent',
      { finance: { rules: [{ ...rent, holdingId: '', active: true, carryDays: 0, arrears: 0 }] } },
      'pause',
    ],
    [
      'is away',
      { world: { characterPositions: [{ ...away, downtime: { ...study, returnLocationId: null } }] } },
      'Cancel this character’s downtime',
    ],
    ['speaks for an NPC', { world: { npcs: [{ ...guide, controllerPurseId: 'ana' }] } }, '“Guide” is in People'],
  ])('one that %s stays', (_, { finance, world }: { finance?: object; world?: object }, sentence) => {
    // The row's part is laid over complete default records, so the journal has its usual shape and
    // the one tie is all that can stop the removal.
    const journal = { finance: { ...parseFinance(undefined), ...finance }, world: { ...emptyWorld(), ...world } }
    expect(() => applyEdit(campaign({ journal }), dm, removePurse('ana'))).toThrow(sentence)
  })

  // The offer was waiting for Ben's answer. It isn't enough to cancel it, as he would find it gone
  // without knowing why, so the news goes to the other side and names who left.
  test('whoever had an offer of theirs hears that they left', () => {
    const side = (purseId: string) => ({ purseId, copper: 0, items: [] })
    const offer = { id: 't', revision: 1, left: side('ana'), right: side('ben'), awaitingId: 'ben', note: '', at: 1 }
    const world = { ...emptyWorld(), trades: [{ ...offer, status: 'pending' as const }] }
    const start = campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })], journal: { world } })
    const { journal } = applyEdit(start, dm, removePurse('ana')).table
    expect(journal.world?.trades).toMatchObject([{ status: 'cancelled' }])
    expect(journal.news).toMatchObject([
      { purseId: 'ben', lines: [expect.stringContaining('Ana is no longer in the campaign.')] },
    ])
  })

  test('what they wrote keeps their name, unless players don’t know them', () => {
    const page = { at: 1, authorId: 'x', reportIds: [], title: 'A dream', text: '', visibility: 'party' as const }
    const entries = ['ana', 'ben'].map((purseId) => ({ ...page, id: purseId, purseId }))
    // The name is fixed at the moment of removal, from the table before it, since the character's
    // placement says whether players know them and is dropped in the same edit. A hidden character
    // therefore keeps a neutral name in both places: on the entry and in the list of former
    // characters that characterName looks through. Ben's entry gets no `writer`, as he wasn't
    // removed.
    const writers = [true, false].map((visible) => {
      const world = { ...emptyWorld(), characterPositions: [position({ visible })] }
      const { table: after } = applyEdit(campaign({ journal: { entries, world } }), dm, removePurse('ana'))
      return [
        ...(after.journal.entries ?? []).map(({ writer }) => writer),
        characterName('ana', after.purses, after.journal.formerCharacters),
      ]
    })
    expect(writers).toEqual([
      ['Ana', undefined, 'Ana'],
      ['Hidden character', undefined, 'Hidden character'],
    ])
  })

  test('broken coins are refused', () =>
    expect(() => applyEdit(table, dm, storeNewPurse({ ...fund, coins: { ...fund.coins, gp: 2.5 } }))).toThrow(
      'Coin balances must be nonnegative whole numbers.',
    ))
})

describe('holdings', () => {
  const pooled = { at: 1, source: 'add-loot' } as const
  // Stores one holding, saves it with `changed` laid over it and gives back what is stored then.
  // saveHolding gets no second argument here, unlike in the test of a form that was opened
  // earlier.
  const save = (stored: Partial<Holding>, changed: Partial<Holding>) => {
    const start = campaign({ purses: [purse(), fund], holdings: [holding(stored)] })
    return applyEdit(start, dm, saveHolding({ ...holding(stored), ...changed })).table.holdings[0]
  }

  // In each row the first object is what the holding has in store and the second what the save
  // tries to change. The pool is guarded both ways: pooled goods can't be equipped, and a plain
  // save can't put goods into the pool.
  test.each([
    ['of nothing', {}, { quantity: 0 }, 'Enter a valid quantity and value.'],
    ['in a store', { reservedFor: 'job' }, { quantity: 2 }, 'Move stored goods or release project reservations'],
    ['in the pool', { purseId: 'fund', pool: pooled }, { equipped: true }, 'This item is in the treasure pool.'],
    ['into the pool', { purseId: 'fund' }, { pool: pooled }, 'Use Put in the treasure pool'],
  ])('a save %s is refused', (_, stored, changed, sentence) => expect(() => save(stored, changed)).toThrow(sentence))

  test('a form writes what it changed, and nothing back that is gone', () => {
    // `shown` is what the form was opened with, `used` what is stored by the time it is saved:
    // three pieces and one use have gone in between.
    const uses = (current: number, max = 4) => ({ uses: { current, max, whenEmpty: 'keep' as const } })
    const [shown, used] = [holding({ quantity: 5, ...uses(2) }), holding({ quantity: 2, ...uses(1) })]
    const sold = campaign({ holdings: [used] })
    const edited = { ...shown, notes: 'Old', ...uses(2, 6) }
    // Only differences between `edited` and `shown` are written. The quantity stays at 2 instead
    // of going back to 5. Inside `uses` the fields are merged one by one: the form raised `max`
    // from 4 to 6, while `current` keeps the 1 that is stored.
    expect(applyEdit(sold, dm, saveHolding(edited, shown)).table.holdings).toEqual([
      { ...used, notes: 'Old', ...uses(1, 6) },
    ])
    expect(() => applyEdit(campaign(), dm, saveHolding(edited, shown))).toThrow('no longer in the inventory')
    // Both sides have written notes, so neither text can be kept without losing the other, and the
    // save is refused.
    const written = campaign({ holdings: [{ ...used, notes: 'From my aunt' }] })
    expect(() => applyEdit(written, dm, saveHolding(edited, shown))).toThrow('changed the same')
  })

  // toEqual treats a key that is undefined like one that is absent, so this holds whether
  // `equipped` is deleted or set to undefined.
  test('what is moved into a fund by hand is taken off', () =>
    expect(save({ equipped: true }, { purseId: 'fund' })).toEqual(holding({ purseId: 'fund' })))

  test('a save neither attunes nor takes out of the pool', () => {
    const text = { requiresAttunement: 'Requires attunement' }
    expect(save(text, { attuned: true })).not.toHaveProperty('attuned')
    // A form that leaves `attuned` undefined doesn't end an attunement, just as one that sets it
    // doesn't begin one. The change of notes in the same save still goes through.
    expect(save({ ...text, attuned: true }, { notes: 'Old', attuned: undefined })).toMatchObject({ attuned: true })
    expect(save({ purseId: 'fund', pool: pooled }, { pool: undefined })).toMatchObject({ pool: pooled })
  })

  // A holding that is new may arrive with `pool` set, unlike one already stored, which a save
  // can't move in. Its holder must be a party fund, and the event records the pooling under
  // `lootPool`.
  test('new loot joins the pool only from a party fund', () => {
    const loot = holding({ id: 'gem', purseId: 'fund', pool: pooled })
    expect(applyEdit(table, dm, saveHolding(loot)).table.journal.events.at(-1)).toMatchObject({
      lootPool: { holdingId: 'gem', pooled: true },
    })
    expect(() => applyEdit(table, dm, saveHolding({ ...loot, purseId: 'ana' }))).toThrow('held by a party fund')
  })

  test('a removed property leaves the maps that showed it, and its owner hears of it', () => {
    const house = holding({ id: 'house', kind: 'property' })
    const map = { id: 'm', name: 'House', image: '/art/map.webp', locationId: null, visible: true }
    const world = { ...emptyWorld(), maps: [{ ...map, anchors: [], markers: [], propertyId: 'house' }] }
    const { table: after } = applyEdit(campaign({ holdings: [house], journal: { world } }), dm, removeHolding('house'))
    expect([after.holdings, after.journal.world?.maps[0]?.propertyId]).toEqual([[], undefined])
    expect(after.journal.news).toMatchObject([{ purseId: 'ana', text: expect.stringContaining('is gone') }])
  })

  test('whoever gets something from the DM, or loses it, hears of it', () => {
    // Runs the edits one after another and gives the lines of each piece of news, so the outer
    // list counts the pieces and the inner one what they say. Undefined means that no news was
    // ever written.
    const told = (...edits: CampaignEdit[]) =>
      edits.reduce((last, edit) => applyEdit(last, dm, edit).table, table).journal.news?.map(({ lines }) => lines)
    const nails = saveHolding(holding({ id: 'nails', name: 'Nail', quantity: 7 }))
    // A pack that is filled is one piece of news.
    expect(told(nails, removeHolding('rope'))).toEqual([['Got 7 × Nail', 'Lost a Rope']])
    // It waits for everybody's claim, which is news of its own.
    expect(told(saveHolding(holding({ id: 'gem', purseId: 'fund', pool: pooled })))).toBeUndefined()
    // A change of notes neither gives nor takes anything, so Ana isn't told.
    expect(told(saveHolding({ ...holding(), notes: 'Frayed' }))).toBeUndefined()
  })

  test('an evening’s recap tells what the DM put into a bag, as its owner knows it', () => {
    const nails = holding({ id: 'nails', name: 'Nail', quantity: 7 })
    const ring = holding({ id: 'ring', name: 'Ring of doom', unidentified: { name: 'Ring' } })
    const slip = holding({ id: 'slip', name: 'Crown' })
    const evening = { id: 'evening', name: 'One', startedAt: 0 }
    // The nails go from 0 to 7 and then from 7 to 9. The recap adds the steps up to one entry of
    // 9, not two gifts. The ring must appear under the name its owner knows, even in the DM's
    // view.
    const edits = [saveHolding(nails), saveHolding({ ...nails, quantity: 9 }, nails), saveHolding(ring)]
    const world = { ...emptyWorld(), characterPositions: [position({ purseId: 'villain', inParty: false })] }
    const start = campaign({
      ...table,
      purses: [...table.purses, purse({ id: 'villain', control: 'npc' })],
      journal: { world },
    })
    const gem = holding({ id: 'gem', purseId: 'fund', pool: pooled })
    // None of these may show up: a crown given and taken back, a rope taken away, loot that waits
    // in the pool, even when its quantity grows, and an axe for an NPC outside the party.
    const untold = [
      saveHolding(slip),
      removeHolding('slip'),
      removeHolding('rope'),
      saveHolding(gem),
      saveHolding({ ...gem, quantity: 3 }, gem),
      saveHolding(holding({ id: 'axe', purseId: 'villain' })),
    ]
    const played = [...edits, ...untold].reduce((last, edit) => applyEdit(last, dm, edit).table, start)
    const told = ['Given by the DM: 9 × Nail to Ana, a Ring to Ana.']
    for (const viewer of [{ kind: 'dm' }, { kind: 'player', purseIds: ['ana'] }] as const)
      expect(buildSessionRecap(played, evening, viewer).sections.map(({ lines }) => lines)).toEqual([told])
    // What went into one bag is for its owner and the DM. The view for the whole party gets no
    // section at all, not an empty one.
    expect(buildSessionRecap(played, evening, { kind: 'party' }).sections).toEqual([])
  })

  test('removing what nobody has does nothing', () => {
    // toBe asks for the very same array, so an id that isn't there must not even cause a copy of
    // the list.
    expect(applyEdit(table, dm, removeHolding('nothing')).table.holdings).toBe(table.holdings)
    expect(applyEdit(table, dm, removeHolding('rope')).table.holdings).toHaveLength(1)
    // Goods reserved for a job can't be removed from under it; the refusal asks to retrieve them
    // first.
    const reserved = campaign({ holdings: [holding({ reservedFor: 'job' })] })
    expect(() => applyEdit(reserved, dm, removeHolding('rope'))).toThrow('Retrieve this item')
  })
})
