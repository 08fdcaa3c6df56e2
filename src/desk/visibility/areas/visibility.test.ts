/*
 * Checks the DM's visibility areas against what a player's view really holds. The first test plays
 * random commands and, at intervals, turns over single records, expecting one count to move by one
 * and each kind of count to matter to the view at least once. The second presses each switch there
 * and back and compares the view with its state. The third makes sure that records no longer in
 * use add nothing. Time, chance and the campaign are set up in the tests, so that a failure can be
 * repeated.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { createDraft, finishDraft } from '#model/base/draft.ts'
import { attempt, Refusal } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { PartyGroup } from '#model/records/party/party-group.ts'
import { emptyTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { tabletopSessionSchema } from '#model/records/world/tabletop-session.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { checkReferenceAccess } from '#model/rules/library/reference-access.ts'
import { followersTo } from '#model/rules/maps/follow-trip.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { blackMarketMarkupMode, markupText } from '#model/rules/prices/black-market.ts'
import { campaign, dm, faction, holding, money, player, position, purse, quest } from '#model/testing/campaign.ts'
import { corner } from '#model/testing/fair.ts'
import { Chance } from '#model/testing/random/chance.ts'
import type { CommandMaker } from '#model/testing/random/command-maker.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { randomCommands } from '#model/testing/random/random-commands.ts'
import { secrets } from '#model/testing/secrets/secrets.ts'
import { playerView } from '#model/view/player-view.ts'
import { playerVisibilityAreas } from './player-visibility-areas.ts'
import { unchecked } from '#model/testing/unchecked.ts'

const ana = player('ana')
/**
 * The counts are compared with the view of one ordinary player, ana.
 */
const viewOf = (table: CampaignTable) => playerView(table, ana, { directory: true })

/**
 * Flattens the areas into one object by count id. Two areas using the same id would overwrite each
 * other here, so ids have to differ across areas.
 */
const countsOf = (table: CampaignTable) =>
  Object.fromEntries(playerVisibilityAreas(table).flatMap(({ counts }) => counts.map(({ id, count }) => [id, count])))

/**
 * Edits go to a draft, and the table given has to stay as it was: the first test compares many
 * edited tables with the same starting one.
 */
const edited = (table: CampaignTable, edit: (draft: TableDraft) => void): CampaignTable => {
  const draft = createDraft(table) as TableDraft
  edit(draft)
  return finishDraft(draft) as CampaignTable
}

/** A record that the DM can hide and show: the count that it belongs to, and what turns it over. */
type Turned = [count: string, turn: () => void]

/**
 * Makes one entry for each record, and a missing list makes none. A truthy value other than 'off'
 * becomes 'off', anything else becomes 'on'. With 'dm' and 'party', 'dm' turns to 'party', while
 * 'party' or nothing turns to 'dm'.
 */
const turning = <K extends string>(
  count: string,
  records: readonly { [field in K]?: unknown }[] = [],
  field: K,
  [on, off]: readonly unknown[] = [true, false],
) => records.map((record): Turned => [count, () => (record[field] = record[field] && record[field] !== off ? off : on)])

/**
 * Lists the records that can be turned over in a draft. The table is for looking things up, the
 * draft for changing. Callers pick an entry by its index in a second draft of the same table, so
 * the order must depend on nothing but the table.
 */
