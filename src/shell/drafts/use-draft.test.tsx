/*
 * Mounts forms that use `useDraft` and checks the draft they show, the text left in `localStorage`
 * and the warnings that hand a text back. Most tests open a form, type through `edit`, then change
 * the stored record, the seat, the campaign or the page's life around it. Opening a form again is
 * how a later page is played, so what it shows can only have come through storage. Saves on their
 * way are promises given to `noteSave`, which a test settles when it wants the answer. Storage and
 * seat outlive a form, so they are reset around the tests.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, render, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, getSnapshot, showNewest } from '#ledger/snapshot.ts'
import { campaign, shop } from '#model/testing/campaign.ts'
import { getDialog, settleDialog } from '#platform/dialogs.ts'
import { noteSave, noticing, settledSaves } from '#platform/saves.ts'
import { toast } from '#platform/toasts.ts'
import { keepAccountToken } from '#rooms/account-service/account-markers.ts'
import { endedToken } from '#rooms/account-service/account-request.ts'
import { handBack, handBackFromSeat, noteHalfWritten } from '#rooms/hand-back.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { draftKeeper, forgetDrafts } from '#storage/device/kept-drafts.ts'
import { defaultSeat, setSeat, startPlayerPreview } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { setActiveCampaignId } from '#storage/state/active-campaign.ts'
import { campaignsKey, mainCampaign } from '#storage/state/campaign-entries.ts'
import { stopPlayerPreview } from '#storage/state/preview.ts'
import { roomLink, setRoomLink } from '#storage/state/room-link.ts'
import { confirmOtherSeat } from './context-guard.ts'
import { draftSubjectsElsewhere } from './drafts-elsewhere.ts'
import { mayGo, openDrafts } from './open-drafts.ts'
import { handBackRemoved, RemovedDrafts } from './removed-drafts.ts'
import { type Draft, useDraft } from './use-draft.ts'

interface Inn {
  name: string
  notes?: string | undefined
}

beforeEach(() => localStorage.clear())
afterEach(() => {
  stopPlayerPreview()
  setSeat(defaultSeat)
})

/**
 * Set anew by each render. A function taken out of it earlier, such as `settle`, still belongs to
 * the draft of that render, which the tests of saves on their way rely on.
 */
let edit: Draft<Inn>
/**
 * Changes `stored` under a form that stays mounted, as when the record arrives from elsewhere, so
 * the draft has to be merged and isn't begun again.
 */
let showStored: (next: Inn | undefined) => void

/** A window with the form, as somebody opens it. */
async function open(stored?: Inn, form = 'inn', begun?: Inn, kept?: (inn: Inn) => Inn) {
  const Form = () => {
    const [record, setRecord] = useState(stored)
    showStored = (next) => act(() => setRecord(next))
    // The type of `kept` doesn't list undefined, unlike that of `begun`, so the option is left out
    // where there is none.
    edit = useDraft({ form, subject: 'inn', stored: record, blank: () => ({ name: '' }), begun, ...(kept && { kept }) })
    return null
  }
  await show(Form)
}

async function show(Form: () => null) {
  // The earlier form closes first, so its effects have cleaned up before the next one looks for
  // what was kept.
  cleanup()
  // `useDraftGuard` calls `useBlocker`, which needs a router around it, even where nobody
  // navigates.
  const router = createRouter({
    routeTree: createRootRoute({ component: Form }),
    history: createMemoryHistory(),
  })
  await act(async () => render(<RouterProvider router={router as never} />))
  // `keeper.find()` answers later than the first render. One turn of the timer inside `act` lets
  // what it found reach the draft before a test looks.
  await act(() => new Promise((done) => setTimeout(done)))
}

const type = (fields: Partial<Inn>) => act(() => edit.change(fields))
const shown = () => [edit.draft, edit.isDirty, edit.isClashing]

