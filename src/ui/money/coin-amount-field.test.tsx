import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { CoinAmountField } from './coin-amount-field.tsx'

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
