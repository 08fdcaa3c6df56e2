/*
 * Checks that the menu, once opened, survives stray focus and a doubled press, and still closes by
 * Escape. Both tests drive a rendered `ActionMenu` through its button; the second repeats this for
 * mouse, touch and keys.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { inHaste, unhurried } from '#platform/testing/unhurried.ts'
import { ActionMenu, MenuItem } from './action-menu.tsx'

test('a menu stays open when something else still takes the focus, such as the end of the press before it', async () => {
  render(
    <>
      <button type="button">Elsewhere</button>
      <ActionMenu label="More">
        <MenuItem label="Rename" onSelect={() => {}} />
      </ActionMenu>
    </>,
  )
  await userEvent.click(screen.getByRole('button', { name: 'More' }))
  await screen.findByRole('menuitem', { name: 'Rename' })
  act(() => screen.getByText('Elsewhere').focus())
  // This query throws when the item is gone, so it is itself the check that the menu stayed open.
  screen.getByRole('menuitem', { name: 'Rename' })
  await userEvent.keyboard('{Escape}')
  expect(screen.queryByRole('menuitem')).toBeNull()
})

test('a hasty second press leaves the menu open, and chooses nothing in it', async () => {
  const chosen: string[] = []
  render(
    <ActionMenu label="More">
      <MenuItem label="Use" onSelect={() => chosen.push('Use')} />
    </ActionMenu>,
  )
  const button = screen.getByRole('button', { name: 'More' })
  for (const pressTwice of [
    () => userEvent.dblClick(button),
    () => userEvent.pointer(Array.from({ length: 2 }, () => ({ keys: '[TouchA]', target: button }))),
    () => userEvent.keyboard('{Enter}{Enter}'),
    () => userEvent.keyboard('  '),
  ]) {
    await unhurried()
    // The keyboard ways send their keys to whatever has the focus, so the button must have it in
    // every round.
    button.focus()
    await inHaste(async () => {
      await pressTwice()
    })
    await screen.findByRole('menuitem', { name: 'Use' })
    // Each round has to begin with a closed menu, or its first press would close it.
    await userEvent.keyboard('{Escape}')
  }
  expect(chosen).toEqual([])
})