test('what isn’t edited follows the record; only where both changed the same, the user decides', async () => {
  await open({ name: 'The Lantern', notes: 'Quiet' })
  type({ name: 'The Lamp' })
  // Against the base, the name changed only here and the notes only there. The merge takes both,
  // and the new record becomes the base.
  showStored({ name: 'The Lantern', notes: 'Loud' })
  expect(shown()).toEqual([{ name: 'The Lamp', notes: 'Loud' }, true, false])
  // From the base The Lantern, the form went to The Lamp and the record to The Torch. The merge
  // gives nothing, so the base stays behind the record, and that difference is what `isClashing`
  // tells.
  showStored({ name: 'The Torch', notes: 'Loud' })
  expect(shown()).toEqual([{ name: 'The Lamp', notes: 'Loud' }, true, true])
  // Deciding makes The Torch the base and keeps The Lamp as the draft: still unsaved, but no
  // longer clashing.
  act(() => edit.decide('mine'))
  expect(shown()).toEqual([{ name: 'The Lamp', notes: 'Loud' }, true, false])
  // Somebody else wrote the very same.
  showStored({ name: 'The Lamp', notes: 'Loud' })
  // The record now equals the draft and becomes its base, so nothing is unsaved, though nobody
  // called `settle`.
  expect(shown()).toEqual([{ name: 'The Lamp', notes: 'Loud' }, false, false])
})

test('what a page was sending when it ended may have arrived; what was refused is only unsaved', async () => {
  await open()
  type({ name: 'The Lamp' })
  const answer = Promise.withResolvers<void>()
  void noteSave(answer.promise)
  // Copied while the answer is still open: this is what a page that ends in the middle of sending
  // leaves behind.
  const left = Object.entries<string>(localStorage)
  answer.resolve()
  await settledSaves()
  // With the save answered, the text still comes back, for nobody settled the draft, but it no
  // longer counts as sent.
  await open()
  expect([...shown(), edit.isBroughtBack, edit.wasSent]).toEqual([{ name: 'The Lamp' }, true, false, true, false])
  cleanup()
  // The copy goes in only after the form has closed, so nothing the closing or the answer did to
  // storage remains.
  localStorage.clear()
  for (const [key, text] of left) localStorage.setItem(key, text)
  await open()
  expect([...shown(), edit.isBroughtBack, edit.wasSent]).toEqual([{ name: 'The Lamp' }, true, false, true, true])
})

test('a name that comes back from its own save without the space at its end is no change of somebody else', async () => {
  await open({ name: 'Harbour' })
  type({ name: 'Port ' })
  showStored({ name: 'Port' })
  expect(edit.isClashing).toBe(false)
  // Without arguments, `settle` takes the draft itself for the saved record. The base becomes
  // "Port " and the stored "Port" is remembered in `savedOver`, so the difference in the space
  // counts neither as unsaved nor as a clash.
  act(() => edit.settle())
  expect(shown()).toEqual([{ name: 'Port ' }, false, false])
})

test('a save shows until the record has arrived, and what was typed meanwhile stays', async () => {
  await open({ name: 'The Lantern', notes: 'Quiet' })
  type({ name: 'The Lamp ' })
  // Taken before the notes are typed, as a save would hold it: its `sent` is the draft with the
  // name alone changed. Calling `edit.settle` later would count Loud as sent, too.
  const { settle } = edit
  type({ notes: 'Loud' })
  act(() => settle({ name: 'The Lamp', notes: 'Quiet' }))
  // The record still says The Lantern, which equals `savedOver`, so the form goes by its base
  // until the record changes. Otherwise the old name would look like somebody's change.
  expect(shown()).toEqual([{ name: 'The Lamp', notes: 'Loud' }, true, false])
  showStored({ name: 'The Lamp', notes: 'Quiet' })
  expect(shown()).toEqual([{ name: 'The Lamp', notes: 'Loud' }, true, false])
  // Another one puts the name back: that is news, though it was so before.
  showStored({ name: 'The Lantern', notes: 'Quiet' })
  // The arrival of The Lamp ended the waiting, so the old name counts as a change again, and the
  // name, not edited since, follows it.
  expect(edit.draft.name).toBe('The Lantern')
})

