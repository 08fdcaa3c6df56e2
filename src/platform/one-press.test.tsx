import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { onePress } from './one-press.ts'
import { unhurried } from './testing/unhurried.ts'

test('each calm press counts, a hasty second one doesn’t, and a button that takes none looks busy', async () => {
  let done = 0
  let finish = () => {}
  const work = () => new Promise<void>((end) => (finish = end)).then(() => void (done += 1))
  render(<button onClick={() => void onePress(() => onePress(work))}>Buy</button>)
  const button = screen.getByRole('button')
  const isBusy = () => button.getAttribute('aria-busy') === 'true'

  fireEvent.click(button)
  expect(isBusy()).toBe(false)
  await waitFor(() => expect(isBusy()).toBe(true))
  await unhurried()
  fireEvent.click(button)
  expect(isBusy()).toBe(true)
  finish()
  await waitFor(() => expect(isBusy()).toBe(false))
  expect(done).toBe(1)

  // However long the answer took: it looks ready again, and is.
  fireEvent.click(button)
  finish()
  fireEvent.click(button)
  finish()
  await unhurried()
  expect(done).toBe(2)
  fireEvent.click(button)
  finish()
  await expect.poll(() => done).toBe(3)
})
