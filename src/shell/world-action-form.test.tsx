/*
 * Drives the form as a user would: typed keys go through a draft and a submit callback to the
 * stored campaign, and what comes back is read from the screen, the stock or the toasts. Storage
 * and toasts outlive a single test, so both are reset before each one. The cases cover one send
 * per filled-in draft, refusals that leave the draft as it was, and refusals that must still be
 * told after the form is gone.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ComponentProps } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { Refusal, refuse } from '#model/base/refusal.ts'
import { campaign } from '#model/testing/campaign.ts'
import { earlyToasts } from '#platform/toasts.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { draftSubjects } from './drafts/open-drafts.ts'
import { useDraft } from './drafts/use-draft.ts'
import { WorldActionForm } from './world-action-form.tsx'

beforeEach(async () => {
  // The last two tests compare the whole list of toasts, so one left over from an earlier test
  // would fail them.
  earlyToasts.write([])
  await emptyDevice()
  await changeCampaign(() => campaign())
})

type Submit = ComponentProps<typeof WorldActionForm>['submit']

/**
 * Mounts the form inside a router of its own and resolves to its field; awaited, as the route may
 * not be drawn at once.
 */
async function open(submit: (quantity: number) => ReturnType<Submit>, onDone?: () => void) {
  function Form() {
    const edit = useDraft({ form: 'restock', subject: 'restock', blank: () => ({ amount: '' }) })
    const { amount } = edit.draft
    return (
      <WorldActionForm
        label="Restock"
        edit={edit}
        submitDisabled={amount === ''}
        submit={() => submit(Number(amount))}
        onDone={onDone}
      >
        <input
          aria-label="Amount"
          value={amount}
          onChange={({ currentTarget }) => edit.change({ amount: currentTarget.value })}
        />
      </WorldActionForm>
    )
  }
  const routeTree = createRootRoute({ component: Form })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  return screen.findByLabelText('Amount')
}

const stock = async () => (await readCampaign()).stock.map(({ quantity }) => quantity)

test('sends once however often Enter is pressed, and nothing before it is ready', async () => {
  const done = vi.fn()
  const field = await open((quantity) => ({ kind: 'restock', shopId: 'shop', quantity }), done)
  await userEvent.type(field, '{Enter}')
  expect(await stock()).toEqual([3])
  // 3 + 2 = 5; had the second Enter been sent as well, the stock would be 7.
  await userEvent.type(field, '2{Enter}{Enter}')
  await screen.findByText('Recorded.')
  expect(await stock()).toEqual([5])
  // This also covers the first Enter: a restock by Number('') = 0 would leave the stock at 3, but
  // would call `done` a second time.
  expect(done).toHaveBeenCalledOnce()
})

test('tells a refusal in its own words and leaves the draft alone', async () => {
  const field = await open((quantity) =>
    quantity > 9 ? refuse('Nobody carries that much.') : { kind: 'restock', shopId: 'gone', quantity },
  )
  await userEvent.type(field, '10{Enter}')
  expect((await screen.findByRole('alert')).textContent).toBe('Nobody carries that much.')
  // Backspace turns 10 into 1, which passes the check in `submit`, so this refusal comes from
  // running the command.
  await userEvent.type(field, '{Backspace}{Enter}')
  await screen.findByText('Shop no longer exists.')
  // The draft is settled only after a success, so it is still open here.
  expect([field, draftSubjects()]).toMatchObject([{ value: '1' }, ['restock']])
})

test('tells a refusal at the window’s edge when the form leaves before anybody can have read it', async () => {
  const field = await open(() => refuse('Somebody else was faster.'))
  await userEvent.type(field, '1{Enter}')
  await screen.findByText('Somebody else was faster.')
  cleanup()
  // Read without waiting: the toast has to be there as soon as the form is unmounted.
  expect(earlyToasts.read()).toMatchObject([{ type: 'error', title: 'Somebody else was faster.' }])
})

test('tells a refusal at the window’s edge when the form has left meanwhile', async () => {
  // Held open so that the form is unmounted while its action is still under way.
  const answer = Promise.withResolvers<never>()
  const field = await open(() => answer.promise)
  await userEvent.type(field, '1{Enter}')
  cleanup()
  answer.reject(new Refusal('The days are being prepared.'))
  await expect.poll(() => earlyToasts.read()).toMatchObject([{ type: 'error', title: 'The days are being prepared.' }])
})