test('what showed as saved until the room refused it is unsaved again, also where somebody else was quicker', async () => {
  for (const theirs of ['The Lantern', 'The Lodge']) {
    localStorage.clear()
    await open({ name: 'The Lantern', notes: 'Quiet' })
    type({ name: 'The Lamp' })
    const answer = Promise.withResolvers<void>()
    void noteSave(answer.promise)
    type({ notes: 'Loud' })
    // The record shows the form's own change while a save is open, so `unsettled` holds on to the
    // base from before, with The Lantern.
    showStored({ name: 'The Lamp', notes: 'Quiet' })
    // Merged from that older base. The Lantern is no change there, so The Lamp is simply unsaved
    // again; The Lodge is one, so both changed the name and it clashes.
    showStored({ name: theirs, notes: 'Quiet' })
    answer.resolve()
    await settledSaves()
    expect(shown()).toEqual([{ name: 'The Lamp', notes: 'Loud' }, true, theirs === 'The Lodge'])
  }
})

/** As phones do it, without a question, once another app is in sight. */
function endPage() {
  // An own property hides the getter of the prototype, and deleting it below brings the getter
  // back.
  Object.defineProperty(document, 'hidden', { value: true, configurable: true })
  document.dispatchEvent(new Event('visibilitychange'))
  Reflect.deleteProperty(document, 'hidden')
  // Taken after the event and before the unmount: what is written as the page goes out of sight
  // counts, what closing the form does to storage doesn't, since a page that is ended runs no
  // cleanup.
  const left = Object.entries(localStorage)
  cleanup()
  localStorage.clear()
  for (const [key, text] of left) localStorage.setItem(key, text)
}

test('what was written stands in the form again when that is next opened, until it is saved or taken back', async () => {
  await open({ name: 'The Lantern', notes: 'Quiet' })
  // An emptied field has to come back empty. If undefined were dropped from what is kept, the
  // stored Quiet would stand there again.
  type({ name: 'The Lamp', notes: undefined })
  endPage()
  await open({ name: 'The Lantern', notes: 'Quiet' }, 'another inn')
  expect(edit.isBroughtBack).toBe(false)
  await open({ name: 'The Lantern', notes: 'Quiet' })
  expect([edit.draft, edit.isBroughtBack]).toEqual([{ name: 'The Lamp', notes: undefined }, true])
  // Nothing is lost by leaving.
  expect(openDrafts()).toEqual([])
  // The kept draft brings its own base, The Lantern, along. Against that, The Torch is somebody
  // else's change to the same field.
  await open({ name: 'The Torch', notes: 'Quiet' })
  expect(edit.isClashing).toBe(true)
  // The record has caught up with the kept draft. Nothing is unsaved, so the keeper forgets it,
  // and the last opening below finds nothing.
  await open({ name: 'The Lamp' })
  expect([edit.isDirty, edit.isBroughtBack]).toEqual([false, false])
  await open(undefined, 'new inn')
  type({ notes: 'Quiet' })
  endPage()
  await open(undefined, 'new inn')
  // A new record is kept with no earlier fields, so the base is the blank one and the draft lies
  // over it.
  expect([edit.base, edit.draft]).toEqual([{ name: '' }, { name: '', notes: 'Quiet' }])
  await open({ name: 'The Lantern', notes: 'Quiet' })
  expect(edit.isDirty).toBe(false)
})

test.each([
  ['that is opened again', true],
  ['that was there again before the answer', false],
])('a form %s comes back full only if what it sent was refused', async (_, isReopened) => {
  const send = async (end: (answer: PromiseWithResolvers<void>) => void) => {
    await open()
    // In the second round the refused text may stand in the form already.
    if (!edit.isDirty) type({ name: 'The Lamp' })
    // Belongs to the form that is about to close, as with a save that outlives its form.
    const { discard } = edit
    const answer = Promise.withResolvers<void>()
    const isDone = noteSave(answer.promise).then(discard, () => {})
    await open()
    // While the answer is open, the text isn't offered again, or it could be sent twice.
    expect(edit.draft.name).toBe('')
    end(answer)
    await isDone
    await act(settledSaves)
    // Either a new form looks once more, or the one that is open has to notice the refusal by
    // itself.
    await (isReopened ? open() : act(() => new Promise((done) => setTimeout(done, noticing))))
    return edit.draft.name
  }
  expect(await send(({ reject }) => reject(new Error('Refused.')))).toBe('The Lamp')
  expect(await send(({ resolve }) => resolve())).toBe('')
})

