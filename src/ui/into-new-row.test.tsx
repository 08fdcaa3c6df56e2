/*
 * Adds a row to a small form by keyboard and follows the focus into its name field. The form
 * counts its saves, which shows whether a second Enter in the new field gets through to it.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { inHaste } from '#platform/testing/unhurried.ts'
import { intoNewRow } from './into-new-row.ts'

function Attacks({ onSave }: { onSave: () => void }) {
  const [names, setNames] = useState(['Bow'])
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        onSave()
      }}
    >
      {names.map((name, index) => (
        <p key={name}>
          <input type="checkbox" />
          <input aria-label={`Attack ${index + 1}`} defaultValue={name} />
        </p>
      ))}
      <button type="button" onClick={intoNewRow(() => setNames([...names, 'New attack']))}>
        Add attack
      </button>
      <button type="submit">Save</button>
    </form>
  )
}

test('whoever adds a row writes over its name next, and a hasty second Enter saves nothing yet', async () => {
  const save = vi.fn<() => void>()
  render(<Attacks onSave={save} />)
  const button = screen.getByRole('button', { name: 'Add attack' })
  button.focus()
  // Looked up anew at each call, since the field exists only after the first Enter.
  const field = () => screen.getByLabelText<HTMLInputElement>('Attack 2')
  // One key after the other, as the page's own listeners tell haste.
  await inHaste(async () => {
    await userEvent.keyboard('{Enter}')
    // The focus moves in an animation frame. Without this wait, the second Enter would press the
    // button again.
    await waitFor(() => expect(document.activeElement).toBe(field()))
    await userEvent.keyboard('{Enter}')
  })
  expect(save).not.toHaveBeenCalled()
  // The field reads just `Axe` only if `New attack` was selected; otherwise the letters would join
  // it.
  await userEvent.keyboard('Axe')
  expect(field().value).toBe('Axe')
  // The form itself can still be saved: only the hasty key was refused.
  fireEvent.submit(field())
  expect(save).toHaveBeenCalledOnce()
})
