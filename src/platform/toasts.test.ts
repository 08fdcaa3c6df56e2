/*
 * Checks what stays within reach after a message has gone: undo once the receipt was opened, and
 * the messages that outlast a change of campaign.
 */
import { expect, test, vi } from 'vitest'
import { closeReceipt, getReceipt } from './receipts.ts'
import { dismissToastsToPress, toast, toastWithActions } from './toasts.ts'

test('whoever has looked at the receipt can still undo', () => {
  const undo = vi.fn()
  const shown = vi.spyOn(toast, 'success').mockReturnValue(1)
  const latest = () => shown.mock.lastCall?.[1] as unknown as Record<'action' | 'cancel', { onClick: () => void }>
  toastWithActions('Purchase recorded.', { receipt: { title: 'Purchase receipt' }, undo })
  // Opening the receipt shows a second message with undo alone, so `latest()` now finds Undo as
  // its `action`.
  latest().cancel.onClick()
  expect(getReceipt()?.title).toBe('Purchase receipt')
  latest().action.onClick()
  expect([shown.mock.calls.length, undo.mock.calls.length]).toEqual([2, 1])
  closeReceipt()
  shown.mockRestore()
})

test('another campaign takes away the ways back, not texts to copy nor the news that it is open', () => {
  // Goes because it has an action and a limited duration; the second is kept by `Infinity`, the
  // third by having no action.
  toastWithActions('Purchase recorded.', { undo: () => {} })
  toast.warning('This can’t be sent.', { duration: Infinity, action: { label: 'Copy', onClick: () => {} } })
  toast.success('New campaign opened.')
  dismissToastsToPress()
  expect(toast.getToasts().map(({ title }) => title)).toEqual(['This can’t be sent.', 'New campaign opened.'])
  toast.dismiss()
})
