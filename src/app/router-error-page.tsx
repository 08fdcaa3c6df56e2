import { type ErrorComponentProps, useRouter } from '@tanstack/react-router'
import { TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { recordClientError } from '#platform/error-log.ts'
import { failureText } from '#platform/failure-text.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'

/** Why parts of the application didn't come, as when the connection broke. */
const loadFaults = new WeakSet<Error>()
globalThis.window?.addEventListener('vite:preloadError', ({ payload }) => loadFaults.add(payload))

const unexpected =
  'This screen failed. Try again. If it still does, a copy of the campaign can be loaded from Device backups. Settings also has a diagnostic report for whoever helps you.'

/** Stands in for any screen that fails to load or to draw. */
export function RouterErrorPage({ error, reset }: ErrorComponentProps) {
  const router = useRouter()
  const isPartMissing = error instanceof Error && loadFaults.has(error)
  const tryAgain = async () => {
    // This page never asks for such a part again.
    if (isPartMissing) return reloadWithResume()
    await router.invalidate()
    reset()
  }
  const reason = useMemo(() => {
    if (!isPartMissing) return failureText(error, unexpected)
    // Which part it was only helps whoever looks for the reason.
    recordClientError({ message: error.message, stack: error.stack, source: 'error' })
    // It may also be gone from the server, after an update.
    return 'A part of this page couldn’t be loaded. Try again, and check the connection if that doesn’t help.'
  }, [error, isPartMissing])
  return (
    <main className="mx-auto grid min-h-dvh max-w-2xl content-center justify-items-center gap-4 p-4 text-center">
      <TriangleAlert aria-hidden="true" size={40} className="text-alarm" />
      <h1 className="title">Something went wrong</h1>
      <p className="wrap-anywhere">{reason}</p>
      <p className="flex flex-wrap justify-center gap-2">
        <Button onClick={() => void tryAgain()}>Try again</Button>
        <a href="/settings#backups" className={buttonClass('secondary')}>
          Device backups
        </a>
        <a href="/" className={buttonClass('secondary')}>
          Home
        </a>
      </p>
    </main>
  )
}
