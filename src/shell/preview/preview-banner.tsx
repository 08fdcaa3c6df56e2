/*
 * Shows a banner with the previewed player's name for as long as a preview runs, and ends it at
 * the press of a button.
 */
import { Eye, X } from 'lucide-react'
import { toast } from '#platform/toasts.ts'
import { stopPlayerPreview } from '#storage/state/preview.ts'
import { Button } from '#ui/controls/button.tsx'
import { usePlayerPreview } from './use-player-preview.ts'

/** Says whose eyes the DM is looking through, and leads back. */
export function PreviewBanner() {
  const preview = usePlayerPreview()
  if (!preview) return null
  // Ending the preview also removes this banner, so the toast is what confirms it.
  const stop = () => {
    stopPlayerPreview()
    toast.success('Preview ended. You are back in the DM view.')
  }
  return (
    <div role="status" className="banner">
      <Eye className="ico" aria-hidden />
      <p>
        <strong>Previewing as {preview.name}</strong> — read-only
      </p>
      <Button variant="secondary" onClick={stop}>
        <X className="ico" aria-hidden /> Stop preview
      </Button>
    </div>
  )
}
