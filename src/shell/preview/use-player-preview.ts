/*
 * Hooks that render a component again when the preview or the stored seat changes.
 */
import { useSyncExternalStore } from 'react'
import { readStoredSeat, subscribeSeat } from '#storage/device/seat.ts'
import { getPlayerPreview, type PlayerPreview, subscribePlayerPreview } from '#storage/state/preview.ts'

/** Whom the DM looks at the campaign as, if anybody. */
export function usePlayerPreview(): PlayerPreview | null {
  return useSyncExternalStore(subscribePlayerPreview, getPlayerPreview, () => null)
}

export function useCanPreviewAsPlayer(): boolean {
  // The snapshot is a plain boolean, so a seat that changes without changing its role causes no
  // new render.
  return useSyncExternalStore(subscribeSeat, () => readStoredSeat().role === 'dm')
}
