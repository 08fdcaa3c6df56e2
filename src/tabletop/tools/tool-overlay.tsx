import { type ReactNode, useSyncExternalStore } from 'react'
import type { Store } from '#platform/store.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import type { TokenMove } from './scene-tools.ts'
import './tools.css'

/** The lines of the tool in hand. Moves that weren't made yet are a draft, which nothing takes away unasked. */
export function ToolOverlay({ moves, children }: { moves: Store<readonly TokenMove[]>; children: ReactNode }) {
  const isUnsaved = useSyncExternalStore(moves.subscribe, () => moves.read().length > 0)
  useDraftGuard(isUnsaved, 'Map tool draft')
  return children
}
