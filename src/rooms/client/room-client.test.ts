/*
 * Plays whole rooms against a test server, with each window standing for a tab on some device. A
 * test shares a campaign from the DM's window, lets players join by invitation, queues commands,
 * and then compares the state and table that each window shows. A window's line decides, operation
 * by operation, whether a request gets through, is cut off, or arrives while its answer is lost.
 * Devices learn of each other through polls, so a test refreshes a window before it reads there
 * what another one did. Toasts of all windows land in one shared list, which is why tests dismiss
 * it before the step they watch.
 */
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import { toast } from '#platform/toasts.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { randomId } from '#contract/cryptography.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { answerTo } from '#model/base/derived-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { areaTemplateSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { characterSheetView } from '#model/rules/characters/character-sheet-view.ts'
import { toldHoldingJson } from '#model/rules/items/told-holding.ts'
import { economyFingerprint } from '#model/rules/finance/economy-fingerprint.ts'
import { readPastSeason } from '#model/rules/trade/season/read-past-season.ts'
import { tradeEconomyFingerprint } from '#model/rules/trade/trade-fingerprints.ts'
import { resolutionExpect } from '#model/rules/treasure/resolution/resolution-request.ts'
import { campaign, faction, holding, mapRecord, money, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { fair, wheatTerms } from '#model/testing/fair.ts'
import { harbour } from '#model/testing/ship.ts'
import { smith, village } from '#model/testing/village.ts'
import { recapEntryId } from '#model/view/recap/recap-text.ts'
import seasonsOfOldFile from '#model/testing/shelf/seasons-inside-the-trade-economy.json' with { type: 'json' }
import { keepWithoutForm, keptDrafts } from '#storage/device/kept-drafts.ts'
import { removePurse } from '#storage/ops/purse-edits.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { signUp } from '../../../server/testing/play.ts'
import { type Line, openWindow, type TestWindow } from '../testing/open-window.ts'
import { shareCampaign } from '../testing/share-campaign.ts'

/**
 * One server is shared by all the tests. They stay apart because each brings a campaign of its own
 * online and reads only the windows that it opened itself.
 */
let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/** The DM's device, whose campaign is online. */
async function openRoom(mode: 'live' | 'turns', table: CampaignTable): Promise<TestWindow> {
  // The second argument of openWindow is the account that the window is signed in with. A DM needs
  // one here, while the players below are opened without any and so play as guests.
  const dm = await openWindow(server.app, await signUp(server))
  await shareCampaign(dm, table, mode)
  return dm
}

/** A player's device that followed the DM's invitation. */
async function join(dm: TestWindow, purseId: string): Promise<TestWindow> {
  // An invitation is the room's code, a dot and the invite session, both taken from what the DM's
  // window shows. The code is put in lower case here, so each test that joins this way also relies
  // on the room taking it like that.
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const player = await openWindow(server.app)
  const link = `${code.toLowerCase()}.${inviteSession}`
  await player.run(({ joinRoom }) => joinRoom(link, { purseId, name: purseId }))
  return player
}

/**
 * One poll by hand. A poll also sends what waits on the device, so a test that wants an action to
 * stay unsent either keeps the line cut or stops the window's own polling first.
 */
const refresh = (window: TestWindow) => window.run(({ pollRoom }) => pollRoom())
const tableOf = (window: TestWindow) => window.run(({ readCampaign }) => readCampaign())
const state = (window: TestWindow) => window.run(({ getRoomState }) => getRoomState())
/**
 * With an id, the same purchase can be repeated on purpose, and the tests expect it to count once.
 * Without one, each call is a purchase of its own.
 */
const buy = (window: TestWindow, stockId: string, purseId: string, id?: string) =>
  window.run(({ queueRoomCommand }) => queueRoomCommand({ id, kind: 'buy', stockId, purseId, quantity: 1 }))

/** What the user has read since the last time. */
function toldOnce() {
  // Title and description are joined to one text, and parts that aren't plain strings are left
  // out. Dismissing afterwards makes the next call return just what came since, so calling this
  // twice in a row gives an empty list the second time.
  const isText = (part: unknown) => typeof part === 'string'
  const told = toast.getToasts().map(({ title, description }) => [title, description].filter(isText).join(' '))
  toast.dismiss()
  return told
}

/**
 * The fields of a quest that the tests don't care about. Each use spreads this and adds a title
 * and the NPC who gives the quest, which is the part that decides whether the quest depends on
 * something else.
 */
const noQuest = { main: false, summary: '', locationIds: [], markers: [], areas: [], objectives: [] }

/**
 * The common table: Ana and Ben have 2000 copper each. The sword costs 900 and exists once, so two
 * buyers clash over it. The torch costs 1 and has no limited quantity, so buying it fits at any
 * time and its purchases can be counted by the copper that is gone. The torch line keeps the name
 * that the builder gives it, which is why messages and holdings call it Lantern.
 */
const party = () =>
  campaign({
    purses: [purse({ copper: 2000 }), purse({ id: 'ben', name: 'Ben', copper: 2000 })],
    stock: [
      stockLine({ id: 'sword', name: 'Sword', copper: 900, quantity: 1 }),
      stockLine({ id: 'torch', copper: 1, quantity: null }),
    ],
  })

test('what a player buys shows on the other devices, and nothing else is a new object there', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  const before = await tableOf(dm)
  expect(await buy(ana, 'torch', 'ana')).toEqual({ status: 'committed' })
  await refresh(dm)
  const after = await tableOf(dm)
  expect(money(after, 'ana')).toBe(1999)
  // These two checks compare identity, not content. Taking over an answer has to keep the objects
  // of records that didn't change, and a fresh copy with equal fields would fail here.
  expect(after.purses.find(({ id }) => id === 'ben')).toBe(before.purses.find(({ id }) => id === 'ben'))
  expect(after.shops).toBe(before.shops)
  expect(state(dm)).toMatchObject({
    live: true,
    mine: true,
    status: 'synced',
    seats: [{ role: 'dm' }, { name: 'ana' }],
  })
})

test('what the room refuses in Live mode is taken back at once, with its reason', async () => {
  const dm = await openRoom('live', party())
  const [ana, ben] = [await join(dm, 'ana'), await join(dm, 'ben')]
  // Ben's device asks what is new, and Ana takes the last sword before it sends.
  let isSold = false
  ben.line = async (operation): Promise<Line> => {
    if (!isSold && operation === 'submitCloudBatch') {
      isSold = true
      await buy(ana, 'sword', 'ana')
    }
    return 'up'
  }
  // With the line up, a refusal in Live mode reaches the caller as a rejection. Nothing stays in
  // the queue and the state carries no error, because the caller has already been told.
  await expect(buy(ben, 'sword', 'ben')).rejects.toThrow('This is sold out.')
  expect(state(ben)).toMatchObject({ pending: 0, status: 'synced', error: '' })
  // The shelf shows empty without another question.
  await expect.poll(async () => (await tableOf(ben)).stock.find(({ id }) => id === 'sword')?.quantity).toBe(0)
  // Ben's 900 copper are back although the purchase had been applied on his device before the room
  // answered.
  expect(money(await tableOf(ben), 'ben')).toBe(2000)
  expect(await buy(ben, 'torch', 'ben')).toEqual({ status: 'committed' })
})

test('what a merchant’s hidden purse can’t pay is refused in words, and blocks nothing', async () => {
  // The rope is worth 5000 copper and the merchant has 60. A player's device isn't told what the
  // merchant has, so it can't foresee the refusal and must take the reason from the room.
  const table = campaign({
    holdings: [holding({ category: 'general', unitCopper: 5000 }), holding({ id: 'cup', category: 'general' })],
    shops: [shop({ merchantPurse: 60 })],
  })
  const dm = await openRoom('live', table)
  const ana = await join(dm, 'ana')
  const sell = (holdingId: string) =>
    ana.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'sell', holdingId, shopId: 'shop', quantity: 1 }))
  await expect(sell('rope')).rejects.toThrow("Mira can't afford that.")
  // The cup is within the merchant's means. That it goes through right after shows that the
  // refused sale left nothing behind in the queue.
  expect(await sell('cup')).toEqual({ status: 'committed' })
  expect((await tableOf(ana)).holdings.map(({ id }) => id)).toEqual(['rope'])
})

test.each(['cut', 'answer lost'] as const)('with the line %s, an action waits and counts once', async (line) => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  // Or the next poll would send it.
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  // Only the submission is disturbed, and polls still work. With the line cut the room never gets
  // the purchase, and with the answer lost it has it already. The device can't tell the two apart,
  // so both must lead to the same expectations.
  ana.line = (operation) => (operation === 'submitCloudBatch' ? line : 'up')
  const waits = { status: 'pending', commandId: 'first' }
  expect(await buy(ana, 'torch', 'ana', 'first')).toEqual(waits)
  expect(state(ana)).toMatchObject({ pending: 1, status: 'attention', error: expect.stringMatching('be reached') })
  // The purchase shows on Ana's device at once, before any confirmation: 2000 - 1 = 1999.
  expect(money(await tableOf(ana), 'ana')).toBe(1999)
  ana.line = 'up'
  // Repeating the id adds no second purchase. The next one has a new id and takes the waiting one
  // along, so the room ends at 2000 - 2 = 1998. A count by attempts would give 1997 or less.
  expect(await buy(ana, 'torch', 'ana', 'first')).toEqual(waits)
  expect(await buy(ana, 'torch', 'ana')).toEqual({ status: 'committed' })
  await refresh(dm)
  expect(money(await tableOf(dm), 'ana')).toBe(1998)
  expect(state(ana)).toMatchObject({ pending: 0, status: 'synced', error: '' })
})

test('without any connection an action waits, and is sent as soon as there is one again and play goes on', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  ana.line = 'cut'
  const outcome = await buy(ana, 'torch', 'ana')
  expect(outcome.status).toBe('pending')
  const told = () => ana.run(({ outcomeMessage }) => outcomeMessage(outcome, 'Purchase recorded.'))
  expect([told(), money(await tableOf(ana), 'ana')]).toEqual([
    expect.stringMatching(/^Not confirmed by the room yet/),
    1999,
  ])
  // The session ends while the purchase still waits. When the line is back, the action can be
  // heard but not accepted, and the message for the same outcome changes from the missing
  // connection to the DM who has to resume play.
  await dm.run(({ endSession }) => endSession())
  ana.line = 'up'
  await expect.poll(told).toContain('until your DM resumes play')
  await dm.run(({ resumePlay }) => resumePlay())
  await expect.poll(() => state(ana)).toMatchObject({ pending: 0, status: 'synced', error: '' })
  // The outcome object that the purchase returned long ago still leads to the right message,
  // because the message is worked out anew at each call and not stored in the outcome.
  expect(told()).toBe('Purchase recorded.')
  await refresh(dm)
  expect(money(await tableOf(dm), 'ana')).toBe(1999)
})

test('what somebody else was faster with holds up nothing else that waited for the connection', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  ana.line = 'cut'
  await buy(ana, 'sword', 'ana')
  await buy(ana, 'torch', 'ana')
  // The DM buys the only sword for Ben while Ana's two purchases wait. Once her line is back, the
  // sword is refused and the torch goes through.
  await buy(dm, 'sword', 'ben')
  toast.dismiss()
  ana.line = 'up'
  await expect.poll(() => state(ana)).toMatchObject({ pending: 0, status: 'synced', error: '' })
  // The queue is settled a moment before the user is told, so the toast is polled for and not read
  // straight away. The same pattern returns in the tests below.
  await expect.poll(() => toast.getToasts().length).toBe(1)
  expect(toldOnce()).toEqual([expect.stringMatching(/^The room refused an action.* Sword: This is sold out/)])
  await refresh(dm)
  // The 900 copper for the sword came back and the torch was paid: 1999 on both devices.
  for (const window of [ana, dm]) expect(money(await tableOf(window), 'ana')).toBe(1999)
})

test('what a player wrote without a connection is handed back when the room refuses it', async () => {
  const dm = await openRoom('live', village())
  const ana = await join(dm, 'ana')
  ana.line = 'cut'
  const letter = { kind: 'npc-message', npcId: 'mira', purseId: 'ana', asNpc: false, text: 'Meet me at dusk.' } as const
  await ana.run(({ queueRoomCommand }) => queueRoomCommand(letter))
  // The NPC is hidden from players before the letter arrives, so the room refuses it. The writer
  // would lose the text, since nothing else on the device keeps it.
  const hidden = { kind: 'npc-save', before: smith, npc: { ...smith, visible: false } } as const
  await dm.run(({ queueRoomCommand }) => queueRoomCommand(hidden))
  toast.dismiss()
  ana.line = 'up'
  await expect.poll(() => state(ana)).toMatchObject({ pending: 0, status: 'synced' })
  await expect.poll(() => toast.getToasts().length).toBe(1)
  // The title mustn't send the writer to a recovery export, because the letter itself is in the
  // description. An infinite duration keeps the toast until it is dismissed, so there is time to
  // copy the text.
  const title = expect.not.stringContaining('recovery export')
  expect(toast.getToasts()).toMatchObject([{ title, description: 'Meet me at dusk.', duration: Infinity }])
  toast.dismiss()
})

/** Changes a sheet as its screen does: by what this device shows. */
const change = (
  window: TestWindow,
  purseId: string,
  edit: (sheet: CharacterSheet) => Partial<CharacterSheet>,
  how?: { fromFight: true },
) =>
  window.run(async ({ queueRoomCommand, readCampaign }) => {
    // The command carries the sheet as this window showed it and the sheet after the edit. The
    // difference between the two is what was changed, so a window that hasn't refreshed sends an
    // outdated before on purpose, and the room can still add its change to what others did.
    const { purses, holdings } = await readCampaign()
    const owner = purses.find(({ id }) => id === purseId)
    const before = characterSheetView(owner ?? purse(), holdings, undefined)
    const sheet = { ...before, ...edit(before) }
    return queueRoomCommand({ kind: 'character', purseId, before, sheet, ...how })
  })

