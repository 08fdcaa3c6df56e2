/*
 * Tests how requests are decided, from a single card up to the list and the two hooks behind it.
 * The card tests go through a small harness that keeps decisions in state, as a screen would, and
 * they press real keys and read names, roles and focus. The hook tests feed changing lists of
 * requests and compare what is told of each. Denial reasons go to localStorage, which is why it is
 * emptied between tests.
 */
import { act, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ComponentProps, useState } from 'react'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { refuse } from '#model/base/refusal.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { campaign } from '#model/testing/campaign.ts'
import { roomBehind } from '#rooms/testing/room-behind.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ReviewCardContext, type ReviewCardProps, type ReviewDecision } from './review-cards.ts'
import { ReviewDecisionCard } from './review-decision-card.tsx'
import { ReviewList } from './review-list.tsx'
import { useDenyReasons } from './use-deny-reasons.ts'
import { useReviewRows } from './use-review-rows.ts'

// Reasons remembered by one test would otherwise show up in the next, and one test expects the
// storage to be empty after a failed denial.
afterEach(() => localStorage.clear())

/**
 * The id is also the name, so a card can be found by it. Without a balanceAfter the card takes the
 * money as covered.
 */
const row = (id: string): ReviewRequest => ({
  key: id,
  kind: 'payment',
  type: 'payments',
  id,
  who: id,
  what: 'An inn',
  copper: 30,
  count: 1,
})

type CardProps = Partial<ComponentProps<typeof ReviewDecisionCard>>

/** A list as screens have it, with a card for each name. */
function Cards({ names, ...props }: CardProps & { names: readonly string[] }) {
  const savedReasons = useDenyReasons()
  // The props of a test are spread after these, so a `decided` or `row` that it passes wins over
  // the harness's own.
  const [decided, setDecided] = useState<Readonly<Record<string, ReviewDecision>>>({})
  return (
    <div data-review-queue>
      {names.map((name) => (
        <ReviewDecisionCard
          key={name}
          label="Payment"
          row={row(name)}
          decided={decided[name]}
          onDecided={(decision) => setDecided((last) => ({ ...last, [name]: decision }))}
          savedReasons={savedReasons}
          {...props}
        />
      ))}
    </div>
  )
}

/** By key: every click of this test has the same place, and quick ones there count as one. */
async function press(name: string): Promise<void> {
  act(() => screen.getByRole('button', { name }).focus())
  await userEvent.keyboard('{Enter}')
}

const card = (name: RegExp) => screen.getByRole('article', { name })
/**
 * It names no other end, so the decision ends as the pressed button meant it.
 */
const done = () => Promise.resolve({ status: 'committed' } as const)

test('cards that load one after the other appear together, so that none moves another from under a press', async () => {
  // Holds the function that lets each part finish loading, so that the test picks the order in
  // which they arrive.
  const arrived: (() => void)[] = []
  const lazyCard = (text: string) =>
    lazyPart(async () => {
      await new Promise<void>((arrive) => arrived.push(arrive))
      return () => <p>{text}</p>
    })
  const Inn = lazyCard('An inn')
  const Mule = lazyCard('A mule')
  const Card = ({ row: { kind } }: ReviewCardProps) => (kind === 'loan' ? <Mule /> : <Inn />)
  const rows = (['payment', 'loan'] as const).map((kind) => ({
    key: kind,
    item: { ...row(kind), kind },
    decided: undefined,
  }))
  const savedReasons = renderHook(useDenyReasons).result.current
  render(
    <ReviewCardContext value={Card}>
      <ReviewList table={campaign()} rows={rows} mark={() => {}} savedReasons={savedReasons} />
    </ReviewCardContext>,
  )
  // Both have to be loading before either is let in, or there would be no second one to release
  // first.
  await waitFor(() => expect(arrived).toHaveLength(2))
  // The second card arrives first. Both were among the list's first rows, so they share its outer
  // Suspense, and the mule stays hidden until the inn is there too.
  await act(async () => arrived[1]?.())
  expect(screen.queryByText('A mule')).toBeNull()
  await act(async () => arrived[0]?.())
  await screen.findByText('A mule')
  screen.getByText('An inn')
})

