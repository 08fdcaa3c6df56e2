/*
 * Draws a button that starts a load; while its caller says that the load runs, it is disabled and
 * shows a spinner and the other label.
 */
import { History, LoaderCircle } from 'lucide-react'
import { Button } from '#ui/controls/button.tsx'

interface LoadButtonProps {
  isLoading?: boolean
  label: string
  loadingLabel?: string
  /** Why it failed is told by what the history's state says. */
  load: () => Promise<unknown>
}

/**
 * It keeps no state of its own. Without the catch, a failed load would end as an unhandled
 * rejection.
 */
export function LoadButton({ isLoading = false, label, loadingLabel, load }: LoadButtonProps) {
  const Icon = isLoading ? LoaderCircle : History
  return (
    <Button
      variant="secondary"
      disabled={isLoading}
      aria-busy={isLoading}
      onClick={() => void load().catch(() => undefined)}
    >
      <Icon className={isLoading ? 'ico motion-safe:animate-spin' : 'ico'} aria-hidden />
      {isLoading ? loadingLabel : label}
    </Button>
  )
}
