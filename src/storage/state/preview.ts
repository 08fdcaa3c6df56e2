import { must } from '#model/base/refusal.ts'
import { createListeners } from '#platform/listeners.ts'

/** The DM looks at the campaign as a player would. It ends with the page. */
export interface PlayerPreview {
  readonly name: string
  readonly purseIds: readonly string[]
  readonly startedAt: number
}

const listeners = createListeners()
let preview: PlayerPreview | null = null

export class PreviewReadOnlyError extends Error {
  override name = 'PreviewReadOnlyError'

  constructor(name = preview?.name ?? 'a player') {
    super(`Previewing as ${name} — read-only. Stop preview to make changes.`)
  }
}

export const subscribePlayerPreview = listeners.subscribe

export function getPlayerPreview(): PlayerPreview | null {
  return preview
}

export function isPreviewing(): boolean {
  return preview !== null
}

export function assertNotPreviewing(): void {
  if (preview) throw new PreviewReadOnlyError()
}

/** Begins a preview; who may is for the seat to say. */
export function beginPreview({ name, purseIds }: { name: string; purseIds: readonly unknown[] }): void {
  const chosen = new Set(purseIds.filter((id): id is string => typeof id === 'string' && id !== ''))
  must(chosen.size > 0, 'Choose a character to preview.')
  preview = Object.freeze({
    name: name.trim() || 'a player',
    purseIds: Object.freeze([...chosen]),
    startedAt: Date.now(),
  })
  listeners.notify()
}

export function stopPlayerPreview(): void {
  if (!preview) return
  preview = null
  listeners.notify()
}

const previewRoutes = ['/', '/party', '/characters', '/share', '/maps', '/features/journal', '/features/quests']

/** Whether a screen can be shown during a preview. */
export function isPreviewRoute(path: string): boolean {
  return previewRoutes.includes(path.replace(/\/$/, '') || '/')
}
