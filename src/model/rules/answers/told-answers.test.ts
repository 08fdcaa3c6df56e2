/*
 * Builds small campaigns by hand, runs toldAnswers over them and compares what comes back, mostly
 * just the texts. Nearly every test hands its records to toldFor, which sets them into a campaign
 * and asks on behalf of the purse 'ana'; the one about the party's fund calls toldAnswers itself,
 * since it needs other purse ids and a player's view. Whole arrays are compared, so an answer too
 * many, one too few or a changed order fails as much as a wrong word. Records of somebody else,
 * usually 'ben', are mixed in to show that they stay out.
 */
import { expect, test } from 'vitest'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import type { BarterTrade } from '../../records/npcs/barter-trade.ts'
import type { ZoneRequest } from '../../records/party/zone-request.ts'
import type { MoveRequest } from '../../records/world/move-request.ts'
import { readWorld, type WorldState } from '../../records/world/world-state.ts'
import { campaign, faction, player, purse } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import { toldAnswers } from './told-answers.ts'

const side = (purseId: string) => ({ purseId, copper: 1, items: [] })
/**
 * The tests that give no NPC record still read "Garla", because names are looked up among the
 * purses too.
 */
const garla = purse({ id: 'garla', name: 'Garla', control: 'npc' })

/**
 * The given world is laid over the defaults of readWorld and put in last, so a `world` passed
 * inside `journal` would be lost. Only 'ana' asks here.
 */
function toldFor(world: Partial<WorldState>, journal: Partial<Journal> = {}) {
  const table = campaign({ purses: [purse(), garla], journal })
  const told = { ...table, journal: { ...table.journal, world: { ...readWorld(undefined), ...world } } }
  return toldAnswers(told, ['ana'])
}
const textsFor = (...given: Parameters<typeof toldFor>) => toldFor(...given).map(({ text }) => text)

test('a move that wasn’t allowed is told with its reason, and one that was taken back isn’t', () => {
  const at = { column: 0, row: 0 }
  // The status doubles as id and token, so moves of different statuses concern different tokens.
  // All share one createdAt, which leaves their place in the list as the only order.
  const move = (status: MoveRequest['status'], reason?: string): MoveRequest => ({
    id: status,
    mapId: 'crypt',
    tokenId: status,
    purseId: 'ana',
    before: at,
    after: at,
    status,
    createdAt: 1,
    ...(reason && { reason }),
  })
  // Both of Ana's denied moves concern the token 'denied', and only the later one is expected.
  // Ben's comes last and has that token as well, yet it must not push hers out.
  const moveRequests = [
    move('pending'),
    move('withdrawn', 'Replaced by a newer move.'),
    { ...move('denied', 'An earlier try'), id: 'earlier' },
    move('denied', 'The bridge is up.'),
    move('cancelled', 'The grid changed; the request was cancelled.'),
    { ...move('denied', 'Somebody else’s'), purseId: 'ben' },
  ]
  // The reason of the cancelled move already says that it was cancelled, so the text has only
  // "Your move:" before it.
  expect(textsFor({ moveRequests })).toEqual([
    'The DM declined your move: The bridge is up.',
    'Your move: The grid changed; the request was cancelled.',
  ])
})

// A reason loses its opening words up to the colon: "Can't apply: the destination …" is told as
// "…was cancelled: the destination …". A wish that is no longer needed reads like a cancelled one.
test.each<[ZoneRequest['status'], string | undefined, string]>([
  ['applied', undefined, 'You went your own way'],
  ['rejected', undefined, 'You stay with the party'],
  ['failed', 'Ana stays with the party: the vote tied.', 'You stay with the party: the vote tied.'],
  [
    'cancelled',
    "Can't apply: the destination is no longer available.",
    'Your request to leave the party was cancelled: the destination is no longer available.',
  ],
  [
    'not-needed',
    'No longer needed: Ana is already in the crypt.',
    'Your request to leave the party was cancelled: Ana is already in the crypt.',
  ],
])('a wish to leave the party that is %s says once what came of it', (status, reason, text) => {
  const request = { id: 'wish', purseId: 'ana', status, ...(reason && { reason }) } as ZoneRequest
  expect(textsFor({ zoneRequests: [request] })).toEqual([text])
})