const lend = (purseId: string) => setSeat({ ...defaultSeat, role: 'player', purseIds: [purseId], handedOver: true })

test.each([
  ['a player who has the device now', () => lend('ana')],
  ['the DM in a player’s place', () => startPlayerPreview({ name: 'Ana', purseIds: ['ana'] })],
  [
    'the same DM in another campaign',
    () => {
      const others = [{ id: 'other', name: 'Other', db: 'velto-other' }]
      localStorage.setItem(campaignsKey, JSON.stringify([mainCampaign, ...others]))
      setActiveCampaignId('other')
    },
  ],
])('%s doesn’t find it', async (_, change) => {
  await open()
  type({ name: 'The Lamp' })
  endPage()
  change()
  await open()
  expect(edit.draft.name).toBe('')
  // Typed under the same form name by the other one. The last expectation would find The Torch if
  // the two shared a place.
  type({ name: 'The Torch' })
  endPage()
  stopPlayerPreview()
  // The hook after each test puts back the seat and the preview but not the campaign, so this has
  // to.
  setActiveCampaignId(mainCampaign.id)
  setSeat(defaultSeat)
  await open()
  expect(edit.draft.name).toBe('The Lamp')
})

test('what was written about a record that somebody else removed is handed back', async () => {
  await emptyDevice()
  await changeCampaign(() => campaign())
  onTestFinished(followCampaign())
  await expect.poll(() => getSnapshot().ready).toBe(true)
  const told = vi.spyOn(toast, 'warning')
  // One shop that stays, one that is removed, and a book, which the removal doesn't concern.
  for (const form of ['shop/shop', 'shop/gone', 'book/market']) {
    await changeCampaign((table) => ({ ...table, shops: [shop(), shop({ id: 'gone' })] }))
    // The form remembers the table from when it was mounted, and hands back only if the record was
    // in it. So the shop has to be in the snapshot before the form opens.
    await showNewest()
    await open({ name: 'The Lantern' }, form)
    type({ notes: 'Below the third plank' })
    await changeCampaign((table) => ({ ...table, shops: [shop()] }))
    // The removal has to be in the snapshot before the form closes, for the check runs on unmount.
    await showNewest()
    cleanup()
  }
  expect(told.mock.calls).toMatchObject([[expect.any(String), { description: 'Below the third plank' }]])
  expect(Object.keys(localStorage).filter((key) => key.includes('shop/'))).toEqual([
    expect.stringContaining('shop/shop/'),
  ])
})

test('an answer that somebody else has overtaken is handed back, and one that was sent isn’t', async () => {
  setActiveCampaignId(mainCampaign.id)
  const told = vi.spyOn(toast, 'warning')
  for (const isSent of [true, false]) {
    let decide = () => {}
    const Answer = () => {
      const [isOver, setOver] = useState(false)
      // Turns `isOver` on under the open form, as when the answer is decided elsewhere.
      decide = () => setOver(true)
      edit = useDraft({ form: 'answer/ask', subject: 'answer', blank: () => ({ name: '' }), isOver })
      return null
    }
    await show(Answer)
    type({ name: 'It was the queen’s' })
    const save = isSent && noteSave(new Promise((done) => setTimeout(done, 20)))
    act(decide)
    await save
    // Settled, the draft equals its base, so `handBackOver` finds nothing to hand back. In the
    // other round it still differs.
    if (isSent) act(() => edit.settle())
    await act(settledSaves)
    await act(settledSaves)
  }
  await expect.poll(() => told.mock.calls.length).toBe(1)
  expect(told.mock.calls).toMatchObject([[expect.stringContaining('(answer)'), { description: 'It was the queen’s' }]])
})

