import { Check } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'

const shownFor = 2500

/** Tells for a moment that an edit was saved: `track` the promise of the save. */
export function useSavedTick(): { saved: boolean; track: (saving: Promise<unknown>) => void } {
  const [saved, setSaved] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const track = useCallback((saving: Promise<unknown>) => {
    // Whoever saves reports what went wrong; here it only means that there is no tick.
    const show = (result: unknown) => {
      if (!result) return
      setSaved(true)
      clearTimeout(timer.current)
      timer.current = setTimeout(() => setSaved(false), shownFor)
    }
    saving.then(show, () => {})
  }, [])
  return { saved, track }
}

/** Always there, so that a screen reader hears each new tick once. */
export function SavedTick({ saved, label = 'Saved' }: { saved: boolean; label?: string }) {
  return (
    <span role="status" className="saved-tick">
      {saved && (
        <>
          <Check size={14} aria-hidden />
          {label}
        </>
      )}
    </span>
  )
}
