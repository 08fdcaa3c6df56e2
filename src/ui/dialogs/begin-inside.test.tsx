/*
 * Sends a made-up `begin` event to a bare dialog and reads where `beginInside` left the focus.
 * Keys sent afterwards reach the listeners that it put on the dialog. Each call of `begin`
 * replaces the whole body, and so stands for a newly opened dialog.
 */
import { fireEvent } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { unhurried } from '#platform/testing/unhurried.ts'
import { beginInside } from './begin-inside.ts'

const close = '<button id="close"></button>'

function begin(inside: string): string | undefined {
  // `tabindex` lets the dialog itself take the focus; without it, `dialog.focus()` would do
  // nothing, and the id read below would not be its own.
  document.body.innerHTML = `<div id="dialog" tabindex="-1">${close}${inside}</div>`
  const dialog = document.getElementById('dialog')
  dialog?.addEventListener('begin', beginInside)
  dialog?.dispatchEvent(new Event('begin'))
  return document.activeElement?.id
}

// In the row with only a note, the first field holds "Ana" and the second is neither first nor
// required: nothing waits, so the dialog gets the focus.
test.each([
  ['the marked field', '<input id="note"><input id="amount" data-autofocus>', 'amount'],
  ['one before it that has to be filled in', '<input id="who" required><input data-autofocus>', 'who'],
  [
    'one that is empty, while the marked one is off',
    '<input disabled data-autofocus><input id="name" required>',
    'name',
  ],
  ['the marked field, as that one is filled in', '<input value="Ana" required><input id="to" data-autofocus>', 'to'],
  ['what has to be filled in', '<input value="Ana"><input><textarea id="why" required></textarea>', 'why'],
  ['the search before all else', '<input id="search" type="search"><button></button>', 'search'],
  ['itself, where only a note could be added', '<input value="Ana"><input id="note">', 'dialog'],
  ['itself, where there is only something to press', '<button></button>', 'dialog'],
])('a dialog begins at %s', (_, inside, begun) => {
  expect(begin(inside)).toBe(begun)
})

test('a phone opens its keyboard only for a field that a dialog is about', () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  expect([begin('<input required>'), begin('<input id="amount" data-autofocus>')]).toEqual(['dialog', 'amount'])
})

test('from a dialog itself, Shift+Tab leads back to its end, also after a step that began at a field', () => {
  begin('<input required>')
  const dialog = document.getElementById('dialog')
  // The focus began at the required field, and the way back is taken only when the key's target is
  // the dialog itself.
  dialog?.focus()
  dialog?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', shiftKey: true }))
  // From its first control, the dialog's own focus trap leads to the last.
  expect(document.activeElement?.id).toBe('close')
})

test('the second half of the Enter that opened a dialog answers nothing in it, and the next key does', async () => {
  await unhurried()
  begin('<input id="days" value="0" data-autofocus>')
  // Gives false when a listener prevented the key's default, so true means that the key counted.
  const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document, { key })
  const openAgain = () => {
    press('Enter')
    begin('<input id="days" value="0" data-autofocus>')
  }
  expect(press('Enter')).toBe(true)
  openAgain()
  expect(press('Enter')).toBe(false)
  await unhurried()
  expect(press('Enter')).toBe(true)
  openAgain()
  // Another key in between ends the refusal, so the Enter after it counts without a wait.
  press('7')
  expect(press('Enter')).toBe(true)
})
