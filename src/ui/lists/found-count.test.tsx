/*
 * Checks that FoundCount's live region turns polite only for input in a field that seeks, and
 * falls back to off.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { FoundCount } from './found-count.tsx'

test('what is found is said to whoever seeks, and not when the list changes by itself', async () => {
  render(
    <>
      <input type="search" aria-label="Find" />
      <input aria-label="Amount" />
      <FoundCount>2 shops</FoundCount>
    </>,
  )
  const isSaid = () => screen.getByRole('status').getAttribute('aria-live') === 'polite'
  // Amount goes first: after typing in Find, the region would still be polite for two seconds.
  await userEvent.type(screen.getByLabelText('Amount'), '5')
  expect(isSaid()).toBe(false)
  await userEvent.type(screen.getByLabelText('Find'), 'a')
  expect(isSaid()).toBe(true)
  await expect.poll(isSaid).toBe(false)
})
