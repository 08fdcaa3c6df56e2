/*
 * Fills a campaign with people, sheets and private records that belong to the DM or to players
 * other than Ana's. Other secrets lean on the ids: the spy, who is both a purse and an NPC, also
 * gives a quest and works in Ben's house. Most records are pushed onto the draft's lists, but
 * privateNotes replaces the journal's entries and finances as a whole, so it must run before the
 * secrets that add to the finances.
 */
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { normalizeImportedSheet } from '../../records/characters/imported-sheet.ts'
import { lastTalkOf } from '../../records/journal/last-talk.ts'
import { position, purse } from '../campaign.ts'
import type { Secret } from './secret.ts'

/** Characters whom players don't know of. */
export const hiddenPeople: Secret = ({ purses, journal: { world } }, { text }) => {
  // The port gets its name from unknownPlaces, which fills it with the secret text.
  const there = { inParty: false, locationId: 'port', visible: false, sheetVisible: false }
  purses.push(purse({ id: 'shade', name: text }), purse({ id: 'spy', name: text, control: 'npc', nonParty: true }))
  world?.characterPositions.push({ purseId: 'shade', ...there })
  world?.npcs.push({
    id: 'spy',
    name: text,
    description: text,
    locationId: 'city',
    visible: false,
    barterAllowed: true,
    controllerPurseId: null,
  })
}

/** The sheets of others: of a player's character, and of one of the DM's who travels along but doesn't show it. */
export const closedSheets: Secret = ({ purses, sheets, journal: { world } }, { text }) => {
  // An id that isn't among the purses is passed over without an error.
  for (const other of purses.filter(({ id }) => id === 'ben' || id === 'mira')) {
    other.sheet = { ...blankCharacterSheet(), notes: text }
    const imported = normalizeImportedSheet({ edition: '2014', purseId: other.id, spells: text })
    // The import may yield nothing, and then the purse has just the blank sheet with its notes.
    if (imported) sheets.push(imported)
  }
  world?.characterPositions.push(position({ purseId: 'mira', sheetVisible: false }))
}

/** What the DM keeps to the DM, and other players to themselves. */
export const privateNotes: Secret = ({ notes, loans, journal }, { text, copper, extra }) => {
  const at = 5
  notes.push({ id: 'n1', at, from: 'dm', to: 'dm', purseId: 'mira', text })
  notes.push({ id: 'n2', at, from: 'player', to: 'player', purseId: 'ben', recipientId: 'cleo', text })
  if (extra) notes.push({ id: 'n3', at, from: 'player', to: 'dm', purseId: 'ben', text })
  // Has to follow the pushes above, or it would be given a list without these notes.
  journal.lastTalk = lastTalkOf('p1', notes)
  const entry = { at, authorId: 'x', title: text, text, reportIds: [] }
  journal.entries = [
    { ...entry, id: 'e1', purseId: '', visibility: 'dm' },
    { ...entry, id: 'e2', purseId: 'ben', visibility: 'player' },
  ]
  const side = { copper, items: [] }
  const barter = { id: 'b1', revision: 0, left: { ...side, purseId: 'ben' }, right: { ...side, purseId: 'cleo' } }
  journal.world?.trades.push({ ...barter, awaitingId: 'cleo', status: 'declined', note: text, at })
  const messages = [{ id: 'm1', author: 'character' as const, text, at }]
  journal.world?.conversations.push({ id: 'mira:ben', npcId: 'mira', purseId: 'ben', messages })
  loans.push({ id: 'l1', at, purseId: 'ben', purseName: 'Ben', copper: 5, note: text, status: 'pending' })
  journal.requests.push({ id: 'r1', purseId: 'ben', note: text, copper: 5, at, status: 'pending' })
  journal.events.push({ id: 'v1', at, summary: text, kind: 'management', dmOnly: true })
  // Unlike v1 this isn't marked dmOnly, so nothing but the summary tells that it is about
  // something hidden.
  journal.events.push({ id: 'v2', at, summary: `Created shop: ${text}`, kind: 'management' })
  if (extra) journal.events.push({ id: 'v3', at, summary: text, kind: 'management', purseId: 'ben' })
  const loan = {
    id: 'f1',
    name: text,
    purseId: 'ben',
    lenderId: '',
    principal: copper,
    interest: 0,
    due: 0,
    carryDays: 0,
  }
  const terms = { interestRemainder: 0, paid: 0, rateBps: 0, periodDays: 30, compound: false, payment: 0 }
  const rule = { id: 'f2', name: text, purseId: 'ben', kind: 'income', copper, periodDays: 7, holdingId: '' } as const
  const rules = [{ ...rule, active: true, carryDays: 0, arrears: 0 }]
  // Joins the two halves of the loan and drops any finances set before. propertySecrets and
  // othersDays later keep this object and push into it.
  journal.finance = { day: 3, loans: [{ ...loan, ...terms }], rules, downtime: [] }
}
