/*
 * Follows questions from asking to answer, with the test playing the host: it reads the open
 * request with `getDialog` and answers by id through `settleDialog`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { askConfirm, askPrompt, confirmDiscard, getDialog, registerDialogHost, settleDialog } from './dialogs.ts'

// The open question outlives a test, and would have the next one answered with null at once.
afterEach(() => settleDialog(getDialog()?.id ?? 0, null))

test('one question at a time, answered once', async () => {
  const leave = registerDialogHost()
  const first = askConfirm({ title: 'Delete Ana?' })
  expect(await askConfirm({ title: 'And Ben?' })).toBe(false)
  const id = getDialog()?.id ?? 0
  // An id that isn't the open one changes nothing.
  settleDialog(id - 1, true)
  expect(getDialog()?.options.title).toBe('Delete Ana?')
  settleDialog(id, true)
  settleDialog(id, false)
  expect(await first).toBe(true)
  const text = askPrompt({ title: 'Name', label: 'Name' })
  settleDialog(getDialog()?.id ?? 0, null)
  expect(await text).toBeNull()
  leave()
})

test('a question waits for a host that comes late; without one the browser asks', async () => {
  vi.useFakeTimers()
  const prompt = vi.fn(() => 'Ana')
  vi.stubGlobal('prompt', prompt)
  const first = askConfirm({ title: 'Delete Ana?' })
  // The three-second timer is already set by now. When it fires it finds a host and leaves the
  // question open; after `leave()` the next one goes to `prompt`.
  const leave = registerDialogHost()
  vi.runAllTimers()
  settleDialog(getDialog()?.id ?? 0, true)
  expect(await first).toBe(true)
  leave()
  const name = askPrompt({ title: 'Name', body: 'Of the new account.', label: 'Name' })
  vi.runAllTimers()
  expect(await name).toBe('Ana')
  expect(prompt).toHaveBeenCalledWith('Name\n\nOf the new account.', '')
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('what would be lost is named once', async () => {
  const leave = registerDialogHost()
  void confirmDiscard(['notes', 'map', 'notes'])
  expect(getDialog()?.options.body).toBe('Discard unsaved notes and map changes and leave this view?')
  leave()
})
