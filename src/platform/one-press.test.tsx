import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { onePress } from './one-press.ts'

test('a button whose work takes long looks busy for as long as it takes no other press', async () => {
  let done = 0
  let finish = () => {}
  const work = () => new Promise<void>((end) => (finish = end)).then(() => void (done += 1))
  render(<button onClick={() => void onePress(work)}>Buy</button>)
  const button = screen.getByRole('button')
  const isBusy = () => button.getAttribute('aria-busy') === 'true'

  fireEvent.click(button)
  expect(isBusy()).toBe(false)
  await waitFor(() => expect(isBusy()).toBe(true))
  finish()
  await expect.poll(() => done).toBe(1)
  fireEvent.click(button)
  expect(isBusy()).toBe(true)
  await waitFor(() => expect(isBusy()).toBe(false))

  // It looks ready again, and is.
  fireEvent.click(button)
  finish()
  await expect.poll(() => done).toBe(2)
})
