/*
 * Drives the rendered PlaySheet as a DM or a player would, then checks what the screen says and
 * what the campaign in storage holds. openSheet prepares each test: it stores a campaign, takes a
 * seat, follows the campaign and renders the sheet. Two ways of saving run through the tests.
 * Actions of play such as damage, slots and rests are stored by themselves while nothing else
 * waits, so tests poll storage for them; typed changes stay in a draft until “Save character” is
 * pressed, and hold those actions back with them.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, publishTable } from '#ledger/snapshot.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { mayGo, openDrafts } from '#shell/drafts/open-drafts.ts'
import { PlaySheet } from './play-sheet.tsx'

// openSheet writes a campaign and a seat that outlast the rendered page, so a test must not start
// with those of the one before.
beforeEach(emptyDevice)

/**
 * Later tests count from these numbers: 10 hit points and 3 temporary ones make 13 damage the
 * exact amount that brings Ana to 0, and the slot levels 1, 2 and 4 leave a gap at 3.
 */
const hero: CharacterSheet = {
  ...blankCharacterSheet(),
  name: 'Ana',
  hp: 10,
  maxHp: 12,
  tempHp: 3,
  attacks: [
    { name: 'Axe', bonus: 5, damage: '1d6+2', notes: '' },
    { name: 'Bow', bonus: 4, damage: '1d8', notes: '' },
  ],
  slots: [1, 2, 4].map((level) => ({ level, max: 2, used: 0 })),
  resources: [{ name: 'Rage', max: 2, current: 2, recovery: 'long' }],
}

/**
 * Kept apart from openSheet so that a test can mount the sheet again over the campaign that is
 * already stored. The id in the prop has the prefix “party:”, while the stored purse is found by
 * plain “ana”.
 */
function showSheet() {
  const routeTree = createRootRoute({ component: () => <PlaySheet id="party:ana" /> })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

/** Opens the sheet of Ana, for the DM or for her player. */
async function openSheet(
  role: 'dm' | 'player',
  fields: Partial<Purse> = {},
  thing: Partial<Holding> = { quantity: 3 },
) {
  // The fields are spread last, so a sheet passed in them replaces the hero whole. A test that
  // wants to change part of her has to spread hero itself.
  const ana = purse({ sheet: hero, ...fields })
  // Passing a thing replaces the default argument altogether, including its quantity of 3.
  // Campaign and seat are both set before the first render, which then starts from them.
  await changeCampaign(() => campaign({ purses: [ana], holdings: [holding({ purseId: ana.id, ...thing })] }))
  // A player's seat lists Ana's purse as their own; the DM's lists none.
  setSeat({ ...defaultSeat, role, purseIds: role === 'player' ? [ana.id] : [] })
  // followCampaign returns what ends the following, and it is called when the test finishes,
  // whether it passed or failed.
  onTestFinished(followCampaign())
  showSheet()
  // Waits until the sheet is on screen, so tests can use the getBy queries right away. The name
  // has a true minus sign, not a hyphen.
  await screen.findByRole('button', { name: '−1 HP' })
}

/**
 * getByRole throws when no button or more than one has the name, so each press also checks that
 * there is exactly one.
 */
const press = async (name: string) => userEvent.click(screen.getByRole('button', { name }))
const turnTo = async (name: string) => userEvent.click(screen.getByRole('tab', { name }))
/**
 * Looks the field up afresh at each call, by its whole label. This matters where a label is made
 * from a name or a position that the test changes.
 */
const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name)
/**
 * Without the clearing, the text would be added to the old value: 7 typed after 10 would read 107.
 */
const type = async (name: string, text: string) => {
  await userEvent.clear(field(name))
  await userEvent.type(field(name), text)
}
/**
 * Reads the stored campaign and not the screen, so a test can tell a saved change from one that is
 * still a draft.
 */
const stored = async () => (await readCampaign()).purses.find(({ id }) => id === 'ana')?.sheet

