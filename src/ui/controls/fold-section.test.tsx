/*
 * Sends a form whose empty required field is folded away, and expects the section to open again.
 */
import { createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { FoldSection } from './fold-section.tsx'

test('a field that isn’t right opens the section that it was folded away in', async () => {
  const component = () => (
    <form>
      <FoldSection title="Prices" defaultOpen>
        <input aria-label="Markup" required />
      </FoldSection>
      <button type="submit">Save</button>
    </form>
  )
  // The same component serves as the not-found page, so the form renders whichever path the router
  // starts from.
  const routeTree = createRootRoute({ component, notFoundComponent: component })
  render(<RouterProvider router={createRouter({ routeTree }) as never} />)
  const fold = await screen.findByRole('button', { name: 'Prices', expanded: true })
  await userEvent.click(fold)
  // Role queries skip hidden elements, so null here doesn't mean that the input was unmounted.
  expect(screen.queryByRole('textbox')).toBeNull()
  // The click makes the form check its fields; the input's `invalid` event is what the section
  // catches to unfold.
  await userEvent.click(screen.getByRole('button', { name: 'Save' }))
  expect(screen.getByRole('textbox', { name: 'Markup' })).toBeTruthy()
  expect(fold.getAttribute('aria-expanded')).toBe('true')
})
