import { type ReactNode, useSyncExternalStore } from 'react'
import type { Store } from '#platform/store.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import type { ToolDraft } from './scene-tool.ts'
import type { TokenMove } from './token-moves.ts'
import './tools.css'

interface ToolOverlayProps {
  moves: Store<readonly TokenMove[]>
  /** What is being drawn, where it is meant to stay. */
  draft: Store<ToolDraft> | undefined
  children: ReactNode
}

/** The lines of the tool in hand. What was moved or drawn but isn't stored yet is a draft: nothing takes it away unasked. */
export function ToolOverlay({ moves, draft, children }: ToolOverlayProps) {
  const isMoved = useSyncExternalStore(moves.subscribe, () => moves.read().length > 0)
  const isDrawn = useSyncExternalStore(
    draft?.subscribe ?? moves.subscribe,
    () => (draft?.read().points.length ?? 0) > 0,
  )
  useDraftGuard(isMoved || isDrawn, 'Map tool draft')
  return children
}