describe('a card', () => {
  test('takes one decision from a key that is held, and hands the focus on', async () => {
    const approve = vi.fn(done)
    render(<Cards names={['Ana', 'Ben', 'Cleo']} onApprove={approve} onDeny={done} />)
    act(() => card(/Ana/).focus())
    // Nine keydowns before the release make one decision; with the nine on Ben below, eighteen
    // keydowns come to two approvals.
    await userEvent.keyboard('{a>9/}')
    await waitFor(() => expect(document.activeElement).toBe(card(/Ben/)))
    await userEvent.keyboard('{a>9/}')
    await waitFor(() => expect(document.activeElement).toBe(card(/Cleo/)))
    expect(approve).toHaveBeenCalledTimes(2)
    // Going back, k finds only the decided Ana and Ben; going on, j finds nothing after Cleo. With
    // no card to go to, the focus stays.
    await userEvent.keyboard('kj')
    // What is decided is passed over.
    expect(document.activeElement).toBe(card(/Cleo/))
    // Cleo has the focus already, so this counts only a new one: the card is blurred and focused
    // again for its changed name to be read.
    const focused = vi.fn()
    card(/Cleo/).addEventListener('focus', focused)
    await userEvent.keyboard('a')
    await screen.findByRole('article', { name: /^Approved: .*Cleo/ })
    // The focus stays with the last one, whose name says the answer.
    await waitFor(() => expect(focused).toHaveBeenCalledOnce())
    // Three cards are decided, but only Ana's and Ben's lines are statuses. Cleo had no next card,
    // so its answer is told by the focus and would be heard twice.
    const said = screen.getAllByRole('status').map(({ textContent }) => textContent)
    expect(said.map((text) => text.includes('Cleo'))).toEqual([false, false])
  })

  test('keeps its reason and says why when a decision fails', async () => {
    // Refuses exactly "No coin", so the refusal also shows that the card trims " No coin " before
    // it passes it on.
    const deny = vi.fn((reason: string) => (reason === 'No coin' ? refuse('Already decided.') : done()))
    render(<Cards names={['Ana']} onDeny={deny} denyReason="required" />)
    act(() => card(/Ana/).focus())
    // With a reason to ask for, the first press only opens the question; nothing is sent yet.
    await userEvent.keyboard('d')
    const field = screen.getByRole('textbox', { name: 'Reason (optional)' })
    expect(document.activeElement).toBe(field)
    expect(screen.getByRole('button', { name: 'Deny' })).toHaveProperty('disabled', true)
    await userEvent.type(field, ' No coin ')
    await press('Deny')
    await screen.findByText('Already decided.')
    // The field keeps the text as typed, spaces included, and a reason is remembered only after
    // the denial is recorded.
    expect(field).toHaveProperty('value', ' No coin ')
    expect(localStorage.length).toBe(0)
    // Goes after the trailing space: " No coin " becomes " No coin s", which is trimmed to "No
    // coin s" and accepted.
    await userEvent.type(field, 's')
    await press('Deny')
    await screen.findByText('Denied')
    expect(deny).toHaveBeenLastCalledWith('No coin s')
    expect(JSON.parse(localStorage.getItem('coinreckon.review.deny-reasons.v2.') ?? '')).toEqual(['No coin s'])
  })

  // The card compares the later decision with the end it had tried for: "denied" in the first
  // case, "resolved" where endsAs says so.
  test.each([{}, { endsAs: 'resolved' }] as const)(
    'says why it was decided otherwise than it was here: %j',
    async (ends) => {
      const { rerender } = render(<Cards names={['Ana']} onDeny={() => refuse('Already decided.')} {...ends} />)
      await press('Deny')
      for (const [outcome, said] of [
        ['approved', 1],
        [ends.endsAs ?? 'denied', 0],
      ] as const) {
        // The same card gets its decision from outside. "Approved" contradicts the refused answer,
        // so the message stays to explain it; the end that was wanted anyway needs no explanation.
        rerender(<Cards names={['Ana']} decided={{ outcome }} />)
        expect(screen.queryAllByText('Already decided.')).toHaveLength(said)
      }
    },
  )

  test('takes back that the money lacks once there is enough', async () => {
    const card = (balanceAfter: number) => (
      <Cards names={['Ana']} row={{ ...row('Ana'), balanceAfter }} onApprove={() => refuse('Insufficient funds.')} />
    )
    // From -30 to -20 the money is still short and the message stays. At 0 it is covered, and the
    // card clears the message by itself.
    const { rerender } = render(card(-30))
    await press('Approve')
    await screen.findByText('Insufficient funds.')
    rerender(card(-20))
    screen.getByText('Insufficient funds.')
    rerender(card(0))
    expect(screen.queryByText('Insufficient funds.')).toBeNull()
  })

  test('tells what it was about once things no longer stand so', async () => {
    // An open request is told by its `what`, a decided one by its `about`, as flour that was
    // delivered is no longer held up.
    const mill = { ...row('Mill'), what: 'Delivery held up: flour', about: 'Delivery: flour' }
    render(<Cards names={['Mill']} row={mill} onApprove={done} />)
    screen.getByText(mill.what)
    await press('Approve')
    await screen.findByText(/Mill · Delivery: flour/)
    card(/^Approved: Payment: Mill, Delivery: flour$/)
  })

  test.each([
    ['a refusal that was told elsewhere', () => Promise.resolve(false), /^Not recorded\. Nothing changed; check/],
    ['a room that takes it later', () => Promise.resolve({ status: 'pending' } as const), /Approved · waiting to send/],
  ])('tells of %s', async (_, approve, text) => {
    // False stops the card before it reports a decision, so it stays open and points to the
    // message given elsewhere. A pending result is a decision, with a note that it has yet to be
    // sent.
    render(<Cards names={['Ana']} onApprove={approve} />)
    await press('Approve')
    await screen.findByText(text)
  })
})

