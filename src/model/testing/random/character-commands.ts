/*
 * Makes random commands about characters from what a table holds at that moment. The makers draw
 * from the shared `chance`, and where a command carries `before`, they fill it with the state they
 * read. A pick from an empty list gives undefined, so a field may be missing and the command may
 * be refused. The number and order of draws decide what later makers get, so an added or moved
 * draw changes what a seed leads to.
 */
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { characterSheetView, importedSheetOf } from '../../rules/characters/character-sheet-view.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { isExchangeTreasury } from '../../rules/party/party-funds.ts'
import { sharePartNames } from '../../rules/journal/player-share.ts'
import type { CommandMaker } from './command-maker.ts'
import { someCharacters } from './some-characters.ts'

/** Sheets, awards, messages and entries as people write them. */
export const randomCharacterCommands = [
  (table, chance) => {
    // Without a character the blank sheet stands in below, and the command goes out with no purse.
    const purse = chance.pick(table.purses.filter(({ kind }) => kind === 'character'))
    const now = purse
      ? characterSheetView(purse, table.holdings, importedSheetOf(table, purse.id))
      : blankCharacterSheet()
    // Some loaded the sheet a while ago.
    const before = { ...now, ...(chance.below(3) === 0 && { background: 'As it was' }) }
    const torch = { name: 'Torch', quantity: 1, notes: '', weight: 1, equipped: false }
    // The first line is dropped half the time, the others get `equipped` drawn anew, and one time
    // in three a torch is added. These draws happen even when the equipment is left out of the
    // sheet below.
    const equipment = [
      ...before.equipment.slice(chance.below(2)).map((line) => ({ ...line, equipped: chance.below(2) === 0 })),
      ...(chance.below(3) ? [] : [torch]),
    ]
    const round = chance.below(99)
    // Rounds that 3 divides cost one hit point, 33 of the 99 from 0 to 98. At 0 hit points nothing
    // more is taken. Otherwise this is false, which spreads to nothing.
    const hit = round % 3 === 0 && before.hp > 0 && { hp: before.hp - 1 }
    // The sheet starts from `before`, so an old background is in both, and the two differ in hit
    // points, notes and equipment at most.
    const sheet = { ...before, ...hit, notes: `Round ${round}`, ...(chance.below(2) && { equipment }) }
    return { kind: 'character', purseId: purse?.id, before, sheet }
  },
  (table, chance) => {
    const purseId = chance.pick(table.purses.filter(({ kind }) => kind === 'character'))?.id ?? ''
    const sheet = { edition: '2014', purseId, race: 'Elf', background: `Chapter ${chance.below(9)}` }
    return { kind: 'sheet', sheet, before: importedSheetOf(table, purseId) }
  },
  ({ purses }, chance) => ({
    kind: 'character-editing',
    purseId: chance.pick(purses)?.id,
    allowed: chance.below(2) === 0,
  }),
  ({ purses }, chance) => ({
    kind: 'character-permission',
    purseId: chance.pick(purses)?.id,
    permission: chance.pick(['coins', 'equipment', 'scores'] as const),
    allowed: chance.below(2) === 0,
  }),
  ({ purses }, chance) => ({
    kind: 'xp-award',
    unit: chance.below(3) ? 'xp' : 'milestone',
    rule: 'each',
    amount: 1 + chance.below(19),
    purseIds: someCharacters(purses, 3, chance),
  }),
  ({ journal }, chance) => ({
    kind: 'xp-award-undo',
    eventId: chance.pick(journal.events.filter(({ earnedBy }) => earnedBy))?.id,
  }),
  ({ purses }, chance) => ({ kind: 'portrait', purseId: chance.pick(purses)?.id, portrait: '/art/elf.webp' }),
  ({ purses }, chance) => ({ kind: 'message', to: 'party', purseId: chance.pick(purses)?.id, text: 'Onwards' }),
  ({ purses }, chance) => ({
    kind: 'journal-note',
    title: 'A day',
    text: '',
    visibility: chance.pick(['party', 'player', 'dm'] as const),
    purseId: chance.pick(purses)?.id,
  }),
  ({ purses }, chance) => ({
    kind: 'share-clear',
    purseId: chance.pick(purses)?.id,
    part: chance.pick(sharePartNames),
  }),
  () => ({ kind: 'session-lines-clear' }),
  // Whoever left the party is the next to come back, or soon nobody would be there to trade. Hidden ones stay hidden,
  // and a sheet that players don't see stays closed.
  (table, chance) => {
    const places = table.purses
      .filter(({ id, kind }) => kind === 'character' && !isExchangeTreasury(table, id))
      .map((purse) => characterPlacement(table, purse))
      .filter(({ visible, downtime }) => visible && !downtime)
    // Somebody who is out of the party goes first and gets `inParty: true`. With nobody out, a
    // picked character leaves instead.
    const left = places.find(({ inParty }) => !inParty)
    const before = left ?? chance.pick(places)
    // An open sheet stays open in eight of nine draws. For a closed one `&&` stops early, and
    // nothing is drawn.
    const sheetVisible = before?.sheetVisible === true && chance.below(9) > 0
    const place = { inParty: left !== undefined, locationId: null, visible: true, sheetVisible }
    return { kind: 'character-position', purseId: before?.purseId, before, ...place }
  },
  // Whoever is away takes part in little else, so there is one at a time.
  (table, chance) => {
    // Whoever has downtime is found first and gets it cancelled. Otherwise the pick is from all
    // purses, so a start may name one that is no character.
    const away = table.purses.find((purse) => characterPlacement(table, purse).downtime)
    const purse = away ?? chance.pick(table.purses)
    const before = purse && characterPlacement(table, purse)
    const kind = away ? 'character-downtime-cancel' : 'character-downtime-start'
    return { kind, purseId: purse?.id, before, name: 'Study', days: 1 + chance.below(9), locationId: null }
  },
] as const satisfies readonly CommandMaker[]
