/*
 * Drives the real fields by typing and checks the details that they hand to their form. `open`
 * holds the value as a parent would and returns a getter for the latest one; `retype` replaces a
 * field's text and leaves it. The cases centre on half-typed values, which must not shape the
 * result.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test } from 'vitest'
import type { Holding } from '#model/records/items/holding.ts'
import type { ItemDetails } from '#model/rules/items/item-details.ts'
import { holding } from '#model/testing/campaign.ts'
import { ItemDetailsFields } from './item-details-fields.tsx'

/** The fields in a form that keeps what they give. */
function open(details: ItemDetails, held?: Holding) {
  // Written on each draw and read through a function, since a plain return value would stay at
  // what the form began with.
  let kept = details
  const Form = () => {
    const [value, setValue] = useState(details)
    kept = value
    return <ItemDetailsFields value={value} onChange={setValue} itemName="Wand" held={held} />
  }
  render(<Form />)
  return () => kept
}

/**
 * An empty text only clears the field. The tab at the end takes the focus away, so whatever
 * happens on leaving is tested too.
 */
const retype = async (label: string, text: string) => {
  const field = screen.getByLabelText(label, { exact: false })
  await userEvent.clear(field)
  if (text) await userEvent.type(field, text)
  await userEvent.tab()
}
const uses = (current: number, max: number) => ({ current, max, whenEmpty: 'keep' as const })

// Typing 12 passes through 1. A used 3 of 5 must end as 3 of 12, not as the 1 of 12 that clamping
// at the first digit would leave.
test.each([
  ['a full new one stays full', uses(5, 5), false, '12', uses(12, 12)],
  ['a used new one as it is', uses(3, 5), false, '12', uses(3, 12)],
  ['a new one takes no maximum of 0', uses(3, 5), false, '0', uses(3, 5)],
  ['what somebody has gains none', uses(5, 5), true, '12', uses(5, 12)],
  ['what somebody has loses what is too much', uses(4, 5), true, '3', uses(3, 3)],
  ['what somebody has stays while none is typed', uses(4, 5), true, '', uses(4, 5)],
])('with another maximum, %s', async (_, before, isHeld, typed, after) => {
  const kept = open({ uses: before }, isHeld ? holding({ uses: before }) : undefined)
  await retype('Maximum uses', typed)
  expect(kept()).toEqual({ uses: after })
})

// “By a bard” has nine characters, so nine backspaces empty the field and the general wording
// takes over.
test('a requirement that is rubbed out letter by letter leaves no letter behind', async () => {
  const kept = open({ requiresAttunement: 'By a bard' })
  await userEvent.type(screen.getByLabelText('Attunement requirement', { exact: false }), '{Backspace>9/}')
  expect(kept()).toEqual({ requiresAttunement: 'Requires attunement' })
})

test('an item that somebody is attuned to keeps its requirement', () => {
  open({ requiresAttunement: 'By a bard' }, holding({ requiresAttunement: 'By a bard', attuned: true }))
  expect(screen.getByText(/^By a bard\. Its character is attuned to it/)).toBeTruthy()
  expect(screen.queryByRole('switch', { name: 'Requires attunement' })).toBeNull()
})