test('a printer gets the whole sheet, and the screen has it back afterwards', async () => {
  await openSheet('player')
  // The whole sheet has to be there as soon as the event returns, hence no waiting: a browser
  // prints straight after its beforeprint handlers. Going back afterwards isn't urgent and is
  // waited for.
  window.dispatchEvent(new Event('beforeprint'))
  const { textContent } = screen.getByRole('heading', { name: 'Ana', level: 1 }).parentElement ?? document.body
  // textContent is compared as it is, without collapsing spaces, so the two spaces after “Stealth”
  // count.
  for (const part of ['STR 10 +0', 'Stealth  +0', 'Axe · +5 to hit · 1d6+2', 'Rope × 3'])
    expect(textContent).toContain(part)
  window.dispatchEvent(new Event('afterprint'))
  await waitFor(() => expect(screen.queryByRole('heading', { level: 1 })).toBeNull())

  // What is open over it is what somebody prints.
  await press('Sheet tools')
  window.dispatchEvent(new Event('beforeprint'))
  expect(screen.queryByRole('heading', { level: 1 })).toBeNull()
  // The stub sends beforeprint as a browser does within print(). The same event that left the open
  // tools alone a moment ago must now bring the whole sheet, because the button asked for it.
  const printed = vi.fn(() => window.dispatchEvent(new Event('beforeprint')))
  vi.stubGlobal('print', printed)
  await press('Print sheet')
  expect(printed).toHaveBeenCalledOnce()
  expect(screen.getByRole('heading', { name: 'Ana', level: 1 })).toBeDefined()
})

// A class alone doesn't finish a sheet. Neither does leave to change coins and equipment unlock
// it: the third player still reads that it is locked.
test.each([
  ['empty', { sheet: blankCharacterSheet() }],
  ['half-filled', { sheet: { ...blankCharacterSheet(), classes: 'Rogue' } }],
  ['partly open', { sheet: blankCharacterSheet(), permissions: { coins: true, equipment: true } }],
])('a player whose %s sheet is locked reads who opens it', async (_, fields) => {
  await openSheet('player', fields)
  expect(screen.getByText(/^This sheet isn’t finished, and it is locked/)).toBeDefined()
})

test('a character who is told in words alone is finished', async () => {
  // The same blank sheet with a class counts as unfinished in the test above; a description is
  // enough.
  await openSheet('player', { sheet: { ...blankCharacterSheet(), description: 'Daughter of the lamp.' } })
  expect(screen.queryByText(/isn’t finished/)).toBeNull()
})

test('what the DM locks while it is written keeps nobody on the sheet, and is there once it is open again', async () => {
  // Changes the stored campaign and then publishes the result, as a change by somebody else would
  // reach the page. act lets React finish rendering it before the test goes on.
  const lock = async (editingAllowed: boolean) => {
    const changed = await changeCampaign((now) => ({
      ...now,
      purses: now.purses.map((one) => ({ ...one, editingAllowed })),
    }))
    act(() => publishTable(changed))
  }
  await openSheet('player', { editingAllowed: true })
  await press('Details')
  await type('Species', 'Elf')
  await lock(false)
  await screen.findByText(/^The DM has locked this part/)
  // The species typed before the lock can't be saved now, yet that draft must not stop its writer
  // from leaving.
  expect(await mayGo(openDrafts(), 'screen')).toBe(true)
  // Unmounting drops all component state, so what is found after the second showSheet must have
  // been kept outside the component.
  cleanup()

  showSheet()
  // The unsaved species is shown even while the part is still locked; unlocking puts it back into
  // the field.
  await screen.findByText(/Species \/ subrace: Elf/)
  await lock(true)
  await press('Details')
  expect(field('Species').value).toBe('Elf')
})

