import type { AnyRouter } from '@tanstack/react-router'
import { navigateTo } from '../links/navigate-to.ts'

type Search = Record<string, unknown>

/** Keeps the second pane through every navigation that doesn't name it. */
export function keepBesideParam({ search, next }: { search: Search; next: (search: Search) => Search }): Search {
  const result = next(search)
  const { beside } = search
  return typeof beside === 'string' && !Object.hasOwn(result, 'beside') ? { ...result, beside } : result
}

export function withoutBeside(href: string): string {
  const [path = '', hash] = href.split('#')
  const [pathname = '', search = ''] = path.split('?')
  const kept = new URLSearchParams(search)
  kept.delete('beside')
  return pathname + (kept.size > 0 ? `?${kept}` : '') + (hash === undefined ? '' : `#${hash}`)
}

/** Notes in the page's address what the second pane shows. Nothing moves on the left, so nobody there is asked. */
export function writeBeside(main: AnyRouter, beside: string | undefined): void {
  const { href, search } = main.latestLocation
  if ((search as Search)['beside'] === beside) return
  navigateTo(main, withoutBeside(href), { beside, replace: true, resetScroll: false, ignoreBlocker: true })
}
