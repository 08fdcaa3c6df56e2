import { type ErrorComponentProps, useRouter } from '@tanstack/react-router'
import { TriangleAlert } from 'lucide-react'
import { Button, buttonClass } from '#ui/controls/button.tsx'

/** Stands in for any screen that fails to load or to draw. */
export function RouterErrorPage({ error, reset }: ErrorComponentProps) {
  const router = useRouter()
  const tryAgain = async () => {
    await router.invalidate()
    reset()
  }
  return (
    <main className="mx-auto grid min-h-dvh max-w-2xl content-center justify-items-center gap-4 p-4 text-center">
      <TriangleAlert aria-hidden="true" size={40} className="text-alarm" />
      <h1 className="title">Something went wrong</h1>
      <p className="wrap-anywhere">{error instanceof Error ? error.message : String(error)}</p>
      <p className="flex gap-2">
        <Button onClick={() => void tryAgain()}>Try again</Button>
        <a href="/" className={buttonClass('secondary')}>
          Home
        </a>
      </p>
    </main>
  )
}
