/*
 * Checks when a field with a `maxLength` tells that text was left out, and when that it is full.
 * The tests send real or simulated input through the listeners on the document and read the
 * messages from `toast`, whose state they share.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { tellCutText } from './tell-cut-text.ts'
import { toast } from './toasts.ts'

// Once for all tests: the listeners stay on the document, and outlive each rendered field.
beforeAll(tellCutText)
beforeEach(() => void toast.dismiss())

test.each([
  ['fits', 'old', '1234567890', false],
  ['is too long', 'old', '12345678901', true],
  ['finds too little room beside what stands there', '', '1234567890', true],
])('a pasted text that %s', async (_, selected, pasted, isTold) => {
  render(<textarea defaultValue="old" maxLength={10} />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  const user = userEvent.setup()
  await user.click(field)
  // With `old` selected the paste replaces it and has room for 10; with nothing selected the
  // cursor stands at 3 and only 7 are left.
  field.setSelectionRange(3 - selected.length, 3)
  await user.paste(pasted)
  expect(field.value).toHaveLength(10)
  expect(toast.getToasts().map(({ title }) => title)).toEqual(
    isTold ? ['The end of your text was left out: there is room for 10 characters.'] : [],
  )
})

test.each([
  ['as a text', () => new InputEvent('beforeinput', { inputType: 'insertText', data: 'a long way', bubbles: true })],
  ['as a word', () => new CompositionEvent('compositionend', { data: 'a long way', bubbles: true })],
])('a sentence that a phone hears and writes %s is told to be too long', (_, heard) => {
  render(<input defaultValue="It is a lo" maxLength={10} />)
  fireEvent(screen.getByRole('textbox'), heard())
  expect(toast.getToasts().map(({ title }) => title)).toEqual([
    'The end of your text was left out: there is room for 10 characters.',
  ])
})

test('a text that is full says so to whoever types on, also the next day', async () => {
  render(<textarea defaultValue="12345678" maxLength={10} />)
  const told = () => toast.getToasts().map(({ title }) => title)
  const user = userEvent.setup()
  await user.type(screen.getByRole('textbox'), '90')
  expect(told()).toEqual([])
  // One character is never more than `Math.max(room, 1)`, so a full field gets the other message.
  await user.keyboard('1')
  expect(told()).toEqual(['This text is full: there is room for 10 characters.'])
  toast.dismiss()
  // Deleting isn't an insertion, and it leaves room for the 0.
  await user.keyboard('{Backspace}0')
  expect(told()).toEqual([])
  await user.keyboard('{Enter}')
  expect(told()).toHaveLength(1)
})
