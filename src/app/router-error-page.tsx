import type { ErrorComponentProps } from '@tanstack/react-router'

/** Stands in for any screen that fails to load or to draw. */
export function RouterErrorPage({ error, reset }: ErrorComponentProps) {
  return (
    <main className="page">
      <h1>Something went wrong</h1>
      <p>{error instanceof Error ? error.message : String(error)}</p>
      <p className="actions">
        <button type="button" className="button" onClick={reset}>
          Try again
        </button>
        <a href="/">Home</a>
      </p>
    </main>
  )
}