/**
 * All three fighters start at 200 of 200 hit points, so the figures below can be read as 200 less
 * the hits. The lists of hit points follow the order of the purses: Ana, Ben, Cleo.
 */
const wounded = { ...blankCharacterSheet(), hp: 200, maxHp: 200 }
const fighters = () =>
  campaign({
    purses: ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id, sheet: { ...wounded, name: id } })),
    shops: [shop()],
  })
const hitPoints = async (window: TestWindow) => (await tableOf(window)).purses.map(({ sheet }) => sheet?.hp)

test('a weekend of hits waits as one action a character, outlives the page, and counts beside what others did', async () => {
  const dm = await openRoom('live', fighters())
  const ana = await join(dm, 'ana')
  dm.line = 'cut'
  // 120 commands are queued, and they fold into one for Ana and one for Ben. Each has lost 60
  // points: 200 - 60 = 140. Cleo is untouched.
  for (let round = 0; round < 60; round += 1)
    for (const id of ['ana', 'ben']) await change(dm, id, ({ hp }) => ({ hp: hp - 1 }))
  expect([state(dm).pending, await hitPoints(dm)]).toEqual([2, [140, 140, 200]])
  await dm.reload()
  // Ana's own window knows nothing of the waiting hits. It takes 10 points from the 200 that it
  // shows, and the room gets that first.
  await change(ana, 'ana', ({ hp }) => ({ hp: hp - 10 }))

  // What may have reached the room stays as it was sent.
  dm.line = (operation) => (operation === 'submitCloudBatch' ? 'answer lost' : 'up')
  await dm.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  await expect.poll(() => state(dm).status).toBe('attention')
  dm.line = 'cut'
  // Both actions may be in the room by now, so folding another hit into Ben's would change
  // something that was already sent under its id. The hit becomes a third action.
  await change(dm, 'ben', ({ hp }) => ({ hp: hp - 1 }))
  expect(state(dm).pending).toBe(3)
  dm.line = 'up'
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  // Hits from both sides add up: Ana has 200 - 60 - 10 = 130, and Ben has 200 - 60 - 1 = 139. A
  // hit that was counted twice after the lost answer, or a value that overwrote another one, would
  // show here.
  expect(await hitPoints(dm)).toEqual([130, 139, 200])
})

test('a weekend of fights on a map waits as one action for each token and character, whatever lies between', async () => {
  const token = (id: string, row: number) => ({ id, label: id, column: 1, row, kind: 'other', visibility: 'party' })
  // The wall stands in the middle of the map and reaches down to 0.8 of its height. On nine rows
  // that leaves the last one, row 8, open as the way round.
  const inn = mapRecord('inn', {
    grid: { columns: 9, rows: 9 },
    tokens: [token('ana', 1), token('ben', 5)],
    tabletop: { walls: [{ id: 'wall', kind: 'wall', a: { x: 0.5, y: 0 }, b: { x: 0.5, y: 0.8 } }] },
  })
  const dm = await openRoom('live', {
    ...fighters(),
    journal: readJournal({ world: { ...emptyWorld(), maps: [inn] } }),
  })
  dm.line = 'cut'
  const at = (column: number, row: number) => ({ column, row })
  // Ana's token goes down to row 8, across to column 7 and up again to row 1. Folded into one
  // straight move from column 1 to column 7, it would cross the wall, so the folded move has to
  // keep the way that was taken.
  const steps = [
    ['ana', at(1, 1), at(1, 8)],
    ['ben', at(1, 5), at(2, 5)],
    ['ana', at(1, 8), at(7, 8)],
    ['ben', at(2, 5), at(3, 5)],
    ['ana', at(7, 8), at(7, 1)],
  ] as const
  const cellar = { id: 'cellar', kind: 'rectangle', reveal: true, a: { x: 0, y: 0 }, b: { x: 0.2, y: 0.2 } } as const
  const reveal = { kind: 'map-fog', mapId: 'inn', action: 'shape', shape: cellar } as const
  for (const [tokenId, before, after] of steps) {
    // The reveal is queued once, before the last step, which is the only one that ends in row 1.
    // It lies between actions that should fold nevertheless.
    if (after.row === 1) await dm.run(({ queueRoomCommand }) => queueRoomCommand(reveal))
    const moves = [{ tokenId, before, after }]
    await dm.run(({ queueRoomCommand }) =>
      queueRoomCommand({ kind: 'map-token-move', mapId: 'inn', moves, ignoreWalls: false }),
    )
    await change(dm, tokenId, ({ hp }) => ({ hp: hp - 1 }), { fromFight: true })
  }
  // Eleven commands were queued: five moves, five hits and one reveal. Two moves, two sheets and
  // the reveal are left, which makes five.
  expect(state(dm).pending).toBe(5)
  dm.line = 'up'
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  const { journal } = await tableOf(dm)
  expect(journal.world?.maps[0]?.tokens).toMatchObject([at(7, 1), at(3, 5)])
  // Ana was hit in three of the steps and Ben in two.
  expect(await hitPoints(dm)).toEqual([197, 198, 200])
})

/** Another device of the same DM. */
async function openBeside(dm: TestWindow): Promise<TestWindow> {
  const tablet = await openWindow(server.app)
  // The tablet gets a copy of the DM's seat instead of joining. With revision 0 it claims to know
  // nothing yet, so the refresh that follows brings it the whole table.
  const seat = dm.run(({ readRoomSeat }) => readRoomSeat())
  tablet.run(({ saveRoomSeat }) => seat && saveRoomSeat({ ...seat, revision: 0 }))
  await refresh(tablet)
  return tablet
}

test('the same answer on two devices of the DM is one, and only another one is told as refused', async () => {
  const ask = (id: string, note: string) =>
    ({ id, purseId: 'ana', copper: 500, note, at: 1, status: 'pending' }) as const
  const requests = [ask('oil', 'Lamp oil'), ask('bribe', 'A bribe')]
  const dm = await openRoom('live', campaign({ ...party(), journal: { requests } }))
  const tablet = await openBeside(dm)
  const decide = (window: TestWindow, requestId: string, status: 'approved' | 'denied') =>
    window.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'payment-decision', requestId, status }))
  dm.line = 'cut'
  await decide(dm, 'oil', 'approved')
  await decide(dm, 'bribe', 'denied')
  // The DM's own answers wait on a cut line: the oil approved, the bribe denied. The tablet
  // approves both, so the two devices agree on the first and differ on the second.
  for (const { id } of requests) await decide(tablet, id, 'approved')
  // The room heard the tablet first.
  await expect.poll(() => state(tablet)).toMatchObject({ pending: 0, status: 'synced' })
  toast.dismiss()
  dm.line = 'up'
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  const told = expect.stringMatching(
    /^The room refused an action.* Decide about a payment · A bribe: .*already decided/,
  )
  await expect.poll(() => toast.getToasts().length).toBe(1)
  expect(toldOnce()).toEqual([told])
  // Both approvals of the tablet were paid, once each: 2000 - 500 - 500 = 1000. The DM's second
  // approval of the oil took nothing more.
  expect(money(await tableOf(dm), 'ana')).toBe(1000)
})

test('what the DM answers in other words on a second device reaches whoever asked, or the DM reads that it doesn’t', async () => {
  // Two kinds of answers are compared here. A letter can stand beside another letter, while a wish
  // for a favor can be decided once. The same clash therefore has to end differently for each.
  const talk = { npcId: 'mira', purseId: 'ana' }
  const asked = { id: 'asked', author: 'character', text: 'May I stay the night?', at: 1 } as const
  const market = [{ id: 'safe', name: 'Safe house', description: '', kind: 'service', cost: 2 }] as const
  const wish = {
    id: 'wish',
    entryId: 'safe',
    name: 'Safe house',
    kind: 'service',
    cost: 2,
    characterId: 'ana',
  } as const
  const town = village()
  const guild = faction({
    standing: { ana: [10, 8] },
    favorMarket: market.map((entry) => ({ ...entry, available: true, hidden: false })),
    favorRequests: [{ ...wish, status: 'pending', at: 1 }],
  })
  const world = {
    ...emptyWorld(),
    ...town.journal.world,
    conversations: [{ ...talk, id: 'mira:ana', messages: [asked] }],
  }
  const dm = await openRoom('live', { ...town, journal: { ...town.journal, factions: [guild], world } })
  const tablet = await openBeside(dm)
  const answer = async (window: TestWindow, text: string, reply: string) => {
    const said = { kind: 'npc-message', ...talk, asNpc: true, text } as const
    const decided = { kind: 'favor-decision', factionId: 'guild', requestId: 'wish', approve: false, reply } as const
    // Both commands go through answerTo with the id of what they answer, as two devices would do
    // that respond to the same question independently of each other.
    for (const command of [answerTo('asked', said), answerTo('wish', decided)])
      await window.run(({ queueRoomCommand }) => queueRoomCommand(command))
  }
  dm.line = 'cut'
  await answer(dm, 'The loft is yours.', 'Not before the feast.')
  // The tablet is heard first, so its refusal of the favor stands. The DM's window still holds
  // another wording of both answers.
  await answer(tablet, 'Ask my sister.', 'Never')
  toast.dismiss()
  dm.line = 'up'
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  await expect.poll(() => toast.getToasts().length).toBe(1)
  // The wish is declined either way, but the DM's words for it didn't arrive, so they come back at
  // the end of the toast. The s flag lets the pattern run across line breaks.
  expect(toldOnce()).toEqual([expect.stringMatching(/refused an action.* already declined.* Not before the feast\.$/s)])
  const { conversations = [] } = (await tableOf(dm)).journal.world ?? {}
  // Both replies are in the conversation, in the order in which the room got them. Were they taken
  // for the same answer because they belong to the same question, the loft would be missing here.
  expect(conversations[0]?.messages.map(({ text }) => text)).toEqual([
    asked.text,
    'Ask my sister.',
    'The loft is yours.',
  ])
})

test('settings that both devices of the DM changed are saved as far as they don’t clash', async () => {
  const dm = await openRoom('live', party())
  const tablet = await openBeside(dm)
  const { postal: before } = emptyPropertyOperations()
  // Both windows start from the same before and send a whole set of settings. Only by comparing
  // each set with its before can the room see that one changed the fee and the other the delivery
  // time.
  const change = (window: TestWindow, fields: Partial<typeof before>) =>
    window.run(({ queueRoomCommand }) =>
      queueRoomCommand({ kind: 'estate-postal', before, postal: { ...before, ...fields } }),
    )
  dm.line = 'cut'
  await change(dm, { feeCopper: 30 })
  await change(tablet, { deliveryDays: 4 })
  toast.dismiss()
  dm.line = 'up'
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  // No toast at all, since no field was changed twice. Had the later command simply replaced the
  // settings, the tablet's four days would be gone.
  expect(toast.getToasts()).toEqual([])
  expect((await tableOf(dm)).journal.propertyOperations?.postal).toMatchObject({ feeCopper: 30, deliveryDays: 4 })
})

test('of what the DM did while away, the room refuses only what others overtook, and hands that back', async () => {
  const dm = await openRoom('live', fighters())
  const tablet = await openBeside(dm)
  const describeShop = (window: TestWindow, notes: string) =>
    window.run(({ queueDirectEdit }) =>
      queueDirectEdit(({ draft }) => {
        // A direct edit changes the draft in place. It writes the whole note of the shop, so two
        // edits of it from different devices can't both stand.
        for (const each of draft.shops) each.notes = notes
      }),
    )
  dm.line = 'cut'
  await describeShop(dm, 'Run by two sisters.')
  await change(dm, 'ana', () => ({ hp: 150, notes: 'Owes Ben a boat' }))
  await change(dm, 'cleo', ({ hp }) => ({ hp: hp - 1 }))
  await change(dm, 'ben', () => ({ hp: 7, notes: 'Sworn to the river' }))
  // The tablet is ahead of the waiting actions in three places: Ana's sheet, Cleo's purse and the
  // shop. Nobody else touches Ben's sheet, so his change should pass as it is.
  await change(tablet, 'ana', () => ({ hp: 190, notes: 'Sold the boat' }))
  await tablet.run(({ queueDirectEdit }) => queueDirectEdit(removePurse('cleo')))
  await describeShop(tablet, 'Closed')
  toast.dismiss()
  dm.line = 'up'
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  const title = expect.stringMatching(
    /^The room refused 2 actions.* The Full Sack was changed elsewhere.*Character sheet change · cleo: .*no longer exists\.$/s,
  )
  // What is handed back is what would otherwise be lost: the note for the shop, and the hit points
  // that Cleo would have had, 200 - 1 = 199. Ana's sheet is not in it, because her changes could
  // be joined with the tablet's.
  const description = 'Run by two sisters.\n\ncleo\nCurrent HP: 199'
  // The room has all of it a moment before the user is told.
  await expect.poll(() => toast.getToasts()).toMatchObject([{ title, description, duration: Infinity }])
  toast.dismiss()
  await refresh(dm)
  const { purses } = await tableOf(dm)
  // Hit points are joined by their differences: the DM took 50 and the tablet 10, which leaves
  // 140. Of the notes both texts are kept, first the one that the room had already.
  expect(purses.map(({ sheet }) => [sheet?.hp, sheet?.notes])).toEqual([
    [140, 'Sold the boat\nOwes Ben a boat'],
    [7, 'Sworn to the river'],
  ])
})

