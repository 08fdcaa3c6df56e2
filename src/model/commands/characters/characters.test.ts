/*
 * Sends commands that change characters, sheets, goods, names and awards through the engine and
 * compares the campaign table that comes back, or the sentence with which it refuses. Most cases
 * build a small table, derive a sheet from it as a client would load it, edit that copy and send
 * both as `before` and `sheet`. The engine is expected to apply the difference between the two to
 * what the table holds by then, so stale or invented baselines are a recurring subject. Tables are
 * passed on by value from step to step: a result feeds the next command, while the earlier table
 * stays usable for a second, competing command.
 */
import { describe, expect, test } from 'vitest'
import { emptyCoins } from '../../base/money/coins.ts'
import { applyCommand, runCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import type { CharacterSheet, SheetEquipmentLine } from '../../records/characters/character-sheet.ts'
import { type ImportedSheet, normalizeImportedSheet } from '../../records/characters/imported-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { SessionTimeReceipt } from '../../records/party/session-time-receipt.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { characterSheetView } from '../../rules/characters/character-sheet-view.ts'
import { mergeSheet } from '../../rules/characters/merge-sheet.ts'
import { readyLevel } from '../../rules/characters/experience.ts'
import { applyRest } from '../../rules/characters/rest.ts'
import { newCustomEnemy } from '../../records/encounters/combatant.ts'
import { tellSheet } from '../../rules/encounters/party-combatants.ts'
import { campaign, dm, holding, player, position, purse } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { profileImport } from './account-profile.ts'
import { character } from './character.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * `fields` is spread last, so a `sheet` given there replaces the whole blank one, its name
 * included.
 */
const ana = (fields: Partial<Purse> = {}) => purse({ sheet: { ...blankCharacterSheet(), name: 'Ana' }, ...fields })
/**
 * Reads the first purse only, so the character under scrutiny has to come first in `purses`. Coins
 * and equipment aren't kept in the stored sheet but in the purse and the holdings; this view puts
 * them together again, and that is why outcomes are compared through it.
 */
const viewOf = ({ purses, holdings }: CampaignTable) => characterSheetView(purses[0] ?? purse(), holdings, undefined)

/** Saves what `edit` makes of the sheet that a client loaded. */
function save(
  table: CampaignTable,
  actor: Parameters<typeof applyCommand>[1],
  edit: (sheet: CharacterSheet) => Partial<CharacterSheet>,
  id = 'c',
) {
  // The baseline is the current view of the same table, so nothing can clash here. `edit` returns
  // just the fields it changes, and they replace whole fields: an edit of one score has to spread
  // the other scores itself.
  const before = viewOf(table)
  return applyCommand(table, actor, {
    id,
    kind: 'character',
    purseId: 'ana',
    before,
    sheet: { ...before, ...edit(before) },
  })
}

type HitPoints = readonly [hp: number, tempHp: number]

describe('a player’s own sheet', () => {
  // Nothing here allows character editing, so the player has just what play itself needs: hit
  // points, notes and using things up. Of the three pieces of the item, going down to 1 passes and
  // going up to 9 is refused.
  const table = campaign({ purses: [ana()], holdings: [holding({ quantity: 3 })] })

  // Each row holds a name, the edit and the sentence of the refusal; `undefined` in the last place
  // means that the save goes through.
  test.each<[string, (sheet: CharacterSheet) => Partial<CharacterSheet>, string | undefined]>([
    ['hit points', () => ({ hp: 4 }), undefined],
    ['notes', () => ({ notes: 'Owes Ben' }), undefined],
    [
      'using up an item',
      ({ equipment }) => ({ equipment: equipment.map((line) => ({ ...line, quantity: 1 })) }),
      undefined,
    ],
    ['scores', ({ scores }) => ({ scores: { ...scores, str: 20 } }), 'Character editing is locked.'],
    ['experience', () => ({ xp: 900 }), 'Only the DM can award XP or milestones.'],
    ['coins', () => ({ coins: { ...emptyCoins(), gp: 999 } }), 'Only the DM can adjust funds.'],
    [
      'more of an item',
      ({ equipment }) => ({ equipment: equipment.map((line) => ({ ...line, quantity: 9 })) }),
      'Only the DM can approve item changes',
    ],
  ])('%s', (_, edit, refusal) => {
    // The refusals are thrown, so the call has to be wrapped in a function. A save that is
    // accepted counts the sheet's revision up to 1.
    if (refusal) expect(() => save(table, player('ana'), edit)).toThrow(refusal)
    else expect(save(table, player('ana'), edit).purses[0]?.sheetRevision).toBe(1)
  })

  // The client claims that all scores were 30 before. As only the difference counts, equal claims
  // in `before` and `sheet` change nothing, and the stored 10 stays.
  test('a made-up baseline brings nothing in', () => {
    const scores = { str: 30, dex: 30, con: 30, int: 30, wis: 30, cha: 30 }
    const send = (purses: Purse[], edit: Partial<CharacterSheet>) => {
      const before = { ...viewOf({ ...table, purses }), scores }
      const command = {
        id: 'c',
        kind: 'character',
        purseId: 'ana',
        before,
        sheet: { ...before, ...edit },
      } satisfies CommandInput
      return applyCommand({ ...table, purses }, player('ana'), command)
    }
    // Once with a stored sheet and once without: where the save first creates the sheet, the
    // claimed scores mustn't slip in as its starting values either.
    for (const purses of [[ana()], [purse()]])
      expect(send(purses, { hp: 0 }).purses[0]?.sheet).toMatchObject({ hp: 0, scores: { str: 10 } })
    // From 30 to 29 is a difference, and it starts from a number that the table doesn't have. That
    // counts as a clash with somebody else's change.
    expect(() => send([ana()], { scores: { ...scores, str: 29 } })).toThrow('This character changed elsewhere.')
  })
})

test('the last of an item that a player uses up takes the item along, with all that hangs on it', () => {
  // The ring has a name for whoever hasn't identified it. The line about its attunement below must
  // use that one, as players may read it.
  const ring = { requiresAttunement: 'Requires attunement', attuned: true, unidentified: { name: 'Odd ring' } } as const
  const table = campaign({ purses: [ana()], holdings: [holding(ring)] })
  const after = save(table, player('ana'), ({ equipment }) => ({
    equipment: equipment.map((line) => ({ ...line, quantity: 0 })),
  }))
  // A count of 0 removes the holding itself; no empty entry remains that could keep the
  // attunement.
  expect(after.holdings).toEqual([])
  const told = after.journal.events.map(({ summary }) => summary)
  expect(told).toContainEqual(expect.stringContaining('Attunement ended: Odd ring (Ana) left the character'))
  // The DM can give it back.
  expect(told).toContainEqual(expect.stringContaining('Character sheet updated: Ana · Odd ring 1 → 0'))
})

test('whoever plays a companion reads no hit points of a sheet that the DM keeps closed', () => {
  // The companion is played by somebody, but the position says that its sheet isn't shown to
  // players. The line in the history then leaves out what was spent, since whoever plays the
  // companion reads that line.
  const characterPositions = [position({ sheetVisible: false })]
  const table = campaign({
    purses: [ana({ control: 'npc' })],
    journal: { world: { ...readWorld(undefined), characterPositions } },
  })
  // The DM changes the hit points and the player's view is read. Expecting the whole list proves
  // that no second line gives the number away.
  const told = playerView(
    save(table, dm, () => ({ hp: 4 })),
    player('ana'),
  ).journal.events.map(({ summary }) => summary)
  expect(told).toEqual(['Character sheet updated: Ana'])
})

test('no player uses up a house', () => {
  const table = campaign({ purses: [ana()], holdings: [holding({ kind: 'property' })] })
  // Both ways to get rid of a line: counting it down to 0 and leaving it out. The first is how a
  // player uses up ordinary items, so a property needs its own refusal there.
  const rid = [
    ({ equipment }: CharacterSheet) => ({ equipment: equipment.map((line) => ({ ...line, quantity: 0 })) }),
    () => ({ equipment: [] }),
  ]
  for (const edit of rid) expect(() => save(table, player('ana'), edit)).toThrow('Only the DM can approve item changes')
  // A property that already stands at 0 is no change when both sheets show it so. The refusal must
  // look at the difference and not at the count, or this player could no longer save hit points.
  const sold = campaign({ purses: [ana()], holdings: [holding({ kind: 'property', quantity: 0 })] })
  expect(viewOf(save(sold, player('ana'), () => ({ hp: 4 }))).hp).toBe(4)
})

test('a picture that takes too much memory comes in by no part of a sheet', () => {
  const table = campaign({ purses: [ana()], holdings: [holding()] })
  const image = 'data:image/png;base64,R0lGODlh'
  // The two ways for a picture into a sheet: the portrait and the picture of an item. The DM may
  // change both, yet gets the same refusal.
  const edits = [
    () => ({ portrait: image }),
    ({ equipment }: CharacterSheet) => ({ equipment: equipment.map((line) => ({ ...line, image })) }),
  ]
  for (const edit of edits) expect(() => save(table, dm, edit)).toThrow('This picture is too large.')
})

test('the DM’s change of coins and goods moves the real ones, with one line', () => {
  const table = campaign({ purses: [ana()], holdings: [holding()] })
  // The DM adds 2 gp to the purse's 100 and writes a new line for torches. That line has no
  // holding behind it yet, so the save has to create one.
  const after = save(table, dm, ({ equipment }) => ({
    coins: { ...emptyCoins(), gp: 102 },
    equipment: [...equipment, { name: 'Torch', quantity: 5, notes: '', weight: 1, equipped: false }],
  }))
  // The purse takes the coins and the holdings take the goods, while the stored sheet stays empty
  // of both. Kept in two places, they could drift apart. The new holding's id is built from the
  // command's id `c`.
  expect(after.purses[0]).toMatchObject({ coins: { gp: 102 }, sheet: { coins: emptyCoins(), equipment: [] } })
  expect(after.holdings.map(({ id, quantity }) => [id, quantity])).toEqual([
    ['c-item-1', 5],
    ['rope', 1],
  ])
  // 2 gp are 200 copper. Funds and goods share one ledger line, whose id also comes from the
  // command.
  expect(after.ledger).toMatchObject([
    { id: 'c-adjustment', copper: 200, summary: 'DM character-sheet adjustment: funds inventory' },
  ])
})

describe('what is saved as used up when a rest has just begun', () => {
  // The device saw 18 of 20 hit points and one slot used; it sends 13 of 22 and three used. So it
  // took 5 hit points, spent 2 slots and raised the maximum by 2.
  const slot = { level: 1, max: 4, used: 1 }
  const before = { ...blankCharacterSheet(), name: 'Ana', hp: 18, maxHp: 20, slots: [slot] }
  const sheet = { ...before, hp: 13, maxHp: 22, notes: 'Owes Ben', slots: [{ ...slot, used: 3 }] }
  const evening = { sessionId: 's', fromDay: 1, fromMinute: 0, hours: 8, allowDowntime: false, note: '' }
  const rest: SessionTimeReceipt = { ...evening, id: 'night', rest: 'long', purseIds: ['ana'], at: 3_600_000 }
  // The table has the rest behind it: 20 of 20 hit points and no slot used. Editing is allowed
  // because the player also raises the maximum.
  const table = campaign({
    purses: [ana({ sheet: applyRest(before, 'long'), editingAllowed: true })],
    journal: { ...campaign().journal, world: { ...readWorld(undefined), timeHistory: [rest] } },
  })
  // Counted after the rest, the difference comes off the rested sheet: 20 - 5 = 15 hit points, and
  // 0 + 2 = 2 slots used.
  const spent = { hp: 15, slots: [{ ...slot, used: 2 }] }
  // Counted before the rest, both sent sheets are rested first. They become 20 of 20 and 22 of 22
  // with no slot used, so just the higher maximum is left as a difference: 20 + 2 = 22.
  const rested = { hp: 22, slots: [{ ...slot, used: 0 }] }

  // `rests` tells which rests the device knew of. With `{}` it knew none: a change done a second
  // after the rest still belongs before it, but one done 1800 seconds after it counts as new.
  // Naming `night` shows that the device had the rest already. A client that sends no `rests` gets
  // the plain difference.
  test.each([
    ['comes from before it', {}, 1, rested],
    ['waited without a connection', {}, -1800, rested],
    ['comes from after it', { long: 'night' }, 1, spent],
    ['was done much later, without a connection', {}, 1800, spent],
    ['comes from an older client', undefined, 1, spent],
  ])('%s', (_, rests, secondsLater, expected) => {
    const command = { id: 'c', kind: 'character', purseId: 'ana', before, sheet, rests } satisfies CommandInput
    // The command arrives two hours after the rest in each case. What decides is `doneAt`, the
    // time on the device, or a long wait for a connection would turn old losses into new ones.
    const times = { arrivedAt: rest.at + 7_200_000, doneAt: rest.at + secondsLater * 1000 }
    const [purseAfter] = applyCommand(table, player('ana'), command, times).purses
    // The notes are kept in each case: a rest cancels what was used up, not the rest of the edit.
    expect(purseAfter?.sheet).toMatchObject({ ...expected, notes: 'Owes Ben' })
  })
})

describe('a property on a sheet', () => {
  const site = { propertyId: 'mill', templateKey: 'mill', enabled: true, access: 'owner', accessPurseIds: [] }
  const journal = {
    ...campaign().journal,
    propertyOperations: readPropertyOperations({
      sites: [{ ...site, capacityWeight: null, completedTemplates: [], notes: '' }],
      suppliers: [
        {
          id: 's',
          propertyId: 'mill',
          stockId: 'x',
          materialKey: 'iron',
          deliveryDays: 1,
          deliveryCopper: 0,
          weight: 1,
        },
      ],
    }),
  }
  // Here the mill has a site and a supplier among the property records, but no plan for income.
  // Those records go along with the property and don't hold it back.
  const idle = campaign({ purses: [ana()], holdings: [holding({ id: 'mill', kind: 'property' as const })], journal })
  const plan = {
    id: 'p',
    kind: 'property-plan',
    holdingId: 'mill',
    income: 5,
    upkeep: 0,
    periodDays: 7,
    active: true,
  } satisfies CommandInput
  // The active plan is what the property can't leave behind; the same edits are refused on this
  // table and accepted on the idle one.
  const atWork = applyCommand(idle, dm, plan)

  // Three edits by which a holding stops being a property. Turning its kind into an item is the
  // least obvious: the holding would live on, while its site and supplier pointed at something
  // that is no property any more.
  test.each<[string, (sheet: CharacterSheet) => Partial<CharacterSheet>]>([
    ['crossed out', () => ({ equipment: [] })],
    ['used up', ({ equipment }) => ({ equipment: equipment.map((line) => ({ ...line, quantity: 0 })) })],
    ['made an item', ({ equipment }) => ({ equipment: equipment.map((line) => ({ ...line, kind: 'item' as const })) })],
  ])('is %s only when nothing depends on it, and then with its records', (_, edit) => {
    expect(() => save(atWork, dm, edit)).toThrow('before selling or giving this property')
    // Both lists have to be empty afterwards, as records with the id of a property that is gone
    // would have no owner.
    expect(save(idle, dm, edit).journal.propertyOperations).toMatchObject({ sites: [], suppliers: [] })
  })
})

describe('two people who loaded the same sheet', () => {
  const [rope, torch] = [holding(), holding({ id: 'torch', name: 'Torch', quantity: 5 })]
  const blankSpell = { level: 1, prepared: false, description: '', formula: '', source: '' }
  const spell = (name: string, fields = {}) => ({ ...blankSpell, name, ...fields })
  const slots = (used: number) => ({ slots: [{ level: 1, max: 3, used }] })
  const rage = (current: number) => [{ name: 'Rage', current, max: 3, recovery: 'long' as const }]
  const fury = (current: number) => ({ resources: rage(current).map((resource) => ({ ...resource, name: 'Fury' })) })
  // Undoes what `table` below has used up: 12 of 20 hit points, one failed death save, one slot
  // used and one Rage of three left. As differences that is +8 hit points, -1 failure, -1 used
  // slot and +2 Rage.
  const rested = { hp: 20, deathSuccesses: 0, deathFailures: 0, ...slots(0), resources: rage(3) }
  // As differences from the same table: -9 hit points, +1 failure and -1 Rage. Together with the
  // rest above, hit points end at 12 - 9 + 8 = 11 and Rage at 1 - 1 + 2 = 2, whichever was really
  // first.
  const wounded = { hp: 3, deathFailures: 2, resources: rage(0) }
  const table = save(campaign({ purses: [ana()], holdings: [rope, torch] }), dm, () => ({
    ...slots(1),
    hp: 12,
    maxHp: 20,
    deathFailures: 1,
    resources: rage(1),
    hitDice: '3d8',
    level: 5,
    spells: [spell('Light'), spell('Sleep')],
  }))
  // Taken once and used by both people, so the second command is out of date as soon as the first
  // is applied.
  const before = viewOf(table)
  const [ropeLine, torchLine] = before.equipment as [SheetEquipmentLine, SheetEquipmentLine]
  const equipment = (...lines: SheetEquipmentLine[]) => ({ equipment: lines })
  const gold = { ...emptyCoins(), gp: 1 }
  // Runs both edits one after the other, each against the same old `before`. The ids differ by the
  // index, so that the second counts as a command of its own.
  const both = (first: Partial<CharacterSheet>, second: Partial<CharacterSheet>) =>
    [first, second].reduce(
      (now, edit, index) =>
        applyCommand(now, dm, {
          id: `c${index}`,
          kind: 'character',
          purseId: 'ana',
          before,
          sheet: { ...before, ...edit },
        }),
      table,
    )

  // Each row holds the first edit, the second and what remains. Things that are counted add up:
  // 100 gp less 5 and less 5 is 90, and five torches become one when both take two. Sums stop at
  // their limits: 1 + 2 + 1 used slots stay at 3, and 12 - 2 + 8 hit points stop at the new
  // maximum of 10. Texts are joined, different properties of one line are merged, and taking a
  // line away outweighs the other's putting it on. Names may change while the count behind them
  // does.
  test.each<[string, Partial<CharacterSheet>, Partial<CharacterSheet>, Partial<CharacterSheet>]>([
    ['two fields', { xp: 900 }, { notes: 'Owes Ben' }, { xp: 900, notes: 'Owes Ben' }],
    ['a field and coins', { species: 'Elf' }, { coins: gold }, { species: 'Elf', coins: gold }],
    ['a field the same way', { species: 'Elf' }, { species: 'Elf' }, { species: 'Elf' }],
    [
      'two items, and one of them in two ways',
      equipment({ ...ropeLine, quantity: 2 }, { ...torchLine, weight: 2 }),
      equipment(ropeLine, { ...torchLine, equipped: true }),
      equipment({ ...ropeLine, quantity: 2 }, { ...torchLine, weight: 2, equipped: true }),
    ],
    [
      'one item and take away another',
      equipment(torchLine),
      equipment(ropeLine, { ...torchLine, quantity: 4 }),
      equipment({ ...torchLine, quantity: 4 }),
    ],
    [
      'what one of them wears and the other sells',
      equipment(torchLine),
      equipment({ ...ropeLine, equipped: true }, torchLine),
      equipment(torchLine),
    ],
    [
      'their coins by as much',
      { coins: { ...before.coins, gp: 95 } },
      { coins: { ...before.coins, gp: 95 } },
      { coins: { ...before.coins, gp: 90 } },
    ],
    [
      'how many there are of one item',
      equipment(ropeLine, { ...torchLine, quantity: 3 }),
      equipment(ropeLine, { ...torchLine, quantity: 3, equipped: true }),
      equipment(ropeLine, { ...torchLine, quantity: 1, equipped: true }),
    ],
    [
      'two spells, and one of them in two ways',
      { spells: [spell('Light', { prepared: true }), spell('Sleep'), spell('Web')] },
      { spells: [spell('Light', { description: 'On my staff' })] },
      { spells: [spell('Light', { prepared: true, description: 'On my staff' }), spell('Web')] },
    ],
    [
      'texts in which both write',
      { conditions: 'Prone', notes: 'Owes Ben', spells: [spell('Light', { description: 'A hat' }), spell('Sleep')] },
      { conditions: 'Deaf', notes: 'Fears owls', spells: [spell('Light', { description: 'A bat' }), spell('Sleep')] },
      {
        conditions: 'Prone, Deaf',
        notes: 'Owes Ben\nFears owls',
        spells: [spell('Light', { description: 'A hat\nA bat' }), spell('Sleep')],
      },
    ],
    ['the name of what the other uses up', fury(1), { resources: rage(0) }, fury(0)],
    ['what is used up and the other renames', { resources: rage(0) }, fury(1), fury(0)],
    ['what is used of the same', slots(2), slots(2), slots(3)],
    ['more uses than there are', slots(3), slots(2), slots(3)],
    ['hit points by hits', { hp: 9 }, { hp: 7 }, { hp: 4 }],
    [
      'what a rest gives back and a fight takes',
      { ...wounded, ...slots(2), hitDice: '2d8' },
      { ...rested, hitDice: '4d8' },
      { hp: 11, deathFailures: 1, ...slots(1), resources: rage(2), hitDice: '3d8' },
    ],
    ['death saves', { deathFailures: 2 }, { deathFailures: 3 }, { deathFailures: 3 }],
    ['who falls and is healed', { hp: 0, deathFailures: 3 }, { hp: 15 }, { hp: 3, deathFailures: 0 }],
    ['the maximum of what a rest fills', { hp: 10, maxHp: 10 }, { hp: 20 }, { hp: 10, maxHp: 10 }],
    ['nothing but rest', rested, rested, rested],
    [
      'two abilities',
      { scores: { ...before.scores, str: 15 } },
      { scores: { ...before.scores, dex: 16 } },
      { scores: { ...before.scores, str: 15, dex: 16 } },
    ],
  ])('may change %s', (_, first, second, outcome) => {
    // Compared through the view, since coins and equipment in the outcomes aren't part of the
    // stored sheet.
    expect(viewOf(both(first, second))).toMatchObject(outcome)
  })

  test('leave no death saves to whom one helps up', () => {
    // The sender still saw the character at 0 and counted two failures. By now somebody has healed
    // it to 5, and death saves mean nothing above 0, so merging must drop them instead of adding
    // them.
    const down = { ...before, hp: 0 }
    const sent = { before: down, sheet: { ...down, deathFailures: 2 } }
    expect(mergeSheet({ ...down, hp: 5 }, sent)).toMatchObject({ hp: 5, deathFailures: 0 })
  })

  // What can't be added or joined is refused, with the name of the thing. Joined conditions would
  // be 70 + 2 + 70 = 142 characters. Hit dice can be counted down or changed to another kind, but
  // not both at once. Experience doesn't add up as coins do: the same 300 twice may be one award
  // that two people entered. The single rope can be used up once only.
  test.each<[string, Partial<CharacterSheet>, Partial<CharacterSheet>, string]>([
    ['one field', { species: 'Elf' }, { species: 'Orc' }, 'Species / subrace'],
    ['one item', equipment(torchLine), equipment({ ...ropeLine, quantity: 2 }, torchLine), 'Rope'],
    ['a text beyond its length', { conditions: 'a'.repeat(70) }, { conditions: 'b'.repeat(70) }, 'Conditions'],
    ['hit dice to another kind', { hitDice: '3d10' }, { hitDice: '2d8' }, 'Hit dice'],
    ['experience by as much', { xp: 300 }, { xp: 300 }, 'Experience points'],
    [
      'one spell in the same way',
      { spells: [spell('Light', { formula: '1d4' }), spell('Sleep')] },
      { spells: [spell('Light', { formula: '1d6' }), spell('Sleep')] },
      'Light',
    ],
    [
      'the last of an item',
      equipment({ ...ropeLine, quantity: 0 }, torchLine),
      equipment({ ...ropeLine, quantity: 0 }, torchLine),
      'Rope',
    ],
  ])('may not both change %s, and hear what it is', (_, first, second, name) => {
    // The name in quotes matters beyond the message: `yielding` hands this sentence to
    // `namedInSheet` to find what the user had entered there.
    expect(() => both(first, second)).toThrow(`This character changed elsewhere. Somebody else changed “${name}”`)
  })

  test.each<[string, Partial<CharacterSheet>, Partial<CharacterSheet>, told: string, left: string]>([
    [
      'abilities',
      { scores: { ...before.scores, str: 15, dex: 16 } },
      { scores: { ...before.scores, str: 8, dex: 9, con: 9 } },
      '“Ability scores” (now “STR 15”, “DEX 16”)',
      'Ability scores: STR 8, DEX 9, CON 9',
    ],
    [
      'the name of an item',
      equipment({ ...ropeLine, name: 'Silk rope' }, torchLine),
      equipment({ ...ropeLine, name: 'Old rope' }, { ...torchLine, quantity: 1 }),
      '“Rope” (now “name Silk rope”)',
      'Equipment: Old rope',
    ],
    [
      'what the other took away',
      equipment({ ...ropeLine, notes: 'Frayed' }, torchLine),
      equipment(torchLine),
      '“Rope”',
      '',
    ],
  ])('learn what stands where one of them was away and both changed %s', (_, first, second, told, left) => {
    // The command that waited on a device without a connection: its baseline is the sheet from
    // before the first edit.
    const late = { id: 'late', kind: 'character', purseId: 'ana', before, sheet: { ...before, ...second } } as const
    // The empty second edit changes nothing, so this is the table after `first` alone.
    const now = both(first, {})
    const fault = () => applyCommand(now, dm, late)
    expect(fault).toThrow(`Somebody else changed ${told}, too.`)
    // The caller passes the sentence of the refusal and gets the command back with `prefer:
    // 'theirs'`, along with the user's own entries as text. Called again with that command it
    // would return nothing, so a second clash can't make it loop.
    const yielding = character.yielding?.(late, `This character changed elsewhere. Somebody else changed ${told}, too.`)
    expect(yielding?.left).toContain(left)
    // The other's values stand where both changed something, and the rest of the late edit still
    // arrives: Constitution 9 beside the other's Strength 15 and Dexterity 16, or the torch's new
    // count beside the other's rope.
    expect(yielding && viewOf(applyCommand(now, dm, yielding.command))).toMatchObject({
      ...first,
      ...(second.scores && { scores: { ...first.scores, con: 9 } }),
      ...(second.equipment && { equipment: [first.equipment?.[0], second.equipment.at(-1)] }),
    })
  })
})

// Columns: what the table has now, what the sender saw, what they made of it, and what remains. A
// hit of 5 on 20 with 4 temporary points takes those first and then 1, leaving 19. Going from 12 +
// 2 to 13 + 1 is 14 both times, so nobody was hurt and 20 stays. Results end at 0 and at the
// maximum of 30.
test.each<[string, now: HitPoints, from: HitPoints, to: HitPoints, left: HitPoints]>([
  ['hits', [20, 0], [12, 0], [7, 0], [15, 0]],
  ['more hits than there are points by now', [3, 0], [12, 0], [7, 0], [0, 0]],
  ['hits that temporary ones take', [20, 4], [12, 0], [7, 0], [19, 0]],
  ['healing', [20, 2], [12, 0], [17, 0], [25, 2]],
  ['healing beyond the maximum', [28, 0], [12, 0], [17, 0], [30, 0]],
  ['what went up and down', [20, 0], [12, 2], [13, 1], [20, 0]],
  ['temporary ones beside hits', [4, 0], [12, 0], [12, 8], [4, 8]],
])('%s count from what the hit points are by now', (_, ...steps) => {
  const [now, from, to, left] = steps.map(([hp, tempHp]) => ({ hp, tempHp })) as [object, object, object, object]
  const table = save(campaign({ purses: [ana()] }), dm, () => ({ maxHp: 30, ...now }))
  const seen = viewOf(table)
  // Only the hit points are out of date; all other fields match the table, so nothing else can
  // cause a clash.
  const sent = { before: { ...seen, ...from }, sheet: { ...seen, ...to } } as const
  const after = applyCommand(table, dm, { id: 'late', kind: 'character', purseId: 'ana', ...sent })
  expect(viewOf(after)).toMatchObject(left)
})

test('the wounds of a fight hurt once, however many write them on the sheet at the same moment', () => {
  const table = save(campaign({ purses: [ana()] }), dm, () => ({ hp: 13, maxHp: 13 }))
  // Holds the sheet before and after the fight, 13 and 10. Several devices can follow the same
  // fight and send this same change under ids of their own.
  const told = tellSheet(table, { ...newCustomEnemy('ana'), hp: 10 })
  const write = (now: CampaignTable, id: string) => applyCommand(now, dm, unchecked({ id, ...told }))
  // The second write finds 10 where its baseline says 13, so it changes nothing. Taken as a
  // difference like other hits, it would leave 7.
  expect(viewOf(write(write(table, 'phone'), 'laptop')).hp).toBe(10)
  // The player has already gone down to 9. The fight's baseline of 13 no longer fits, so its 10
  // neither heals the character nor takes another 3.
  const hurtSince = save(table, player('ana'), () => ({ hp: 9 }))
  expect(viewOf(write(hurtSince, 'late')).hp).toBe(9)
})

// Without a stored sheet there are no hit points to compare the baseline with, so the first write
// goes through and creates the sheet. The second one must then leave the result as it is.
test('whoever had no sheet has the hit points of the fight afterwards, however many write them', () => {
  const table = campaign({ purses: [purse()] })
  const told = tellSheet(table, { ...newCustomEnemy('ana'), hp: 19, maxHp: 24 })
  const write = (now: CampaignTable, id: string) => applyCommand(now, dm, unchecked({ id, ...told }))
  expect(viewOf(write(write(table, 'phone'), 'laptop'))).toMatchObject({ hp: 19, maxHp: 24 })
})

// The sheet had 13 and the fight writes 10. A player who counted on their own from 13 sends the
// second column, and the third is what must remain. Both sent values are cut to 10 for hits: 12
// becomes no change, and 9 becomes one more hit. Healing isn't cut: from 13 to 18 is +5, so 15.
test.each([
  ['the same hits', 10, 10],
  ['fewer of them', 12, 10],
  ['more of them', 9, 9],
  ['a potion', 18, 15],
])('a player who counted %s without a line, before the fight’s were written, is hurt once', (_, counted, left) => {
  const at = 1_000_000
  const table = save(campaign({ purses: [ana()] }), dm, () => ({ hp: 13, maxHp: 20 }))
  const told = unchecked({ id: 'fight', ...tellSheet(table, { ...newCustomEnemy('ana'), hp: 10 }) })
  const fought = applyCommand(table, dm, told, { arrivedAt: at })
  // The view from before the fight was written, as the phone without a connection still shows it.
  const before = viewOf(table)
  const hit = { id: 'phone', kind: 'character', purseId: 'ana', before, sheet: { ...before, hp: counted } } as const
  const arrive = (doneAt: number) =>
    viewOf(applyCommand(fought, player('ana'), hit, { doneAt, arrivedAt: at + 60_000 })).hp
  // One millisecond before the fight's entry is enough to count as part of it. The time of
  // arrival, a minute later, plays no part.
  expect(arrive(at - 1)).toBe(left)
  // Another blow, after the fight or at the very moment in which it is written.
  expect(arrive(at)).toBe(10 + counted - 13)
})

test('a hit point leaves the rest of the sheet the very same objects', () => {
  const table = campaign({ purses: [ana()] })
  const { sheet } = save(table, dm, () => ({ hp: 9 })).purses[0] ?? {}
  // `toBe` compares identity: parts that didn't change are handed on and not copied. A merge that
  // rebuilt them would pass a comparison by content, but look like a change to whoever compares
  // references.
  expect(sheet?.skills).toBe(table.purses[0]?.sheet?.skills)
})

test('putting an item on changes no other, and taking it off leaves it as it was', () => {
  const goods = [holding(), holding({ id: 'torch', name: 'Torch' })]
  const table = campaign({ purses: [ana()], holdings: goods })
  // Sends all lines, with only the first one edited, as a client does.
  const wear = (now: CampaignTable, equipped: boolean) =>
    save(now, player('ana'), ({ equipment: [rope, ...rest] }) => ({
      equipment: [{ ...(rope as SheetEquipmentLine), equipped }, ...rest],
    }))
  const worn = wear(table, true)
  expect(worn.holdings).toEqual([{ ...goods[0], equipped: true }, goods[1]])
  // The torch was sent along too, yet must stay the very same object: an unchanged line may not be
  // written back.
  expect(worn.holdings[1]).toBe(table.holdings[1])
  expect(wear(worn, false).holdings).toEqual(goods)
})

test('opening a sheet for editing and closing it keeps a report of the difference', () => {
  const edit = (table: CampaignTable, allowed: boolean) =>
    applyCommand(table, dm, { id: `e-${allowed}`, kind: 'character-editing', purseId: 'ana', allowed })
  const opened = edit(campaign({ purses: [ana()] }), true)
  // The same command once more returns the very same table, so the sheet kept at the first opening
  // remains the baseline of the report.
  expect(edit(opened, true)).toBe(opened)
  const closed = edit(
    save(opened, player('ana'), () => ({ species: 'Elf' })),
    false,
  )
  // The report spans the whole time of editing: the sheet at opening against the one at closing.
  // The baseline on the purse has then done its work and is removed, so that the next opening
  // starts anew.
  expect(closed.journal.editReports).toMatchObject([{ before: { species: '' }, after: { species: 'Elf' } }])
  expect(closed.purses[0]).not.toHaveProperty('editBaseline')
})

describe('a sheet that came as texts', () => {
  const sheet = (fields: Partial<ImportedSheet>) =>
    normalizeImportedSheet({ edition: '2014', purseId: 'ana', name: 'Ana', ...fields })
  // `before` holds the texts that the sender started from. Left out, the command has no baseline
  // of its own.
  const send = (
    table: CampaignTable,
    actor: typeof dm | ReturnType<typeof player>,
    fields: Partial<ImportedSheet>,
    before?: unknown,
  ) => applyCommand(table, actor, { id: 'c', kind: 'sheet', sheet: sheet(fields), before })

  test('fills the structured one, then changes only what changed', () => {
    // The texts are taken apart: class levels add up, 1 + 19 = 20, and the two numbers of the hit
    // points become the current ones and the maximum.
    const first = send(campaign(), dm, {
      classLevel: 'Cleric 1 + Rogue 19',
      race: 'Elf',
      hitPoints: '27 / 31',
      attacks: 'Dagger · +5 · 1d4+3',
    })
    expect(first.purses[0]?.sheet).toMatchObject({
      level: 20,
      species: 'Elf',
      hp: 27,
      maxHp: 31,
      attacks: [{ name: 'Dagger', damage: '1d4+3' }],
    })
    // The structured sheet now says Half-elf, while the texts sent next still say Elf as they did
    // before. An unchanged text is no edit, so it must not put the old species back.
    const moved = save(first, dm, () => ({ species: 'Half-elf' }), 'd')
    const second = send(moved, dm, { ...first.sheets[0], background: 'Sage', name: 'Ana the Wise' })
    expect(second.purses[0]).toMatchObject({
      name: 'Ana the Wise',
      sheet: { name: 'Ana the Wise', species: 'Half-elf', background: 'Sage' },
    })
  })

  test('takes what several fill in at once, each in a field that was blank for all of them', () => {
    const first = send(campaign(), dm, { race: 'Elf' }).sheets[0]
    // Each of the three sends its one new field with the same old baseline. The fields that the
    // others filled in meanwhile are still blank in what it sends; compared with `first` they are
    // unchanged, and so they aren't emptied again.
    const filled = [{ classLevel: 'Fighter 3' }, { armorClass: '16' }, { hitPoints: '27' }].reduce(
      (table, fields) => send(table, dm, { ...first, ...fields }, first),
      send(campaign(), dm, { ...first }),
    )
    expect(filled.purses[0]?.sheet).toMatchObject({ species: 'Elf', classes: 'Fighter 3', level: 3, ac: 16, maxHp: 27 })
    expect(filled.sheets).toMatchObject([{ classLevel: 'Fighter 3', armorClass: '16', hitPoints: '27' }])
    // The class was blank in this sender's baseline too, but by now it says Fighter 3, so two
    // different entries meet.
    expect(() => send(filled, dm, { ...first, classLevel: 'Bard 2' }, first)).toThrow('changed elsewhere')
  })

  test('changes no number by a text that can’t be understood, and no bonus by a score that explains it', () => {
    const skills = [{ name: 'Stealth', bonus: '+7' }]
    const first = send(campaign(), dm, { armorClass: '17', hitPoints: '31', initiative: '+3', skills })
    // Dexterity 16 gives +3. That explains the whole initiative of +3, so its own bonus becomes 0,
    // and of Stealth's +7 a bonus of 4 remains. The totals that the texts show stay the same. “18
    // (shield)” isn't a plain number, so the armor class stays 17.
    const abilities = { dex: { score: '16', modifier: '' } } as ImportedSheet['abilities']
    const sent = { armorClass: '18 (shield)', hitPoints: '', initiative: '+3', skills, abilities }
    expect(send(first, dm, sent, first.sheets[0]).purses[0]?.sheet).toMatchObject({
      ac: 17,
      maxHp: 31,
      scores: { dex: 16 },
      initiative: 0,
      skills: { Stealth: { rank: 0, extra: 4 } },
    })
  })

  test('brings a player neither experience nor strength', () => {
    expect(() => send(campaign(), player('ana'), { experience: '900' })).toThrow('Ask the DM to change Experience.')
    const abilities = { str: { score: '18', modifier: '' } } as ImportedSheet['abilities']
    expect(() => send(campaign(), player('ana'), { abilities })).toThrow('Ask the DM to change ability scores.')
    // The same score in the baseline makes it no change, so nothing is refused, but nothing comes
    // in either: the table keeps its 10.
    const claimed = send(campaign(), player('ana'), { abilities }, sheet({ abilities }))
    expect(claimed.purses[0]?.sheet?.scores.str).toBe(10)
  })
})

describe('awards', () => {
  // Only Ana has a sheet at first; an award has to reach the others as well.
  const party = campaign({ purses: [ana(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'cleo', name: 'Cleo' })] })
  const award = {
    id: 'c',
    kind: 'xp-award',
    unit: 'xp',
    rule: 'split',
    amount: 1000,
    purseIds: ['ana', 'ben', 'cleo'],
  } satisfies CommandInput

  test('a shared amount tells what wasn’t awarded', () => {
    // 1,000 among three is 333 each, 999 together. The remaining 1 goes to nobody and is named in
    // the line.
    const after = applyCommand(party, dm, award)
    expect(after.purses.map((character) => character.sheet?.xp)).toEqual([333, 333, 333])
    expect(after.journal.events[0]?.summary).toBe(
      'XP award: 1,000 XP split among 3: Ana 333, Ben 333 and Cleo 333; 1 XP not awarded',
    )
  })

  test('reach a character whose name is longer than a sheet holds, and leave it its name', () => {
    // 35 times four characters less the last space: 139. The sheet can't hold the name in full, so
    // neither the award nor a later save of another field may write a shortened one back to the
    // purse.
    const name = 'Ana '.repeat(35).trim()
    const after = applyCommand(campaign({ purses: [purse({ name })] }), dm, { ...award, purseIds: ['ana'] })
    expect(after.purses[0]).toMatchObject({ name, sheet: { xp: 1000 } })
    expect(save(after, dm, () => ({ species: 'Elf' }), 'd').purses[0]?.name).toBe(name)
  })

  // Takes back the first event in the journal, which is the earliest. Tables passed in must
  // therefore have the award as their first event.
  const undo = (table: CampaignTable, id = 'undo') =>
    applyCommand(table, dm, { id, kind: 'xp-award-undo', eventId: table.journal.events[0]?.id ?? '' })

  test('given twice, one of them is taken back once, with what came in between', () => {
    const twice = applyCommand(applyCommand(party, dm, award), dm, { ...award, id: 'd' })
    // Hit points and level change after both awards. Taking one back subtracts its share, 666 -
    // 333, and doesn't restore an older sheet, so these changes stay.
    const rested = save(twice, dm, () => ({ hp: 3, level: 2 }), 'e')
    const undone = undo(rested)
    expect(undone.purses.map(({ sheet }) => sheet?.xp)).toEqual([333, 333, 333])
    expect(undone.purses[0]?.sheet).toMatchObject({ hp: 3, level: 2 })
    expect(playerView(undone, player('ana')).journal.events.at(-1)?.summary).toMatch(/^Voided XP award: 1,000 XP/)
    expect(undone.journal.news?.at(-1)?.text).toBe('Cleo has 333 XP, until now 666')
    // A new command id doesn't make it a new undo: the award is already marked as taken back, and
    // the same table comes out.
    expect(undo(undone, 'again')).toBe(undone)
  })

  test('are taken back once also after the evening has ended', () => {
    const evening = applyCommand(party, dm, { id: 's', kind: 'session', name: 'Evening', end: false })
    const awarded = applyCommand(evening, dm, award)
    // Picked up before the session ends. Afterwards the id alone no longer suffices, and the
    // caller has to send the event along as `ended`.
    const ended = awarded.journal.events.find((event) => event.award)
    const after = applyCommand(awarded, dm, { id: 'e', kind: 'session', name: 'Evening', end: true })
    const back = { kind: 'xp-award-undo', eventId: ended?.id ?? '' } as const
    expect(() => applyCommand(after, dm, { ...back, id: 'u' })).toThrow('Take it back in the report of the session')
    const undone = applyCommand(after, dm, { ...back, id: 'u', ended })
    // Whoever had no experience before the award has none afterwards, which is `undefined` and not
    // 0.
    expect(undone.purses.map(({ sheet }) => sheet?.xp)).toEqual([undefined, undefined, undefined])
    expect(applyCommand(undone, dm, { ...back, id: 'v', ended })).toBe(undone)
  })

  test('a milestone taken back leaves the level to whoever rose to it, and the last level as it was', () => {
    // Two milestones each. Ana earns level 6 and rises to it, so she keeps it as her level. Ben
    // can gain just one, from 19 to 20; taking back the full two would leave him at 18. Cleo's
    // earned level goes from 3 to 5 and back.
    const held = { ana: { level: 4 }, ben: { level: 19, milestoneLevel: 19 }, cleo: { level: 1, milestoneLevel: 3 } }
    const purses = Object.entries(held).map(([id, sheet]) =>
      purse({ id, name: id, sheet: { ...blankCharacterSheet(), ...sheet } }),
    )
    const milestones = { ...award, unit: 'milestone', rule: 'each', amount: 2 } as const
    const risen = save(applyCommand(campaign({ purses }), dm, milestones), dm, () => ({ level: 6 }), 'd')
    const progress = undo(risen).purses.map(({ sheet }) => [sheet?.level, sheet?.milestoneLevel])
    expect(progress).toEqual([
      [6, undefined],
      [19, 19],
      [1, 3],
    ])
  })

  test('whoever rose by a milestone that is taken back can return to the old level for good', () => {
    const milestone = { ...award, unit: 'milestone', rule: 'each', amount: 1 } as const
    // Each award adds one level, so Ana has earned level 3. The later one is taken back below.
    const twice = applyCommand(applyCommand(party, dm, { ...milestone, id: 'a' }), dm, { ...milestone, id: 'b' })
    const risen = save(twice, dm, () => ({ level: 3 }), 'd')
    const eventId = twice.journal.events.at(-1)?.id ?? ''
    const undone = applyCommand(risen, dm, { id: 'undo', kind: 'xp-award-undo', eventId })
    // Three characters each get a piece of news, and Ana's comes first, so it is the third from
    // the end.
    expect(undone.journal.news?.at(-3)?.text).toBe('Ana has earned level 2, until now 3')
    const { sheet } = save(undone, dm, () => ({ level: 2 }), 'e').purses[0] ?? {}
    // Once she has gone back to level 2, no further level may be offered: what she has earned must
    // have gone down along with the award.
    expect(sheet && readyLevel(sheet)).toBeNull()
  })

  // 2 XP among three would be 0 each. Milestones can't be split, and the 1,000 from `award` is
  // beyond their range as well.
  test.each([
    ['by a player', player('ana'), {}, 'Only the DM can award XP or milestones.'],
    ['too little for all', dm, { amount: 2 }, 'That total is too small to split among them.'],
    ['shared milestones', dm, { unit: 'milestone' }, 'Give 1 to 19 milestones to each chosen character.'],
  ])('%s is refused', (_, actor, fields, sentence) =>
    expect(() => applyCommand(party, actor, unchecked({ ...award, ...fields }))).toThrow(sentence),
  )
})

