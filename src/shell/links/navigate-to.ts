import type { AnyRouter, HistoryState } from '@tanstack/react-router'
import { readAppUrl } from './app-paths.ts'

interface NavigateOptions {
  /** The second pane's path, or undefined for none; left out, the pane stays as it is. */
  beside?: string | undefined
  replace?: boolean
  /** Goes without asking whoever guards a draft. */
  ignoreBlocker?: boolean
  resetScroll?: boolean
  state?: HistoryState
}

/** Leads a router to a path of the application. */
export function navigateTo(router: AnyRouter, href: string, options: NavigateOptions = {}): void {
  const { beside, ...rest } = options
  const url = readAppUrl(href)
  // An empty one is named as well, so that the pane isn't kept, and leaves no trace in the address.
  if ('beside' in options) url.searchParams.set('beside', beside ?? '')
  void router.navigate({ ...rest, href: url.pathname + url.search + url.hash })
}