test('of a sheet that was changed while away, only what somebody else changed, too, is left to them, and told', async () => {
  const table = fighters()
  // Players may not change most of a sheet unless it is opened to them, and equipment has a
  // permission of its own. Both are given here, so that nothing below is refused for lack of a
  // right.
  const purses = table.purses.map((each) => ({ ...each, editingAllowed: true, permissions: { equipment: true } }))
  const dm = await openRoom('live', { ...table, purses })
  const ana = await join(dm, 'ana')
  const torch = { name: 'Torch', quantity: 2, notes: '', weight: 1, equipped: false }
  ana.line = 'cut'
  await change(ana, 'ana', ({ hp }) => ({ hp: hp - 5, species: 'Elf', ac: 17, speed: '35 ft', notes: 'Owes Ben' }))
  // The torch is added and then changed by separate edits on the cut line. The second edit depends
  // on the first, so the order has to survive the way to the room.
  await change(ana, 'ana', ({ equipment }) => ({ equipment: [...equipment, torch] }))
  await change(ana, 'ana', ({ equipment }) => ({ equipment: equipment.map((line) => ({ ...line, quantity: 1 })) }))
  // The DM's change overlaps with Ana's in hit points, species and armor class. Hit points can be
  // added up, the other two can't, and the level is changed by the DM alone.
  await change(dm, 'ana', ({ hp }) => ({ hp: hp - 10, species: 'Orc', ac: 12, level: 2 }))
  toast.dismiss()
  // The room has it, and the answer is lost.
  let sent = 0
  ana.line = (operation) => {
    if (operation !== 'submitCloudBatch') return 'up'
    // The fourth submission reaches the room while its answer is lost, which falls in the middle
    // of settling the clashes. The toast must come once all the same.
    sent += 1
    return sent === 4 ? 'answer lost' : 'up'
  }
  await expect.poll(() => state(ana)).toMatchObject({ pending: 0, status: 'synced' })
  await expect.poll(() => toast.getToasts().length).toBe(1)
  // Makes sure that the lost answer really took place and was followed by another try. With fewer
  // submissions the test would pass without having tested it.
  expect(sent).toBeGreaterThan(4)
  const title = expect.stringMatching(
    /changed “Species.*” \(now “Orc”\) and “Armor class” \(now “12”\), too\. Theirs stands/,
  )
  const description = expect.stringMatching(/^ana\nSpecies.*: Elf\nArmor class: 17$/)
  expect(toast.getToasts()).toMatchObject([{ title, description, duration: Infinity }])
  toast.dismiss()
  await refresh(dm)
  for (const window of [ana, dm]) {
    const { purses, holdings } = await tableOf(window)
    // Hit points are 200 - 5 - 10 = 185. Species and armor class are the DM's, the speed and the
    // notes are Ana's, and the level that only the DM raised is not set back by her outdated
    // sheet.
    expect(purses.find(({ id }) => id === 'ana')?.sheet).toMatchObject({
      hp: 185,
      species: 'Orc',
      ac: 12,
      level: 2,
      speed: '35 ft',
      notes: 'Owes Ben',
    })
    // Equipment from the sheet ends as a holding. There is one torch and not two, so the later
    // edit found the line that the earlier one had made.
    expect(holdings.map(({ name, quantity }) => [name, quantity])).toEqual([['Torch', 1]])
  }
})

test('of a sheet that was changed while away, only what the DM has locked meanwhile stays as it was, and is told', async () => {
  const table = fighters()
  const dm = await openRoom('live', {
    ...table,
    purses: table.purses.map((each) => ({ ...each, editingAllowed: true })),
  })
  const ana = await join(dm, 'ana')
  ana.line = 'cut'
  const light = { name: 'Light', level: 1, prepared: true, description: '', formula: '1d6', source: '' }
  await change(ana, 'ana', ({ hp }) => ({ hp: hp - 5, ac: 17, speed: '35 ft', spells: [light] }))
  // Two of the four fields that Ana changed are locked while she is away. The room must split her
  // one action and not refuse all of it.
  for (const permission of ['ac', 'spells'] as const)
    await dm.run(({ queueRoomCommand }) =>
      queueRoomCommand({ kind: 'character-permission', purseId: 'ana', permission, allowed: false }),
    )
  toast.dismiss()
  ana.line = 'up'
  await expect.poll(() => state(ana)).toMatchObject({ pending: 0, status: 'synced' })
  await expect.poll(() => toast.getToasts().length).toBe(1)
  const title =
    'The DM has locked a part of ana’s sheet. It stays as it was, and everything else you changed is kept. Ask them to allow character editing, then enter again what you had:'
  const description = 'ana\nArmor class: 17\nKnown spells: Light (level 1, prepared, roll formula 1d6)'
  expect(toast.getToasts()).toMatchObject([{ title, description }])
  toast.dismiss()
  const { purses } = await tableOf(ana)
  // The 5 lost points and the speed got through. The armor class is back at the 10 of the blank
  // sheet, and the spell is gone from the sheet but written out in the toast with its details.
  expect(purses.find(({ id }) => id === 'ana')?.sheet).toMatchObject({ hp: 195, ac: 10, speed: '35 ft', spells: [] })
})

test('what no longer fits is taken back alone, with its reason and what hung on it', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  const give = (copper: number, holdingId: string | null) =>
    ana.run(({ queueRoomCommand }) =>
      queueRoomCommand({ kind: 'give', fromId: 'ana', toId: 'ben', copper, holdingId, quantity: 1 }),
    )
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  // Four actions wait in this order. The third gives away the item that comes from the second: the
  // purchase has the id blade, and the thing it brings is called blade-item. If the sword can't be
  // bought, the gift has nothing to give and must go as well.
  const outcomes = [
    await buy(ana, 'torch', 'ana'),
    await buy(ana, 'sword', 'ana', 'blade'),
    await give(0, 'blade-item'),
    await give(100, null),
  ]
  const told = () => ana.run(({ outcomeMessage }) => outcomes.map((outcome) => outcomeMessage(outcome, 'Done.')))
  await buy(dm, 'sword', 'ben')

  // An answer gets lost on the way.
  let sent = 0
  // The submission whose answer gets lost is the fourth, so the first retry breaks off half way.
  // Refusals it has found so far are not told yet, because the second retry would tell them again.
  ana.line = (operation) => {
    if (operation !== 'submitCloudBatch') return 'up'
    sent += 1
    return sent === 4 ? 'answer lost' : 'up'
  }
  const retry = () => ana.run(({ submitPending }) => submitPending())
  await expect(retry()).rejects.toThrow('The server can’t be reached.')
  expect(toldOnce()).toEqual([])
  await retry()
  const texts = [/^The room refused 2 actions/, /Purchase 1 unit · character Ana · Sword: This is sold out/]
  const [text, ...others] = toldOnce()
  for (const part of texts) expect(text).toMatch(part)
  expect(others).toEqual([])
  // The outcomes keep their order. Both refused actions give an empty message, as the toast has
  // told of them already, and the two that went through give the usual one.
  expect([state(ana).pending, state(ana).error, told()]).toEqual([0, '', ['Done.', '', '', 'Done.']])
  await refresh(dm)
  // 2000 - 1 for the torch - 100 for the gift = 1899. The 900 for the sword never left.
  for (const window of [ana, dm]) expect(money(await tableOf(window), 'ana')).toBe(1899)
})

test('a turn in which something is refused keeps the rest, goes on, and ends once', async () => {
  const holdings = [holding({ category: 'general', unitCopper: 5000 }), holding({ id: 'cup', category: 'general' })]
  const dm = await openRoom('turns', campaign({ ...party(), holdings, shops: [shop({ merchantPurse: 60 })] }))
  const ana = await join(dm, 'ana')
  const end = (window: TestWindow) => window.run(({ endTurn }) => endTurn())
  // In turns, the room begins with the DM. Ana can act only after the DM has ended that turn and
  // her window has heard of it.
  await end(dm)
  await refresh(ana)
  // What a merchant has is hidden from players, until the room decides.
  for (const holdingId of ['rope', 'cup'])
    await ana.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'sell', holdingId, shopId: 'shop', quantity: 1 }))
  // Both sales are staged, which means that the room holds them for the end of the turn. The room
  // doesn't say yet that the rope is too dear for a merchant with 60 copper.
  expect(state(ana)).toMatchObject({ pending: 2, staged: 2 })
  // Ending the turn is what brings the refusal out. The turn itself then stays with Ana, so that
  // she can react to it, while the sale of the cup is kept.
  await expect(end(ana)).rejects.toThrow(/Sell 1 unit · item Rope .*can't afford that\. It is still your turn\.$/)
  expect(state(ana)).toMatchObject({ pending: 0, mine: true, status: 'synced' })
  expect((await tableOf(ana)).holdings.map(({ id }) => id)).toEqual(['rope'])
  // The second try has nothing left to refuse. The turn must pass on exactly once, although two
  // attempts were made to end it.
  await end(ana)
  await refresh(dm)
  expect([state(ana).mine, state(dm).mine]).toEqual([false, true])
})

test('a message is sent until it is heard, on any turn and beside what waits, and stands there once', async () => {
  const dm = await openRoom('turns', party())
  const ana = await join(dm, 'ana')
  // The DM's purchase waits for the end of the turn. The message sent below must go past it
  // without taking it along, so one action still waits afterwards.
  await buy(dm, 'torch', 'ben')
  // The message carries the room that the sender saw when writing it. Replacing the code in that
  // snapshot plays somebody who has changed rooms before the message went out.
  const say = (window: TestWindow, id: string, room: object = {}) =>
    window.run(({ sendCommandNow, getRoomState }) =>
      sendCommandNow(
        { kind: 'message', id, to: 'party', purseId: window === dm ? '' : 'ana', text: `This is ${id}` },
        { ...getRoomState(), ...room },
      ),
    )
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'answer lost' : 'up')
  await expect(say(ana, 'first')).rejects.toThrow('The server can’t be reached.')
  ana.line = 'up'
  // The first try did reach the room and lost its answer. The same id goes out again, and the list
  // at the end has the message once.
  await say(ana, 'first')
  await say(dm, 'second')
  expect(state(dm).pending).toBe(1)
  // Whoever went over to another room while a message waited writes nothing there.
  await expect(say(ana, 'third', { code: 'AAAA' })).rejects.toThrow('belongs to another room')
  await refresh(ana)
  expect((await tableOf(ana)).notes.map(({ id }) => id).toSorted()).toEqual(['first', 'second'])
})

test('what a player did on a broken line outlives the page, and counts once', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  // One action that may have arrived and one that surely hasn't are the two cases that a reload
  // must not mix up. The id stays with the action, so sending the first again does no harm.
  const buyThrough = (line: Line, id: string, window = ana) => {
    window.line = (operation) => (operation === 'submitCloudBatch' ? line : 'up')
    return buy(window, 'torch', 'ana', id)
  }
  const isSettled = async (window: TestWindow, left: number) => {
    window.line = 'up'
    await expect.poll(() => state(window)).toMatchObject({ pending: 0, status: 'synced' })
    await refresh(dm)
    for (const each of [window, dm]) expect(money(await tableOf(each), 'ana')).toBe(left)
  }
  await buyThrough('answer lost', 'arrived')
  await buyThrough('cut', 'on the way')
  await ana.reload()
  // The reload dropped what the window held in memory. Marking it as a guest's again has to come
  // before the resume, as the page would do it when it loads.
  await ana.run(({ setGuestSession, resumeRoomOnLoad }) => {
    setGuestSession(true)
    return resumeRoomOnLoad()
  })
  await isSettled(ana, 1998)

  const goOn = async () => {
    // A new window on the same device, without an account. It takes over the seats that this
    // device knows and gets what the old tab had waiting along with them.
    const next = await openWindow(server.app, undefined, ana.device)
    await next.run(({ goOnInRoom, listLastSeats }) => Promise.all(listLastSeats().map(goOnInRoom)))
    return next
  }
  await buyThrough('answer lost', 'arrived too')
  await buyThrough('cut', 'left behind')
  const next = await goOn()
  // Four purchases have been made in all, two before the takeover and two that came along with it:
  // 2000 - 4 = 1996.
  await isSettled(next, 1996)
  // The tab that was left has nothing to send any more, and takes nothing new.
  await expect(buyThrough('up', 'too late')).rejects.toThrow()
  expect(state(ana)).toMatchObject({ joined: false, recoveries: [] })
  // A third tab takes over in turn, and the sum doesn't move. Nothing is sent again just because
  // the seat has changed windows.
  await isSettled(await goOn(), 1996)
})

test('what a tab did before it was closed without a line is sent by the one beside it', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  const beside = await openWindow(server.app, undefined, ana.device)
  await beside.run(({ followToSeat, setGuestSession, resumeRoomOnLoad }) => {
    // The second window follows into the very seat that Ana's window holds. From here on, both
    // play the same character from the same device.
    followToSeat(state(ana).seatId)
    setGuestSession(true)
    return resumeRoomOnLoad()
  })
  beside.line = 'cut'
  await buy(beside, 'torch', 'ana')
  beside.run(({ stopRoomPolling }) => stopRoomPolling())
  const moneyIn = async (window: TestWindow) => money(await tableOf(window), 'ana')
  // Ana's window did nothing itself. It finds the purchase of the window beside it and sends it,
  // and the copper falls to 1999 without a refresh from the test.
  await expect.poll(() => moneyIn(ana)).toBe(1999)
  await refresh(dm)
  expect([await moneyIn(dm), state(ana).pending]).toEqual([1999, 0])
  // It was only out of sight, and sends it, too.
  beside.line = 'up'
  await beside.run(({ submitPending }) => submitPending())
  await refresh(dm)
  // Sent once by each window, the purchase still counts once, because both sent the same id.
  expect([await moneyIn(dm), state(beside).pending]).toEqual([1999, 0])
})

test('a player who comes back with something that no longer fits sees the campaign, and hears what it was', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  ana.line = 'cut'
  await buy(ana, 'sword', 'ana')
  await buy(dm, 'sword', 'ben')
  await ana.reload()
  // Polls work again while submissions don't. The window can thus load the campaign, but it can't
  // yet have its waiting purchase decided.
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await ana.run(({ setGuestSession, resumeRoomOnLoad }) => {
    setGuestSession(true)
    return resumeRoomOnLoad()
  })
  // The sword is gone, so the waiting purchase can't be applied to the campaign that was loaded.
  // The table shows Ana's full 2000 copper, and the action still waits for the room to refuse it.
  expect([money(await tableOf(ana), 'ana'), state(ana).pending]).toEqual([2000, 1])
  toast.dismiss()
  ana.line = 'up'
  await expect.poll(() => toast.getToasts().length).toBe(1)
  expect(toldOnce()).toEqual([expect.stringMatching(/^The room refused an action.* Sword: This is sold out/)])
  expect(state(ana)).toMatchObject({ pending: 0, status: 'synced' })
})

