import { createMemoryHistory, createRootRoute, createRouter } from '@tanstack/react-router'
import type { ToastT } from 'sonner'
import { expect, test } from 'vitest'
import { toast } from '#platform/toasts.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { tellNotice } from './staff-toasts.ts'

const anyRouter = () => createRouter({ routeTree: createRootRoute(), history: createMemoryHistory() })

test('a notice of the staff leaves with the member who signs out', async () => {
  await emptyDevice()
  keepVerifiedAccount('wim')
  tellNotice(anyRouter(), 5)
  expect(toast.getToasts()).toHaveLength(1)
  keepVerifiedAccount(null)
  expect(toast.getToasts()).toEqual([])
})

test('a notice of the staff is told until its reader closes it, and the next one again', async () => {
  await emptyDevice()
  const router = anyRouter()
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