function turnable(table: CampaignTable, { purses, holdings, shops, stock, journal }: TableDraft): Turned[] {
  const { npcs = [], characterPositions = [], groups = [], maps = [] } = journal.world ?? {}
  const marks = ['dm', 'party']
  // A character's visibility is worked out from several records, so it can't be turned over by
  // setting one field.
  const turnPlace = ({ id, nonParty = false }: Purse, field: 'visible' | 'sheetVisible') => {
    // The placement as the rules work it out, without the two ship fields, becomes the position
    // that is stored.
    const { shipId: _, shipReturnInParty: _return, ...place } = characterPlacement(table, { id, nonParty })
    const npc = npcs.find((entry) => entry.id === id)
    // An NPC's own entry can hide them too, but has no say about their sheet.
    const isShown = place[field] && (field === 'sheetVisible' || npc?.visible !== false)
    const others = characterPositions.filter(({ purseId }) => purseId !== id)
    // Changes the draft's own array in place, dropping the character's former position so that
    // there is one at most. The others are copied before the array is emptied.
    characterPositions.splice(0, Infinity, ...others, { ...place, [field]: !isShown })
    // Position and NPC entry move together; if the entry stayed hidden, the NPC would too, and the
    // count wouldn't move.
    if (npc && field === 'visible') npc.visible = !isShown
  }
  // Leaves out treasuries as the area does, for turning one over would move no count.
  const characters = purses.filter(({ id, kind }) => kind === 'character' && !isExchangeTreasury(table, id))
  // Decides which of two counts has to move: an NPC by control or by being on the world's list,
  // otherwise a player character.
  const isNpc = ({ id, control }: Purse) => control === 'npc' || npcs.some((npc) => npc.id === id)
  const active = groups.filter(({ status }) => status === 'active')
  // A shop without a purse has none to hide.
  const tills = shops.filter(({ merchantPurse }) => merchantPurse !== undefined)
  // With goods in it a shop isn't unfinished, so closing it would not move that count.
  const empty = shops.filter(({ id }) => !stock.some(({ shopId }) => shopId === id))
  const offers = journal.services?.providers.flatMap((provider) => provider.offers)
  const enchantments = journal.blacksmith?.profiles.flatMap((forge) => forge.enchantments)
  // Maps without tabletop settings fall out here, and so have neither fog nor templates to turn
  // over.
  const settings = maps.flatMap(({ tabletop }) => tabletop ?? [])
  const markers = maps.flatMap((map) => map.markers)
  const tokens = maps.flatMap((map) => map.tokens ?? [])
  const pins = maps.flatMap(({ connected }) => connected?.placements ?? [])
  const links = maps.flatMap(({ connected }) => connected?.links ?? [])
  const templates = settings.flatMap((map) => map.templates)
  const quests = journal.quests?.quests.filter(({ archived }) => !archived) ?? []
  // Objectives are turned in revealed quests alone, because the count looks nowhere else.
  const told = quests.filter(({ audience }) => audience.kind !== 'none')
  // One that is revealed takes its hidden objectives along.
  const plain = quests.filter(({ objectives }) => !objectives.some(({ hidden }) => hidden))
  // Entries with 'player' are left out: they would turn to 'party', which is not DM-only either,
  // and the count would stay the same.
  const entries = journal.entries?.filter(({ visibility }) => visibility !== 'player')
  const factions = journal.factions?.filter(({ deleted }) => !deleted)
  // Mirrors the area's own limit: a holding of quantity 0 counts neither before nor after.
  const items = holdings.filter(({ quantity }) => quantity > 0)
  // Each entry pairs a count's id with a function that does its work when called, so that making
  // the list changes nothing. NPCs are turned through their purses; those without one are not in
  // it.
  return [
    ...characters.map((purse): Turned => [
      isNpc(purse) ? 'hidden-npcs' : 'hidden-characters',
      () => turnPlace(purse, 'visible'),
    ]),
    ...characters
      .filter(({ control }) => control === 'npc')
      .map((purse): Turned => ['private-npc-sheets', () => turnPlace(purse, 'sheetVisible')]),
    ...turning('hidden-groups', active, 'hidden'),
    ...turning('black-market-vendors', shops, 'blackMarket'),
    ...turning('unfinished-shops', empty, 'closed'),
    ...turning('draft-offers', offers, 'approved'),
    ...turning('draft-offers', enchantments, 'approved'),
    ...turning('secret-events', journal.marketEvents, 'secret', [true, undefined]),
    ...turning('hidden-merchant-purses', tills, 'showPurse'),
    ...turning('hidden-exchanges', journal.tradeEconomy?.exchanges, 'visible'),
    ...turning('private-maps', maps, 'visible'),
    ...turning(
      'fogged-maps',
      settings.map(({ fog }) => fog),
      'enabled',
    ),
    ...turning('dm-markers', markers, 'visibility', marks),
    ...turning('dm-tokens', tokens, 'visibility', marks),
    ...turning('dm-pins', [...pins, ...links], 'visibility', marks),
    ...turning('portrait-pins', pins, 'style', ['portrait', 'icon']),
    ...turning('dm-templates', templates, 'visibility', marks),
    ...plain.map((quest): Turned => {
      // The audience is an object and not a flag, so it is replaced whole: 'none' becomes 'party',
      // and whatever else becomes 'none'.
      const kind = quest.audience.kind === 'none' ? 'party' : 'none'
      return ['quest-drafts', () => (quest.audience = { kind })]
    }),
    ...turning(
      'hidden-objectives',
      told.flatMap(({ objectives }) => objectives),
      'hidden',
    ),
    ...turning(
      'dm-quest-lines',
      quests.flatMap(({ log }) => log),
      'shared',
    ),
    ...turning('dm-journal', entries, 'visibility', marks),
    ...turning('hidden-factions', factions, 'hidden'),
    ...turning(
      'hidden-favors',
      factions?.flatMap(({ favorMarket = [] }) => favorMarket),
      'hidden',
    ),
    ...turning('unidentified', items, 'unidentified', [{ name: 'Odd thing' }, undefined]),
  ]
}