test('what a player did is never lost with the seat: another character’s goes first, a released one’s waits for them alone', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  const { code, inviteSession } = state(dm)
  ana.line = 'cut'
  await buy(ana, 'torch', 'ana')
  // The phone has dropped the page.
  const asBen = await openWindow(server.app, undefined, ana.device)
  // The new window takes another character on the same device. Ana's unsent torch must be
  // delivered under her own seat before that, which the DM's view of her copper then proves.
  await asBen.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ben', name: 'Ben' }))
  await refresh(dm)
  expect(money(await tableOf(dm), 'ana')).toBe(1999)

  asBen.line = 'cut'
  await buy(asBen, 'torch', 'ben')
  const { seats } = state(dm)
  const seatId = seats.find(({ name }) => name === 'Ben')?.id ?? ''
  // Ben's seat is released while his purchase is still unsent. Nobody can go on in a released
  // seat, so the attempt below fails and the purchase has to be kept for recovery.
  await dm.run(({ seatAction }) => seatAction('release', seatId))
  const later = await openWindow(server.app, undefined, ana.device)
  const goOn = later.run(({ goOnInRoom, listLastSeats }) => Promise.all(listLastSeats().map(goOnInRoom)))
  await expect(goOn).rejects.toThrow()
  const found = async (name: string) => {
    // Joins with the same character under a given name, reads the recoveries and leaves again, so
    // that the next name finds the character free.
    await later.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ben', name }))
    const { recoveries } = state(later)
    await later.run(({ leaveRoom }) => leaveRoom())
    return recoveries
  }
  expect([state(later).recoveries, await found('Cal')]).toEqual([[], []])
  await later.reload()
  // The name decides. Cal gets the same character on the same device and is shown nothing, while a
  // Ben who comes back, even after a reload, finds the one action that never reached the room.
  expect(await found('Ben')).toMatchObject([{ code, pending: 1, lines: ['Purchase 1 unit'] }])
})

test('in turns, actions wait for the end of the turn', async () => {
  const dm = await openRoom('turns', party())
  const ana = await join(dm, 'ana')
  await expect(buy(ana, 'torch', 'ana')).rejects.toThrow("It is the DM's turn.")
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  expect(await buy(ana, 'sword', 'ana')).toMatchObject({ status: 'pending' })
  expect(state(ana)).toMatchObject({ mine: true, pending: 1, staged: 1, status: 'pending' })
  // The DM's device doesn't know yet, but sees that something waits.
  await refresh(dm)
  // The purchase is staged in the room but not carried out. The DM sees that one action waits on
  // that seat, and Ana's copper is still 2000 there.
  expect([money(await tableOf(dm), 'ana'), state(dm).seats[1]?.pending]).toEqual([2000, 1])
  // Once the room answers again, nothing goes on telling of the line.
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  ana.line = 'cut'
  await buy(ana, 'torch', 'ana')
  // Two wait, but the room has just one of them. Pending counts what isn't final yet, and staged
  // counts the part that the room holds already.
  expect(state(ana)).toMatchObject({ pending: 2, staged: 1, status: 'attention' })
  ana.line = 'up'
  await refresh(ana)
  expect(state(ana)).toMatchObject({ pending: 2, status: 'pending', error: '' })
  await ana.run(({ endTurn }) => endTurn())
  await refresh(dm)
  // The sword and the torch are both carried out with the end of the turn: 2000 - 900 - 1 = 1099.
  expect([money(await tableOf(dm), 'ana'), state(dm).mine, state(ana).mine]).toEqual([1099, true, false])
  // Twice in a row: each end of a turn is one of its own.
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  await ana.run(({ endTurn }) => endTurn())
  expect(state(ana)).toMatchObject({ mine: false, who: 'the DM' })
})

test('whom the DM gives the turn to finds what the DM did in it', async () => {
  const dm = await openRoom('turns', party())
  const ana = await join(dm, 'ana')
  await buy(dm, 'sword', 'ana')
  // The DM doesn't end the turn but hands it to Ana by her seat. The purchase that waited in the
  // DM's turn must be carried out on the way: 2000 - 900 = 1100, with nothing left pending.
  await dm.run(({ seatAction }) => seatAction('start', state(ana).seatId))
  await refresh(ana)
  expect([state(ana).mine, money(await tableOf(ana), 'ana'), state(dm).pending]).toEqual([true, 1100, 0])
})

test('by turns, an evening ends at once, with all that was done in it, and its recap reaches the players', async () => {
  const dm = await openRoom('turns', party())
  const ana = await join(dm, 'ana')
  const record = (command: DeviceCommand) => dm.run(({ queueRoomCommand }) => queueRoomCommand(command))
  // Starting and ending a session is committed at once and doesn't wait for the end of the turn.
  // What waits beside it has to go in before the session ends, or it would be missing from that
  // evening.
  expect(await record({ kind: 'session', id: 'evening', name: 'The mine', end: false })).toEqual({
    status: 'committed',
  })
  await buy(dm, 'sword', 'ana')
  expect(await record({ kind: 'session', name: 'The mine', end: true })).toEqual({ status: 'committed' })
  const recap = { title: 'Recap', text: 'Out again.', visibility: 'party', purseId: '' } as const
  await record({ kind: 'journal-note', id: recapEntryId('evening'), ...recap, reportIds: [] })
  await buy(dm, 'torch', 'ana')
  // A new session is started while a torch still waits. The step leaves nothing pending and the
  // turn stays with the DM.
  await dm.run(({ approveInOneStep }) => approveInOneStep('next', [{ kind: 'session', name: 'The ship', end: false }]))
  expect(state(dm)).toMatchObject({ mine: true, pending: 0 })
  await refresh(ana)
  const { journal } = await tableOf(ana)
  expect(journal.sessions).toMatchObject([{ name: 'The mine', endedAt: expect.any(Number) }, { name: 'The ship' }])
  // The sword and the torch are both paid, 2000 - 900 - 1 = 1099, and Ana sees one journal entry,
  // the recap.
  expect([journal.entries?.length, money(await tableOf(ana), 'ana')]).toEqual([1, 1099])
})

test('in turns, what was just done can be taken back before the turn ends', async () => {
  const dm = await openRoom('turns', party())
  await buy(dm, 'sword', 'ana', 'slip')
  const line = (await tableOf(dm)).ledger.find(({ id }) => id === 'slip')
  // The room buys the sword by its own clock.
  await new Promise((done) => setTimeout(done, 20))
  // The correction names the ledger line as the device shows it, with the time at which the device
  // bought the sword. After the wait, the room's own line gets a later time, and the correction
  // must still find its match.
  const target = { kind: 'ledger', id: 'slip' } as const
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'ledger-void', target, before: canonicalJson(line), reason: 'A slip' }),
  )
  await dm.run(({ endTurn }) => endTurn())
  expect(state(dm)).toMatchObject({ pending: 0, status: 'synced', error: '' })
  // The purchase and its correction are both carried out at the end of the turn, so the 900 copper
  // are back.
  expect(money(await tableOf(dm), 'ana')).toBe(2000)
})

test('in turns, what somebody just bought can be offered to others, and the turn goes on', async () => {
  const dm = await openRoom('turns', party())
  const [ana, ben] = [await join(dm, 'ana'), await join(dm, 'ben')]
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  await buy(ana, 'sword', 'ana')
  // The sword exists only in Ana's staged purchase at this point, so the offer names a holding
  // that the room hasn't made final yet.
  const [sword] = (await tableOf(ana)).holdings.filter(({ name }) => name === 'Sword')
  const items = sword ? [{ holdingId: sword.id, quantity: 1, before: toldHoldingJson(sword) }] : []
  const [left, right] = [
    { purseId: 'ana', copper: 0, items },
    { purseId: 'ben', copper: 1000, items: [] },
  ]
  const offer = { kind: 'trade-offer', tradeId: 'deal', revision: null, actorId: 'ana', left, right, note: '' } as const
  // The offer is committed at once and takes the purchase along, since it couldn't be understood
  // without it. Ana's turn isn't used up by that.
  expect(await ana.run(({ queueRoomCommand }) => queueRoomCommand(offer))).toEqual({ status: 'committed' })
  expect(state(ana)).toMatchObject({ mine: true, pending: 0, status: 'synced' })
  await ana.run(({ endTurn }) => endTurn())
  await refresh(ben)
  await buy(ben, 'torch', 'ben')
  const answer = { kind: 'trade-decision', tradeId: 'deal', revision: 0, actorId: 'ben', decision: 'accepted' } as const
  await ben.run(({ queueRoomCommand }) => queueRoomCommand(answer))
  await refresh(dm)
  const table = await tableOf(dm)
  // Ana has 2000 - 900 + 1000 = 2100. Ben has 2000 - 1000 - 1 = 999, so the torch that waited in
  // his turn when he accepted was paid as well.
  expect(['ana', 'ben'].map((id) => money(table, id))).toEqual([2100, 999])
})

test('a season that the room prepared after a trade comes, whatever the device’s clock says', async () => {
  const dm = await openRoom('turns', fair())
  const trade = { kind: 'trade-buy', purseId: 'ana', quantity: 1, ...wheatTerms(await tableOf(dm)) } as const
  await dm.run(({ queueRoomCommand }) => queueRoomCommand(trade))
  // The room trades by its own clock.
  await new Promise((done) => setTimeout(done, 20))
  await dm.run(({ endTurn }) => endTurn())
  const before = tradeEconomyFingerprint(await tableOf(dm))
  await dm.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'trade-season-plan', before }))
  // The fallback is an id that no preview has. If the plan hasn't reached this window, the
  // approval below fails instead of passing unnoticed.
  const previewId = (await tableOf(dm)).journal.nextSeason?.pending?.id ?? 'none'
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'trade-season-approve', previewId, reason: 'The leaves fall' }),
  )
  await dm.run(({ endTurn }) => endTurn())
  expect(state(dm)).toMatchObject({ pending: 0, error: '' })
  const { tradeEconomy, pastSeasons } = (await tableOf(dm)).journal
  // One trade, one step of the epoch and one season in the past. The season is built on the trade
  // as the room recorded it, so a time that differs between device and room must not count as a
  // change.
  expect([tradeEconomy?.receipts.length, tradeEconomy?.epoch, pastSeasons?.length]).toEqual([1, 1, 1])
})

test('in turns, an action that is refused doesn’t hold up the others', async () => {
  const table = party()
  const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 100 })
  const dm = await openRoom('turns', { ...table, purses: [...table.purses, fund] })
  const ana = await join(dm, 'ana')
  const { seatId } = state(ana)
  // Whether a seat may spend the party's fund is a permission that the DM sets. Taking it away
  // between two actions makes a staged purchase invalid after the fact, which is what this test
  // and the two after it turn on.
  const allow = (allowParty: boolean) => dm.run(({ seatAction }) => seatAction('permission', seatId, { allowParty }))
  await allow(true)
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  await buy(ana, 'torch', 'fund')
  await allow(false)
  await expect(buy(ana, 'torch', 'fund', 'late')).rejects.toThrow('permission')
  // What was done before fits no more either: that is told before the turn ends, and is in nobody's way.
  expect(toldOnce()).toEqual([
    expect.stringMatching(/taken back\. Purchase 1 unit · character Party fund · Lantern: .*permission/),
  ])
  expect(await buy(ana, 'torch', 'ana')).toMatchObject({ status: 'pending' })
  expect(state(ana)).toMatchObject({ pending: 1, staged: 1, status: 'pending', error: '' })
  await ana.run(({ endTurn }) => endTurn())
  await refresh(dm)
  // Ana's own torch was paid, and the fund still has its 100 copper, so neither of the two
  // purchases from it was carried out.
  expect([money(await tableOf(dm), 'ana'), money(await tableOf(dm), 'fund')]).toEqual([1999, 100])
})

test('in turns, nothing is lost where the line breaks while the rest of a refused turn is sent again', async () => {
  const table = party()
  const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 100 })
  const dm = await openRoom('turns', { ...table, purses: [...table.purses, fund] })
  const ana = await join(dm, 'ana')
  const { seatId } = state(ana)
  const allow = (allowParty: boolean) => dm.run(({ seatAction }) => seatAction('permission', seatId, { allowParty }))
  await allow(true)
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  for (const purseId of ['ana', 'fund']) await buy(ana, 'torch', purseId)
  await allow(false)
  let isTakenBack = false
  ana.line = (operation) => {
    // The answer is worked out before the flag changes. The call that takes the turn back
    // therefore gets through itself, and the submissions after it are cut. That is the moment in
    // which the room has given the actions up and hasn't got them again.
    const isCut = isTakenBack && operation === 'submitCloudBatch'
    isTakenBack ||= operation === 'actOnCloudSeat'
    return isCut ? 'cut' : 'up'
  }
  await buy(ana, 'torch', 'ana')
  expect(isTakenBack).toBe(true)
  ana.line = 'up'
  await refresh(ana)
  // None of the three is staged, and all three still wait on the device, including the one from
  // the fund, which the room hasn't had the chance to refuse.
  expect(state(ana)).toMatchObject({ pending: 3, staged: 0 })
})

test('in turns, the room keeps what it has when the next action is refused', async () => {
  const table = party()
  const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 100 })
  const dm = await openRoom('turns', { ...table, purses: [...table.purses, fund] })
  const ana = await join(dm, 'ana')
  const allow = (allowParty: boolean) =>
    dm.run(({ seatAction }) => seatAction('permission', state(ana).seatId, { allowParty }))
  await allow(true)
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  await buy(ana, 'torch', 'ana')
  await allow(false)
  await expect(buy(ana, 'torch', 'fund')).rejects.toThrow('permission')
  // Ana's earlier torch stays staged, because the action that failed came after it and doesn't
  // depend on it.
  expect(state(ana)).toMatchObject({ pending: 1, staged: 1 })
})

