import { useLocation } from '@tanstack/react-router'
import { safeReturnPath } from './app-paths.ts'

/** Where somebody was going when the gate stopped them, or home. */
export function useWantedPage(): string {
  return useLocation({ select: ({ search }) => safeReturnPath('from' in search ? search.from : undefined) })
}
