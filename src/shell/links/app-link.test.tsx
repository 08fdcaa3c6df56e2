/*
 * Renders a link and the folded section it points to on one in-memory screen, then opens and folds
 * it in turn.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { AppLink } from './app-link.tsx'

test('a link to a folded part of its own screen opens it each time, and leaves the way back alone', async () => {
  const address = '/features/npcs?from=%2Fparty&npc=mira'
  const component = () => (
    <>
      <AppLink href="/features/npcs?npc=mira#npc-messages">Ask</AppLink>
      <FoldSection title="Messages" anchorId="npc-messages">
        Nothing yet
      </FoldSection>
    </>
  )
  const history = createMemoryHistory({ initialEntries: [address] })
  // The root route has no child for this path, so the screen is drawn as its notFoundComponent.
  const routeTree = createRootRoute({ component, notFoundComponent: component })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />)
  const fold = await screen.findByRole('button', { name: 'Messages' })
  // The first click adds the hash; the next two find the address unchanged and rely on askAgain.
  for (let time = 0; time < 3; time += 1) {
    await userEvent.click(screen.getByRole('link', { name: 'Ask' }))
    expect(fold.getAttribute('aria-expanded')).toBe('true')
    // Folded again, or the next pass would prove nothing.
    await userEvent.click(fold)
  }
  // The href has no “from”: withReturnParam carries over the current one.
  expect(new URLSearchParams(history.location.search).get('from')).toBe('/party')
})