test.each(['turns', 'live'] as const)('treasure is handed out after all that waits, played %s', async (mode) => {
  const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party' })
  const gem = holding({ id: 'gem', name: 'Gem', purseId: 'fund', pool: { at: 1, source: 'dm' } })
  const table = party()
  const dm = await openRoom(mode, { ...table, purses: [...table.purses, fund], holdings: [gem] })
  const ana = await join(dm, 'ana')
  const claim = { kind: 'loot-claim', holdingId: 'gem', purseId: 'ana', choice: 'need', before: null } as const
  // By turns, that needs none.
  expect(await ana.run(({ queueRoomCommand }) => queueRoomCommand(claim))).toEqual({ status: 'committed' })

  await refresh(dm)
  const lots = [{ holdingId: 'gem', quantity: 1 }]
  // What the DM expects is taken from the table before Ben's torch is bought. The purchase goes to
  // the room first, and it must not make the expectation look outdated, since it has nothing to do
  // with the gem.
  const expected = resolutionExpect(await tableOf(dm), { method: 'round-robin', lots })
  const handOut = () =>
    dm.run(({ queueRoomCommand }) =>
      queueRoomCommand({ kind: 'loot-resolve', method: 'round-robin', lots, expect: expected }),
    )
  // In Live mode, things only wait for a line.
  if (mode === 'live') dm.line = 'cut'
  await buy(dm, 'torch', 'ben')
  expect(state(dm).pending).toBe(1)
  dm.line = 'up'
  expect(await handOut()).toEqual({ status: 'committed' })
  // The handing out settled the torch as well, and in turns it left the turn with the DM.
  expect(state(dm)).toMatchObject({ mine: true, pending: 0 })
  expect((await tableOf(dm)).holdings.map(({ name, purseId }) => [name, purseId]).toSorted()).toEqual([
    ['Gem', 'ana'],
    ['Lantern', 'ben'],
  ])
})

test('what needs no turn waits for its end where it builds on it, and goes on ahead otherwise', async () => {
  const dm = await openRoom('turns', village())
  const act = (command: DeviceCommand) => dm.run(({ queueRoomCommand }) => queueRoomCommand(command))
  const draft = (title: string, giverNpcId: string) =>
    act({ kind: 'quest-save', questId: null, revision: null, quest: { ...noQuest, title, giverNpcId } })
  // The new NPC waits for the end of the turn. A quest given by that NPC can't go before it, while
  // one from the smith, whom the room knows already, is committed straight away.
  await act({ kind: 'npc-create', npc: { ...smith, id: 'ysolde', name: 'Ysolde' }, copper: 0, inventory: [] })
  expect(await draft('The bell', 'ysolde')).toMatchObject({ status: 'pending' })
  expect(await draft('The anvil', smith.id)).toEqual({ status: 'committed' })
  // An NPC who is neither in the room nor among the waiting actions is an error, and the quest
  // isn't queued. Two actions are left: the NPC and the first quest.
  await expect(draft('The ghost', 'nobody')).rejects.toThrow('Choose an existing NPC as the quest giver.')
  await refresh(dm)
  expect(state(dm)).toMatchObject({ pending: 2, staged: 2, error: '' })
  const questsOf = async (window: TestWindow) =>
    (await tableOf(window)).journal.quests?.quests.map(({ title }) => title).toSorted()
  // So it does after a while without a line.
  dm.line = 'cut'
  await draft('The clapper', 'ysolde')
  await draft('The forge', smith.id)
  dm.line = 'up'
  // The forge has gone ahead after the line came back. The three that wait are the new NPC and the
  // two quests that hang on it.
  await expect.poll(() => state(dm)).toMatchObject({ pending: 3, staged: 3 })
  const tablet = await openBeside(dm)
  await tablet.run(({ discardPendingOnServer }) => discardPendingOnServer())
  // Discarding drops the NPC and both quests that need it. The two quests of the smith remain,
  // which shows that they had really left the queue.
  expect(await questsOf(tablet)).toEqual(['The anvil', 'The forge'])
})

test('by turns, a fight opens on its map at once, with what the DM has done before, and on anybody’s turn', async () => {
  const [field, den] = [mapRecord('field'), mapRecord('den', { visible: false })]
  const world = { ...emptyWorld(), maps: [field, den] }
  const dm = await openRoom('turns', { ...party(), journal: { ...party().journal, world } })
  const ana = await join(dm, 'ana')
  await buy(dm, 'torch', 'ben')
  const worldOf = async (window: TestWindow) => (await tableOf(window)).journal.world ?? world
  // Each map gets the id of its fight once, so that preparing it and starting it later speak of
  // the same fight.
  const fights = new Map(world.maps.map(({ id }) => [id, randomId()]))
  const turnTo = async (mapId?: string, phase: 'prepared' | 'active' = 'prepared') => {
    // A transition names the fight and the session that it starts from, so both are read anew each
    // time. Without a map id the binding is null, which ends the fight.
    const { combat: before = null, tabletop: beforeSession = null } = await worldOf(dm)
    const fight = { encounterId: 'ambush', encounterRevision: 0, mode: 'theatre', showPlayers: true } as const
    const returnTo = { scaleConfirmed: false, returnMapId: 'field', returnCamera: { x: 0.5, y: 0.5, zoom: 1 } }
    const binding = mapId ? { id: fights.get(mapId) ?? '', mapId, phase, ...fight, ...returnTo } : null
    const { status } = await dm.run(({ queueRoomCommand }) =>
      queueRoomCommand({ kind: 'map-combat-transition', before, binding, beforeSession }),
    )
    return status
  }
  expect([await turnTo('field'), await turnTo('field', 'active')]).toEqual(['committed', 'committed'])
  await refresh(ana)
  expect((await worldOf(ana)).tabletop).toMatchObject({ activeMapId: 'field', presentation: { mode: 'theatre' } })
  // Ben's torch waited when the first fight opened. Nothing is pending now, so it went in with the
  // transition.
  expect([state(dm).pending, await turnTo()]).toEqual([0, 'committed'])
  // The den is hidden from players, and making it visible is an ordinary change that waits for the
  // end of the turn. The fight that opens there next takes that change along, and the turn stays
  // with the DM.
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'map-save', mapId: 'den', before: den, map: { ...den, visible: true } }),
  )
  expect([await turnTo('den'), state(dm).mine]).toEqual(['committed', true])
  await dm.run(({ endTurn }) => endTurn())
  // It is Ana's turn now, and the DM's transition is committed all the same.
  expect([await turnTo('den', 'active'), state(dm).mine]).toEqual(['committed', false])
  await refresh(ana)
  expect((await worldOf(ana)).tabletop).toMatchObject({ activeMapId: 'den' })
})

test('by turns, everybody sees at once what happens on a map, and a player’s step leaves the rest of the turn open', async () => {
  const figure = (entityId: string, row: number) =>
    ({ id: entityId, label: entityId, kind: 'character', entityId, column: 0, row, visibility: 'party' }) as const
  const grid = { columns: 9, rows: 9 }
  const tokens = [figure('ana', 0), figure('ben', 1)]
  // The two maps differ in how players may move: on the field a step counts at once, and at the
  // gate it needs the DM's approval.
  const field = mapRecord('field', { grid, tokens, tabletop: { movement: 'auto', playerTemplates: true } })
  const gate = mapRecord('gate', { grid, tokens: [figure('ana', 2)], tabletop: { movement: 'approval' } })
  const world = { ...emptyWorld(), maps: [field, gate] }
  const dm = await openRoom('turns', { ...party(), journal: { ...party().journal, world } })
  const ana = await join(dm, 'ana')
  const step = (window: TestWindow, tokenId: string, row: number) =>
    window.run(({ queueRoomCommand }) => {
      const moves = [{ tokenId, before: { column: 0, row }, after: { column: 4, row } }]
      return queueRoomCommand({ kind: 'map-token-move', mapId: 'field', moves, ignoreWalls: false })
    })
  const columns = async (window: TestWindow) =>
    (await tableOf(window)).journal.world?.maps.flatMap(({ tokens = [] }) => tokens.map(({ column }) => column))
  await buy(dm, 'torch', 'ben')
  // The torch had waited, and it goes in together with the DM's step. The turn goes on.
  expect([await step(dm, 'ben', 1), state(dm)]).toMatchObject([{ status: 'committed' }, { mine: true, pending: 0 }])
  const marker = { id: 'trap', label: 'Trap', description: '', visibility: 'party', x: 0.5, y: 0.5 } as const
  const mark = { kind: 'map-marker', mapId: 'field', markerId: 'trap', before: null, marker } as const
  expect(await dm.run(({ queueRoomCommand }) => queueRoomCommand(mark))).toEqual({ status: 'committed' })
  await refresh(ana)
  expect(await columns(ana)).toEqual([0, 4, 0])
  const wish = { mapId: 'gate', tokenId: 'ana', before: { column: 0, row: 2 }, after: { column: 6, row: 2 } }
  await ana.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'map-move-request', requestId: 'in', grid: canonicalJson(gate.grid), ...wish }),
  )
  await refresh(dm)
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'map-move-request-review', requestId: 'in', approve: true }),
  )
  await refresh(ana)
  // Ben stands at 4 after the DM's step, and Ana at the gate stands at 6 after the approved
  // request. Both reached her window in the middle of the DM's turn.
  expect(await columns(ana)).toEqual([0, 4, 6])
  const [, before = gate] = (await tableOf(dm)).journal.world?.maps ?? []
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'map-save', mapId: 'gate', before, map: { ...before, visible: false } }),
  )
  await refresh(ana)
  expect(await columns(ana)).toEqual([0, 4])
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  await buy(ana, 'torch', 'ana')
  await step(ana, 'ana', 0)
  const burst = { id: 'burst', kind: 'circle', origin: { x: 0.1, y: 0.1 }, distanceFeet: 20, controllerPurseId: 'ana' }
  const template = areaTemplateSchema.parse(burst)
  await ana.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'map-template', mapId: 'field', templateId: 'burst', before: null, template }),
  )
  await refresh(dm)
  // Ana did three things, and her step is on the DM's map already. The two that still wait are the
  // purchase and the template, so a player's step doesn't take the rest of the turn along, as the
  // DM's does.
  expect([await columns(dm), state(ana).pending]).toEqual([[4, 4, 6], 2])
})

test('what needs no turn and builds on one that is over waits with it for the next', async () => {
  const dm = await openRoom('turns', village())
  const [ana, tablet] = [await join(dm, 'ana'), await openBeside(dm)]
  const act = (command: DeviceCommand) => dm.run(({ queueRoomCommand }) => queueRoomCommand(command))
  dm.line = 'cut'
  await act({ kind: 'npc-create', npc: { ...smith, id: 'ysolde', name: 'Ysolde' }, copper: 0, inventory: [] })
  for (const giverNpcId of ['ysolde', smith.id])
    await act({
      kind: 'quest-save',
      questId: null,
      revision: null,
      quest: { ...noQuest, title: 'The bell', giverNpcId },
    })
  // The tablet ends the turn in which the DM's window, cut off, was still working. What waits
  // there belongs to a turn that is over.
  await tablet.run(({ endTurn }) => endTurn())
  dm.line = 'up'
  // Of the three actions, the quest from the smith needs nothing that waits, so it is delivered.
  // The new NPC and the quest that hangs on it stay on the device, and the room holds neither.
  await expect.poll(() => state(dm)).toMatchObject({ mine: false, pending: 2, staged: 0 })
  await refresh(ana)
  await ana.run(({ endTurn }) => endTurn())
  // Once the turn is back, both are staged again without anybody asking for it.
  await expect.poll(() => state(dm)).toMatchObject({ mine: true, pending: 2, staged: 2 })
})

test('a turn that begins on one device can end on another one of the same seat', async () => {
  const dm = await openRoom('turns', party())
  const tablet = await openWindow(server.app)
  const seat = dm.run(({ readRoomSeat }) => readRoomSeat())
  tablet.run(({ saveRoomSeat }) => seat && saveRoomSeat({ ...seat, revision: 0 }))
  await buy(dm, 'sword', 'ana')
  await refresh(tablet)
  // The tablet has seen the sword as staged. Discarding on the first device must take it off the
  // tablet too, and the copper goes back to 2000.
  await dm.run(({ discardPendingOnServer }) => discardPendingOnServer())
  await refresh(tablet)
  expect([state(tablet).pending, money(await tableOf(tablet), 'ana')]).toEqual([0, 2000])
  await buy(dm, 'torch', 'ana', 'same')
  await refresh(tablet)
  expect([state(tablet).pending, money(await tableOf(tablet), 'ana')]).toEqual([1, 1999])
  await buy(tablet, 'torch', 'ben')
  // Each device goes by the order in which the room got everything.
  dm.run(({ stopRoomPolling }) => stopRoomPolling())
  // The stock line is removed after both torches were bought. The room got the purchases first, so
  // they still fit, but a device that applied its own actions ahead of the tablet's would find no
  // torch for Ben.
  await dm.run(({ queueDirectEdit }) => queueDirectEdit((context) => context.remove('stock', 'torch')))
  expect(state(dm)).toMatchObject({ pending: 3, staged: 3, status: 'pending', error: '' })
  // The tablet hasn't heard of that yet.
  await tablet.run(({ endTurn }) => endTurn())
  // The tablet ended the turn without knowing of the removal. All three actions are carried out,
  // and each buyer has paid 1 copper.
  await refresh(dm)
  expect([state(dm).pending, money(await tableOf(dm), 'ana'), money(await tableOf(dm), 'ben')]).toEqual([0, 1999, 1999])
})

test('two windows of a device lose nothing of each other’s, without locks too', async () => {
  const dm = await openRoom('live', party())
  const second = await openWindow(server.app, undefined, dm.device)
  const play = async (window: TestWindow, purseId: string) => {
    const outcomes = []
    // The purchases of one window run one after the other, while the two windows run side by side
    // on the same stored campaign and queue. This is where one could overwrite what the other has
    // just written.
    for (let round = 0; round < 10; round += 1) outcomes.push((await buy(window, 'torch', purseId)).status)
    return outcomes
  }
  const outcomes = await Promise.all([play(dm, 'ana'), play(second, 'ben')])
  expect(new Set(outcomes.flat())).toEqual(new Set(['committed']))
  for (const window of [dm, second, dm]) await refresh(window)
  const shown = await tableOf(dm)
  // Ten torches for each buyer: 2000 - 10 = 1990. A lost write would leave a higher sum, and a
  // doubled one a lower sum.
  expect([money(shown, 'ana'), money(shown, 'ben'), state(dm).pending]).toEqual([1990, 1990, 0])
  expect(await tableOf(second)).toEqual(shown)

  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  await refresh(second)
  expect(state(second).joined).toBe(false)
})

