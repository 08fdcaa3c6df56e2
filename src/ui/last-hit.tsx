import { onePress } from '#platform/one-press.ts'
import { LinkButton } from './controls/text-button.tsx'

interface LastHitProps {
  /** How many hit points the last typed amount took, or gave where it is below 0: often fewer than were typed. */
  lost: number
  onTakeBack: () => void
}

/** Stands beside the buttons that take or give hit points: an amount typed wrong can't be undone by pressing the other one. */
export function LastHit({ lost, onTakeBack }: LastHitProps) {
  if (lost === 0) return null
  return (
    <p className="small last-hit">
      {lost > 0 ? `${lost} HP lost.` : `${-lost} HP healed.`}{' '}
      <LinkButton
        onClick={({ currentTarget, detail }) => {
          // This line goes, and would take the keyboard's place along. At a button, a hasty second Enter would hit again.
          if (detail === 0) currentTarget.parentElement?.parentElement?.querySelector('input')?.focus()
          void onePress(async () => onTakeBack())
        }}
      >
        Take back
      </LinkButton>
    </p>
  )
}