test('experience that the DM puts right is told like the award of it', () => {
  const awarded = applyCommand(campaign({ purses: [ana()] }), dm, {
    id: 'a',
    kind: 'xp-award',
    unit: 'xp',
    rule: 'each',
    amount: 900,
    purseIds: ['ana'],
  })
  const corrected = save(awarded, dm, () => ({ xp: 0 }))
  const last = (table: CampaignTable) => playerView(table, player('ana')).journal.events.at(-1)
  const summary = 'Experience changed: Ana has 0 XP, until now 900'
  // `earnedBy` marks the line as one about experience. The save after it changes hit points only
  // and must not carry the mark.
  expect(last(corrected)).toMatchObject({ summary, earnedBy: ['ana'] })
  expect(last(save(corrected, dm, () => ({ hp: 3 }), 'd'))?.earnedBy).toBeUndefined()
})

// What the seat earned here is added to what the account brings: 6,500 + 450 XP. One milestone
// above the seat's level 1 becomes one above the account's level 5, so 6. A seat whose classes say
// Monk belongs to another character than the Bard, and passes nothing on.
test.each([
  ['what was earned before it was here', {}, {}, { xp: 450, milestoneLevel: 6 }],
  ['also on top of its own', {}, { xp: 6500, milestoneLevel: 4 }, { xp: 6950, milestoneLevel: 6 }],
  ['but nothing that somebody else earned', { classes: 'Monk 2' }, { xp: 6500 }, { xp: 6500 }],
])('an account’s character brings its sheet, with %s', (_, seat, own, expected) => {
  const held = { ...blankCharacterSheet(), xp: 450, milestoneLevel: 2, ...seat }
  const sheet = { ...blankCharacterSheet(), name: 'Mira', classes: 'Bard 5', level: 5, ...own }
  const command = { id: 'c', kind: 'profile-import', purseId: 'ana', profileId: 'mira', sheet }
  // `runCommand` gets the command's definition directly, where `applyCommand` is given the command
  // alone.
  const table = runCommand(campaign({ purses: [ana({ sheet: held })] }), dm, profileImport, command)
  const { xp, milestoneLevel } = viewOf(table)
  expect({ xp, milestoneLevel }).toEqual(expected)
})