test('a locked sheet keeps what happens in play open, and nothing else', async () => {
  const light = { name: 'Light', level: 0, prepared: false, description: '', formula: '', source: '' }
  await openSheet('player', { sheet: { ...hero, spells: [light] } })
  expect(screen.getByRole('button', { name: /^Character editing is locked/ })).toBeDefined()
  await press('Sheet tools')
  expect(screen.getByText(/To import, ask your DM to allow character editing first\./)).toBeDefined()
  await press('Close')
  await press('Edit sheet')
  // Filtering the names down to the offenders makes a failure say which field is wrong. These four
  // must be open, and the next four locked.
  expect(['Current HP', 'Temporary HP', 'Conditions', 'Rage remaining'].filter((name) => field(name).disabled)).toEqual(
    [],
  )
  expect(
    ['Maximum HP', 'Armor class', 'Attack 1 name', 'Rage maximum'].filter((name) => !field(name).disabled),
  ).toEqual([])
  for (const name of ['Long rest', 'Add attack', 'Remove resource']) expect(screen.queryByText(name)).toBeNull()
  await turnTo('Spells')
  await userEvent.click(screen.getByText('Light'))
  await userEvent.click(screen.getByRole('checkbox', { name: 'Prepare Light' }))
  // Preparing a spell belongs to play and was just allowed, while the name of the same spell stays
  // locked.
  expect(field('Spell 1 name').disabled).toBe(true)
  await turnTo('Combat')

  await type('Conditions', 'Prone')
  await turnTo('Inventory & currency')
  const quantity = screen.getByRole<HTMLInputElement>('textbox', { name: / quantity$/ })
  expect(quantity.value).toBe('3')
  screen.getByText('· 1 entry without a weight')
  // Sets the value in one step, without the empty field that typing would pass through. Three are
  // held, so a locked sheet lets the quantity fall to 2 but not rise to 5.
  fireEvent.change(quantity, { target: { value: '5' } })
  expect(quantity.validationMessage).toBe('Enter at most 3.')
  // It isn't saved as it was before the typing, as if nobody had written there.
  await press('Save character')
  // One refused field holds back the whole save: “Prone” is valid by itself, but the stored
  // conditions are still empty.
  expect((await stored())?.conditions).toBe('')
  fireEvent.change(quantity, { target: { value: '2' } })
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  // The quantity is stored among the campaign's holdings and the spell on the sheet, so one press
  // has to save to both places.
  expect((await readCampaign()).holdings.find(({ purseId }) => purseId === 'ana')?.quantity).toBe(2)
  expect((await stored())?.spells).toMatchObject([{ name: 'Light', prepared: true }])
})

test('spells that are prepared are at hand with what they are cast by, and the others folded away', async () => {
  const spell = (name: string, level: number, prepared = false) =>
    ({ name, level, prepared, description: '', formula: '', source: '' }) as const
  const spells = [spell('Bane', 1), spell('Bless', 1, true), spell('Light', 0)]
  // Wisdom 16 gives +3 and proficiency another 3, so the spell attack is +6. The save DC is 8 + 3
  // + 3 + 1 = 15: spellDcExtra raises the DC and leaves the attack alone.
  const cleric = { spellAbility: 'wis', scores: { ...hero.scores, wis: 16 }, proficiency: 3, spellDcExtra: 1 } as const
  await openSheet('player', { sheet: { ...hero, ...cleric, spells } })
  await turnTo('Spells')
  screen.getByRole('button', { name: 'Spell attack +6' })
  expect(screen.getByText(/^Spell save DC:/).textContent).toBe('Spell save DC: 15 WIS')
  const isFolded = (name: string) => screen.getByText(name).closest('details') !== null
  // Bane is of level 1 and not prepared, so it is folded. Bless is prepared, and Light is a
  // cantrip, which stands open although its prepared flag is false.
  expect(spells.map(({ name }) => isFolded(name))).toEqual([true, false, false])
})

