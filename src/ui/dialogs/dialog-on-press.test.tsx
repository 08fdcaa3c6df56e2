/*
 * Checks `dialogOnPress` with two dialogs whose loading the test itself finishes. Each has an
 * opener that mounts it when pressed and removes it on `onClose`, so giving up a dialog shows in
 * the page.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ComponentType, useState } from 'react'
import { expect, test } from 'vitest'
import { dialogOnPress } from './dialog-on-press.tsx'

function late(name: string) {
  // Stays pending until `arrive` is called, so the button can be looked at while its dialog loads.
  const { promise, resolve } = Promise.withResolvers<ComponentType<{ onClose: () => void }>>()
  const Dialog = dialogOnPress(() => promise)
  const Opener = () => {
    const [isOpen, setOpen] = useState(false)
    return (
      <>
        <button onClick={() => setOpen(true)}>{name}</button>
        {isOpen && <Dialog onClose={() => setOpen(false)} />}
      </>
    )
  }
  return { Opener, arrive: () => resolve(() => <div role="dialog">{name}</div>) }
}

test('of the dialogs that still load, only the one that was pressed last opens', async () => {
  const [help, session] = [late('Help'), late('Session')]
  render(
    <>
      <help.Opener />
      <session.Opener />
    </>,
  )
  const user = userEvent.setup()
  const button = (name: string) => screen.getByRole('button', { name })
  const isBusy = (name: string) => button(name).getAttribute('aria-busy') === 'true'

  await user.click(button('Help'))
  await waitFor(() => expect(isBusy('Help')).toBe(true))
  await user.click(button('Session'))
  expect(isBusy('Help')).toBe(false)
  await waitFor(() => expect(isBusy('Session')).toBe(true))
  // Help arrives first, but was given up when Session was pressed, so it must not open.
  help.arrive()
  session.arrive()
  expect((await screen.findByRole('dialog')).textContent).toBe('Session')
  expect(isBusy('Session')).toBe(false)

  // What was given up opens when it is pressed again.
  await user.click(button('Help'))
  // Session was never closed, so Help makes it two.
  await waitFor(() => expect(screen.getAllByRole('dialog')).toHaveLength(2))
})