test('the DM leaves a sheet alone that belongs to a player’s profile', () => {
  // The mark binds the DM on both ways to the sheet: the character command, and the separate one
  // for the portrait.
  const table = campaign({ purses: [ana({ sheetReadOnlyForDm: true })] })
  expect(() => save(table, dm, () => ({ species: 'Elf' }))).toThrow(
    'Only the profile owner can edit this character sheet.',
  )
  expect(() =>
    applyCommand(table, dm, { id: 'c', kind: 'portrait', purseId: 'ana', portrait: '/art/elf.webp' }),
  ).toThrow('Only the profile owner')
})

test('a token goes by its character’s new name, unless the DM gave it one', () => {
  // Both tokens belong to Ana by `entityId`; they differ in their label alone. A label that equals
  // the old name follows the new one, and any other counts as chosen by the DM.
  const token = (id: string, label: string) => ({ id, label, kind: 'character', entityId: 'ana', column: 1, row: 1 })
  const map = (id: string, label: string) => ({
    id,
    name: id,
    image: '/art/map.webp',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 5, rows: 5 },
    tokens: [{ ...token(id, label), visibility: 'party' }],
  })
  const maps = [map('inn', 'Ana'), map('ball', 'A masked guest')].map((each) => mapRecordSchema.parse(each))
  const table = campaign({ purses: [ana()], journal: { world: { ...readWorld(undefined), maps } } })
  const renamed = save(table, dm, () => ({ name: 'Ana the Wise' }))
  const labels = readWorld(renamed.journal.world).maps.map(({ tokens }) => tokens?.[0]?.label)
  expect(labels).toEqual(['Ana the Wise', 'A masked guest'])
})

