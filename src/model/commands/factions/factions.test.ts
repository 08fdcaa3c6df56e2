/*
 * Runs faction commands through applyCommand on small campaigns and checks the table that comes
 * back, the refusal, or what playerView shows a player. Many cases start from a guild that owes
 * Ana 2 Favor and lists one favor costing 2, so a single purchase empties her balance. A test
 * chains commands by sending the next one to the table that the last returned. The final test
 * plays random commands built on outdated tables and compares the Favor left over with what was
 * gained and spent.
 */
import { describe, expect, test } from 'vitest'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Faction } from '../../records/factions/faction.ts'
import type { FavorMarketEntry } from '../../records/factions/favor-market.ts'
import { blankFaction } from '../../rules/factions/blank-faction.ts'
import { campaign, dm, faction, player, purse } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomFactionCommands } from '../../testing/random/faction-commands.ts'
import { playerView } from '../../view/player-view.ts'
import { unchecked } from '../../testing/unchecked.ts'

const house: FavorMarketEntry = {
  id: 'house',
  name: 'Safe house',
  description: '',
  kind: 'service',
  cost: 2,
  secret: 'Knock twice',
  available: true,
  hidden: false,
}

/** A guild that owes Ana two favors. */
const known = (fields: Partial<Faction> = {}) =>
  campaign({
    purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'mira', name: 'Mira', control: 'npc' })],
    journal: { factions: [faction({ standing: { ana: [100, 2] }, favorMarket: [house], ...fields })] },
  })

/**
 * The later spread lets a test replace the ID c or the faction guild. A favor request takes its ID
 * from the command, so two requests in one test need different IDs, or the second counts as a
 * repeat of the first.
 */
const send = (table: CampaignTable, fields: object, actor: Actor = dm) =>
  applyCommand(table, actor, unchecked({ id: 'c', factionId: 'guild', ...fields }))

const guild = ({ journal }: CampaignTable) => journal.factions?.[0]
const lastEvent = ({ journal }: CampaignTable) => journal.events.at(-1)

describe('renown', () => {
  const deed = (delta: number, characterId = 'ana') => ({
    kind: 'faction-renown' as const,
    characters: [{ characterId, delta }],
    reason: 'A deed',
  })

  // Standing is a pair of renown and Favor. From 990 a rise of 50 stops at 1000, so the 10 points
  // really gained give 10 Favor at 100 percent. A rise of 3 at 50 percent gives 1.5, which is cut
  // to 1. A loss moves renown from 100 to 50 and leaves the 2 Favor alone.
  test.each([
    ['up to the highest, which earns favor for the rise alone', [990, 0], 50, 100, [1000, 10]],
    ['by a part of a favor, which is none', [0, 0], 3, 50, [3, 1]],
    ['down, which takes no favor', [100, 2], -50, 100, [50, 2]],
  ] as const)('goes %s', (_, before, delta, favorRatePercent, after) => {
    const table = send(known({ standing: { ana: [...before] }, favorRatePercent }), deed(delta))
    expect(guild(table)?.standing.ana).toEqual(after)
  })

  // Renown starts at 100, so +200 ends at 300. With a hidden faction the event is still written,
  // but for the DM, and no news list appears.
  test('is told to the character, unless players don’t know the faction', () => {
    const summary = 'Ana: renown with The Guild +200 (now 300, Admired) · +200 Favor · A deed'
    const [told, untold] = [send(known(), deed(200)), send(known({ hidden: true }), deed(200))]
    expect(lastEvent(told)).toMatchObject({ summary, purseId: 'ana', factionId: 'guild' })
    expect(told.journal.news).toMatchObject([{ purseId: 'ana', lines: [summary.replace('Ana: ', '')] }])
    expect(lastEvent(untold)).toMatchObject({ dmOnly: true })
    expect(untold.journal.news).toBeUndefined()
  })

  test('goes unmentioned again with a faction that players are to forget, and with that one alone', () => {
    const both = known()
    const ring = faction({ id: 'ring', name: 'The Ring' })
    let table = campaign({ ...both, journal: { ...both.journal, factions: [...(both.journal.factions ?? []), ring] } })
    for (const [id, factionId] of [
      ['c1', 'guild'],
      ['c2', 'ring'],
      ['c3', 'guild'],
    ] as const)
      table = send(table, { ...deed(10), id, factionId })
    const hide = { kind: 'faction-visibility', id: 'c4', factionId: 'ring', revision: 0, hidden: true }
    const told = (after: CampaignTable) => JSON.stringify(playerView(after, player('ana')))
    expect(told(table)).toContain('renown with The Ring')
    expect(told(send(table, hide))).toContain('renown with The Guild')
    expect(told(send(table, hide))).not.toContain('The Ring')
  })

  test.each([
    ['a player', deed(1), player('ana'), 'Only the DM can change factions.'],
    ['an NPC’s', deed(1, 'mira'), dm, 'Choose player characters for renown and Favor.'],
    ['by nothing', deed(0), dm, 'Choose a change other than 0.'],
  ])('of %s stays', (_, fields, actor, sentence) => {
    expect(() => send(known(), fields, actor)).toThrow(sentence)
  })

  // Ben's gain comes first and would be fine by itself, but Ana's −10 against a balance of 2
  // refuses the whole command, so no table with Ben's 5 Favor comes back.
  test('and favor change for all or for nobody', () => {
    const characters = [
      { characterId: 'ben', delta: 5 },
      { characterId: 'ana', delta: -10 },
    ]
    expect(() => send(known(), { kind: 'faction-favor-grant' as const, characters, reason: 'A debt' })).toThrow(
      'Ana has only 2 Favor with The Guild.',
    )
  })
})

