/*
 * Runs `focusMarked` on a few fields that stand right in the body, and compares the id of the
 * focused element with the one each row expects.
 */
import { expect, test } from 'vitest'
import { focusMarked } from './focus-marked.ts'

test.each([
  ['the marked field', '<input id="note"><input id="amount" data-autofocus>', 'amount'],
  ['one before it that has to be filled in', '<input id="who" required><input data-autofocus>', 'who'],
  [
    'one that is empty, while the marked one is off',
    '<input disabled data-autofocus><input id="name" required>',
    'name',
  ],
  ['the marked field, as that one is filled in', '<input value="Ana" required><input id="to" data-autofocus>', 'to'],
])('a dialog begins at %s', (_, fields, begun) => {
  document.body.innerHTML = fields
  // The body outlasts every row, so the listener goes after its one event.
  document.body.addEventListener('begin', focusMarked, { once: true })
  document.body.dispatchEvent(new Event('begin'))
  expect(document.activeElement?.id).toBe(begun)
})
