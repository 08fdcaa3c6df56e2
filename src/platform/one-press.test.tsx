/*
 * Presses buttons, links, boxes and list rows in quick or calm succession and checks which presses
 * get through. Some run their work through `onePress`; the others meet just the window listeners
 * that `one-press.ts` installs when it loads, which stop an unwanted click in the capture phase,
 * before React hears it. What those listeners remember lives in the module and carries over from
 * one test to the next. Time is real here, so the tests wait until an earlier press has grown old
 * enough not to affect the next.
 */
import { createEvent, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { hasGoneOnSince, hastyPause, onePress } from './one-press.ts'
import { unhurried } from './testing/unhurried.ts'

test('each calm press counts, a hasty second one doesn’t, and a button that takes none looks busy', async () => {
  let done = 0
  let finish = () => {}
  const work = () => new Promise<void>((end) => (finish = end)).then(() => void (done += 1))
  // The inner call runs while the click is still in hand, so two presses are recorded for one
  // button. The busy mark goes only once both are done.
  render(<button onClick={() => void onePress(() => onePress(work))}>Buy</button>)
  const button = screen.getByRole('button')
  const isBusy = () => button.getAttribute('aria-busy') === 'true'

  fireEvent.click(button)
  expect(isBusy()).toBe(false)
  await waitFor(() => expect(isBusy()).toBe(true))
  await unhurried()
  // Long after the first press, this one is still dropped, because the work of the same button
  // hasn't ended.
  fireEvent.click(button)
  expect(isBusy()).toBe(true)
  finish()
  await waitFor(() => expect(isBusy()).toBe(false))
  expect(done).toBe(1)

  // However long the answer took: it looks ready again, and is.
  fireEvent.click(button)
  // The work starts within the click, so `finish` already belongs to the new promise. The next
  // click falls within 500 ms and is dropped, and the `finish` after it finds that promise
  // settled: `done` goes from 1 to 2, not 3.
  finish()
  fireEvent.click(button)
  finish()
  await unhurried()
  expect(done).toBe(2)
  fireEvent.click(button)
  finish()
  await expect.poll(() => done).toBe(3)
})

test('Enter that is held presses once, and goes on from line to line in a text', () => {
  render(
    <>
      <button>Damage</button>
      <textarea />
    </>,
  )
  // `fireEvent` gives false once a listener has prevented the default, so each false is a repeat
  // that was swallowed.
  const counts = (role: string) =>
    [false, true, true].map((repeat) => fireEvent.keyDown(screen.getByRole(role), { key: 'Enter', repeat }))
  expect(counts('button')).toEqual([true, false, false])
  expect(counts('textbox')).toEqual([true, true, true])
})

test('what decides at once takes no second half of a press that was meant for what lay there before', async () => {
  const pressed: string[] = []
  const button = (name: string) => <button onClick={() => pressed.push(name)}>{name}</button>
  render(
    <>
      {button('Close')}
      <article data-first-tap>
        {button('Approve')}
        <p data-every-tap>{button('More')}</p>
      </article>
    </>,
  )
  // A detail of 0 would pass for a key press, which has no place and is never late.
  const tap = (name: string, clientX = 40) =>
    fireEvent.click(screen.getByRole('button', { name }), { detail: 1, clientX, clientY: 40 })
  await unhurried()
  // Approve is dropped for coming hastily at the same place. More lies in the same article, but
  // its nearest mark is `data-every-tap`, so both taps count.
  for (const name of ['Close', 'Approve', 'More', 'More', 'Close']) tap(name)
  // Just as hasty, but 160 pixels away, far beyond the 32 that a finger may stray.
  tap('Approve', 200)
  await unhurried()
  tap('Approve', 200)
  expect(pressed).toEqual(['Close', 'More', 'More', 'Close', 'Approve', 'Approve'])
})

test('whoever taps twice hasn’t gone on to something else', async () => {
  render(<button>Inventory</button>)
  const tap = (clientX: number) => {
    const button = screen.getByRole('button')
    fireEvent.pointerDown(button, { clientX, clientY: 40 })
    fireEvent.click(button, { detail: 1, clientX, clientY: 40 })
  }
  await unhurried()
  tap(40)
  const asked = performance.now()
  // Near and hasty, so it leaves the time of the last new action as it was, before `asked`. The
  // tap at 200 is as quick, but too far away to be a second half.
  tap(40)
  expect(hasGoneOnSince(asked)).toBe(false)
  tap(200)
  expect(hasGoneOnSince(asked)).toBe(true)
})

test('a button that means the contrary once it was pressed takes no second half, and one that counts takes each', async () => {
  function Display() {
    const [isShown, show] = useState(true)
    const [wolves, count] = useState(1)
    const [areOpen, open] = useState(false)
    const [isThere, take] = useState(true)
    return (
      <>
        <button onClick={() => show(!isShown)}>{isShown ? 'Blank display' : 'Show display'}</button>
        <button onClick={() => count(wolves + 1)}>Add {wolves} more</button>
        <button aria-expanded={areOpen} onClick={() => open(!areOpen)}>
          Wolves
        </button>
        <label>
          <input type="checkbox" checked={isThere} onChange={() => take(!isThere)} />
          Ana
        </label>
      </>
    )
  }
  render(<Display />)
  const [display, add, fold] = screen.getAllByRole('button')
  const press = (button = display) => button && fireEvent.click(button)
  const box = screen.getByRole('checkbox', { name: 'Ana' })
  await unhurried()
  // React has drawn the new words before the next press, which is dropped because they differ from
  // those first pressed. The first words are kept, so the third press is dropped as well.
  for (let presses = 0; presses < 3; presses += 1) press()
  expect(display?.textContent).toBe('Show display')
  await unhurried()
  press()
  expect(display?.textContent).toBe('Blank display')
  // Digits are left out when the words are compared, so "Add 1 more" and "Add 2 more" read alike
  // and all three presses count: 1 + 3 = 4.
  for (let presses = 0; presses < 3; presses += 1) press(add)
  expect(add?.textContent).toBe('Add 4 more')
  for (let presses = 0; presses < 2; presses += 1) press(fold)
  expect(fold?.getAttribute('aria-expanded')).toBe('true')
  // A click on the label makes the browser click the box inside it, so both parts end at the same
  // check. The box has already switched when the listener reads it, and preventing the click
  // switches it back.
  for (const part of [box, screen.getByText('Ana')]) {
    const before = box.matches(':checked')
    for (let presses = 0; presses < 3; presses += 1) press(part)
    expect(box.matches(':checked')).toBe(!before)
    await unhurried()
  }
})

test('what comes to lie under a thumb by itself, or as the answer to its press, has to lie there for a moment', async () => {
  const pressed: string[] = []
  const button = (name: string) => <button onClick={() => pressed.push(name)}>{name}</button>
  const { rerender } = render(button('Start'))
  const tap = (name: string) => {
    const [target, where] = [screen.getByRole('button', { name }), { clientX: 40, clientY: 40 }]
    // Until the next tap this goes on naming the old button, even after another has been drawn in
    // its place.
    document.elementFromPoint = () => target
    fireEvent.pointerDown(target, { ...where, pointerType: 'touch' })
    fireEvent.click(target, { ...where, detail: 1 })
  }
  await unhurried()
  tap('Start')
  // A neighbour that was there all along is pressed at once.
  const beside = document.createElement('button')
  beside.onclick = () => pressed.push('Beside')
  document.querySelector('body > div')?.append(beside)
  fireEvent.pointerDown(beside, { clientX: 60, clientY: 40, pointerType: 'touch' })
  fireEvent.click(beside, { clientX: 60, clientY: 40, detail: 1 })
  // `splice(1)` also takes out what it returns, so `pressed` is back to the first Start for the
  // next check.
  expect(pressed.splice(1)).toEqual(['Beside'])
  await unhurried()
  tap('Start')
  expect(pressed.splice(1)).toEqual(['Start'])
  rerender(<section>{button('Conclude')}</section>)
  await unhurried()
  // Only now does a look at the spot find Conclude there, so it counts as new. The second tap is
  // dropped too, since the first one started its 300 ms afresh.
  tap('Conclude')
  tap('Conclude')
  expect(pressed).toEqual(['Start'])
  await unhurried()
  tap('Conclude')
  expect(pressed.splice(1)).toEqual(['Conclude'])

  // A phone that is busy once it has drawn its answer keeps whoever has read that waiting.
  await unhurried()
  tap('Conclude')
  rerender(button('Next'))
  document.elementFromPoint = () => screen.queryByRole('button', { name: 'Next' })
  // Lets the look that the change has asked for run in its frame. The loop below then blocks every
  // timer for 500 ms, so only that look can show that Next has been there longer than 300 ms.
  await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))
  for (const start = performance.now(); performance.now() < start + hastyPause;);
  tap('Next')
  expect(pressed.splice(1)).toEqual(['Conclude', 'Next'])

  await unhurried()
  // A layer is noted as arriving by itself only when the last press is at least 1000 ms old.
  await unhurried()
  const offer = document.createElement('div')
  document.body.append(offer)
  render(button('View guide'), { container: offer })
  // Lets the observer note when the layer came, before the tap asks for it.
  await Promise.resolve()
  tap('View guide')
  expect(pressed).toEqual(['Start'])
  await unhurried()
  tap('View guide')
  expect(pressed).toEqual(['Start', 'View guide'])
})

