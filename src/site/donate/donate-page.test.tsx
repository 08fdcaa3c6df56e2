/*
 * Renders the donation page against a stubbed fetch and checks what a visitor gets to see when no
 * address is set, when the request fails, and when a later try succeeds.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { DonatePage } from './donate-page.tsx'

// A bare div stands in for the frame, so that the queries by role and text meet nothing but the
// page's own content.
vi.mock('../site-frame.tsx', () => ({ SiteFrame: 'div' }))

const answer = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

test.each([{}, { donationUrl: null }, { donationUrl: '' }])(
  'without an address, donations are closed: %o',
  async (body) => {
    // The answer is built inside the stub because a Response body can be read only once.
    vi.stubGlobal('fetch', async () => answer(body))
    render(<DonatePage />)
    await screen.findByText('Donations aren’t open yet. Check back here for a donation link.')
    expect(screen.queryByRole('button')).toBe(null)
  },
)

test('after a failure, another try finds the provider', async () => {
  // Handed out in order by shift: the first request gets the 500, the click on the button gets the
  // address.
  const answers = [answer({ error: 'Out of order.' }, 500), answer({ donationUrl: 'https://coffee.example/us' })]
  vi.stubGlobal('fetch', async () => answers.shift())
  render(<DonatePage />)
  const again = await screen.findByRole('button', { name: 'Try again' })
  expect(screen.getByRole('alert').textContent).toBe('Donation options could not be loaded.')
  await userEvent.click(again)
  const link = await screen.findByRole('link', { name: 'Make a donation' })
  expect([link.getAttribute('href'), link.getAttribute('target')]).toEqual(['https://coffee.example/us', '_blank'])
  expect(link.getAttribute('rel')).toBe('noopener noreferrer')
  screen.getByText('Opens coffee.example in a new tab. Payments are handled by that provider.')
})
