/*
 * Removes, hides or disables controls that hold the focus, and checks where it goes on. Each test
 * writes its own markup into the body, and ids such as `next` and `screen` mark where the focus
 * should land. `keepFocus` listens at the document and acts on a timer after a change, so most
 * tests poll for the result or wait past that timer. Two tests also run `useKeptFocus`, to see
 * that both get along.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { keepFocus } from './keep-focus.ts'
import { useKeptFocus } from './use-kept-focus.ts'

/**
 * The listeners stand on the document that all tests share, so they have to end after each one or
 * they would pile up.
 */
let end: () => void
beforeEach(() => {
  end = keepFocus()
})
afterEach(() => end())

/**
 * The body has no id, so an empty string means that nothing holds the focus.
 */
const focused = () => document.activeElement?.id
const press = (selector: string, then: (button: HTMLButtonElement) => void) => {
  const button = document.querySelector<HTMLButtonElement>(selector) ?? expect.unreachable()
  button.focus()
  // A click from code has a `detail` of 0, which `keepFocus` takes for a press by keyboard. It
  // passes over clicks with a higher count.
  button.click()
  then(button)
}

test.each([
  [
    '<p><button>Keep</button></p><section id="next"></section>',
    (button: Element) => button.parentElement?.remove(),
    'next',
  ],
  [
    '<div><button>Start</button><button>Save</button></div><p>Saved.</p><section><h2 id="next">Turns</h2></section>',
    (button: Element) => button.remove(),
    'next',
  ],
  [
    '<div><button>Open the room tab</button></div><div role="tabpanel" id="next"></div>',
    (button: Element) => {
      button.parentElement?.toggleAttribute('hidden')
      // `goOn` does nothing while another element than the body has the focus, so the hidden
      // button has to give it up.
      document.querySelector('button')?.blur()
    },
    'next',
  ],
  [
    '<ol><button>The ford</button></ol><article id="next" aria-label="The ford"></article>',
    (button: HTMLElement) => {
      // The observer doesn't watch `style`. It is the text appended below that wakes it, and then
      // the list is found to be out of sight.
      button.parentElement?.setAttribute('style', 'display: none')
      button.blur()
      document.querySelector('article')?.append('It was cold.')
    },
    'next',
  ],
  ['<button>Keep</button><button>Delete all</button>', (button: Element) => button.remove(), 'screen'],
])('whoever pressed what is gone goes on after it, but never at another button: %s', async (html, then, id) => {
  // In the last case a button follows the removed one. `resting` leaves out whatever can be
  // pressed, so the focus goes to `main` around them.
  document.body.innerHTML = `<main id="screen">${html}</main>`
  press('button', then)
  await expect.poll(focused).toBe(id)
})

test.each([
  ['a request, and decides nothing there by a late key', 'data-first-tap', ['k', 'ArrowDown']],
  ['anything else, and any key counts', '', ['a', 'k', 'ArrowDown']],
])('whoever stands in a row that goes away goes on at %s', async (_, next, expected) => {
  document.body.innerHTML = `<main><article><button>Approve</button></article><article id="next" aria-label="Candle" ${next}></article></main>`
  const heard: string[] = []
  document.querySelector('#next')?.addEventListener('keydown', (event) => heard.push((event as KeyboardEvent).key))
  const type = (key: string, ctrlKey = false) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true }))
  document.querySelector('button')?.focus()
  // Nothing was pressed, so this counts as somebody else's doing and starts the time in which
  // letters are held back.
  document.querySelector('article')?.remove()
  await expect.poll(focused).toBe('next')
  // These keys follow within that second. Only the plain `a` is stopped, and only at
  // `data-first-tap`: Ctrl exempts `k`, and the name `ArrowDown` is longer than one character.
  type('a')
  type('k', true)
  type('ArrowDown')
  expect(heard).toEqual(expected)
})

test('work that begins by itself meanwhile leaves whoever pressed something on their way', async () => {
  document.body.innerHTML = '<div><button>Continue</button></div>'
  press('button', (button) => button.remove())
  const { result, rerender } = renderHook(useKeptFocus, { initialProps: false })
  result.current()
  rerender(true)
  rerender(false)
  document.body.insertAdjacentHTML('beforeend', '<main id="screen"></main>')
  // All of the above runs before the 50 ms timer fires, so `screen` is already there at the first
  // look.
  await expect.poll(focused).toBe('screen')
})