test.each(['touch', 'mouse'])(
  'a double press on a link by %s presses nothing on the screen that it leads to',
  async (pointerType) => {
    const pressed: string[] = []
    const button = (name: string) => (
      <button key={name} onClick={() => pressed.push(name)}>
        {name}
      </button>
    )
    document.elementFromPoint = () => screen.queryByRole('button')
    const { rerender } = render(button('Visit'))
    const press = (detail: number) => {
      const where = { clientX: 40, clientY: 40 }
      fireEvent.pointerDown(screen.getByRole('button'), { ...where, pointerType })
      fireEvent.click(screen.getByRole('button'), { ...where, detail })
    }
    await unhurried()
    press(1)
    // Each run needs an address of its own, or the second one would see no change of page.
    window.history.pushState(null, '', `/shop/${pointerType}`)
    rerender(button('Buy'))
    // By touch, the pointer check drops it, as Buy has only just come under the finger. By mouse,
    // the click check does, for its detail of 2, the new address and the other control.
    press(2)
    expect(pressed).toEqual(['Visit'])
    await unhurried()
    press(1)
    expect(pressed).toEqual(['Visit', 'Buy'])
  },
)

test('a press that lands three times, and a little beside, counts once; whoever goes on tapping is heard again', async () => {
  let done = 0
  const counts: number[] = []
  render(<button onClick={() => void onePress(async () => void (done += 1))}>Buy</button>)
  const button = screen.getByRole('button')
  const began = performance.now()
  // Each dropped press extends the wait by 500 ms, but never past 1000 ms from the first: the
  // limits are 500, 800 and 1000, so 300, 600 and 900 are dropped and 1200 counts.
  for (const at of [0, 300, 600, 900, 1200]) {
    const press = createEvent.click(button, { detail: 1, clientX: 40 + at / 100, clientY: 40 })
    fireEvent(button, Object.defineProperty(press, 'timeStamp', { value: began + at }))
    await new Promise((answered) => setTimeout(answered))
    counts.push(done)
  }
  expect(counts).toEqual([1, 1, 1, 1, 2])
})