test('what was kept about a record that is removed before its form is opened again is handed back to its writer', async () => {
  await emptyDevice()
  const shops = [shop(), shop({ id: 'gone' })]
  await changeCampaign(() => campaign({ shops }))
  onTestFinished(followCampaign())
  await expect.poll(() => getSnapshot().ready).toBe(true)
  const told = vi.spyOn(toast, 'warning').mockReturnValue('message')
  for (const form of ['shop/shop', 'shop/gone', 'book/market']) {
    await open({ name: 'The Lantern' }, form)
    type({ notes: `Below the third plank of ${form}` })
    endPage()
  }
  await handBackRemoved()
  // No form is open by now, so none can hand the text back on unmount; that is left to
  // `handBackRemoved`.
  await changeCampaign((table) => ({ ...table, shops: [shop()] }))
  lend('ana')
  // Under the seat of another one, the text must neither show nor get lost: the DM still finds it
  // below.
  await handBackRemoved()
  expect(told).not.toHaveBeenCalled()
  setSeat(defaultSeat)
  await handBackRemoved()
  expect(told.mock.calls).toMatchObject([[expect.any(String), { description: 'Below the third plank of shop/gone' }]])
  const isKept = () => Object.keys(localStorage).some((key) => key.includes('shop/gone/'))
  // Until it was copied or closed, the page may end once more.
  expect(isKept()).toBe(true)
  // The mocked toast is never drawn, so the test closes it by hand. Only this takes the text off
  // the device.
  told.mock.calls[0]?.[1]?.onDismiss?.({ id: 'message' } as never)
  expect(isKept()).toBe(false)
})

test('a window behind another one leaves it to that one to hand back a text', async () => {
  await emptyDevice()
  await changeCampaign(() => campaign())
  onTestFinished(followCampaign())
  await expect.poll(() => getSnapshot().ready).toBe(true)
  const told = vi.spyOn(toast, 'warning').mockReturnValue('message')
  handBack('The room refused this.', 'Aye')
  endPage()
  // `handBack` has shown its own message already. From here on, only what comes out of storage
  // counts.
  told.mockClear()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  render(<RemovedDrafts />)
  // Not even a timer is set while the window is hidden.
  expect(vi.getTimerCount()).toBe(0)
  hidden.mockReturnValue(false)
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
  vi.runAllTimers()
  // `expect.poll` waits with timers of its own, so they have to be real again by then.
  vi.useRealTimers()
  await expect.poll(() => told.mock.calls.length).toBe(1)
})

test('what came back to its writer comes back to each page until it was taken', async () => {
  await emptyDevice()
  await changeCampaign(() => campaign())
  const told = vi.spyOn(toast, 'warning').mockReturnValue('message')
  handBack('The room refused this.', 'Aye')
  endPage()
  await handBackRemoved()
  // The first is from `handBack` itself, the second from the page after it. Only the second is
  // dismissed, and that is enough to end it.
  expect(told.mock.calls).toMatchObject(Array(2).fill(['The room refused this.', { description: 'Aye' }]))
  told.mock.calls[1]?.[1]?.onDismiss?.({ id: 'message' } as never)
  await handBackRemoved()
  expect(told).toHaveBeenCalledTimes(2)
})