test('seven reasons are one too many, and a known one comes first again', () => {
  const { result } = renderHook(useDenyReasons)
  // The seventh pushes out "1" and leaves 7, 6, 5, 4, 3, 2. The second "4" then moves to the front
  // instead of being added, so nothing else drops out.
  for (const reason of ['1', '2', '3', '4', '5', '6', '7', '4']) act(() => result.current.remember(reason))
  expect(result.current.list).toEqual(['4', '7', '6', '5', '3', '2'])
  act(() => result.current.forget('7'))
  // A newly mounted hook has to find the list in storage, without the forgotten "7".
  expect(renderHook(useDenyReasons).result.current.list).toEqual(['4', '6', '5', '3', '2'])
  // Another DM has the device.
  keepVerifiedAccount('ben')
  expect(renderHook(useDenyReasons).result.current.list).toEqual([])
  keepVerifiedAccount(null)
})

test('an answer that waited for the room gives way to what became of the request there', () => {
  const answer = roomBehind()
  const [ana, ben] = [row('Ana'), row('Ben')]
  // The callback says what became of a request that left the list without a standing answer here.
  const { result, rerender } = renderHook(({ items }) => useReviewRows(items, () => 'withdrawn'), {
    initialProps: { items: [ana, ben] },
  })
  const told = () => result.current.rows.map(({ decided }) => decided?.outcome)
  const waits = { outcome: 'approved', status: 'pending', commandId: 'waits' } as const
  for (const { key } of [ana, ben]) act(() => result.current.mark(key, waits))
  // Both requests leave the list while their answers still wait, and that alone must not turn them
  // into withdrawn ones.
  rerender({ items: [] })
  expect(told()).toEqual(['approved', 'approved'])
  act(() => answer(false))
  // After the room's answer, neither stays approved: Ana is in the list again and so is open,
  // while Ben is gone and takes the callback's outcome.
  rerender({ items: [ana] })
  expect(told()).toEqual([undefined, 'withdrawn'])
})

test('what was decided stays where it was', () => {
  const [ana, ben, cleo] = [row('Ana'), row('Ben'), row('Cleo')]
  const { result, rerender } = renderHook(({ items }) => useReviewRows(items, () => 'withdrawn'), {
    initialProps: { items: [ana, ben] },
  })
  const told = () => result.current.rows.map(({ key, decided }) => [key, decided?.outcome])
  act(() => result.current.mark('Ana', { outcome: 'approved' }))
  // Ana and Ben both leave, but keep their places above the new Cleo. Only Ben, who had no answer,
  // becomes withdrawn.
  rerender({ items: [cleo] })
  expect(told()).toEqual([
    ['Ana', 'approved'],
    ['Ben', 'withdrawn'],
    ['Cleo', undefined],
  ])
  // The incoming order is the reverse, yet the rows don't swap. Ben, taken for withdrawn, is open
  // again, whereas Ana's approval outlasts the return.
  rerender({ items: [ben, ana] })
  expect(told()).toEqual([
    ['Ana', 'approved'],
    ['Ben', undefined],
    ['Cleo', 'withdrawn'],
  ])
  // Unlike Ana's approval, a resolved answer holds only while the request is away: once Ben is
  // back in the list, he waits for a decision again.
  act(() => result.current.mark('Ben', { outcome: 'resolved' }))
  rerender({ items: [ana] })
  expect(told()[1]).toEqual(['Ben', 'resolved'])
  rerender({ items: [ana, ben] })
  expect(told()[1]).toEqual(['Ben', undefined])
})