test('a row that has just slid under a thumb, since one above it came or went, isn’t the one that was meant', async () => {
  const pressed: string[] = []
  const list = (...names: string[]) => (
    <ul>
      {names.map((name) => (
        <li key={name}>
          <button onClick={() => pressed.push(name)}>{name}</button>
        </li>
      ))}
    </ul>
  )
  document.elementFromPoint = () => null
  const { rerender } = render(list('Rope', 'Boat', 'Lamp'))
  const tap = async (name: string) => {
    // The page hears of a change before the next press.
    await Promise.resolve()
    const button = screen.getByRole('button', { name })
    fireEvent.pointerDown(button, { pointerType: 'touch' })
    fireEvent.click(button, { detail: 1 })
  }
  await unhurried()
  // Boat takes the place of Rope, so Boat and all that follows it, Lamp too, are unknown there for
  // 300 ms.
  rerender(list('Boat', 'Lamp'))
  await tap('Lamp')
  await unhurried()
  // A row that comes in above another is itself new there, and pushes down those below it.
  rerender(list('Ring', 'Boat', 'Lamp'))
  await tap('Ring')
  expect(pressed).toEqual([])
  await tap('Boat')
  await unhurried()
  // React moves Ring to the end, which the observer hears as a removal above Boat and an addition
  // with nothing below it. The removal is what makes Lamp slide.
  rerender(list('Boat', 'Lamp', 'Ring'))
  await tap('Lamp')
  expect(pressed).toEqual([])
  await unhurried()
  // Cup comes last and pushes nothing away, so Boat counts at once.
  rerender(list('Boat', 'Lamp', 'Ring', 'Cup'))
  await tap('Boat')
  expect(pressed).toEqual(['Boat'])
})

test('a row that slides under a mouse isn’t the one that was meant, unless the hand had asked for it', async () => {
  const pressed: string[] = []
  const list = (...names: string[]) => (
    <ul>
      {names.map((name) => (
        <li key={name}>
          <button onClick={() => pressed.push(name)}>{name}</button>
        </li>
      ))}
    </ul>
  )
  const { rerender } = render(list('Rope', 'Boat', 'Lamp', 'Ring'))
  const press = async (name: string, clientY: number) => {
    await Promise.resolve()
    const button = screen.getByRole('button', { name })
    fireEvent.pointerDown(button, { pointerType: 'mouse', clientY })
    fireEvent.click(button, { detail: 1, clientY })
  }
  // Longer than the 1000 ms in which a change still passes for the answer to a press.
  const calm = () => new Promise((resolve) => setTimeout(resolve, 2 * hastyPause + 10))
  await calm()
  fireEvent.pointerOver(screen.getByRole('button', { name: 'Rope' }))
  // The row that left still contains the button the mouse pointed at, which marks the slide as one
  // under the mouse.
  rerender(list('Boat', 'Lamp', 'Ring'))
  await press('Boat', 0)
  expect(pressed).toEqual([])
  await calm()
  // This press is recent when Boat goes, so the change passes for its answer and Lamp can be
  // pressed without a wait.
  await press('Boat', 0)
  // What goes away by its own press makes room for the next one.
  rerender(list('Lamp', 'Ring'))
  await press('Lamp', 100)
  // Somebody comes to a list that has just changed.
  await calm()
  // The list doesn't contain the body, so the change isn't taken for one under the mouse, though
  // no press has asked for it.
  fireEvent.pointerOver(document.body)
  rerender(list('Ring'))
  await press('Ring', 200)
  expect(pressed).toEqual(['Boat', 'Lamp', 'Ring'])
})