test.each([
  // Neither has a space.
  ['We left at dawn.', ['Lamp\n\n三枚目の板の下']],
  // The same, as its open form tells it.
  ['Name: Lamp\nNotes: 三枚目の板の下', []],
])(
  'what a player wrote with a seat that is gone comes to each page until it was taken (%s)',
  async (writing, earlier) => {
    await emptyDevice()
    await changeCampaign(() => campaign())
    const told = vi.spyOn(toast, 'warning').mockReturnValue('message')
    const seat = { code: 'ABCD', seatId: 's' }
    setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
    setRoomLink({ ...seat, joined: true, mine: true, live: true, who: 'Ana', viewOnly: false, pending: 0 })
    await open()
    type({ name: 'Lamp', notes: '三枚目の板の下' })
    endPage()
    handBack('The room refused this.', 'Aye')
    // Stands for another form that is open and half written while the seat ends.
    const stop = noteHalfWritten({ subject: 'journal', text: writing })
    told.mockClear()
    handBackFromSeat(seat)
    stop()
    setRoomLink(undefined)
    setSeat(defaultSeat)
    const texts = () => told.mock.calls.map(([, options]) => options?.description).toSorted()
    // With the journal text, three messages are due: Aye, the kept inn and the journal. Where the
    // open form tells the same as the kept inn, that one is left out and two remain. Both sides
    // are sorted, as the order doesn't matter.
    const all = ['Aye', ...earlier, writing].toSorted()
    expect(texts()).toEqual(all)
    expect(Object.keys(localStorage).filter((key) => key.includes('ABCD'))).toEqual([])
    endPage()
    told.mockClear()
    await handBackRemoved()
    expect(texts()).toEqual(all)
    for (const [, options] of told.mock.calls) options?.onDismiss?.({ id: 'message' } as never)
    await handBackRemoved()
    expect(told).toHaveBeenCalledTimes(all.length)
  },
)

test('what a seat took along isn’t kept again by what closes after it, or was on its way', async () => {
  const keeper = draftKeeper('ABCD/s', 'message/party')
  const close = keeper.open()
  keeper.keep({}, { text: 'Shall we go?' })
  expect(keeper.wait?.()).toBe(true)
  // A save is open at the moment of forgetting. Neither its end nor the closing below may write
  // the text back.
  void noteSave(Promise.resolve())
  forgetDrafts('ABCD/s/')
  expect(keeper.wait?.()).toBe(false)
  close()
  await settledSaves()
  expect(Object.keys(localStorage)).toEqual([])
})

test('a device changes hands without a question about what is kept, and it waits for its writer', async () => {
  await open()
  type({ name: 'The Lamp' })
  expect(await confirmOtherSeat()).toBe(true)
  expect(getDialog()).toBeNull()
  cleanup()
  lend('ana')
  await open()
  expect(edit.draft.name).toBe('')
  setSeat(defaultSeat)
  await open()
  expect(edit.draft.name).toBe('The Lamp')
  // Too long to be kept.
  type({ notes: 'x'.repeat(300_000) })
  // Not awaited yet: it is answered only once the dialog is.
  const answer = confirmOtherSeat()
  await waitFor(() => expect(getDialog()?.options.body).toContain('inn'))
  settleDialog(getDialog()?.id ?? 0, false)
  expect(await answer).toBe(false)
})

test('a form that closes without a question keeps what was written; what the user agreed to lose is gone', async () => {
  await open()
  type({ name: 'The Torch' })
  // Only unmounted, without the page going out of sight: closing alone has to keep the text.
  cleanup()
  await open()
  expect(edit.draft.name).toBe('The Torch')
  type({ name: 'The Lamp' })
  const answer = mayGo(openDrafts())
  await waitFor(() => expect(getDialog()?.options.body).toContain('inn'))
  settleDialog(getDialog()?.id ?? 0, true)
  expect(await answer).toBe(true)
  // After the user agreed to lose it, neither hiding the page nor closing the form may keep it
  // again.
  endPage()
  await open()
  expect([edit.draft.name, localStorage.length]).toEqual(['', 0])
})

const signOutByItself = () => {
  keepAccountToken('old')
  endedToken.write('old')
}

test.each([
  ['between sessions', () => setRoomLink({ ...roomLink(), viewOnly: true })],
  ['in another’s turn', () => setRoomLink({ ...roomLink(), mine: false })],
  ['until they sign in again', signOutByItself],
])('what players write %s waits for them without a question', async (_, arrange) => {
  setSeat({ ...defaultSeat, role: 'player' })
  arrange()
  onTestFinished(() => {
    // The room link and the ended token aren't reset by the hook after each test.
    setRoomLink()
    endedToken.write(null)
  })
  await open()
  type({ name: 'The Torch' })
  expect([await mayGo(openDrafts(), 'screen'), getDialog()]).toEqual([true, null])
  await open()
  expect(edit.draft.name).toBe('The Torch')
})