test('what the party’s fund was asked for is answered to whoever asked', () => {
  const ask = { purseId: 'fund', copper: 700, note: 'A pony', at: 1, status: 'denied' } as const
  // Both requests would be paid by 'fund', but askedBy goes before purseId when the asker is
  // looked for.
  const requests = ['ana', 'ben'].map((askedBy) => ({ ...ask, id: askedBy, askedBy }))
  const table = campaign({
    loans: requests.map((request) => ({ ...request, purseName: 'Fund' })),
    journal: { requests },
  })
  // The same records serve as loans and as payment requests, so Ana's id comes twice, once from
  // each. Ben's is left out although 'fund' is among the ids asked for.
  expect(toldAnswers(table, ['ana', 'fund']).map(({ id }) => id)).toEqual(['ana', 'ana'])
  // Also once she may no longer spend from it.
  expect(toldAnswers(playerView(table, player('ana')), ['ana']).map(({ id }) => id)).toEqual(['ana', 'ana'])
})

// The attempt starts at revision 1, which counts as decided by the DM; revision 0 yields nothing.
// A dmReason without showReason must not reach the text. A counterCopper beside any status but
// 'countered' means that the player answered the counter-offer, so nothing is told.
test.each<[string, Partial<NpcBarterAttempt>, string[]]>([
  ['waits', { status: 'queued', revision: 0 }, []],
  ['the rules decided at once', { status: 'refused', revision: 0 }, []],
  ['the DM accepted', { status: 'accepted' }, ['Garla accepted your offer']],
  [
    'the DM declined for a reason that may be told',
    { status: 'declined', dmReason: 'It is cursed', showReason: true },
    ['Garla declined your offer: It is cursed'],
  ],
  ['the DM declined for another one', { status: 'declined', dmReason: 'A trap' }, ['Garla declined your offer']],
  ['has a counter-offer', { status: 'countered', counterCopper: 50 }, ['Garla wants more for your offer']],
  [
    'had a counter-offer more than an hour ago',
    { status: 'countered', counterCopper: 50, minute: -61 },
    ['Garla wanted more for your offer, which has lapsed'],
  ],
  ['the player ended', { status: 'declined', counterCopper: 50 }, []],
])('an offer that %s', (_, fields, texts) => {
  const sides = { give: side('ana'), ask: side('garla') }
  const attempt = {
    id: 'a',
    npcId: 'garla',
    purseId: 'ana',
    revision: 1,
    minute: 0,
    ...sides,
    ...fields,
  } as NpcBarterAttempt
  // With a cooldown of 60 minutes, the counter-offer of minute 0 still stands and the one of
  // minute -61 has lapsed.
  const npcBarter = { rules: { cooldownMinutes: 60 }, attempts: [attempt] } as unknown as WorldState['npcBarter']
  expect(textsFor({ npcBarter })).toEqual(texts)
})

// awaitingId names the side whose decision it is. Garla's decision is news to Ana, while her own
// isn't.
test.each<[string, Partial<BarterTrade>, string[]]>([
  ['waits for the other side', { awaitingId: 'garla' }, []],
  ['waits for the player', { awaitingId: 'ana' }, ['Garla made you an offer']],
  ['was accepted', { awaitingId: 'garla', status: 'accepted' }, ['Garla accepted your offer']],
  ['the player declined', { awaitingId: 'ana', status: 'declined' }, []],
])('a trade that %s', (_, fields, texts) => {
  const trade: BarterTrade = {
    id: 't',
    revision: 0,
    left: side('ana'),
    right: side('garla'),
    awaitingId: 'garla',
    status: 'pending',
    note: '',
    at: 1,
    ...fields,
  }
  expect(textsFor({ trades: [trade] })).toEqual(texts)
})