test('what one window of a device has waiting, the other one settles for both', async () => {
  const dm = await openRoom('live', party())
  const ben = await join(dm, 'ben')
  const second = await openWindow(server.app, undefined, dm.device)
  await second.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  // Neither window polls on its own now, so the purchase in the second window is what sends the
  // queue of both.
  for (const window of [dm, second]) window.run(({ stopRoomPolling }) => stopRoomPolling())
  dm.line = 'cut'
  const outcomes = [await buy(dm, 'sword', 'ana'), await buy(dm, 'torch', 'ana')]
  await buy(ben, 'sword', 'ben')
  dm.line = 'up'
  expect(await buy(second, 'torch', 'ana')).toEqual({ status: 'committed' })
  expect(toldOnce()).toEqual([expect.stringMatching(/refused an action.* Sword: This is sold out/)])
  await refresh(dm)
  // The first window asks for the messages of its own two outcomes, though the other window
  // settled them. The refused sword gives an empty one, and the torch the usual one.
  expect(dm.run(({ outcomeMessage }) => outcomes.map((outcome) => outcomeMessage(outcome, 'Done.')))).toEqual([
    '',
    'Done.',
  ])
  // One torch from each window, and no sword: 2000 - 2 = 1998.
  expect([state(dm).pending, money(await tableOf(dm), 'ana')]).toEqual([0, 1998])
  expect(await tableOf(second)).toEqual(await tableOf(dm))
})

test('the DM’s own changes reach the players as they are, and nobody else may make any', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  const rename = (window: TestWindow) =>
    window.run(({ queueDirectEdit }) =>
      queueDirectEdit((context) => {
        // The name is the same the second time, so the edit changes nothing, yet it still counts
        // as committed and hands back what the function returned.
        const found = context.find('shops', 'shop')
        if (found) found.name = 'The Empty Sack'
        return found?.keeper
      }),
    )
  expect(await rename(dm)).toEqual({ status: 'committed', result: 'Mira' })
  expect(await rename(dm)).toEqual({ status: 'committed', result: 'Mira' })
  await refresh(ana)
  expect((await tableOf(ana)).shops[0]?.name).toBe('The Empty Sack')
  await expect(rename(ana)).rejects.toThrow('Only the DM can directly edit funds and inventory in shared modes.')
})

test('an account goes with its ship, in a room as on a device', async () => {
  const dm = await openRoom('live', harbour())
  const ana = await join(dm, 'ana')
  await dm.run(({ queueDirectEdit }) => queueDirectEdit(removePurse('fund')))
  await refresh(ana)
  for (const window of [dm, ana]) {
    const { purses, holdings, journal } = await tableOf(window)
    // Removing the purse takes along what it held and its ship, and the player's device comes to
    // the same result as the DM's.
    expect([purses.some(({ id }) => id === 'fund'), holdings, journal.fleet?.vessels]).toEqual([false, [], []])
  }
})

test('the copy that the DM takes home has what players did until the very end', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  let purchases = 0
  dm.line = async (operation): Promise<Line> => {
    // Ana buys a torch just before each of the first two attempts to close the room. The second
    // purchase can only happen if the first attempt was followed by another, so 1998 at the end
    // shows that closing was tried again until the DM's copy was up to date.
    if (operation === 'closeCloudRoom' && purchases < 2) {
      purchases += 1
      await buy(ana, 'torch', 'ana')
    }
    return 'up'
  }
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  expect(money(await tableOf(dm), 'ana')).toBe(1998)
  expect([state(dm).joined, dm.run(({ readRoomSeat }) => readRoomSeat())]).toEqual([false, null])
  await refresh(ana)
  // The DM keeps the campaign, while the player's copy is emptied together with the seat.
  expect([state(ana).joined, (await tableOf(ana)).purses]).toEqual([false, []])
})

test('closing a room archives what was played without a session, in the DM’s own copy too', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  await buy(ana, 'torch', 'ana')
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  const { journal } = await tableOf(dm)
  // The campaign had no session, but something was played, and closing makes one report of it.
  expect(journal.reports).toHaveLength(1)
})

test('closing a room ends the session that goes on, in the DM’s own copy too', async () => {
  const sessions = [{ id: 'tea', name: 'Tea', startedAt: 1, startLedgerIds: [] }]
  const dm = await openRoom('live', campaign({ ...party(), journal: { sessions } }))
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  const { journal } = await tableOf(dm)
  // The session was left open when the room was closed. Its end and its report have to be in the
  // copy that the DM takes home and not just in the room.
  expect([journal.sessions[0]?.endedAt, journal.reports?.[0]?.id]).toEqual([expect.any(Number), expect.any(String)])
  expect(state(dm).joined).toBe(false)
})

test('an answer that is still being taken over brings nobody back who leaves', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  await buy(dm, 'torch', 'ben')
  // The poll and the leaving start together, and the purchase before gives the poll something to
  // take over. An answer written after the leaving would bring back the seat or the purses.
  await ana.run(({ pollRoom, leaveRoom }) => Promise.all([pollRoom(), leaveRoom()]))
  await buy(dm, 'torch', 'ben')
  await dm.run(({ pollRoom, disconnectRoom }) => Promise.all([pollRoom(), disconnectRoom(true)]))
  for (const window of [ana, dm])
    expect([state(window).joined, window.run(({ readRoomSeat }) => readRoomSeat())]).toEqual([false, null])
  // Ana's window is empty. The DM's copy has both torches for Ben, so the poll that ran beside the
  // leaving didn't cost the DM the last change.
  expect([(await tableOf(ana)).purses, money(await tableOf(dm), 'ben')]).toEqual([[], 1998])
})

test('a room that its DM ends isn’t asked any more, unless that failed', async () => {
  const dm = await openRoom('live', party())
  // The first call fails and the later ones succeed. After the failure the window must still be in
  // the room, as the room goes on.
  const endRoom = vi.fn().mockRejectedValueOnce(new Error('Not now.')).mockResolvedValue(undefined)
  const end = () => dm.run(({ disconnectRoom }) => disconnectRoom(true, endRoom))
  await expect(end()).rejects.toThrow('Not now.')
  expect(state(dm).joined).toBe(true)
  const asked: string[] = []
  dm.line = (operation) => {
    asked.push(operation)
    return 'up'
  }
  await Promise.all([end(), dm.run(({ pollRoom }) => pollRoom())])
  // No request went out, not even from the poll that was started along with the ending.
  expect([asked, state(dm).joined, money(await tableOf(dm), 'ana')]).toEqual([[], false, 2000])
})

test('the DM’s copy outlasts a room that is left after a poll heard of its end', async () => {
  const dm = await openRoom('live', party())
  // The room is closed, but the DM's window doesn't get to know. It hears of the end through the
  // next poll, which for a player would mean that the copy is emptied. The DM's must stay.
  dm.line = (operation) => (operation === 'closeCloudRoom' ? 'answer lost' : 'up')
  await dm.run(({ setRoomMode }) => setRoomMode('local')).catch(() => {})
  await dm.run(({ pollRoom }) => pollRoom())
  await dm.run(({ disconnectRoom }) => disconnectRoom(true))
  expect([state(dm).joined, money(await tableOf(dm), 'ana')]).toEqual([false, 2000])
})

test('a DM who signs out keeps the copy, whenever this window hears of it', async () => {
  const dm = await openRoom('live', party())
  const { keepVerifiedAccount } = dm.run((parts) => parts)
  let isOut = false
  const leaving = dm.run(({ disconnectRoom }) => disconnectRoom(true)).finally(() => (isOut = true))
  // While the leaving runs, the account flips between none and another one, once in each turn of
  // the event loop. This puts the sign-out into as many different moments of the leaving as there
  // are.
  for (let times = 0; !isOut; times += 1) {
    dm.run(() => keepVerifiedAccount(times % 2 === 0 ? null : 'dana'))
    await new Promise((done) => setTimeout(done))
  }
  await leaving
  expect([state(dm).joined, money(await tableOf(dm), 'ana')]).toEqual([false, 2000])
})

test('whoever loses the seat keeps what never reached the room', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  // Polls still work, so the window will hear that it lost the seat while its purchase has never
  // been sent.
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(ana, 'torch', 'ana')
  const seatId = state(ana).seatId
  ana.run(({ noteHalfWritten }) => noteHalfWritten({ subject: 'journal', text: 'We left at dawn.' }))
  await dm.run(({ seatAction }) => seatAction('kick', seatId))
  toast.dismiss()
  await refresh(ana)
  const error = expect.stringMatching(/^Campaign access ended\. Your seat was released\. Export the unsent/)
  // The purchase is kept for export as a recovery, and the half-written journal text is handed
  // back in a toast that stays until it is dismissed.
  expect(state(ana)).toMatchObject({ joined: false, error, recoveries: [{ pending: 1 }] })
  expect(toast.getToasts()).toMatchObject([{ description: 'We left at dawn.', duration: Infinity }])
  toast.dismiss()
  expect([(await tableOf(ana)).purses, ana.run(({ getSeat }) => getSeat().purseIds)]).toEqual([[], []])
  // All that stays says whose the private notes are, should the same guest play the character again.
  expect(ana.run(() => Object.keys(localStorage))).toEqual([expect.stringContaining('earlier-seat')])
})

test('whoever comes back to a released seat is led to the room again, also when the phone had dropped the page', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  const { code, inviteSession, seatId } = state(ana)
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  await dm.run(({ seatAction }) => seatAction('release', seatId))
  await ana.reload()
  await ana.run(({ setGuestSession, resumeRoomOnLoad }) => {
    setGuestSession(true)
    return resumeRoomOnLoad()
  })
  // The guest is no longer in the room, but the state keeps the invitation, so the way back is one
  // step.
  expect(state(ana)).toMatchObject({ joined: false, lostRoom: `${code}.${inviteSession}` })
})

test('whoever is there when the DM closes the room reads how their character goes on', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  await refresh(ana)
  const error = expect.stringMatching(
    /^Campaign access ended\. This room is closed\. .* next invitation from your DM\.$/,
  )
  expect(state(ana)).toMatchObject({ joined: false, error })
})

test('whoever ends a turn after the DM has sent them away reads that they were', async () => {
  const dm = await openRoom('turns', party())
  const ana = await join(dm, 'ana')
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  // Without polls, the end of the turn is the first request to learn that the seat is gone. The
  // reason must reach the caller and the state in the same words.
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  await dm.run(({ seatAction }) => seatAction('kick', state(ana).seatId))
  const error = 'Campaign access ended. Your seat was released.'
  await expect(ana.run(({ endTurn }) => endTurn())).rejects.toThrow(error)
  expect(state(ana)).toMatchObject({ joined: false, error })
})

test('a device whose account was recovered on another one says so, and one that the DM released doesn’t', async () => {
  const dm = await openRoom('live', party())
  const players = [await join(dm, 'ana'), await join(dm, 'ben')]
  for (const player of players) {
    player.account = await signUp(server)
    player.run(() => localStorage.setItem('coinreckon.account.token.v1', 'kept'))
    await player.run(({ saveMembershipLink }) => saveMembershipLink())
    await refresh(player)
  }
  const [ana, ben] = players as [TestWindow, TestWindow]
  await dm.run(({ seatAction }) => seatAction('release', state(ben).seatId))
  let dmEmail = ''
  // Recovering an account sets a new password and ends the sign-in that the window still uses. The
  // DM comes last in the loop, so dmEmail holds the DM's address afterwards, which the sign-in
  // below needs.
  for (const { account: token } of [ana, dm]) {
    const { email } = (await server.ask('library', { token })).answer.user
    dmEmail = email
    const { key } = (await server.ask('recovery-key', { token, body: {} })).answer
    await server.ask('recover', { body: { email, key, password: 'a whole new password' } })
  }
  const other = await openRoom('live', party())
  other.run(({ readRoomSeat, saveRoomSeat }) => {
    localStorage.setItem('coinreckon.account.token.v1', 'kept')
    const seat = readRoomSeat()
    // As when the server has forgotten a room that was deleted long ago.
    if (seat) saveRoomSeat({ ...seat, token: seat.token.toUpperCase() })
  })
  const told = []
  for (const window of [ana, ben, other]) {
    await refresh(window)
    const { joined, error } = state(window)
    told.push([joined, error.includes('sign in again and press “Resume”')])
  }
  // Only Ana's account was recovered elsewhere while she had her seat, so she alone is told to
  // sign in again. Ben was released, and the third window's seat is unknown to the server, so the
  // same advice would lead them nowhere.
  expect(told).toEqual([
    [false, true],
    [false, false],
    [false, false],
  ])

  // The DM's device stays in the room, and goes on once its owner has signed in.
  await expect(refresh(dm)).rejects.toThrow('Sign in again in My account to go on in the room.')
  expect(state(dm).joined).toBe(true)
  const { token } = await server.ask('auth/sign-in/email', {
    body: { email: dmEmail, password: 'a whole new password' },
  })
  dm.account = token
  // The window is told that the account of its seat is signed in again. After that it polls and
  // buys as before.
  dm.run(({ keepVerifiedAccount, readRoomSeat }) => keepVerifiedAccount(readRoomSeat()?.userId ?? ''))
  await refresh(dm)
  await buy(dm, 'torch', 'ana')
  expect(state(dm)).toMatchObject({ joined: true, pending: 0, error: '' })
})