/** What somebody plans may be refused, or can't even be asked for. */
function after(table: CampaignTable, maker: CommandMaker | undefined, chance: Chance, id: string): CampaignTable {
  try {
    // A maker may be missing or give nothing, which leaves an empty kind. The id comes last so
    // that it wins over one from the maker.
    const command = { kind: '', ...maker?.(table, chance), id }
    // The fixed roll keeps commands that use chance the same from run to run.
    return applyCommand(table, dm, unchecked(command), { source: 'local', random: () => 50 })
  } catch (error) {
    // A refusal is an ordinary outcome and leaves the table as it was. Any other error is a defect
    // and has to fail the test.
    if (!(error instanceof Refusal)) throw error
    return table
  }
}

// The clock starts at the same moment for each test. Vitest takes a function returned from this
// hook for a cleanup, so the result is thrown away with void.
beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }))
// Gives the real clock back, so that no later test runs on a stopped one.
afterEach(() => void vi.useRealTimers())

test('whatever the DM hides or reveals changes its own count by one, and every kind of it what players get', () => {
  // With a fixed seed the same commands come in the same order on each run.
  const chance = new Chance(7919)
  // Ids of the counts for which turning a record over has changed the player's view at least once.
  const told = new Set<string>()
  // Secrets are planted before play begins, so that there is something to hide and reveal from the
  // first check on.
  let table = edited(randomCampaign(), (draft) => {
    for (const secret of secrets) secret(draft, { text: 'A secret', copper: 111, extra: true })
  })
  // Reads the present table each time it is asked, and ends the longer run as soon as no count is
  // left unproven.
  const isMissing = () => Object.keys(countsOf(table)).some((id) => !told.has(id))
  // Now and then the party splits late.
  for (let round = 0; round <= 1200 || (round <= 4800 && isMissing()); round += 1) {
    // Commands come a second apart, so that they don't share one time.
    vi.advanceTimersByTime(1000)
    table = after(table, randomCommands[round % randomCommands.length], chance, `r${round}`)
    // The costly check runs at rounds 0, 300, 600, 900 and 1200, and every 300 after that, up to
    // 4800, while some count is still missing.
    if (round % 300) continue
    // Taken once for all the records of this round. The canonical text lets two views be compared
    // as strings.
    const [counts, view] = [countsOf(table), canonicalJson(viewOf(table))]
    // This draft serves to list the records and is never finished. Each change below is made in a
    // draft of its own.
    const records = turnable(table, createDraft(table) as TableDraft)
    for (const [index, [id]] of records.entries()) {
      // Lists the records again in the new draft and turns over the one at the same index, so
      // changes don't pile up.
      const turned = edited(table, (draft) => turnable(table, draft)[index]?.[1]())
      const { [id]: count = 0, ...others } = countsOf(turned)
      const { [id]: before = 0, ...rest } = counts
      // The count may go either way, from 3 to 2 or to 4, and all the others must be exactly as
      // before. The message names the count and the record.
      expect([Math.abs(count - before), others], `${id} ${index}`).toEqual([1, rest])
      // Once a count has proved itself, its view is not worked out again. A single record may
      // leave the view alone, so this is no expectation in itself.
      if (!told.has(id) && canonicalJson(viewOf(turned)) !== view) told.add(id)
    }
  }
  // A count that never made a difference to the player fails here, even if its number was right
  // throughout.
  expect([...told].toSorted()).toEqual(Object.keys(countsOf(table)).toSorted())
})

/** What a player gets of each setting while it is off, and while it is on. */
const settings: [id: string, read: (view: CampaignTable) => unknown, off: unknown, on: unknown][] = [
  ['companion-funds', (view) => money(view, 'mira'), 0, 900],
  ['black-market', ({ shops }) => shops.map(({ id }) => id), ['shop'], ['shop', 'smith']],
  ['black-market-markup', ({ journal }) => markupText(1.5, blackMarketMarkupMode(journal)), 'Pricey', '+50%'],
  ['follow-view', (view) => followersTo(view, ana, 'tower').length, 0, 1],
  ['player-browsing', ({ journal }) => readWorld(journal.world).maps.length, 1, 4],
  // Only the DM's own window opens the display.
  ['tv-display', ({ journal }) => readWorld(journal.world).tabletop?.tvEnabled, false, false],
  ['reference-enabled', ({ journal }) => mayLookUp(journal, false), false, true],
  ['reference-encounters', ({ journal }) => mayLookUp(journal, true), false, true],
]
/**
 * Stands below the table that uses it, which works because the functions there don't run until the
 * tests do.
 */
