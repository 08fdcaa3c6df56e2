import { screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { renderPage } from '../testing/render-page.tsx'
import { PrivacyPage } from './privacy-page.tsx'

test('each section has its address, and questions find their way', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  await renderPage(PrivacyPage, '/privacy')
  expect(screen.getAllByRole('heading', { level: 2 }).map(({ id }) => id)).toEqual(
    'device server security cookies others public-numbers deleting children changes'.split(' '),
  )
  const mail = document.querySelectorAll('main a[href="mailto:help@coinreckoner.example"]')
  expect(mail).toHaveLength(4)
})