test('a spell slot and a spent resource are saved by themselves, and the next roll is open', async () => {
  await openSheet('player')
  await press('Use level 1 slot')
  await press('Use Rage')
  // Nobody presses save here, so storage is polled until both uses have arrived. The second must
  // not overwrite the first.
  await waitFor(async () =>
    expect(await stored()).toMatchObject({ slots: [{ used: 1 }, {}, {}], resources: [{ current: 1 }] }),
  )
  // The roll can be closed for as long as a change is unsaved, so it may open a little later than
  // storage changes.
  await waitFor(() =>
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Roll Axe attack' }).disabled).toBe(false),
  )
  expect(screen.queryByText('Save character')).toBeNull()
})

test('on a phone, whoever looks at spells has the slots there, and not below all that they know', async () => {
  // Answers yes to media queries written as a range with “<”, and no to others. It has to be in
  // place before the sheet is rendered.
  const isNarrow = (query: string) => ({
    matches: query.includes('<'),
    addEventListener() {},
    removeEventListener() {},
  })
  vi.stubGlobal('matchMedia', isNarrow)
  await openSheet('player')
  await turnTo('Spells')
  within(screen.getByRole('tabpanel')).getByRole('button', { name: 'Use level 1 slot' })
  await turnTo('Actions')
  expect(within(screen.getByRole('tabpanel')).queryByRole('button', { name: 'Use level 1 slot' })).toBeNull()
  // On Actions the slots are still on the page, but outside the tab panel. The unscoped getByRole
  // would also throw if they were shown twice.
  screen.getByRole('button', { name: 'Use level 1 slot' })
})

test('damage, a spell slot and a spent resource wait with what was written until it is saved', async () => {
  await openSheet('player')
  await press('Edit sheet')
  // This typed and unsaved change is what makes everything after it wait.
  await type('Conditions', 'Prone')
  await press('Play sheet')
  await press('Use level 1 slot')
  // The count already follows the draft, one of two left, though nothing has been stored.
  screen.getByRole('button', { name: 'Use level 1 slot', description: '1 of 2 remaining' })
  await press('Use Rage')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Roll Axe attack' }).disabled).toBe(true)
  await press('−1 HP')
  await press('Edit sheet')
  await type('Damage / healing amount', '7')
  await press('Apply damage')
  // The −1 takes a temporary point, 3 to 2. Of the 7 damage, 2 fall on the temporary points that
  // are left and 5 on the hit points, 10 to 5.
  expect([field('Current HP').value, field('Temporary HP').value]).toEqual(['5', '0'])
  expect(await stored()).toMatchObject({ hp: 10, tempHp: 3 })
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  expect(await stored()).toMatchObject({
    hp: 5,
    tempHp: 0,
    slots: [{ used: 1 }, { used: 0 }, { used: 0 }],
    resources: [{ current: 1 }],
  })
})

test('damage is saved by itself when nothing else waits, and whoever is down by it rolls death saves', async () => {
  await openSheet('player')
  await press('Edit sheet')
  // Takes the 3 temporary and all 10 hit points, which leaves exactly 0.
  await type('Damage / healing amount', '13')
  await press('Apply damage')
  await waitFor(async () => expect(await stored()).toMatchObject({ hp: 0, tempHp: 0 }))
  await press('Play sheet')
  await screen.findByRole('button', { name: 'Roll death saving throw' })
  await turnTo('Skills')
  // The death saving throw doesn't displace the ordinary saves, which are still found under
  // Skills.
  screen.getByRole('button', { name: 'DEX save +0' })
})