test('a device that finds no server knows how the room was played, and goes on', async () => {
  const dm = await openRoom('live', party())
  dm.line = 'cut'
  await buy(dm, 'torch', 'ana')
  await dm.reload()
  await dm.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  // No sync has taken place since the reload, so that the room is played live must come from what
  // the device had stored.
  expect(state(dm)).toMatchObject({ joined: true, lastSync: 0, pending: 1, live: true })
  expect(await buy(dm, 'torch', 'ana')).toMatchObject({ status: 'pending' })
  expect(money(await tableOf(dm), 'ana')).toBe(1998)
  dm.line = 'up'
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  // The sum was 1998 before the line came back and stays there, so neither purchase was applied a
  // second time when it was confirmed.
  expect(money(await tableOf(dm), 'ana')).toBe(1998)
})

test('what somebody did in a turn that the DM took is in the room again as soon as the turn is back, but for what no longer fits', async () => {
  const dm = await openRoom('turns', party())
  const [ana, ben] = [await join(dm, 'ana'), await join(dm, 'ben')]
  await dm.run(({ endTurn }) => endTurn())
  await refresh(ana)
  for (const id of ['sword', 'torch']) await buy(ana, id, 'ana')
  await dm.run(({ seatAction }) => seatAction('start', state(ben).seatId))
  await refresh(ana)
  // The DM has given the turn to Ben. What Ana had staged is no longer held by the room, but it
  // waits on her device until the turn is hers again.
  expect(state(ana)).toMatchObject({ mine: false, pending: 2, staged: 0, status: 'pending' })
  await refresh(ben)
  await buy(ben, 'sword', 'ben')
  await ben.run(({ endTurn }) => endTurn())
  // Until then everything else goes on here, too.
  await refresh(ana)
  const waits = { pending: 2, error: 'Purchase 1 unit · character Ana · Sword: This is sold out.' }
  // The sword doesn't fit any more and is left out of what Ana's window shows, with the reason in
  // its state. The torch still counts: 2000 - 1 = 1999.
  expect([state(ana), money(await tableOf(ana), 'ana')]).toMatchObject([waits, 1999])
  expect(await tableOf(ana)).toMatchObject({ stock: [{ id: 'sword', quantity: 0 }, {}] })
  // Trying to send out of turn fails and changes nothing about what waits.
  await expect(ana.run(({ submitPending }) => submitPending())).rejects.toThrow("It is the DM's turn.")
  await refresh(ana)
  expect(state(ana)).toMatchObject(waits)
  toast.dismiss()
  await dm.run(({ endTurn }) => endTurn())
  // With the turn, the torch is staged again by itself, and the sword is dropped and told of. Both
  // were still waiting until this moment.
  await expect.poll(() => state(ana)).toMatchObject({ mine: true, pending: 1, staged: 1, status: 'pending', error: '' })
  await expect.poll(toldOnce).toEqual([expect.stringMatching(/taken back.* Sword: This is sold out/)])
  await ana.run(({ endTurn }) => endTurn())
  await refresh(dm)
  expect(money(await tableOf(dm), 'ana')).toBe(1999)
})

test('whoever closed the tab goes on in the next one, with the turn that was begun', async () => {
  const dm = await openRoom('turns', party())
  const ana = await join(dm, 'ana')
  const { seatId } = state(ana)
  await dm.run(({ seatAction }) => seatAction('start', seatId))
  await refresh(ana)
  await buy(ana, 'torch', 'ana')
  // The first tab is open after all.
  const next = await openWindow(server.app, undefined, ana.device)
  const lastSeats = () => next.run(({ listLastSeats }) => listLastSeats())
  const goOn = () => next.run(({ goOnInRoom }) => Promise.all(lastSeats().map(goOnInRoom)))
  expect(lastSeats()).toMatchObject([{ character: 'Ana', seatId }])
  // Going on moves the seat to this window along with the turn and the torch that was staged in
  // it.
  await goOn()
  expect([state(next), money(await tableOf(next), 'ana')]).toMatchObject([{ joined: true, seatId, pending: 1 }, 1999])
  await refresh(ana)
  const error = 'You went on with this character in another tab.'
  // The first tab hears that it was replaced, which isn't a loss: no recovery is offered, as the
  // other tab has all of it.
  expect(state(ana)).toMatchObject({ joined: false, error, recoveries: [] })

  // What is given back, and what the DM has freed, nobody goes on in.
  await next.run(({ endTurn }) => endTurn())
  await next.run(({ leaveRoom }) => leaveRoom())
  expect(lastSeats()).toEqual([])
  const ben = await join(dm, 'ben')
  const benLater = await openWindow(server.app, undefined, ben.device)
  await dm.run(({ seatAction }) => seatAction('release', state(ben).seatId))
  const [last] = benLater.run(({ listLastSeats }) => listLastSeats())
  const tooLate = benLater.run(({ goOnInRoom }) => last && goOnInRoom(last))
  await expect(tooLate).rejects.toThrow('This browser is not seated at that table.')
  // A failed attempt also takes the seat off the list, so it isn't offered a second time.
  expect([state(benLater).joined, benLater.run(({ listLastSeats }) => listLastSeats())]).toEqual([false, []])
})

test('what a guest was writing in a seat that was released is for nobody else on the device', async () => {
  const dm = await openRoom('live', party())
  const { code, inviteSession } = state(dm)
  const ana = await join(dm, 'ana')
  const text = 'Ben cheats, and'
  // The draft is kept under the room's code and the seat, the same place that the window of that
  // seat would look in.
  ana.run(() => keepWithoutForm(`${code}/${state(ana).seatId}`, 'Your message isn’t sent.', text))
  await dm.run(({ seatAction }) => seatAction('release', state(ana).seatId))
  const toldTo = async (name: string) => {
    const window = await openWindow(server.app, undefined, ana.device)
    const [last] = window.run(({ listLastSeats }) => listLastSeats())
    // Tries to go on in the old seat first, as somebody on this device might. The seat is
    // released, so that fails, and the attempt alone must not show the draft to anybody.
    if (last) await window.run(({ goOnInRoom }) => goOnInRoom(last)).catch(() => undefined)
    await window.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name }))
    const told = toldOnce().join()
    await window.run(({ leaveRoom }) => leaveRoom())
    return told
  }
  toast.dismiss()
  expect(await toldTo('Ben')).not.toContain(text)
  // The text comes back for the name that wrote it and stays hidden from another name with the
  // same character on the same device.
  expect(await toldTo('ana')).toContain(text)
})

test('what somebody leaves half written in a window is for nobody who joins or signs in there next', async () => {
  const dm = await openRoom('live', party())
  const { code, inviteSession } = state(dm)
  const ana = await join(dm, 'ana')
  toast.dismiss()
  const leave = async (text: string) => {
    ana.run(({ noteHalfWritten }) => noteHalfWritten({ subject: 'journal', text }))
    // Leaving hands the half-written text back in a toast. It is still on the screen when the next
    // person takes the window, so it has to go as soon as somebody else is known to sit there.
    await ana.run(({ leaveRoom }) => leaveRoom())
    return toast.getToasts().map(({ description }) => description)
  }
  expect(await leave('Ben cheats, and')).toEqual(['Ben cheats, and'])
  await ana.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Cal' }))
  expect(toast.getToasts()).toEqual([])
  expect(await leave('So does Dee.')).toEqual(['So does Dee.'])
  // Here nobody joins, but another account is signed in. That has to clear the toast just as
  // joining under another name does.
  ana.run(({ keepVerifiedAccount }) => keepVerifiedAccount('dee'))
  expect(toast.getToasts()).toEqual([])
})

test.each(['An', 'ana'])(
  'a guest who is always called Ana and joined as %s goes on writing once that is corrected',
  async (name) => {
    const dm = await openRoom('live', party())
    const ana = await join(dm, 'ana')
    // The guest has been called Ana on this device before. Coming back as An or ana and changing
    // that to Ana is then a correction and not a change of person.
    await ana.run(({ renameSeat }) => renameSeat('Ana'))
    await ana.run(({ leaveRoom }) => leaveRoom())
    const { code, inviteSession } = state(dm)
    await ana.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name }))
    toast.dismiss()
    const place = `${code}/${state(ana).seatId}`
    ana.run(() => keepWithoutForm(place, 'Your message isn’t sent.', 'Who goes there?'))
    ana.run(({ noteHalfWritten }) => noteHalfWritten({ subject: 'journal', text: 'Nobody answered.' }))
    await ana.run(({ renameSeat }) => renameSeat('Ana'))
    expect(toast.getToasts()).toEqual([])
    // The draft is still in its place and was not handed back, so the form can go on with it.
    expect(ana.run(() => keptDrafts(place))).toHaveLength(1)
  },
)

test('a guest who corrects a mistyped name keeps all that was theirs under it', async () => {
  const dm = await openRoom('live', party())
  const { code, inviteSession } = state(dm)
  const ana = await join(dm, 'ana')
  const own = {
    title: 'Mine',
    text: 'The DM cheats.',
    visibility: 'player',
    purseId: 'ana',
    reportIds: [] as string[],
  } as const
  await ana.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'journal-note', ...own }))
  // The name changes while the guest sits in the seat. What was written under the old name must
  // follow to the new one, or the guest would lose it on the next return.
  await ana.run(({ renameSeat }) => renameSeat('Wren'))
  await refresh(dm)
  expect(state(dm).seats.map(({ name }) => name)).toContain('Wren')

  toast.dismiss()
  ana.run(({ noteHalfWritten }) => noteHalfWritten({ subject: 'journal', text: 'And so does Ben.' }))
  await ana.run(({ leaveRoom }) => leaveRoom())
  const comeBack = (window: TestWindow) =>
    window.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'wren' }))
  // The guest comes back with the new name in lower case. The text from before is shown again, so
  // neither the rename nor the case of the letters made them a stranger.
  await comeBack(ana)
  expect(toast.getToasts().map(({ description }) => description)).toEqual(['And so does Ben.'])
  await ana.run(({ leaveRoom }) => leaveRoom())
  const later = await openWindow(server.app, undefined, ana.device)
  await comeBack(later)
  // The private note was written as ana and is found by wren, in another window of the same
  // device.
  expect((await tableOf(later)).journal.entries?.map(({ text }) => text)).toEqual(['The DM cheats.'])
})

test.each([
  ['left', (_: TestWindow, ana: TestWindow) => ana.run(({ leaveRoom }) => leaveRoom())],
  [
    'was released',
    (dm: TestWindow, ana: TestWindow) => dm.run((room) => room.seatAction('release', state(ana).seatId)),
  ],
])('a guest who %s has the own private notes again with the same character, and nobody else has', async (_, goes) => {
  const dm = await openRoom('live', party())
  const { code, inviteSession } = state(dm)
  const ana = await join(dm, 'ana')
  const own = { visibility: 'player', purseId: 'ana', reportIds: [] as string[] } as const
  await ana.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'journal-note', title: 'Mine', text: 'The DM cheats.', ...own }),
  )
  await goes(dm, ana)
  await refresh(ana).catch(() => undefined)
  // Without a device the window belongs to a new one. That gives three cases to compare: the right
  // name on a strange device, another name on the right device, and the right name on the right
  // device.
  const notesOf = async (name: string, device?: TestWindow['device']) => {
    const window = await openWindow(server.app, undefined, device)
    await window.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name }))
    const { entries = [] } = (await tableOf(window)).journal
    await window.run(({ leaveRoom }) => leaveRoom())
    return entries.map(({ text }) => text)
  }
  expect(await notesOf('ana')).toEqual([])
  expect(await notesOf('Another', ana.device)).toEqual([])
  // Name and device have to fit together. Upper and lower case make no difference, as the next
  // line shows.
  expect(await notesOf('Ana', ana.device)).toEqual(['The DM cheats.'])
  expect(await notesOf('ana', ana.device)).toEqual(['The DM cheats.'])
})

test('while an action that no longer fits waits for the line, everything else keeps coming', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  // Or the next poll would try to send it.
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(ana, 'sword', 'ana')
  await buy(dm, 'sword', 'ben')
  const text = 'The sword is gone.'
  await dm.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'message', to: 'party', purseId: '', text }))
  await refresh(ana)
  // The purchase is still in the queue with its reason, while the DM's message and the empty shelf
  // have come through on the same poll.
  expect(state(ana)).toMatchObject({
    pending: 1,
    status: 'attention',
    error: expect.stringMatching('Sword: This is sold out'),
  })
  expect(await tableOf(ana)).toMatchObject({ notes: [{ text }], stock: [{ id: 'sword', quantity: 0 }, {}] })
  // The DM takes the sword back out of the game: now there is one for Ana, whose purchase fits again.
  await dm.run(({ queueDirectEdit }) =>
    queueDirectEdit((context) => {
      const sword = context.find('stock', 'sword')
      if (sword) sword.quantity = 1
    }),
  )
  await refresh(ana)
  // Whether a waiting action fits is tried again on each new state. With a sword back on the shelf
  // the error goes away by itself, though nothing was sent.
  expect(state(ana)).toMatchObject({ pending: 1, status: 'pending', error: '' })
  ana.line = 'up'
  await ana.run(({ discardPendingOnServer }) => discardPendingOnServer())
  expect(state(ana)).toMatchObject({ pending: 0, status: 'synced', error: '' })
  // Discarding gives the 900 copper back, so Ana has 2000 again.
  expect(money(await tableOf(ana), 'ana')).toBe(2000)
})

test('of what somebody writes while a room begins, only what isn’t saved stays handed back', async () => {
  toast.dismiss()
  const dm = await openWindow(server.app, await signUp(server))
  await dm.run(async ({ changeCampaign, noteHalfWritten, setRoomMode }) => {
    await changeCampaign(() => ({
      ...party(),
      handouts: [{ id: 'h', title: 'The cabin', text: 'It “rains”.\nA lot.' }],
    }))
    // The first text is the handout word for word, its title, a blank line and its body, quotes
    // and line break included. It counts as saved. The second differs in the body and so must stay
    // handed back.
    for (const text of ['The cabin\n\nIt “rains”.\nA lot.', 'The cabin\n\nIt snows.'])
      noteHalfWritten({ subject: 'journal', text })
    await setRoomMode('live')
  })
  await expect.poll(() => toast.getToasts().length).toBe(1)
  expect(toast.getToasts()).toMatchObject([{ description: 'The cabin\n\nIt snows.' }])
  toast.dismiss()
})