test('a screen with several unsaved forms asks once before it goes', async () => {
  const forms: Draft<Inn>[] = []
  const Form = ({ index }: { index: number }) => {
    forms[index] = useDraft({ form: `inn/${index}`, subject: 'inn', blank: () => ({ name: '' }) })
    return null
  }
  const Forms = () => [0, 1, 2].map((index) => <Form key={index} index={index} />)
  const rootRoute = createRootRoute()
  const routeTree = rootRoute.addChildren([
    createRoute({ getParentRoute: () => rootRoute, path: '/', component: Forms }),
    createRoute({ getParentRoute: () => rootRoute, path: '/market' }),
  ])
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  await act(async () => render(<RouterProvider router={router as never} />))
  const leave = async (isYes: boolean) => {
    // Not awaited here, since the navigation waits for the answer to the dialog.
    const way = router.navigate({ to: '/market' })
    await waitFor(() => expect(getDialog()?.options.body).toContain('unsaved inn changes'))
    await act(async () => settleDialog(getDialog()?.id ?? 0, isYes))
    if (isYes) await act(() => way)
    // Each of the three forms has its own blocker, so a second question would show up here.
    expect(getDialog()).toBeNull()
  }
  act(() => forms.forEach((form) => form.change({ name: 'The Lamp' })))
  await leave(false)
  expect(router.state.location.pathname).toBe('/')
  await leave(true)
  expect(router.state.location.pathname).toBe('/market')
})

test('what belongs to its page alone goes with it, and the rest of the draft waits', async () => {
  const inn = { name: 'The Lantern', notes: 'Quiet' }
  // Replaces the notes by those of the record before the draft is kept. If only the notes changed,
  // the rest equals the base and nothing is kept at all.
  const openAnew = () => open(inn, 'inn', undefined, ({ name }) => ({ ...inn, name }))
  await openAnew()
  type({ notes: 'Loud' })
  endPage()
  await openAnew()
  expect(shown()).toEqual([inn, false, false])
  type({ name: 'The Lamp', notes: 'Loud' })
  endPage()
  await openAnew()
  expect(shown()).toEqual([{ ...inn, name: 'The Lamp' }, true, false])
})

test('a copy is unsaved from the beginning, and doesn’t mix with what was written before', async () => {
  await open()
  type({ name: 'The Lamp', notes: 'Loud' })
  endPage()
  await open(undefined, 'inn', { name: 'The Torch (copy)' })
  // With `begun`, the form never looks for what was kept, so The Lamp doesn't mix into the copy.
  expect([...shown(), edit.isBroughtBack]).toEqual([{ name: 'The Torch (copy)' }, true, false, false])
  act(() => edit.settle())
  // Settling the copy forgets what that form kept, yet the earlier text is still there for a form
  // without `begun`.
  await open()
  expect(edit.draft).toEqual({ name: 'The Lamp', notes: 'Loud' })
})

test('no form counts as unsaved in another window once it is saved', async () => {
  const held: string[] = []
  // Names are added and never taken out, so a lock is listed as held even after its callback has
  // ended.
  const request = async (name: string, _: object, hold: (lock: object) => unknown) => {
    held.push(name)
    await hold({})
  }
  const locks = { request, query: async () => ({ held: held.map((name) => ({ name })) }) }
  Object.defineProperty(navigator, 'locks', { value: locks, configurable: true })
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'locks'))
  await open()
  type({ name: 'The Lamp' })
  endPage()
  // Makes sure that locks were asked for at all; otherwise the empty list below would prove
  // nothing.
  expect(held.length).toBeGreaterThan(1)
  expect(await draftSubjectsElsewhere()).toEqual([])
})
