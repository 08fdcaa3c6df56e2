import { createMemoryHistory, createRootRoute, createRouter } from '@tanstack/react-router'
import type { ToastT } from 'sonner'
import { expect, test } from 'vitest'
import { toast } from '#platform/toasts.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { tellNotice } from './staff-toasts.ts'

test('a notice of the staff is told until its reader closes it, and the next one again', async () => {
  await emptyDevice()
  const router = createRouter({ routeTree: createRootRoute(), history: createMemoryHistory() })
  const isTold = (noticeAt: number, closedBy?: Partial<ToastT>) => {
    tellNotice(router, noticeAt)
    const [message] = toast.getToasts()
    if (closedBy) message?.onDismiss?.({ ...closedBy, id: 'staff-notice' })
    toast.dismiss()
    return message !== undefined
  }
  const reader = {}
  const handingOver = { delete: true }
  expect([isTold(5), isTold(5, handingOver), isTold(5, reader), isTold(5), isTold(6)]).toEqual([
    true,
    true,
    true,
    false,
    true,
  ])
})
