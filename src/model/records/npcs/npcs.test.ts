/*
 * Checks the schemas for NPCs, their conversations, their barter and the import file through
 * parseOrRefuse. The constants below are whole, valid records. One table expects them back
 * unchanged, and the other spoils a record in one place and looks for part of the refusal's
 * sentence. The last test covers the defaults of an import.
 */
import { expect, test } from 'vitest'
import { parseOrRefuse } from '../../base/refusal.ts'
import { npcConversationThreadSchema } from './conversation.ts'
import { barterAttemptSchema } from './npc-barter-attempt.ts'
import { npcBarterRulesSchema } from './npc-barter-rules.ts'
import { npcImportDocumentSchema } from './npc-import-document.ts'
import { npcSchema } from './npc.ts'

const npc = {
  id: 'mira',
  name: 'Mira',
  description: '',
  locationId: 'docks',
  visible: true,
  barterAllowed: true,
  controllerPurseId: null,
  services: ['inn', 'courier'],
  barter: { stance: 'shrewd', wants: ['jewels'], lines: { greet: 'Ahoy.' } },
}
const message = { id: 'c1', author: 'npc', text: 'Ahoy.', at: 1 }
/**
 * 150 characters, a colon and 150 more make 301, exactly the longest thread id allowed.
 */
const thread = {
  id: `${'n'.repeat(150)}:${'p'.repeat(150)}`,
  npcId: 'mira',
  purseId: 'ana',
  messages: [message],
}
const side = { purseId: 'ana', copper: 5, items: [{ holdingId: 'rope', quantity: 1, before: '{}' }] }
/**
 * Dice, kept and total are each held to their own range; the schema doesn't compare them with one
 * another or with the quote's bonus.
 */
const roll = { dice: [3, 17], kept: 17, total: 20, source: 'server' }
/**
 * The ratio is in thousandths, so 5 received for 5 given is 1000. The ask reuses the same side
 * with the NPC's purse and no items, as a side may offer copper alone.
 */
const attempt = {
  id: 'a1',
  npcId: 'mira',
  purseId: 'ana',
  account: 'seat:s1',
  at: 1,
  minute: 0,
  revision: 0,
  mode: 'auto',
  reply: 'persuade',
  give: side,
  ask: { ...side, purseId: 'mira', items: [] },
  quote: {
    received: 5,
    given: 5,
    ratio: 1000,
    dc: 12,
    kind: 'check',
    bonus: -1,
    advantage: 'advantage',
    chance: 500,
    repeat: 0,
    combined: false,
    reasons: [],
  },
  roll,
  status: 'accepted',
  lines: [{ key: 'accept', text: 'Deal.' }],
}
/**
 * Only the fields that have no default, so the last test can show what parsing adds.
 */
const imported = { name: 'Tom', description: '', locationId: 'docks' }
const document = { format: 'coinreckon.npcs', schemaVersion: 1, npcs: [imported] }
/**
 * Valid as it stands, so in the table below the added `curse` alone causes the refusal.
 */
const line = { name: 'Rope', quantity: 1, unitCopper: 100, notes: '' }

test.each([
  ['NPC', npcSchema, npc],
  ['conversation of two long ids', npcConversationThreadSchema, thread],
  ['barter attempt', barterAttemptSchema, attempt],
])('a whole %s is read as it is', (_, schema, record) => {
  expect(parseOrRefuse(schema, record)).toEqual(record)
})

// The last column needs to be only a part of the message, such as the path of the wrong field. A
// refuse level of 120 breaks both rules, being over 110 and over 100, and the row expects the
// sentence that compares the two levels.
test.each([
  ['a service nobody offers', npcSchema, { ...npc, services: ['bakery'] }, '"services.0" must be one of'],
  ['words for no occasion', npcSchema, { ...npc, barter: { lines: { sing: 'La' } } }, 'sing'],
  [
    'a blank message',
    npcConversationThreadSchema,
    { ...thread, messages: [{ ...message, text: ' ' }] },
    'can’t be empty',
  ],
  [
    'three dice',
    barterAttemptSchema,
    { ...attempt, roll: { ...roll, dice: [1, 2, 3] } },
    '"roll.dice" can have at most 2',
  ],
  [
    'a roll of 81',
    barterAttemptSchema,
    { ...attempt, roll: { ...roll, total: 81 } },
    '"roll.total" must be at most 80.',
  ],
  [
    'a refuse level over the accept level',
    npcBarterRulesSchema,
    { acceptPercent: 110, refusePercent: 120 },
    'The refuse level must be at or below the accept level.',
  ],
  ['another kind of file', npcImportDocumentSchema, { ...document, format: 'coinreckon.shops' }, '"format"'],
  ['a newer file', npcImportDocumentSchema, { ...document, schemaVersion: 2 }, '"schemaVersion"'],
  ['a file of nobody', npcImportDocumentSchema, { ...document, npcs: [] }, '"npcs" can’t be empty.'],
  [
    'a strange field of an item',
    npcImportDocumentSchema,
    { ...document, npcs: [{ ...imported, inventory: [{ ...line, curse: 1 }] }] },
    'curse',
  ],
])('%s is refused', (_, schema, record, sentence) => {
  // The call is wrapped in a function so that expect can catch what it throws.
  expect(() => parseOrRefuse(schema, record)).toThrow(sentence)
})

test('an imported NPC is visible, owns nothing and trades with nobody unless the file says so', () => {
  expect(parseOrRefuse(npcImportDocumentSchema, document).npcs).toEqual([
    { ...imported, visible: true, barterAllowed: false, controllerPurseId: null, copper: 0, inventory: [] },
  ])
})