describe('a faction', () => {
  // A null revision asks for a new faction, a number for a change to the one seen at that
  // revision. A save sends the full form, so the blank faction supplies the remaining fields.
  const save = (revision: number | null, fields: object = {}) => ({
    kind: 'faction-save' as const,
    revision,
    faction: { ...blankFaction(), name: 'The Guild', ...fields },
  })

  test('is new to the DM alone, and keeps its standing and favors when it changes', () => {
    const added = send(campaign(), save(null))
    expect([guild(added)?.hidden, playerView(added, player('ana')).journal?.factions]).toEqual([true, undefined])
    const edited = guild(send(known(), save(0, { name: 'The League' })))
    expect(edited).toMatchObject({ name: 'The League', revision: 1, standing: { ana: [100, 2] }, favorMarket: [house] })
  })

  test('keeps what each device of the DM changed of it, and is refused only what both did', () => {
    // Each change in this test claims to have seen revision 0 and sends the faction as it was
    // then, like a device that missed the other's work.
    const seen = { revision: 0, seenRecord: guild(known()) }
    const offer = (id: string, cost = 1) => {
      return { kind: 'favor-entry', ...seen, entryId: id, entry: { ...house, id, cost } } as const
    }
    const shown = { kind: 'faction-visibility', ...seen, hidden: true } as const
    const changes = [offer('horse'), offer('boat'), { ...save(0, { name: 'The League' }), ...seen }, shown]
    const after = changes.reduce((table, change) => send(table, change), known())
    expect(guild(after)).toMatchObject({ name: 'The League', hidden: true, favorMarket: [{}, {}, {}], revision: 4 })
    // The seen record has no boat, yet the table has one by now, so this is a clash and not an
    // edit.
    expect(() => send(after, offer('boat', 9))).toThrow('This faction changed on another device.')
    // Two edits of one entry merge by field. The second still sends the old cost of 2, which
    // equals what it saw and so doesn't undo the 7.
    const offers = [{ cost: 7 }, { note: 'Watched' }].map((change) => {
      return { kind: 'favor-entry', ...seen, entryId: 'house', entry: { ...house, ...change } } as const
    })
    const both = offers.reduce((table, change) => send(table, change), known())
    expect(guild(both)?.favorMarket).toMatchObject([{ cost: 7, note: 'Watched' }])
    // Both edits send the same controls, and agreeing on a value is no clash. The one with the
    // note also sends the name it saw, so The League stays. The Ring is refused because the name
    // was already changed to something else.
    const controls = { locationIds: [], shopIds: ['shop'] }
    const edit = (fields: object) => ({ ...save(0, { controls, ...fields }), ...seen })
    const renamed = send(known(), edit({ name: 'The League' }))
    expect(guild(send(renamed, edit({ note: 'Thieves' })))).toMatchObject({ name: 'The League', note: 'Thieves' })
    expect(() => send(renamed, edit({ name: 'The Ring' }))).toThrow('This faction changed on another device.')
  })

  test.each([
    ['from an older screen', save(3), 'This faction changed on another device.'],
    ['that exists already', save(null), 'This faction already exists.'],
    ['with a shop that is gone', save(0, { controls: { locationIds: [], shopIds: ['gone'] } }), 'existing shops'],
    ['with prices of no tier', save(0, { priceByTier: { beloved: 5 } }), "one of this faction's tiers"],
  ])('%s isn’t saved', (_, fields, sentence) => {
    expect(() => send(known(), fields)).toThrow(sentence)
  })

  test('is refused when all factions together are too large, though it may still shrink', () => {
    // With 2000 characters here and 2000 in the secret below, 99 factions hold 396,000 characters,
    // and their keys and other fields push the text past 400,000 bytes. One more faction makes
    // 100, which is still allowed, so size alone refuses. A description growing from 4 to 11
    // characters fails; an emptied one passes, though the total stays over the limit.
    const many = Array.from({ length: 99 }, (_, index) =>
      faction({ id: `f${index}`, description: 'x'.repeat(1000), note: 'y'.repeat(1000), priceByTier: {} }),
    )
    const crowd = many.map((other) => ({ ...other, favorMarket: [{ ...house, secret: 'z'.repeat(2000) }] }))
    const table = campaign({ journal: { factions: [faction({ description: 'Long' }), ...crowd] } })
    expect(() => send(table, save(0, { description: 'Much longer' }))).toThrow('factions are full')
    expect(guild(send(table, save(0, { description: '', priceByTier: {} })))?.revision).toBe(1)
  })

  test('that is revealed already doesn’t change', () => {
    const table = known()
    // The identity check matters: a command that changes nothing hands back the very same journal,
    // with no event added.
    expect(send(table, { kind: 'faction-visibility' as const, revision: 0, hidden: false }).journal).toBe(table.journal)
  })
})

