/*
 * Takes whatever pane shows a single shop, book or encounter back to the list it belongs to; a
 * pane at another address stays as it is.
 */
import type { AnyRouter } from '@tanstack/react-router'
import { writeBeside } from '#shell/panes/beside-param.ts'

const records = {
  '/shop/': '/market',
  '/book/': '/books',
  '/read/': '/books',
  '/encounters': '/encounters',
} as const

const listOf = (path: string) => Object.entries(records).find(([start]) => path.startsWith(start))?.[1]

/** Shows the lists of what the address names, in both panes. */
export async function leaveRecord(router: AnyRouter): Promise<void> {
  // Both addresses are read before the navigation, which changes the window's location.
  const { pathname, search } = window.location
  const [list, beside] = [pathname, new URLSearchParams(search).get('beside') ?? ''].map(listOf)
  if (list) await router.navigate({ to: list, replace: true })
  if (beside) writeBeside(router, beside)
}
