/*
 * Follows one picture through the import: reading, correcting by hand, closing, returning on a new
 * page and adding. The page is rendered anew between the steps, so what survives must come from
 * the kept draft and not from component state. A second picture then checks that a new reading
 * replaces the draft without the notice of earlier writing.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { StatblockImport } from './statblock-import.tsx'

// The reading always lacks hit points, so the creature is refused until somebody types them.
vi.mock('#platform/reading/ocr-reader.ts', () => ({
  readImageText: () => Promise.resolve({ text: 'Frost Goblin\nArmor Class 13', confidence: 94, lines: [] }),
}))

beforeEach(emptyDevice)

test('a statblock that was corrected by hand outlasts its dialog and its page, until the creature is added', async () => {
  const added: Combatant[] = []
  // Cleaning up first unmounts the former page, and with it the state of its components.
  const open = () => {
    cleanup()
    const component = () => <StatblockImport disabled={false} onImport={(creatures) => added.push(...creatures)} />
    const router = createRouter({ routeTree: createRootRoute({ component }), history: createMemoryHistory() })
    render(<RouterProvider router={router as never} />)
  }
  const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
  const read = async () =>
    userEvent.upload(
      await screen.findByLabelText('Import statblock picture'),
      new File(['picture'], 'goblin.png', { type: 'image/png' }),
    )
  open()
  await read()
  const text = await screen.findByLabelText('Extracted statblock')
  expect(screen.getByRole('alert').textContent).toMatch(/^Correct the creature name/)
  await userEvent.type(text, '\nHit Points 11\nChallenge 42')
  expect(screen.getByRole('alert').textContent).toBe('A challenge rating (CR) can be at most 30.')
  // Two backspaces take the 42 away, which leaves "Challenge 4", within the limit of 30. Escape
  // then closes the dialog without adding anything.
  await userEvent.type(text, '{Backspace}{Backspace}4')
  await userEvent.keyboard('{Escape}')
  expect(screen.queryByRole('dialog')).toBeNull()
  open()
  await press('Review statblock')
  await press('Add reviewed creature')
  expect(added).toMatchObject([{ name: 'Frost Goblin', ac: 13, maxHp: 11 }])
  expect(screen.queryByRole('button', { name: 'Review statblock' })).toBeNull()

  // Nobody wrote the next one earlier.
  await read()
  // The first reading is now a draft from an earlier page, the case in which the notice could
  // wrongly stay for the second reading.
  open()
  await screen.findByRole('button', { name: 'Review statblock' })
  await read()
  await screen.findByLabelText('Extracted statblock')
  expect(screen.queryByText(/^You wrote this earlier/)).toBeNull()
})