test('a file with unsent actions goes back into the seat that it came from, and into no other', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  const { code, seatId } = state(ana)
  // Builds the recovery file from a plain object, so that each refusal below can be provoked by
  // changing a single field.
  const bring = (window: TestWindow, file: object) =>
    window.run(({ importRecoveryFile }) => importRecoveryFile(new Blob([JSON.stringify(file)])))
  const purchase = (id: string, quantity = 1) => ({ id, kind: 'buy', stockId: 'torch', purseId: 'ana', quantity })
  const file = { code, seatId, commands: [purchase('a'), purchase('b')] }
  await expect(bring(ana, { ...file, code: 'OTHER' })).rejects.toThrow('different campaign code')
  await expect(bring(ana, { ...file, seatId: 'other' })).rejects.toThrow('belong to a different seat')
  await expect(bring(ana, { ...file, commands: [{ kind: 'buy' }] })).rejects.toThrow('is missing')
  // The number of actions, the size of the file, the room, the seat and the shape of a command are
  // each checked before anything is queued. The purchases at the end still start from an empty
  // queue and a full purse.
  const many = Array.from({ length: 101 }, (_, index) => purchase(`many${index}`))
  await expect(bring(ana, { ...file, commands: many })).rejects.toThrow('Submit the current pending actions')
  await expect(bring(ana, { ...file, more: 'x'.repeat(2_000_000) })).rejects.toThrow('Recovery file is too large.')
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(ana, 'torch', 'ana', 'a')
  // An action with the id a waits already, for one torch. The file has the same id with two, and
  // since one id can't mean two things, the import is refused.
  await expect(bring(ana, { ...file, commands: [purchase('a', 2)] })).rejects.toThrow('conflicting changes')
  ana.line = 'up'
  // Now a in the file equals the one that waits, and b is new. Both are reported as brought in,
  // and each is paid once: 1998.
  expect(await bring(ana, file)).toBe(2)
  expect([money(await tableOf(ana), 'ana'), state(ana).pending]).toEqual([1998, 0])
  const yesterday = Date.now() - 24 * 3_600_000
  await bring(ana, { ...file, commands: [purchase('c')], doneAt: [yesterday] })
  const bought = (await tableOf(ana)).ledger.find(({ id }) => id === 'c')
  // The purchase is dated when it was done and not when the file was read. The minute of tolerance
  // leaves room for the clocks and the time that the import takes.
  expect(Math.abs((bought?.at ?? 0) - yesterday)).toBeLessThan(60_000)
})

test('a seat is saved to the account of whoever plays it, and to one alone', async () => {
  const dm = await openRoom('live', party())
  const save = (window: TestWindow) => window.run(({ saveMembershipLink }) => saveMembershipLink())
  await save(dm)
  const [ann, ben] = [await signUp(server), await signUp(server)]
  const guest = await join(dm, 'ana')
  await expect(save(guest)).rejects.toThrow('Sign in')
  guest.account = ann
  await save(guest)
  // Saving to the same account a second time is allowed and changes nothing.
  await save(guest)
  await refresh(guest)
  expect(guest.run(({ readRoomSeat }) => readRoomSeat()?.userId)).toEqual(expect.any(String))
  const other = await join(dm, 'ben')
  other.account = ann
  await expect(save(other)).rejects.toThrow('Your account has another seat in this room.')
  guest.account = ben
  // The two refusals are different rules: an account can't have two seats in a room, and a seat
  // can't be passed on to a second account.
  await expect(save(guest)).rejects.toThrow('This seat belongs to another account.')
})

test('the next evening begins with the DM, who may have prepared it in a turn', async () => {
  const dm = await openRoom('turns', party())
  await join(dm, 'ana')
  await dm.run(({ endSession }) => endSession())
  await buy(dm, 'torch', 'ben')
  // The DM may queue something while the room is closed to play. It waits until play is resumed,
  // and then goes in before anything else happens.
  expect(state(dm)).toMatchObject({ viewOnly: true, pending: 1 })
  await dm.run(({ resumePlay }) => resumePlay())
  expect(state(dm)).toMatchObject({ viewOnly: false, live: false, mine: true, pending: 0 })
  expect(money(await tableOf(dm), 'ben')).toBe(1999)

  await dm.run(({ endSession }) => endSession())
  await buy(dm, 'torch', 'ben')
  // Resuming in another mode is the same case: the torch was queued for a room in turns and must
  // not be left over when play goes on live.
  await dm.run(({ resumePlay }) => resumePlay('live'))
  expect(state(dm)).toMatchObject({ viewOnly: false, live: true, pending: 0 })
})

test('between sessions players only look, and the DM may go on alone', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  await expect(dm.run(({ leaveRoomOnline }) => leaveRoomOnline())).rejects.toThrow('End the session')
  await dm.run(({ endSession }) => endSession())
  // Before the next poll, and after it.
  await expect(buy(ana, 'torch', 'ana')).rejects.toThrow('The session has ended.')
  expect(state(ana)).toMatchObject({ viewOnly: true, sessionId: '' })
  await expect(buy(ana, 'torch', 'ana')).rejects.toThrow('The session has ended.')

  // Another device of the DM resumes play.
  const tablet = await openWindow(server.app)
  const seat = dm.run(({ readRoomSeat }) => readRoomSeat())
  tablet.run(({ saveRoomSeat }) => seat && saveRoomSeat(seat))
  await tablet.run(({ setRoomMode }) => setRoomMode('turns'))
  // The DM's first window doesn't know that play goes on. Its leaving is refused, and with the
  // refusal it takes over the new state, now in turns.
  await expect(dm.run(({ leaveRoomOnline }) => leaveRoomOnline())).rejects.toThrow('The session has resumed.')
  expect(state(dm)).toMatchObject({ joined: true, live: false, viewOnly: false })
  await dm.run(({ endSession, leaveRoomOnline }) => endSession().then(leaveRoomOnline))
  expect([state(dm).joined, (await tableOf(dm)).purses.length]).toEqual([false, 2])
  await refresh(ana)
  // The DM has left with a copy of the campaign, but the room isn't closed, so Ana keeps her seat
  // and goes on looking.
  expect(state(ana)).toMatchObject({ joined: true, viewOnly: true })
})

test('the room is called as the DM’s campaign, as far as that says anything', async () => {
  const dm = await openRoom('live', party())
  const openAs = async (name: string) => {
    await dm.reload()
    return dm.run(async ({ refreshRoom, syncRoomName }) => {
      // The name is written into the stored list of campaigns and the window is reloaded
      // beforehand, so it has to read the list again. The first name is the one that a campaign
      // has before anybody names it, and the room stays nameless then.
      localStorage.setItem('velto.campaigns.v1', JSON.stringify([{ id: 'main', name, db: 'velto' }]))
      await refreshRoom()
      await syncRoomName()
    })
  }
  await openAs('New campaign')
  expect(state(dm).campaignName).toBe('')
  await openAs('Crypt of Ash')
  expect(state(dm).campaignName).toBe('Crypt of Ash')
})

test('a campaign is called alike on all devices of its DM, as the one that renamed it last says', async () => {
  const dm = await openRoom('live', party())
  const phone = await openWindow(server.app, dm.account)
  const seat = dm.run(({ readRoomSeat }) => readRoomSeat())
  phone.run(({ saveRoomSeat }) => seat && saveRoomSeat(seat))
  const windows = [dm, phone]
  const rename = (window: TestWindow, name: string) => {
    window.run(({ getCampaignRegistry }) => {
      const renamed = getCampaignRegistry().campaigns.map((each) => ({ ...each, name }))
      // The new name is written to storage and the reload makes the window read it, as if the
      // campaign had been renamed there.
      localStorage.setItem('velto.campaigns.v1', JSON.stringify(renamed))
    })
    return window.reload()
  }
  const open = (window: TestWindow) =>
    window.run(async ({ refreshRoom, syncRoomName }) => {
      await refreshRoom()
      await syncRoomName()
    })
  for (const [at, name] of [[dm, 'Crypt of Ash'] as const, [phone, 'Frost'] as const, [dm, 'Crypt of Ash'] as const]) {
    await rename(at, name)
    // The device with the new name opens first and tells the room, and then both open twice, so a
    // name that wandered back and forth between them would show. The third round returns to an
    // earlier name, which must win as well, because the latest change counts.
    for (const window of [at, ...windows, ...windows]) await open(window)
    const names = windows.map((window) => window.run(({ getCampaignRegistry }) => getCampaignRegistry().active.name))
    expect([state(dm).campaignName, ...names]).toEqual([name, name, name])
  }
})

test('what a DM does in the second in which play ends on another device counts', async () => {
  const dm = await openRoom('live', party())
  const phone = await openWindow(server.app, dm.account)
  const seat = dm.run(({ readRoomSeat }) => readRoomSeat())
  phone.run(({ saveRoomSeat }) => seat && saveRoomSeat(seat))
  await phone.run(({ refreshRoom }) => refreshRoom())
  const ended: string[] = []
  dm.line = async (operation): Promise<Line> => {
    // push returns the new length, so the phone ends the session exactly once, ahead of the first
    // request that the DM's window makes.
    if (ended.push(operation) === 1) await phone.run(({ endSession }) => endSession())
    return 'up'
  }
  const wages = { kind: 'post', purseId: 'ana', copper: 5, summary: 'Wages' } as const
  expect(await dm.run(({ queueRoomCommand }) => queueRoomCommand(wages))).toEqual({ status: 'committed' })
  // The window knows that play has ended, and the wages are paid nevertheless: 2000 + 5 = 2005.
  expect([state(dm).viewOnly, money(await tableOf(dm), 'ana')]).toEqual([true, 2005])
})

test('whoever gives up on an unreachable room takes the unsent actions along as a file', async () => {
  const dm = await openRoom('live', party())
  const ana = await join(dm, 'ana')
  ana.line = (operation) => (operation === 'submitCloudBatch' ? 'cut' : 'up')
  await buy(ana, 'torch', 'ana', 'lost')
  const files: Blob[] = []
  // There is no page here to download from, so the link is a dummy and the file is caught where
  // its address is made. The commands in it must include the purchase that never got out.
  vi.stubGlobal('document', { createElement: () => ({ click() {} }) })
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => `blob:${files.push(file as Blob)}`)
  await ana.run(({ disconnectWithRecovery }) => disconnectWithRecovery())
  vi.restoreAllMocks()
  expect(JSON.parse((await files[0]?.text()) ?? '')).toMatchObject({ commands: [{ id: 'lost', kind: 'buy' }] })
  // Giving up empties the player's copy, so the file is all that is left of the purchase.
  expect([state(ana).joined, (await tableOf(ana)).purses]).toEqual([false, []])
})

test('hours that the DM reviewed among waiting actions pass when the room gets them, at another time', async () => {
  const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party' })
  const dm = await openRoom('turns', campaign({ purses: [purse(), fund], holdings: [holding({ purseId: 'fund' })] }))
  const send = (command: object) =>
    dm.run(({ queueRoomCommand }) => queueRoomCommand(command as Parameters<typeof queueRoomCommand>[0]))
  await send({ kind: 'character-editing', purseId: 'ana', allowed: true })
  await send({ kind: 'session', name: 'An evening', end: false })
  await send({ kind: 'loot-pool-set', holdingId: 'rope', pooled: true })
  const time = { kind: 'session-time', hours: 8, rest: 'long', purseIds: ['ana'], allowDowntime: false, note: '' }
  // The fingerprint is taken while the earlier actions still wait, with the times of the device.
  // The room carries them out later with its own times, and the review must still be found valid.
  await send({ ...time, before: economyFingerprint(await tableOf(dm)) })
  await dm.run(({ endTurn }) => endTurn())
  expect(state(dm)).toMatchObject({ pending: 0, error: '' })
  // Eight hours from midnight are 8 * 60 = 480 minutes on day 0, so the time passed once.
  expect((await tableOf(dm)).journal.finance).toMatchObject({ day: 0, minuteOfDay: 480 })
})

test('a room rolls for the season itself, and what came of it goes home with the DM', async () => {
  const { tradeEconomy } = seasonsOfOldFile.journal
  const till = purse({ id: tradeEconomy.exchanges[0]?.purseId ?? '', control: 'npc', nonParty: true })
  // The exchanges of the sample are cut loose from their places, and the purse of the first one is
  // added to the table, as this campaign has neither. A pending season and its draws are left out
  // too, so the room has to roll on its own.
  const exchanges = tradeEconomy.exchanges.map((exchange) => ({ ...exchange, locationId: null }))
  const journal = readJournal({ tradeEconomy: { ...tradeEconomy, exchanges, pendingSeason: undefined, draws: [] } })
  const { purses, ...table } = party()
  const dm = await openRoom('turns', campaign({ ...table, purses: [...purses, till], journal }))
  const send = (command: object) =>
    dm.run(({ queueRoomCommand }) => queueRoomCommand(command as Parameters<typeof queueRoomCommand>[0]))
  const days = { kind: 'downtime-plan', name: 'Days', days: 3, advanceSeason: true }
  await buy(dm, 'torch', 'ben')
  expect(await send({ ...days, id: 'days' })).toEqual({ status: 'committed' })
  // The plan is committed at once, in the middle of the turn, and its draw for epoch 2 is marked
  // as made by the server.
  expect((await tableOf(dm)).journal.nextSeason?.draws[0]).toMatchObject({ epoch: 2, source: 'server' })
  await send({ kind: 'downtime-apply', downtimeId: 'days', endSession: false })
  await dm.run(({ endTurn }) => endTurn())
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  const { pastSeasons = [] } = (await tableOf(dm)).journal
  // The season that the sample brought along was rolled on a device, and the new one by the room.
  // Both are in the copy that the DM has after closing the room, the older one first.
  expect(pastSeasons.map((season) => readPastSeason(season)?.quote.draws[0]?.source)).toEqual(['local', 'server'])
})
