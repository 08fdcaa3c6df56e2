/*
 * Renders the character view with its real storage and router, and checks what a player can see
 * and find there. The tests share one campaign of three characters and differ in the characters
 * that the seat holds. `open` sets up the device and renders, so it comes first in each test.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CharacterView } from './character-view.tsx'

const user = userEvent.setup()
/**
 * Ids are the names in lower case: 'Ana' has the id 'ana', which seats and holdings refer to.
 */
const people = ['Ana', 'Ben', 'Cleo'].map((name) =>
  purse({ id: name.toLowerCase(), name, sheet: { ...blankCharacterSheet(), name } }),
)
const letter = { id: 'l', title: 'A letter', text: 'Ask for Osk Tarn.' }
/**
 * The filler adds 144 characters, so a note that is cut short would lose its last sentence. The
 * capitals let a search for 'chapel' show that case doesn't matter.
 */
const onMap = `Shows the old CHAPEL. ${'A path leads on. '.repeat(9)}The key is below its bell.`
const table = campaign({
  purses: people,
  holdings: [
    holding({ category: 'gear' }),
    holding({ id: 'map', name: 'Map', category: 'tool', notes: onMap, quantity: 2 }),
    holding({ id: 'axe', name: 'Axe', purseId: 'ben' }),
  ],
  handouts: [letter, { id: 'p', title: 'Prices', text: 'Ferry 2 sp' }],
})

/**
 * The device is emptied before the seat and the campaign are stored, and both are in place before
 * the first render.
 */
async function open(purseIds: string[]) {
  await emptyDevice()
  // The guide would offer itself over the page.
  localStorage.setItem('velto.guide.offer.v3', 'no')
  sessionStorage.clear()
  setSeat({ ...defaultSeat, role: 'player', purseIds })
  await changeCampaign(() => table)
  // Following starts here at once; what it returns runs when the test ends.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: CharacterView })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

/**
 * The name stands just before the quantity in a row. With no row at all this throws instead of
 * giving an empty list.
 */
const goods = () => screen.getAllByText(/· ×\d/).map((row) => row.previousSibling?.textContent)

test('the sheet and what belongs to it are always the same character’s', async () => {
  await open(['ana', 'ben'])
  // One rope and two maps make 3 units in 2 entries.
  await screen.findByText('3 units · 2 entries')
  await user.selectOptions(screen.getByRole('combobox', { name: 'Character' }), 'Ben')
  await screen.findByText('1 unit · 1 entry')
  expect(screen.getByRole('heading', { level: 2, name: 'Ben' })).toBeTruthy()
})

test('goods are found by their notes, which are there to their end, and by their kind, handouts by every word', async () => {
  await open(['ana'])
  const search = await screen.findByLabelText('Find inventory item')
  await user.type(search, 'chapel')
  expect(goods()).toEqual(['Map'])
  await user.click(screen.getByRole('button', { name: 'more about Map' }))
  screen.getByText(onMap)
  // The old search would still hide the rope, whatever kind is picked.
  await user.clear(search)
  await user.click(screen.getByRole('button', { name: 'gear' }))
  expect(goods()).toEqual(['Rope'])

  await user.type(screen.getByLabelText('Search campaign handouts'), ' TARN ')
  screen.getByText('1 of 2 handouts')
  await user.click(screen.getByRole('button', { name: /^Read full handout/ }))
  expect(screen.getByRole('dialog', { name: letter.title }).textContent).toContain(letter.text)
})

test('who plays nobody here is told so', async () => {
  // No purse has this id, so the seat matches none.
  await open(['gone'])
  await screen.findByText('No character is assigned to this browser on this device.')
})
