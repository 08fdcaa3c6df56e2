/*
 * Drives the character sheet import the way a user does, from choosing a file through the review
 * to what is handed over or stored. The earlier tests render the import alone and look at the
 * warnings it shows or the arguments its callback gets; the last three render the summary of a
 * stored character and read the campaign back afterwards. Where a test needs a campaign, it is
 * written first and followed until the test ends, before anything is rendered. Reading and saving
 * are asynchronous, so a test waits for a visible sign of each step before it takes the next.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { preloadEngine } from '#ledger/engine.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { emptyCoins } from '#model/base/money/coins.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { normalizeImportedSheet } from '#model/records/characters/imported-sheet.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import * as dialogs from '#platform/dialogs.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { lockSave } from '#storage/lock/locked-save.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CharacterSheetSummary } from './character-sheet-summary.tsx'
import { mergeImportedSheet } from './merge-imported-sheet.ts'
import { SheetImport } from './sheet-import.tsx'

/**
 * The router wants a component, so the part is wrapped in a root route, with its history kept in
 * memory. What is rendered may not be there at once, which is why callers start with a findBy
 * query.
 */
function show(part: ReactNode) {
  const router = createRouter({ routeTree: createRootRoute({ component: () => part }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />)
}

/**
 * By default user-event drops files that the input's accept list excludes; the .txt file below
 * would then never reach the reader and its refusal.
 */
const user = userEvent.setup({ applyAccept: false })

async function choose(name: string, content: unknown, size?: number) {
  const file = new File([JSON.stringify(content)], name)
  // An own property hides the size getter of File, so a file can claim 21 MB without any test
  // holding that much.
  if (size) Object.defineProperty(file, 'size', { value: size })
  await user.upload(await screen.findByLabelText('Import character sheet', { selector: 'input' }), file)
}

// Each row gets past the checks of the rows before it: 21,000,000 bytes exceed 20 MB even when
// counted in units of 1024, .txt fails on its type, and .JSON passes in capitals but holds an
// array instead of a sheet.
test.each<[string, string, unknown, number?]>([
  ['Choose a file smaller than 20 MB.', 'ana.pdf', '', 21_000_000],
  ['Use a PDF, PNG, JPEG, WebP or JSON character sheet.', 'ana.txt', ''],
  ['That file does not look like a 2014 character sheet.', 'Ana.JSON', [1]],
])('is refused: %s', async (sentence, name, content, size) => {
  show(<SheetImport onImport={() => {}} />)
  await choose(name, content, size)
  expect((await screen.findByRole('alert')).textContent).toBe(sentence)
})

test('out of a campaign’s locked copy comes whom the open one has lost, or whoever is chosen', async () => {
  const [ana, ben] = [purse({ id: 'ana', name: 'Ana' }), purse({ id: 'ben', name: 'Ben', copper: 300 })]
  const wolf = purse({ id: 'grey', name: 'Grey', control: 'npc' })
  const rope = holding({ id: 'rope', purseId: 'ben', name: 'Rope', quantity: 2 })
  // The exported file keeps under `settings` what the campaign calls `realm`; the rest is spread
  // in under its own names.
  const { realm: settings, ...copy } = campaign({ purses: [ana, ben, wolf], holdings: [rope] })
  // The open campaign has Ana alone, so Ben and Grey are the ones it has lost.
  await changeCampaign(() => campaign({ purses: [ana] }))
  onTestFinished(followCampaign())
  const onImport = vi.fn()
  show(<SheetImport others={[ana]} onImport={onImport} />)
  const file = { kind: 'velto', version: 2, exportedAt: 1, books: [], articles: [], settings, ...copy }
  vi.spyOn(dialogs, 'askPrompt').mockResolvedValue('open sesame')
  await choose('copy.json', await lockSave(file, 'open sesame'))
  // Ben is chosen from the start. Two ropes are one entry, since entries count holdings and not
  // pieces, and 300 copper make 3 gp.
  await screen.findByText(/ 1 inventory entry .* 3 gp$/)
  expect(screen.queryByText(/is here already/)).toBeNull()
  const choice = screen.getByLabelText('Character in this file')
  // The missing ones lead, in the order of the copy, and Ana comes last although she is first in
  // it.
  expect([...choice.children].map((option) => option.textContent)).toEqual(['Ben', 'Grey', 'Ana'])
  // Each choice runs the review again, so the warning about a namesake appears for Ana and is gone
  // for Ben.
  await user.selectOptions(choice, 'Ana')
  screen.getByText(/is here already/)
  await user.selectOptions(choice, 'Ben')
  await user.click(screen.getByRole('button', { name: 'Use reviewed character' }))
  // The fourth argument is found by comparing sheet objects by identity, so it arrives only if the
  // chosen sheet is passed on as the very object from the list.
  const [sheet, , , earlier] = onImport.mock.lastCall ?? []
  expect(sheet).toMatchObject({ name: 'Ben', equipment: [{ name: 'Rope', quantity: 2 }] })
  expect(earlier).toMatchObject({ purse: { id: 'ben' }, carried: [{ id: 'rope' }] })
})

test('out of a party’s copy, a sheet that became somebody else’s is mended with its own', async () => {
  const [ana, ben] = [purse({ id: 'ana', name: 'Ana' }), purse({ id: 'ben', name: 'Ben' })]
  const { realm: settings, ...copy } = campaign({ purses: [ana, ben] })
  // The name points to Ana and the purse id to Ben; the id has to win.
  show(<SheetImport into={{ ...blankCharacterSheet(), name: 'Ana 2' }} purseId="ben" onImport={() => {}} />)
  await choose('copy.json', { kind: 'velto', version: 2, exportedAt: 1, books: [], articles: [], settings, ...copy })
  expect(await screen.findByLabelText('Character in this file')).toHaveProperty('value', 'ben')
})

test('a file is reviewed before it is used, and stays until it could be', async () => {
  const taken: unknown[] = []
  const onImport = (...given: unknown[]) => {
    // The call is recorded before it may throw, so taken[0] is the failed attempt and taken[1] the
    // repeated one. The fourth argument is cut off to keep the comparisons to three.
    taken.push(given.slice(0, 3))
    if (taken.length === 1) throw new Error('No connection.')
  }
  show(<SheetImport others={[{ name: 'Cleo' }]} onImport={onImport} />)
  // There is no name here, so the review falls back on that of the file, hero. The dot in 2.700
  // separates thousands, giving 2700, while an armor class with words in it is reported and not
  // guessed.
  const read = {
    classLevel: 'Rogue 3',
    abilities: { str: 8, dex: 17, con: 12 },
    ac: '18 (shield)',
    gold: 15,
    xp: '2.700 XP',
  }
  await choose('hero.json', read)
  await screen.findByRole('heading', { name: 'hero' })
  screen.getByText(/^0 attacks .* 15 gp$/)
  screen.getByText(/^Not understood: Armor class “18 \(shield\)”\./)
  // Armor class is missing from this list because the file has one, though it was not understood.
  screen.getByText('Not found in the file: Name, Race, Hit points, Intelligence, Wisdom, Charisma, Equipment.')
  const use = screen.getByRole('button', { name: 'Use reviewed character' })
  await user.click(use)
  // The review closes only after onImport has succeeded, so the error leaves it open and the same
  // button can be pressed again.
  expect((await screen.findByRole('alert')).textContent).toBe('No connection.')
  await user.click(use)
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // One classLevel supplies both classes and level. Name and ac are not listed: the first was not
  // in the file and the second could not be read.
  expect(taken[1]).toMatchObject([
    { name: 'hero', classes: 'Rogue 3', xp: 2700, scores: { dex: 17 } },
    ['classes', 'level', 'description', 'scores.str', 'scores.dex', 'scores.con', 'coins.gp'],
    { classLevel: 'Rogue 3' },
  ])

  const own = { ...blankCharacterSheet(), name: 'Cleo' }
  await choose('cleo.json', own)
  await screen.findByText(/^Cleo is here already: this makes a second one\./)
  await user.click(await screen.findByRole('button', { name: 'Use reviewed character' }))
  // A sheet in the application's own form holds all fields, so neither a list of supplied ones nor
  // a reading comes with it. The namesake warning does not prevent its use.
  expect(taken[2]).toEqual([own, undefined, undefined])
})

test('what a file says of training rises with the next level', async () => {
  const onImport = vi.fn()
  show(<SheetImport onImport={onImport} />)
  const abilities = { str: 8, dex: 16, con: 12, int: 10, wis: 10, cha: 10 }
  // At level 5 the proficiency bonus is 3. Stealth 9 is 3 for dexterity plus twice 3, so rank 2;
  // perception 3 is 0 plus 3, so rank 1; arcana 1 is too little for training and becomes an extra
  // of 1.
  const skills = { stealth: 9, perception: 3, arcana: 1 }
  // With a cloak of protection.
  const saves = { strSave: 0, dexSave: 7, conSave: 2, intSave: 4, wisSave: 1, chaSave: 1 }
  // Dexterity saves at 3 + 3 + 1 = 7 and intelligence at 0 + 3 + 1 = 4, so both are rank 1 with an
  // extra of 1; wisdom at 1 has the extra alone.
  await choose('hero.json', { name: 'Ana', classLevel: 'Rogue 5', abilities, ...saves, skills })
  await user.click(await screen.findByRole('button', { name: 'Use reviewed character' }))
  const [sheet, supplied] = onImport.mock.lastCall ?? []
  expect(supplied).toContain('proficiency')
  expect(sheet).toMatchObject({
    proficiency: 3,
    saves: { dex: { rank: 1, extra: 1 }, int: { rank: 1, extra: 1 }, wis: { rank: 0, extra: 1 } },
    skills: {
      Stealth: { rank: 2, extra: 0 },
      Perception: { rank: 1, extra: 0 },
      Arcana: { rank: 0, extra: 1 },
    },
  })
  // Training has to survive the merge as a rank, since a fixed total of 9 could not grow with the
  // bonus.
  const merged = mergeImportedSheet(blankCharacterSheet(), sheet, supplied, () => true)
  expect(merged).toMatchObject({ proficiency: 3, skills: { Stealth: { rank: 2, extra: 0 } } })
})

test('a review tells what would become of the purse, and which coins it leaves out', async () => {
  const held = { ...emptyCoins(), gp: 200 }
  // Gold in the file replaces what is held; without it the held coins are returned and the review
  // reports no change.
  const purse = { now: held, after: ({ coins }: CharacterSheet) => (coins.gp > 0 ? coins : held) }
  show(<SheetImport purse={purse} onImport={() => {}} />)
  // The dot again separates thousands. Lines that are sums of money are named as left out, whereas
  // the price in brackets belongs to the mace.
  await choose('ana.json', {
    name: 'Ana',
    classLevel: 'Rogue 3',
    abilities: { str: 8 },
    gold: '1.250',
    equipment: 'Savings: 500 gp\nReward - 15 gp\nMace (5 gp)',
  })
  expect((await screen.findByText(/^In the purse:/)).textContent).toBe('In the purse: 200 gp → 1,250 gp')
  screen.getByText('Not counted among the coins: “Savings: 500 gp”, “Reward - 15 gp”.')
  await user.click(screen.getByRole('button', { name: 'Cancel' }))
  // With no number in it, the gold counts as 0, so the purse keeps its 200 gp, and the unread text
  // is quoted.
  await choose('ana.json', { name: 'Ana', classLevel: 'Rogue 3', abilities: { str: 8 }, gold: 'plenty' })
  await screen.findByText('The purse stays as it is: 200 gp.')
  screen.getByText('Not counted among the coins: “GP: plenty”.')
})

test('a review says when the file is somebody else’s', async () => {
  show(<SheetImport into={{ ...blankCharacterSheet(), name: 'Ana', classes: 'Rogue 3' }} onImport={() => {}} />)
  const wrong = 'This is the file of Ben Reed. It goes into the sheet of Ana, whose things and notes stay.'
  // Ben Reed shares no word with Ana and is warned about; Ana Flint shares one, and an empty name
  // gives nothing to compare. The last two rows leave `warning` undefined, which is also what the
  // query yields when nothing is found.
  for (const [name, warning] of [['Ben Reed', wrong], ['Ana Flint'], ['']]) {
    await choose('sheet.json', { name, classLevel: 'Rogue 4', abilities: { str: 8 } })
    // Waiting for the level of the file proves that the review is up; otherwise a missing warning
    // would prove nothing.
    await screen.findByText(/Rogue 4/)
    expect(screen.queryByText(/^This is the file of/)?.textContent).toBe(warning)
    await user.click(screen.getByRole('button', { name: 'Cancel' }))
  }
})

test('a review tells of what is carried in another number than the file has', async () => {
  const thing = { weight: 0, equipped: false, notes: '' }
  const carried = [
    ['Torch', 5],
    ['Torch', 1],
    ['Rope', 1],
  ] as const
  const equipment = carried.map(([name, quantity]) => ({ ...thing, name, quantity }))
  show(<SheetImport into={{ ...blankCharacterSheet(), equipment }} onImport={() => {}} />)
  // The two stacks of torches add up to 5 + 1 = 6 against 2 in the file, and the match ignores
  // case. Rope agrees at 1 and Lamp is not carried, so neither is mentioned.
  await choose('ana.json', { name: 'Ana', abilities: { str: 8 }, equipment: 'torch × 2\nRope\nLamp' })
  await screen.findByText('Left in the number that is carried, not that of the file: torch × 6 (not 2).')
})

test('a review tells what the equipment is worth', async () => {
  show(<SheetImport onImport={() => {}} />)
  await choose('hero.json', {
    edition: '2014',
    abilities: {},
    name: 'Ana',
    equipment: '+1 dagger, Torch × 5, Old boot',
  })
  // Matches are counted by entry, not by piece: five torches are one, and their price is given for
  // a single torch.
  await screen.findByText('Item values: 2 of 3 unpriced items matched the SRD')
  screen.getByText('+1 dagger: 400 gp each (SRD “Dagger (+1)”) · rarity value')
  screen.getByText('Torch: 1 cp each')
  screen.getByText('No SRD match, left without a value: Old boot')
})

// Registered for the whole file, so it runs before the tests above as well and no campaign passes
// from one test to the next.
beforeEach(emptyDevice)

test('a field that the file left blank is filled in, and the rest of the file stays as it came', async () => {
  const imported = normalizeImportedSheet({ edition: '2014', purseId: 'ana', name: 'Ana', hitPoints: '31 / 38' })
  if (!imported) throw new Error('The sheet was not read.')
  // These hit points differ on purpose from the 31 in the file, to show that filling in a blank
  // leaves them alone.
  const sheet = { ...blankCharacterSheet(), classes: 'Rogue 3', species: 'Elf', hp: 12, maxHp: 38 }
  await changeCampaign(() => campaign({ purses: [purse({ sheet })], sheets: [imported] }))
  onTestFinished(followCampaign())
  show(<CharacterSheetSummary purseId="ana" />)

  await screen.findByText(
    'Still blank: Armor class, Strength, Dexterity, Constitution, Intelligence, Wisdom, Charisma.',
  )
  await user.type(screen.getByLabelText('Armor class'), '16{Tab}')
  // These are the Arabic-Indic digits for 17, which must be read like Latin ones.
  await user.type(screen.getByLabelText('Dexterity'), '١٧{Tab}')
  const strength = screen.getByLabelText<HTMLInputElement>('Strength')
  await user.type(strength, '140{Tab}')
  expect(strength.validationMessage).toBe('Enter a possible number, such as 12.')
  // Strength is still listed because 140 was refused, while the two accepted fields have gone.
  await screen.findByText('Still blank: Strength, Constitution, Intelligence, Wisdom, Charisma.')
  const { purses, sheets } = await readCampaign()
  // Strength keeps the 10 of the blank sheet, and hp stays at 12.
  expect(purses.find(({ id }) => id === 'ana')?.sheet).toMatchObject({ ac: 16, hp: 12, scores: { dex: 17, str: 10 } })
  // The filled field is also written into the imported text, as a string; the refused score stays
  // empty there.
  expect(sheets).toMatchObject([{ armorClass: '16', hitPoints: '31 / 38', abilities: { str: { score: '' } } }])
})

test('the DM imports what a character owns with its usual price', async () => {
  await changeCampaign(() => campaign({ purses: [purse()] }))
  onTestFinished(followCampaign())
  show(<CharacterSheetSummary purseId="ana" />)
  const content = { edition: '2014', abilities: {}, name: 'Ana', equipment: 'Longsword, 20 arrows, Old boot' }
  const file = new File([JSON.stringify(content)], 'ana.json')
  await user.upload(await screen.findByLabelText('Import a 2014 character sheet'), file)
  await user.click(await screen.findByRole('button', { name: 'Use reviewed character' }))
  // This line appears once the import has been taken in, so the campaign is read only after it.
  await screen.findByText(/^Still blank: /)
  const { holdings } = await readCampaign()
  const owned = holdings.filter(({ purseId }) => purseId === 'ana')
  // Prices are in copper for a single piece: 15 gp for the longsword, 5 cp for each of 20 arrows,
  // and 0 where no usual price was found.
  expect(owned.map(({ name, quantity, unitCopper }) => [name, quantity, unitCopper])).toEqual([
    ['Longsword', 1, 1500],
    ['arrows', 20, 5],
    ['Old boot', 1, 0],
  ])
})

test('a sheet that the application wrote comes in whole, of any edition, and takes no money away', async () => {
  const held = { id: 'ring', purseId: 'ana', name: 'Ring of wishes', kind: 'item', quantity: 1, notes: '' } as const
  const ring = {
    ...held,
    unitCopper: 5_000_000,
    uses: { current: 1, max: 3, whenEmpty: 'keep' },
    unidentified: { name: 'Old ring' },
  }
  await changeCampaign(() => campaign({ purses: [purse({ copper: 700 })], holdings: [ring as never] }))
  const before = await readCampaign()
  onTestFinished(followCampaign())
  show(<CharacterSheetSummary purseId="ana" />)
  const line = { quantity: 1, notes: '', weight: 0, equipped: false }
  // The ring comes back under its id and unidentified name, and must meet the holding it stands
  // for. Nothing is held under the id `sold`, so the rope is new.
  const own = {
    ...blankCharacterSheet(),
    name: 'Cleo',
    edition: '2024',
    scores: { str: 8, dex: 17, con: 12, int: 14, wis: 10, cha: 13 },
    attacks: [{ name: 'Dagger', bonus: 6, damage: '1d4+3', notes: '' }],
    equipment: [
      { ...line, id: 'ring', name: 'Old ring' },
      { ...line, id: 'sold', name: 'Rope', unitCopper: 100 },
    ],
  }
  const file = new File([JSON.stringify(own)], 'cleo.json')
  await preloadEngine()
  await user.upload(await screen.findByLabelText('Import a 2014 character sheet'), file)
  await user.click(await screen.findByRole('button', { name: 'Use reviewed character' }))
  // Reads the campaign afresh on each call, so waitFor can repeat it until the import has been
  // stored.
  const purseNow = async () => (await readCampaign()).purses.find(({ id }) => id === 'ana')
  await waitFor(async () => expect(await purseNow()).toMatchObject({ name: 'Cleo' }))
  const { holdings } = await readCampaign()
  const { edition, scores, attacks } = own
  // The 700 copper are still there as 7 gp, though the imported sheet was built without setting
  // any coins.
  expect(await purseNow()).toMatchObject({ coins: { gp: 7 }, sheet: { edition, scores, attacks } })
  // The ring must equal its earlier state, with its price, uses and hidden identity, none of which
  // the file mentions.
  expect(holdings).toEqual(expect.arrayContaining([...before.holdings, expect.objectContaining({ name: 'Rope' })]))
})