describe('a favor', () => {
  const ask = { kind: 'favor-request' as const, entryId: 'house', characterId: 'ana', cost: 2 }
  const decide = (requestId: string, approve: boolean) => ({
    kind: 'favor-decision' as const,
    id: `d-${requestId}`,
    requestId,
    approve,
  })
  const ana = player('ana')

  test('is spent once the DM agrees, and tells its secret to its buyer alone', () => {
    // Both requests are accepted although 2 Favor covers just one, because asking reserves
    // nothing. Approving the first leaves 2 − 2 = 0, and the second then fails on the balance.
    const asked = send(send(known(), ask, ana), { ...ask, id: 'c2' }, ana)
    const table = send(asked, decide('c', true))
    expect(guild(table)?.standing.ana).toEqual([100, 0])
    expect(() => send(table, decide('c2', true))).toThrow('Ana has only 0 Favor with The Guild; this costs 2.')
    expect(() => send(table, decide('c', true))).toThrow('This request was already approved.')
    expect(JSON.stringify(playerView(table, ana))).toContain('Knock twice')
    for (const view of [playerView(asked, ana), playerView(table, player('ben'))])
      expect(JSON.stringify(view)).not.toContain('Knock twice')
  })

  test('that went off the list after it was asked for still tells its secret', () => {
    const asked = send(known(), ask, ana)
    const removed = send(asked, { kind: 'favor-entry', id: 'r', revision: 0, entryId: 'house', entry: null })
    expect(JSON.stringify(playerView(removed, ana))).not.toContain('Knock twice')
    expect(JSON.stringify(playerView(send(removed, decide('c', true)), ana))).toContain('Knock twice')
  })

  test('that nobody decides any more is told to whoever asked for it', () => {
    const asked = send(known(), ask, ana)
    const removal = { id: 'd', kind: 'faction-delete' as const, revision: guild(asked)?.revision, deleted: true }
    expect(send(asked, removal).journal.news).toMatchObject([{ purseId: 'ana', lines: ['Not decided: Safe house'] }])
  })

  // The second column changes the request, the third the faction. A hidden faction and an
  // unavailable entry give the same sentence, so a player can't tell from it that the faction
  // exists.
  test.each([
    ['at an older price', { cost: 1 }, {}, 'The price of Safe house changed to 2 Favor.'],
    ['for somebody else', { characterId: 'ben' }, {}, 'only ask for favors for your own character'],
    ['that is dearer than what is owed', {}, { standing: {} }, 'Ana has only 0 Favor'],
    ['of a faction that players don’t know', {}, { hidden: true as const }, "isn't on offer any more"],
    ['that isn’t available', {}, { favorMarket: [{ ...house, available: false }] }, "isn't on offer any more"],
  ])('%s isn’t asked for', (_, fields, changes, sentence) => {
    expect(() => send(known(changes), { ...ask, ...fields }, ana)).toThrow(sentence)
  })

  test('that was asked for ten times has to wait', () => {
    const requests = Array.from({ length: 10 }, (_, index) => index)
    const full = requests.reduce((table, index) => send(table, { ...ask, id: `r${index}` }, ana), known())
    expect(() => send(full, ask, ana)).toThrow('Ana already has 10 requests waiting')
  })

  test.each([
    ['withdrew', 'withdrawn', true],
    ['was refused', 'declined', false],
  ] as const)('can be asked for after somebody %s 300 times: %s, %s', (_, status, isOpen) => {
    const asked = { entryId: 'house', characterId: 'ben', name: 'Safe house', kind: 'service', cost: 2, at: 1 } as const
    // The 300 requests are Ben's, so Ana's own limit of ten plays no part. If they are withdrawn,
    // the oldest, r0, gives way to c and the length stays 300. Declined ones are kept and leave no
    // room.
    const favorRequests = Array.from({ length: 300 }, (__, index) => ({ ...asked, id: `r${index}`, status }))
    const again = () => guild(send(known({ favorRequests }), ask, ana))?.favorRequests
    if (isOpen) expect(again()?.map(({ id }) => id)).toEqual([...favorRequests.slice(1).map(({ id }) => id), 'c'])
    else expect(again).toThrow('request ledger is full')
  })
})