test('of a conversation, the last answer is told, but not what was bought to hear', () => {
  const says = (id: string, author: 'npc' | 'character', text: string) => ({ id, author, text, at: 1 })
  // Searched from the end: '4' is the character's own, '3-rumour' was bought, so '2' is told.
  const messages = [
    says('1', 'character', 'Where is the key?'),
    says('2', 'npc', 'In the well.'),
    says('3-rumour', 'npc', 'They say …'),
    says('4', 'character', 'Thank you!'),
  ]
  const thread = { id: 'garla:ana', npcId: 'garla', purseId: 'ana', messages }
  expect(textsFor({ conversations: [thread] })).toEqual(['Garla said: “In the well.”'])
})

test('whoever speaks for one of the world’s people hears what is asked of them', () => {
  // Through controllerPurseId Ana speaks for Garla, without Garla being one of her own characters.
  const npc = { id: 'garla', name: 'Garla', controllerPurseId: 'ana' } as Npc
  const trade: BarterTrade = {
    id: 't',
    revision: 0,
    left: side('ben'),
    right: side('garla'),
    awaitingId: 'garla',
    status: 'pending',
    note: '',
    at: 1,
  }
  const asks = { id: '1', author: 'character', text: 'Where is the key?', at: 1 } as const
  const thread = (purseId: string) => ({ id: `garla:${purseId}`, npcId: 'garla', purseId, messages: [asks] })
  // Ben has no purse in this campaign, so his name comes from here.
  const partyCharacters = [{ id: 'ben', name: 'Ben' }] as WorldState['partyCharacters']
  // Ana's own talk with Garla yields nothing: she would only hear her own question.
  const world = { npcs: [npc], trades: [trade], conversations: [thread('ben'), thread('ana')], partyCharacters }
  expect(textsFor(world)).toEqual(['Ben made Garla an offer', 'Ben to Garla: “Where is the key?”'])
  // Who comes back to the table reads it, too.
  expect(toldFor(world).map(({ stays }) => stays)).toEqual([true, true])
})

test('what fell due and couldn’t be paid is told until it is, and a property tells of its own', () => {
  const rule = {
    purseId: 'ana',
    kind: 'expense',
    copper: 100,
    periodDays: 1,
    holdingId: '',
    active: true,
    carryDays: 0,
  } as const
  // Only the first is told: 260 copper are 2 gp and 6 sp. The others owe nothing, belong to a
  // property or are Ben's.
  const rules = [
    { ...rule, id: 'living', name: 'Modest living', arrears: 260 },
    { ...rule, id: 'paid', name: 'A stall', arrears: 0 },
    { ...rule, id: 'wage', name: 'Mill: wages', arrears: 90, estateOperation: 'wage' as const },
    { ...rule, id: 'bens', name: 'A room', arrears: 5, purseId: 'ben' },
  ]
  expect(textsFor({}, { finance: { ...emptyFinance(), rules } })).toEqual(['Ana owes 2 gp, 6 sp: Modest living'])
})

test('what a faction answers is told with its words', () => {
  const asked = { entryId: 'e', characterId: 'ana', name: 'Safe passage', kind: 'favor' as const, cost: 2, at: 1 }
  // The first still waits, and the third was agreed directly and holds no secret, so neither is
  // told. For the fourth the text gives its name but not the secret itself.
  const favorRequests = [
    { ...asked, id: '1', status: 'pending' as const },
    { ...asked, id: '2', status: 'declined' as const, reply: 'Not this winter.' },
    { ...asked, id: '3', status: 'approved' as const, direct: true as const },
    { ...asked, id: '4', status: 'approved' as const, direct: true as const, name: 'A rumour', secret: 'He lies.' },
  ]
  expect(textsFor({}, { factions: [faction({ favorRequests })] })).toEqual([
    'The Guild declined your request: Safe passage · Not this winter.',
    'The Guild told you a secret: A rumour',
  ])
})