test('damage typed wrong is taken back at once, with the temporary hit points that it took', async () => {
  await openSheet('player')
  await press('Edit sheet')
  // Far more than Ana has: 3 temporary and 10 hit points go, and the rest of the 45 is lost on
  // nobody.
  await type('Damage / healing amount', '45')
  await press('Apply damage')
  await waitFor(async () => expect(await stored()).toMatchObject({ hp: 0, tempHp: 0 }))
  // Who is down already loses no more.
  await press('Apply damage')
  // The second hit took nothing, so the message must still tell of the first 13. If the empty hit
  // replaced it, “Take back” would have nothing to give back.
  screen.getByText('13 HP lost.')
  // Focus is set by hand so that both Enters go to the keyboard's place on the page. Once the
  // first has taken the damage back, the second must not land on “Apply damage”.
  screen.getByRole('button', { name: 'Take back' }).focus()
  // A hasty second Enter doesn't hit again.
  await userEvent.keyboard('{Enter}{Enter}')
  await screen.findByText('Ana: 10 of 12 hit points, 3 temporary')
  await waitFor(async () => expect(await stored()).toMatchObject({ hp: 10, tempHp: 3 }))
})

test('a long rest is asked about, and saved by itself when nothing else waits', async () => {
  await openSheet('player', { editingAllowed: true })
  await press('Edit sheet')
  await press('Long rest')
  await answerQuestion('Take a long rest?', false)
  // Declining leaves the 10 hit points as they were; accepting brings them to the maximum of 12.
  expect(field('Current HP').value).toBe('10')
  await press('Long rest')
  await answerQuestion('Take a long rest?', true)
  await waitFor(async () => expect((await stored())?.hp).toBe(12))
})

test('the DM takes a milestone back that was one too many', async () => {
  // A milestone of 5 over level 4 calls up the notice. Lowered to 4 it no longer exceeds the
  // level, and the notice goes.
  await openSheet('dm', { sheet: { ...hero, level: 4, milestoneLevel: 5 } })
  expect(screen.getByText('Ready to level up')).toBeDefined()
  await press('Details')
  await type('Milestone level', '4')
  await press('Save character')
  await waitFor(async () => expect((await stored())?.milestoneLevel).toBe(4))
  expect(screen.queryByText('Ready to level up')).toBeNull()
})

// The number in the class text rises with the level only where it is clear which one is meant.
// With two classes either could have gained the level, and without a number there is nothing to
// raise, so both texts stay.
test.each([
  ['Rogue 2 (Thief)', 'Rogue 3 (Thief)'],
  ['Rogue 1 / Bard 1', 'Rogue 1 / Bard 1'],
  ['Rogue', 'Rogue'],
])('who was “%s” is “%s” on the next level', async (before, after) => {
  await openSheet('dm', { sheet: { ...hero, level: 2, xp: 900, classes: before } })
  // The 900 experience points make level 3 ready. The button changes only the draft, so the new
  // class text can be read and corrected before it is saved.
  await press('Set level to 3 (review, then save)')
  expect(field('Classes / subclasses').value).toBe(after)
  await press('Save character')
  await waitFor(async () => expect(await stored()).toMatchObject({ level: 3, classes: after }))
})

test('rows keep what is typed in them while others come and go', async () => {
  await openSheet('dm')
  await press('Edit sheet')
  // An emptied number is a half-typed value, which lives in the input until something valid is
  // written.
  await userEvent.clear(field('Bow attack bonus'))
  const removeAxe = screen.getByRole('button', { name: 'Remove attack Axe' })
  const bow = field('Bow attack bonus')
  await userEvent.click(removeAxe)
  expect(field('Attack 1 name').value).toBe('Bow')
  // toBe compares the DOM element itself. Bow moves from second place to first and must keep the
  // same input, so a row's key has to go with the row and not with its position.
  expect(field('Bow attack bonus')).toBe(bow)

  await turnTo('Spells')
  // Each press adds the lowest level that is missing. The hero has 1, 2 and 4, so 3 comes first,
  // then 5 to 9, after which the button is gone.
  for (const level of [3, 5, 6, 7, 8, 9]) {
    await press('Add spell slot level')
    expect(screen.getByText(`Use level ${level} slot`)).toBeDefined()
  }
  expect(screen.queryByText('Add spell slot level')).toBeNull()
})

