/*
 * Opens the help page in a small router with a history in memory and checks what a reader sees.
 * The helper open renders an address and waits for the guide; guide, opened and result then read
 * the heading, the unfolded topics and the status line from the document. The first test goes
 * through addresses that name a guide, an anchor, both or neither. The second follows one search
 * through a change of guide, a query without matches and a click on a group.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { HelpPage } from './help-page.tsx'

async function open(path: string) {
  // Requests are answered with an empty 404, so that nothing rendered here reaches the network.
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  // Spying again on the same method gives back the existing spy, so calls from an earlier case
  // have to be cleared before this one counts its own.
  const scrolled = vi.spyOn(Element.prototype, 'scrollIntoView').mockClear()
  const root = createRootRoute()
  const page = createRoute({ getParentRoute: () => root, path: '/help', component: HelpPage })
  // The history starts at the second of two entries. A replaced address leaves its length at 2,
  // while a pushed one would make it 3.
  const history = createMemoryHistory({ initialEntries: ['/help', path], initialIndex: 1 })
  render(<RouterProvider router={createRouter({ routeTree: root.addChildren([page]), history }) as never} />)
  // The guide is loaded lazily, so the search field appears some time after the first render.
  // Reading the page before that would find no guide.
  await screen.findByRole('searchbox')
  return { history, scrolled }
}

const guide = () => screen.getByRole('heading', { level: 2, name: /guide$/ }).textContent
/**
 * Gives the ids in the order of the document. An empty list means that all topics are folded.
 */
const opened = () => [...document.querySelectorAll('details[open]')].map(({ id }) => id)
/**
 * Looks for the status line inside the help view that holds the search field, so that a status
 * elsewhere on the page isn't taken for it.
 */
const result = () => screen.getByRole('searchbox').closest('.help-view')?.querySelector('[role=status]')?.textContent
/**
 * What the status line says while no search is on. The second test expects it again once a search
 * has ended.
 */
const hint = 'Choose a topic, or search. Menu links open the current campaign; your permissions still apply.'

// The columns are the address, the guide, the open topics and the last element scrolled to. A
// guide named in the address wins over the anchor: with guide=dm, shops isn't found, so nothing
// opens or scrolls. Without a valid name, an anchor that one guide alone has decides, and
// otherwise the DM's guide is shown. The anchor money is a group, so it is scrolled to but opens
// no topic.
test.each([
  ['/help', 'Dungeon Master guide', [], undefined],
  ['/help?guide=Player', 'Dungeon Master guide', [], undefined],
  ['/help#shops', 'Player guide', ['shops'], 'shops'],
  ['/help#currency', 'Dungeon Master guide', ['currency'], 'currency'],
  ['/help?guide=player#currency', 'Player guide', ['currency'], 'currency'],
  ['/help?guide=dm#shops', 'Dungeon Master guide', [], undefined],
  ['/help#money', 'Dungeon Master guide', [], 'money'],
])('%s shows the right guide, open at its topic', async (path, title, topics, anchor) => {
  const { scrolled } = await open(path)
  expect([guide(), opened(), result()]).toEqual([title, topics, hint])
  // The contexts of a spy are the values of "this" in its calls, here the elements that were
  // scrolled into view.
  const seen = (scrolled.mock.contexts as Element[]).map(({ id }) => id)
  // The last call is what counts, as it decides where the reader ends up. Without any call this is
  // undefined, as the table expects for addresses that lead to no place.
  expect(seen.at(-1)).toBe(anchor)
})

test('a search goes on in the other guide, whose address replaces this one', async () => {
  const { history } = await open('/help?guide=dm#economy')
  const user = userEvent.setup()
  const field = screen.getByRole('searchbox', { name: 'Find a rule, menu or task' })
  // Capitals and surrounding spaces show that the field treats a query as the search function
  // does.
  await user.type(field, ' LOAN ')
  // During a search the topics found are unfolded, so their number has to agree with the one in
  // the status line.
  const found = opened()
  expect([found.includes('loans'), result()]).toEqual([true, `${found.length} matching topics`])
  await user.click(screen.getByRole('button', { name: 'Players' }))
  // The new address names the other guide and loses the anchor economy, which the players' guide
  // doesn't have. The length of 2 proves that the entry was replaced, so going back leaves the
  // guide instead of returning to the DM's.
  expect([guide(), history.location.href, history.length]).toEqual(['Player guide', '/help?guide=player', 2])
  // Nothing was typed again: the query has to survive the change of guide.
  expect(opened().length).toBeGreaterThan(0)

  await user.clear(field)
  await user.type(field, 'zzz')
  // getByText throws when the text is missing, so this line is a check without an expect.
  screen.getByText('No matching topics. Try “loan”, “room”, “sheet” or “backup”.')
  // The search is limited to the list of topics, as a button with a group's name could also stand
  // elsewhere on the page.
  const groups = within(screen.getByRole('navigation', { name: 'Help topics' }))
  await user.click(groups.getByRole('button', { name: 'Money & trade' }))
  // Choosing a group ends the search: the hint is back, and the group's topics are shown folded.
  expect([opened(), result()]).toEqual([[], hint])
})