// Case and repeated spaces make no difference when names are compared, but the name is stored as
// it was typed. An unseen Ben must not lead to “Ben 2”, since the number would tell players that
// he exists. Ana keeps her name beside another Ana, because she isn't changing it.
test.each([
  ['one that somebody else has gets a number', 'ben', true, 'ben 2'],
  ['one of somebody whom players don’t see tells nothing of them', 'Ben', false, 'Ben'],
  ['one that was there before stays', 'Ana', true, 'Ana'],
  ['that of the DM in every chat is taken', 'dungeon  master', true, 'dungeon  master 2'],
  ['one that nobody sees gets something to see', '\u200B', true, '\u200B 2'],
])('of names, %s', (_, name, visible, expected) => {
  const place = { inParty: true, locationId: null, sheetVisible: false, visible }
  const namesakes = ['Ben', 'Ana'].map((taken) => purse({ id: `other ${taken}`, name: taken }))
  const characterPositions = namesakes.map(({ id: purseId }) => ({ purseId, ...place }))
  const table = campaign({
    purses: [ana(), ...namesakes],
    journal: { world: { ...readWorld(undefined), characterPositions } },
  })
  // The new note makes sure that something is saved even in the row where the name stays the same.
  expect(viewOf(save(table, dm, () => ({ name, notes: 'New' }))).name).toBe(expected)
})
