/*
 * Checks that a command which worked isn't turned down as out of date because somebody did
 * something ordinary just before it. `expectDoneBesideOthers` takes the table from before the
 * command, applies one of the `acts` as the dm, and then applies the command to the result. The
 * acts take turns for each kind of command, counted in `turns`, which lasts as long as the module
 * is loaded. So what a call tries depends on the calls before it.
 */
import { expect } from 'vitest'
import { attempt } from '../../base/refusal.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { characterSheetView, importedSheetOf } from '../../rules/characters/character-sheet-view.ts'
import { squarePosition } from '../../rules/maps/token-squares.ts'
import { dm } from '../campaign.ts'
import { Chance } from './chance.ts'
import type { Attempt, CommandKind } from './command-maker.ts'
import { someOrder } from './service-commands.ts'

interface Sent {
  id: string
  kind: string
  purseId?: string
}

/**
 * An act that finds nothing to do returns something falsy, and the check is skipped.
 */
type Act = (table: CampaignTable, chance: Chance, sent: Sent) => Attempt | Omit<Sent, 'id'> | '' | undefined

const who = ['ana', 'ben', 'cleo'] as const

/** Somebody changes something on a sheet. */
const onSheet =
  (change: (sheet: CharacterSheet, chance: Chance) => Partial<CharacterSheet>): Act =>
  (table, chance) => {
    // A name is drawn for each purse in turn until one fits, so there may be no hit even when all
    // three characters are there.
    const purse = table.purses.find(({ id }) => id === chance.pick(who))
    if (!purse) return undefined
    const before = characterSheetView(purse, table.holdings, importedSheetOf(table, purse.id))
    return { kind: 'character', purseId: purse.id, before, sheet: { ...before, ...change(before, chance) } }
  }

/** What people do all the time beside whoever does something else. */
const acts = {
  gives: (_, chance) => ({
    kind: 'give',
    fromId: chance.pick(who),
    toId: 'fund',
    copper: 1,
    holdingId: null,
    quantity: 1,
  }),
  buys: (_, chance) => ({ kind: 'buy', stockId: 'ale', purseId: chance.pick([...who, 'fund']), quantity: 1 }),
  orders: someOrder,
  isHit: onSheet(({ hp }) => ({ hp: Math.max(0, hp - 1) })),
  notes: onSheet(({ notes }) => ({ notes: `${notes}.` })),
  wears: onSheet(({ equipment }, chance) => {
    // The picked line is found again by identity, so of two equal lines just one is switched. An
    // empty list stays empty.
    const worn = chance.pick(equipment)
    return { equipment: equipment.map((line) => (line === worn ? { ...line, equipped: !line.equipped } : line)) }
  }),
  talks: () => ({ kind: 'message', to: 'party', purseId: 'ana', text: 'Onwards' }),
  writes: () => ({ kind: 'journal-note', title: 'A day', text: '', visibility: 'party', purseId: 'ana' }),
  isPainted: (_, chance) => ({
    kind: 'portrait',
    purseId: chance.pick(who),
    portrait: `/art/elf${chance.below(9)}.webp`,
  }),
  walks({ journal }) {
    // Takes the first map that has both a grid and a token. Its first token moves one column on,
    // from 4 to 5 for example, and walls are ignored so that they can't refuse the step.
    const map = readWorld(journal.world).maps.find(({ grid, tokens = [] }) => grid && tokens.length > 0)
    const token = map?.tokens?.[0]
    if (!token) return undefined
    const before = squarePosition(token)
    const after = { ...before, column: before.column + 1 }
    return { kind: 'map-token-move', mapId: map.id, moves: [{ tokenId: token.id, before, after }], ignoreWalls: true }
  },
  // Somebody else sends the same command: 'ana' becomes 'ben', and everybody else becomes 'ana'. A
  // command without a purse has nobody to swap, so this returns a falsy value. The old id is still
  // in it until the caller puts its own over it.
  wantsItToo: (_, __, { purseId, ...sent }) => purseId && { ...sent, purseId: purseId === 'ana' ? 'ben' : 'ana' },
} as const satisfies Record<string, Act>

type ActName = keyof typeof acts

/** What a command is itself about: whoever decided on just that has to look again. */
const ownTerms: Partial<Record<CommandKind, readonly ActName[]>> = {
  character: ['notes', 'wears', 'isHit'],
  'coin-exchange': ['gives', 'buys', 'orders'],
  'set-coins': ['gives', 'buys', 'orders'],
  'map-grid-snap': ['walks'],
  'map-move-request': ['walks'],
  'map-token-follow': ['walks'],
  'map-token-move': ['walks'],
  // A season's prices follow what was traded.
  'trade-season-plan': ['buys'],
  'trade-season-approve': ['buys'],
}

/** So commands say that something isn't as it was seen. */
const saysChanged = /\bchanged|\breload|meanwhile|\bfresh\b|no longer match|moved elsewhere/i

const turns = new Map<string, number>()
/**
 * There are eleven acts, so each kind of command gets 22 turns, two for each act; after that its
 * calls return at once.
 */
const enough = 2 * Object.keys(acts).length

/**
 * Does something everyday before what somebody just did, and then lets them do it: nobody is refused because others play,
 * too. A command that is, has something among its `terms` that its user never decided on.
 */
export function expectDoneBesideOthers<Command extends Sent>(
  table: CampaignTable,
  actor: Actor,
  command: Command,
  apply: (table: CampaignTable, actor: Actor, command: Sent) => CampaignTable,
): void {
  const { kind } = command
  const turn = turns.get(kind) ?? 0
  if (turn === enough) return
  // The turn is used up even if the act then has nothing to do or belongs to the command's own
  // terms.
  turns.set(kind, turn + 1)
  const names = Object.keys(acts) as ActName[]
  const name = names[turn % names.length] ?? 'gives'
  const own: readonly ActName[] = ownTerms[kind as CommandKind] ?? []
  const act: Act = acts[name]
  // The turn is also the seed: turns 0 and 11 both give coins, but may draw different people, and
  // the same turn draws alike in each run.
  const other = act(table, new Chance(turn), command)
  if (!other || own.includes(name)) return
  // `attempt` hands back a string for a refusal. If the everyday act is itself refused, nothing
  // came in between and there is nothing to check.
  const meanwhile = attempt(() => apply(table, dm, { ...other, id: `${command.id}-other` }))
  if (typeof meanwhile === 'string') return
  // The command may still be refused for other reasons, such as goods that are gone; the check
  // fails just when the words say that something changed.
  const second = attempt(() => apply(meanwhile, actor, command))
  if (typeof second === 'string')
    expect(second, `Refused after somebody ${name}: ${JSON.stringify([command, other])}`).not.toMatch(saysChanged)
}
