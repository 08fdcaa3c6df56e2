import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { CoinAmountField } from './coin-amount-field.tsx'
import { CoinNumberField } from './coin-number-field.tsx'

function Form() {
  const [value, setValue] = useState('')
  return <CoinAmountField label="Price" value={value} onChange={setValue} />
}

test('coins become copper, and an amount typed anew forgets them', async () => {
  const user = userEvent.setup()
  const { unmount } = render(<Form />)
  const copper = screen.getByRole<HTMLInputElement>('spinbutton', { name: 'Price' })
  await user.click(screen.getByRole('button', { name: 'Enter gold, silver or other coins' }))
  const coins = screen.getByRole<HTMLInputElement>('textbox', { name: 'Price with coin denominations' })
  await user.type(coins, '1 gp 5 sp')
  expect(copper.value).toBe('150')
  screen.getByText('150 cp · 1 gp, 5 sp. The copper amount above is used.')
  await user.type(coins, ' 3 pq')
  expect(copper.value).toBe('')
  screen.getByRole('alert')
  await user.type(copper, '7')
  expect(coins.value).toBe('')
  screen.getByText('= 7 cp')
  unmount()
})

test('a form that holds a number keeps it until another one is typed, or the emptied field is left', async () => {
  const user = userEvent.setup()
  const set = vi.fn<(copper: number) => void>()
  function Fee() {
    const [value, setValue] = useState(5)
    return <CoinNumberField label="Fee" value={value} set={(copper) => (set(copper), setValue(copper))} />
  }
  render(<Fee />)
  const field = screen.getByRole<HTMLInputElement>('spinbutton', { name: 'Fee' })
  await user.clear(field)
  expect([field.value, set.mock.calls]).toEqual(['', []])
  await user.tab()
  expect([field.value, set.mock.calls]).toEqual(['0', [[0]]])
  await user.click(screen.getByRole('button', { name: 'Enter gold, silver or other coins' }))
  await user.type(screen.getByRole('textbox', { name: 'Fee with coin denominations' }), '1 gp 5 sp')
  expect([field.value, set.mock.lastCall]).toEqual(['150', [150]])
})