test('Enter after a name begins the next item, and what has no value yet gets its usual one', async () => {
  await openSheet('dm')
  await press('Edit sheet')
  await turnTo('Inventory & currency')
  // Nothing lacks a value at first; the offer appears once items without one are added.
  expect(screen.queryByText('Fill missing values from the SRD')).toBeNull()
  await press('Add equipment')
  for (const name of ['Holy symbol', 'Odd thing']) {
    const added = await screen.findByDisplayValue('New item')
    // Waits for the focus to reach the new row, since typing before that would go into the wrong
    // item.
    await waitFor(() => expect(document.activeElement).toBe(added))
    await userEvent.clear(added)
    await userEvent.type(added, `${name}{Enter}`)
  }
  await press('Fill missing values from the SRD')
  await screen.findByText('Filled 1 value from the SRD. No SRD match: Odd thing. Review, then Save character.')
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  const held = (await readCampaign()).holdings
  // Values are kept in copper, so 500 is 5 gp. Enter after “Odd thing” began one more item, which
  // nobody named, and that one is not saved.
  expect(held.map(({ name, unitCopper }) => [name, unitCopper])).toContainEqual(['Holy symbol', 500])
  expect(held.map(({ name }) => name)).not.toContain('New item')
})

test('an unidentified item keeps what its player is told of it, and the sheet beside it is saved', async () => {
  const thing = { name: 'Blade of Kings', unidentified: { name: 'Longsword' } }
  await openSheet('player', { permissions: { equipment: true } }, thing)
  await press('Edit sheet')
  await turnTo('Inventory & currency')
  // Leave to change equipment doesn't extend to an unidentified item: its weight stays locked.
  expect(field('Longsword unit weight').disabled).toBe(true)
  await press('Add equipment')
  await userEvent.click(screen.getByDisplayValue('New item'))
  await userEvent.paste('Holy symbol\nOdd torch')
  await press('Fill missing values from the SRD')
  // Only the pasted lines are counted or listed. “Longsword” is a name the SRD has, so filling it
  // in too would show in the count.
  await screen.findByText(/^Filled 1 value from the SRD\. No SRD match: Odd torch\./)
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  // The player saved the list while seeing the name “Longsword”, and the stored name must not be
  // overwritten by it.
  expect((await readCampaign()).holdings.map(({ name }) => name)).toContain('Blade of Kings')
})

test('a pasted kit becomes a line of equipment each', async () => {
  await openSheet('dm')
  await press('Edit sheet')
  await turnTo('Inventory & currency')
  await press('Add equipment')
  await userEvent.click(screen.getByDisplayValue('New item'))
  // Columns are split by tabs and named by the first row. “10 lb.” is stored as the number 10, “1
  // gp” as 100 copper, and the missing price of the torch as 0.
  await userEvent.paste('Item\tQty\tWeight\tPrice\nLong rope\t2\t10 lb.\t1 gp\nOdd torch\t5\t1\t')
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  const held = (await readCampaign()).holdings
  expect(held.map(({ name, quantity, weight, unitCopper }) => [name, quantity, weight, unitCopper])).toEqual(
    expect.arrayContaining([
      ['Long rope', 2, 10, 100],
      ['Odd torch', 5, 1, 0],
    ]),
  )
})

