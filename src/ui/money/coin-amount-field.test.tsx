/*
 * Drives `CoinAmountField` through a small form that holds 500 copper and allows 1 to 900. The
 * tests type as a person would and then compare what stands in the field, the browser's validation
 * message and the copper last handed to the form.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { CoinAmountField } from './coin-amount-field.tsx'

const user = userEvent.setup()
const set = vi.fn<(copper: number) => void>()
const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Fee' })

function Fee() {
  const [value, setValue] = useState(500)
  return (
    <CoinAmountField
      label="Fee"
      min={1}
      max={900}
      value={value}
      onChange={(copper) => (set(copper), setValue(copper))}
    />
  )
}

// An undefined amount marks a text that is refused: 1,000 reads as 1000 copper, above the 900
// allowed, so it must stand unchanged even after the field is left.
test.each([
  ['1 gp 5 sp', 150, ''],
  ['7', 7, ''],
  ['5 gq', undefined, 'Enter a valid amount, such as 1 gp 5 sp.'],
  ['1,000', undefined, 'Enter at most 9 gp.'],
  ['0 cp', undefined, 'Enter at least 1 cp.'],
])('“%s” is %s copper, and stays as it was typed', async (text, copper, fault) => {
  // The mock is shared by the tests in here, and calls from an earlier row would otherwise still
  // count.
  set.mockClear()
  render(<Fee />)
  expect(field().value).toBe('5 gp')
  await user.clear(field())
  await user.type(field(), text)
  if (copper !== undefined) expect(set).toHaveBeenLastCalledWith(copper)
  expect([field().value, field().validationMessage]).toEqual([text, fault])
  await user.tab()
  // What can't be read never turns into nought.
  if (copper === undefined) expect(field().value).toBe(text)
})

test('an emptied field that must have something shows the amount that still holds once it is left', async () => {
  set.mockClear()
  render(<Fee />)
  await user.clear(field())
  expect(field().value).toBe('')
  await user.tab()
  expect([field().value, set.mock.lastCall]).toEqual(['5 gp', undefined])
})