test('a dialog whose work is done keeps the focus, also where its next page has other buttons', () => {
  document.body.innerHTML = '<main></main><div role="dialog" id="split"><button>Split</button></div>'
  const button = document.querySelector('button')
  const { result, rerender } = renderHook(useKeptFocus, { initialProps: false })
  button?.focus()
  result.current()
  rerender(true)
  button?.remove()
  rerender(false)
  // Asked at once, without polling: the hook must have moved the focus itself, as `keepFocus`
  // would only act 50 ms later.
  expect(focused()).toBe('split')
})

test('a field that gives the focus away by itself doesn’t get it back', async () => {
  document.body.innerHTML = '<main><input /></main>'
  const field = document.querySelector('input')
  field?.focus()
  field?.blur()
  // Any change wakes the observer. Without one `goOn` wouldn't run, and the test would prove
  // nothing.
  document.body.append(document.createElement('p'))
  await new Promise((done) => setTimeout(done, 100))
  // The field could still take the focus and nothing was pressed, so `goOn` leaves things as they
  // are.
  expect(document.activeElement).toBe(document.body)
})

test('a button that was off for a while has the focus again, and one in a dialog gives it to the one that opened that', async () => {
  document.body.innerHTML =
    '<main><button id="open">Delete</button></main><div role="dialog"><button>Sure</button></div>'
  press('#open', (button) => (button.disabled = true))
  press('[role=dialog] button', (button) => button.parentElement?.remove())
  await new Promise((done) => setTimeout(done, 100))
  // The dialog is gone with all that stood in it, so the button that opened it counts. That one is
  // still off, and is waited for.
  expect(focused()).toBe('')
  // The observer watches `disabled`, so the button gets the focus soon after this, without waiting
  // for `patience` to end.
  document.querySelector('#open')?.removeAttribute('disabled')
  await expect.poll(focused).toBe('open')
})

test('a button that stays off lets whoever pressed it go on where it stands', async () => {
  document.body.innerHTML =
    '<main><ul><li id="fund"><button>Split coins</button></li></ul></main><div role="dialog"><button>Split</button></div>'
  press('li button', (button) => (button.disabled = true))
  press('[role=dialog] button', (button) => button.parentElement?.remove())
  // Nothing changes any more, so only the timer of `patience` brings this about, and the poll has
  // to outlast its 2000 ms. The button itself can't be pressed, and the list item around it is the
  // nearest place to rest.
  await expect.poll(focused).toBe('fund')
})

test('whoever chose the last thing of a menu that goes with it goes on after its button', async () => {
  document.body.innerHTML = `<main><p><button aria-haspopup="menu">Add</button></p><section id="next"></section></main>
    <div role="menu"><div role="menuitem" tabindex="-1">All</div></div>`
  const [button, item] = ['button', '[role=menuitem]'].map(
    (selector) => document.querySelector<HTMLElement>(selector) ?? expect.unreachable(),
  )
  // The focus has to pass through the button first: its place is then kept behind that of the menu
  // item, and serves once the menu is gone.
  button?.focus()
  item?.focus()
  item?.click()
  item?.parentElement?.remove()
  button?.remove()
  await expect.poll(focused).toBe('next')
})

test('whoever answered a notice above the screen goes on in the screen', async () => {
  document.body.innerHTML =
    '<div><aside><button>End turn</button></aside><div><main id="screen"><button>Give</button></main></div></div>'
  press('aside button', (button) => button.parentElement?.remove())
  // What follows the notice is a plain `div`, where nobody can rest. `main` inside it is found
  // only by the last resort, the search of the whole document.
  await expect.poll(focused).toBe('screen')
})

test('whoever followed a link by keyboard goes on at the page that it leads to, as soon as that is there', async () => {
  document.body.innerHTML = '<main id="before"><a href="#top">Help</a></main>'
  const link = document.querySelector('a') ?? expect.unreachable()
  link.focus()
  // The address is noted at this press, so the one pushed next tells that another page is on its
  // way.
  link.click()
  window.history.pushState(null, '', '/help')
  link.blur()
  document.body.append(document.createElement('div'))
  await new Promise((done) => setTimeout(done, 100))
  // The address is new, but the link is still in the page: the old `main` must not get the focus.
  expect(focused()).toBe('')
  // This takes the link out of the page, which is the sign that the new one has come.
  document.body.innerHTML = '<header></header><main id="help"></main>'
  await expect.poll(focused).toBe('help')
})