test('whatever two devices do, each behind the other, Favor is spent once for each approval', () => {
  const chance = new Chance(28)
  const all = ({ journal }: CampaignTable) => journal.factions ?? []
  const owed = (table: CampaignTable) =>
    all(table).flatMap(({ standing }) => Object.values(standing).map(([, is]) => is))
  // Purchases that the DM records count too, since they are stored as approved requests. The sum
  // is complete because the ledger drops withdrawn requests and no others.
  const approved = (table: CampaignTable) =>
    all(table).flatMap(({ favorRequests = [] }) =>
      favorRequests.flatMap(({ status, cost }) => (status === 'approved' ? [cost] : [])),
    )
  const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)

  let table = known({ standing: {} })
  let gained = 0
  // Each actor keeps a remembered table that is refreshed in some rounds, so commands are built on
  // an outdated state and applied to the current one.
  const seen = new Map([dm, player('ana', 'ben')].map((actor) => [actor, table]))
  for (let round = 0; round < 2000; round += 1) {
    const [actor, older] = chance.pick([...seen]) ?? [dm, table]
    const command = chance.pick(randomFactionCommands)?.(older, chance)
    if (chance.below(4) === 0) seen.set(actor, table)
    try {
      const after = applyCommand(table, actor, unchecked({ ...command, id: `r${round}` }))
      // Gains are measured as the change in the total balance, so capped renown and negative
      // grants count for what they really moved. This has to run before table is replaced.
      if (/^faction-(renown|favor-grant)$/.test(command?.kind ?? '')) gained += sum(owed(after)) - sum(owed(table))
      table = after
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
    }
  }
  // Without a fair number of approvals, the balance checked below could hold without any spending
  // to test it.
  expect(approved(table).length).toBeGreaterThan(20)
  expect(Math.min(...owed(table))).toBeGreaterThanOrEqual(0)
  expect(sum(owed(table))).toBe(gained - sum(approved(table)))
})
