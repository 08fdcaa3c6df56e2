import { type ErrorComponentProps, useRouter } from '@tanstack/react-router'
import { TriangleAlert } from 'lucide-react'

/** Stands in for any screen that fails to load or to draw. */
export function RouterErrorPage({ error, reset }: ErrorComponentProps) {
  const router = useRouter()
  const tryAgain = async () => {
    await router.invalidate()
    reset()
  }
  return (
    <main className="mx-auto grid min-h-dvh max-w-2xl content-center justify-items-center gap-4 p-4 text-center">
      <TriangleAlert aria-hidden="true" size={40} />
      <h1 className="text-2xl font-semibold">Something went wrong</h1>
      <p className="wrap-anywhere">{error instanceof Error ? error.message : String(error)}</p>
      <p className="flex gap-4">
        <button type="button" onClick={() => void tryAgain()}>
          Try again
        </button>
        <a href="/">Home</a>
      </p>
    </main>
  )
}