test('pasted spells have the level that is told above them, and coins among goods are no item', async () => {
  await openSheet('dm')
  await press('Edit sheet')
  await turnTo('Spells')
  await press('Add custom spell')
  await userEvent.click(screen.getByDisplayValue('New spell'))
  // A heading with a level counts for the lines below it until another comes, so Sleep is of level
  // 1 like Shield. Light and Mage Hand have no level above them and come out as 0.
  await userEvent.paste('Prepared spells:\nLight, Mage Hand\n1st level (4 slots): Shield\nSleep')
  await press('Add custom spell')
  await userEvent.click(screen.getByDisplayValue('New spell'))
  // A name followed by the lines that describe it is one spell, not three.
  await userEvent.paste('Fireball\nCasting Time: 1 action\nRange: 150 feet')
  await turnTo('Inventory & currency')
  await press('Add equipment')
  await userEvent.click(screen.getByDisplayValue('New item'))
  await userEvent.paste('Odd torch\nMoney: 12 gp 5 sp')
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  const told = (await stored())?.spells.map(({ name, level }) => `${name} ${level}`)
  expect(told).toEqual(['Light 0', 'Mage Hand 0', 'Shield 1', 'Sleep 1', expect.stringContaining('Fireball')])
  const held = (await readCampaign()).holdings.map(({ name }) => name)
  // The pattern would catch the coins too if they had become an item, as that line contains “gp”.
  expect(held.filter((name) => /torch|gp/.test(name))).toEqual(['Odd torch'])
})

test('“+300” over experience points asks whether they are added, and “+3” is the proficiency bonus that a level asks for', async () => {
  await openSheet('dm', { sheet: { ...hero, xp: 900 } })
  await press('Edit sheet')
  await turnTo('Character details')
  // Both inputs are held on to because their validationMessage is read after other fields have
  // changed.
  const [bonus, points] = [field('Proficiency bonus'), field('Experience points')]
  await type('Character level', '5')
  screen.getByText(/At level 5, the proficiency bonus is usually 3\.$/)
  await type('Proficiency bonus', '+3')
  expect(bonus.validationMessage).toBe('')
  expect(screen.queryByText(/is usually/)).toBeNull()
  await type('Experience points', '+300')
  // Over the 900 points already there, +300 is either a new total of 300 or 900 + 300 = 1,200, so
  // it is refused rather than guessed. A bonus is ordinarily written with a plus, so +3 passes as
  // 3.
  expect(points.validationMessage).toBe('+300 can mean 300 or 1,200: write which.')
})

test('the level that “Rogue 12” tells, as paper has both in one box, comes along, and stays when the number goes', async () => {
  await openSheet('dm', { sheet: { ...hero, classes: '', level: 1 } })
  await press('Edit sheet')
  await turnTo('Character details')
  // The order counts, as each text meets the level that the one before it left. “Rogue” has no
  // number and keeps the 2, and 2024 is no possible level, so it keeps the 2 as well.
  const levels: Record<string, string> = { 'Rogue 12': '12', 'Rogue 2': '2', Rogue: '2', 'Rogue 2024': '2' }
  for (const [classes, level] of Object.entries(levels)) {
    await type('Classes / subclasses', classes)
    // Leaves the field, so that the finished text is looked at and not each letter of it.
    await userEvent.tab()
    expect([classes, field('Character level').value]).toEqual([classes, level])
  }
})

test('spells go by what the class casts with, unless the player says otherwise', async () => {
  const spells = [{ name: 'Light', level: 0, prepared: false, description: '', formula: '', source: '' }]
  await openSheet('dm', { sheet: { ...hero, classes: '', spellAbility: 'int', spells } })
  await press('Edit sheet')
  // Writes the class, leaves the field and hands back the select on the other tab, found anew
  // because the tab was turned in between.
  const castBy = async (classes: string) => {
    await turnTo('Character details')
    await type('Classes / subclasses', classes)
    await userEvent.tab()
    await turnTo('Spells')
    return screen.getByLabelText<HTMLSelectElement>('Spellcasting ability')
  }
  expect((await castBy('Cleric 3')).value).toBe('wis')
  await turnTo('Character details')
  expect(field('Character level').value).toBe('3')
  // A second class doesn't take the casting ability away from the cleric's wisdom.
  expect((await castBy('Cleric 3 / Bard 1')).value).toBe('wis')
  await userEvent.selectOptions(await castBy('Bard 3'), 'CON')
  // The player has chosen CON by hand, so another change of class must not bring back the bard's
  // usual CHA. The play sheet mentions the difference instead.
  expect((await castBy('Bard 4')).value).toBe('con')
  await press('Play sheet')
  await turnTo('Spells')
  screen.getByText('CON, though the class usually casts with CHA')
})