const mayLookUp = ({ referenceAccess }: CampaignTable['journal'], isFighting: boolean) =>
  checkReferenceAccess('player', referenceAccess, isFighting).allowed

test.each(settings)('the switch %s does to players what it says, and back, once', (id, read, off, on) => {
  // The expected values rest on this setup: the smith is the one black-market vendor, and 'field'
  // is the active scene. Without an active scene the browsing switch would have no command to
  // press.
  let table = edited(randomCampaign(), ({ shops, journal: { world } }) => {
    for (const vendor of shops) vendor.blackMarket = vendor.id === 'smith'
    if (world) world.tabletop = tabletopSessionSchema.parse({ followView: true, activeMapId: 'field' })
  })
  // Builds the areas anew from the present table, compares the player's view with how the switch
  // says it stands, and hands the switch back.
  const switched = () => {
    const item = playerVisibilityAreas(table)
      .flatMap(({ switches }) => switches)
      .find((entry) => entry.id === id)
    expect(read(viewOf(table))).toEqual(item?.on ? on : off)
    return item
  }
  // Returns a new table and leaves it to the caller to keep it, so that the same command can also
  // be tried without effect on the test.
  const press = (command: object | undefined) =>
    applyCommand(table, dm, unchecked({ ...command, id: 'press' }), { source: 'local' })
  // The starting state isn't prescribed; the test takes whichever side it finds and then expects
  // the other.
  const first = switched()
  table = press(first?.command)
  const second = switched()
  expect(second?.on).toBe(!first?.on)
  // Whoever is slower is told, or finds what they wanted.
  const slower = attempt(() => press(first?.command))
  // The first command is pressed again after it has taken effect. Either a text says that
  // something changed, or the table comes back equal to the one before; it must not turn the
  // switch back.
  expect([table, expect.stringMatching(/changed\. (?:Refresh|Review)/)]).toContainEqual(slower)
  // Turning back takes the command of the switch as it stands now, not the one used before.
  table = press(second?.command)
  // After both presses the switch must read as at the start, word for word. Of the command it is
  // asked only that there is one.
  expect(switched()).toEqual({ ...first, command: expect.anything() })
})

test('what is archived, merged, deleted or used up counts no longer, nor does an exchange’s treasury', () => {
  // The untouched campaign is the measure for the end of the test.
  const nothing = countsOf(campaign())
  // Makes sure that the measure is zero throughout, so that equal numbers at the end can't come
  // from records that were hidden already.
  expect(Object.values(nothing).every((count) => count === 0)).toBe(true)
  // Hidden further down, and merged, so it is the status alone that keeps it from counting.
  const group: PartyGroup = {
    id: 'g',
    name: 'Scouts',
    colour: 'blue',
    status: 'merged',
    locationId: null,
    createdAt: 1,
  }
  // The objective and the log line would both count in a quest that is not archived.
  const objectives = [{ id: 'o', text: 'Find it', state: 'open', hidden: true } as const]
  const log = [{ id: 'l', at: 1, text: 'A clue', shared: false }]
  // Each record here is hidden and also out of use, so a filter missing from an area would raise
  // its count above zero.
  const past = edited(campaign(), ({ purses, holdings, journal }) => {
    // Takes the place of all the campaign's holdings: unidentified, but with none left.
    holdings.splice(0, Infinity, holding({ quantity: 0, unidentified: { name: 'Odd thing' } }))
    journal.quests = { quests: [quest({ archived: true, objectives, log })] }
    journal.factions = [faction({ hidden: true, deleted: true })]
    // This purse belongs to the exchange added next. With its hidden position it would count as a
    // hidden character if treasuries were not left out.
    purses.push(purse({ id: corner.purseId }))
    journal.tradeEconomy = { ...emptyTradeEconomy(), exchanges: [corner] }
    journal.world = {
      ...emptyWorld(),
      characterPositions: [position({ purseId: corner.purseId, visible: false })],
      groups: [{ ...group, hidden: true }],
    }
  })
  // Compares all the counts at once, so a record that slips into a count of another area is
  // noticed too.
  expect(countsOf(past)).toEqual(nothing)
})
