import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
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
  screen.getByRole('menuitem', { name: 'Rename' })
  await userEvent.keyboard('{Escape}')
  expect(screen.queryByRole('menuitem')).toBeNull()
})