test('a sheet that its player keeps is only read by the DM', async () => {
  await openSheet('dm', { sheetReadOnlyForDm: true })
  expect(screen.getByRole<HTMLButtonElement>('button', { name: '−1 HP' }).disabled).toBe(true)
  await press('Edit sheet')
  // The :disabled selector also matches inputs that a disabled fieldset locks, which their own
  // disabled property doesn't tell. getAllByRole throws when it finds no textbox, so the empty
  // list can't come from an empty panel.
  expect(
    within(screen.getByRole('tabpanel'))
      .getAllByRole('textbox')
      .filter((input) => !input.matches(':disabled')),
  ).toEqual([])
  expect(screen.getAllByText('DM read-only view')).not.toHaveLength(0)
})

test('what a file brings into a character is looked through before it is saved', async () => {
  await openSheet('dm')
  await press('Sheet tools')
  const file = new File([JSON.stringify({ classLevel: 'Rogue 3', abilities: { str: 8 } })], 'hero.json')
  await userEvent.upload(screen.getByLabelText('Import into this character', { selector: 'input' }), file)
  // The file alone changes nothing yet: its values enter the draft with this press, and storage
  // with the save below.
  await userEvent.click(await screen.findByRole('button', { name: 'Use reviewed character' }))
  await screen.findByText(/^Imported draft ready\./)
  await turnTo('Abilities & skills')
  expect(field('STR').value).toBe('8')
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  expect(screen.queryByText(/^Imported draft ready\./)).toBeNull()
})

// The two cases mirror each other: general editing leaves equipment and coins to the DM, and leave
// for those two leaves the class to the DM.
test.each([
  ['anything but coins and goods', { editingAllowed: true }, '“Equipment” and “Coins”'],
  ['only coins and goods', { permissions: { coins: true, equipment: true } }, '“Classes / subclasses”'],
])('a player who may change %s reads of a file which of it the DM alone may bring in', async (_, fields, left) => {
  await openSheet('player', fields)
  await press('Sheet tools')
  // Holds something from either side, so in both cases one part can be taken and another is left
  // out.
  const read = { classLevel: 'Rogue 3', abilities: { str: 8 }, equipment: 'Rope × 3, Shortbow', gold: 15 }
  const file = new File([JSON.stringify(read)], 'hero.json')
  await userEvent.upload(screen.getByLabelText('Import into this character', { selector: 'input' }), file)
  await screen.findByText((text) => text.startsWith(`Left out, as only your DM may change it: ${left}`))
})

test('a first sheet is written from top to bottom: hit points follow their maximum, and a new spell asks for its name', async () => {
  // Hit points start level with their maximum. When that falls to 7 they go down with it, and the
  // new resource likewise starts full, at 3 of 3.
  await openSheet('dm', { sheet: { ...hero, hp: 10, maxHp: 10, resources: [] } })
  await press('Edit sheet')
  await type('Maximum HP', '7')
  await press('Add resource')
  await type('New resource maximum', '3')
  await turnTo('Spells')
  await press('Add custom spell')
  await waitFor(() => expect(document.activeElement).toBe(field('Spell 1 name')))
  // Typed without clearing the field first. A new spell comes with a placeholder name, which the
  // typing has to replace, or the stored name would hold both.
  await userEvent.keyboard('Speak with Animals')
  await press('Save character')
  await screen.findByText('Character saved to this campaign.')
  expect(await stored()).toMatchObject({
    hp: 7,
    resources: [{ current: 3 }],
    spells: [{ name: 'Speak with Animals' }],
  })
})
