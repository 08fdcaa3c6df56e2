import { rootRouteId, useRouterState } from '@tanstack/react-router'

/** Where only the root route matched, no page has the address. */
export function isNotFoundMatch(matches: readonly { routeId: string }[]): boolean {
  return matches.length > 0 && matches.every(({ routeId }) => routeId === rootRouteId)
}

export function useNotFound(): boolean {
  return useRouterState({ select: ({ matches }) => isNotFoundMatch(matches) })
}
