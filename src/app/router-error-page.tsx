import { type ErrorComponentProps, useRouter } from '@tanstack/react-router'
import { TriangleAlert } from 'lucide-react'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { anybodysKey, keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { recordClientError } from '#platform/error-log.ts'
import { failureText } from '#platform/failure-text.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { isServerThere } from '#platform/server-there.ts'
import { isBuildKept } from '#storage/device/kept-build.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'

/** Why parts of the application didn't come, as when the connection broke. */
const loadFaults = new WeakSet<Error>()
globalThis.window?.addEventListener('vite:preloadError', ({ payload }) => {
  loadFaults.add(payload)
  // Or the router loads the page anew at once: where no server answers, the whole application would be gone.
  keepValue(ownersKey`tanstack_router_reload:${payload.message}`, '1', 'sessionStorage')
})

/** The part for which this window was last loaded anew by itself. */
const reloadedKey = anybodysKey('coinreckon.part.reloaded.v1')

/**
 * A page asks only once for each of its parts, so it has to be loaded anew: as soon as there is somebody to load it from,
 * by itself. A part that a server no longer has after an update comes with its new page; if it doesn't, nothing goes round.
 */
function usePartOnceReached(missing: string | undefined) {
  const [isAway, setAway] = useState(false)
  const ask = useCallback(async () => {
    const isReloaded = readValue(reloadedKey, 'sessionStorage') === missing
    const isThere = (await isServerThere()) || (!isReloaded && (await isBuildKept()))
    setAway(!isThere)
    return isThere
  }, [missing])
  useEffect(() => {
    if (missing === undefined) return undefined
    const look = async () => {
      if (!(await ask()) || (!isAway && readValue(reloadedKey, 'sessionStorage') === missing)) return
      keepValue(reloadedKey, missing, 'sessionStorage')
      reloadWithResume()
    }
    if (!isAway) void look()
    const timer = isAway && setInterval(() => void look(), 2000)
    return () => clearInterval(timer || undefined)
  }, [missing, isAway, ask])
  return { isAway, ask }
}

const unexpected =
  'This screen failed. Try again. If it still does, a copy of the campaign can be loaded from Device backups. Settings also has a diagnostic report for whoever helps you.'

/** Stands in for any screen that fails to load or to draw. */
export function RouterErrorPage({ error, reset }: ErrorComponentProps) {
  const router = useRouter()
  const isPartMissing = error instanceof Error && loadFaults.has(error)
  const { isAway, ask } = usePartOnceReached(isPartMissing ? error.message : undefined)
  const tryAgain = async () => {
    if (isPartMissing) return (await ask()) && reloadWithResume()
    await router.invalidate()
    reset()
  }
  const reason = useMemo(() => {
    if (!isPartMissing) return failureText(error, unexpected)
    // Which part it was only helps whoever looks for the reason.
    recordClientError({ message: error.message, stack: error.stack, source: 'error' })
    return 'A part of this page couldn’t be loaded.'
  }, [error, isPartMissing])
  const advice = isAway
    ? ' It comes by itself as soon as the server can be reached.'
    : isPartMissing && ' Try again, and check the connection if that doesn’t help.'
  return (
    <main className="mx-auto grid min-h-dvh max-w-2xl content-center justify-items-center gap-4 p-4 text-center">
      <TriangleAlert aria-hidden="true" size={40} className="text-alarm" />
      <h1 className="title">Something went wrong</h1>
      <p className="wrap-anywhere">
        {reason}
        {advice}
      </p>
      <p className="flex flex-wrap justify-center gap-2">
        <Button onClick={() => void tryAgain()}>Try again</Button>
        {isAway ? (
          router.history.canGoBack() && (
            <Button variant="secondary" onClick={() => router.history.back()}>
              Back
            </Button>
          )
        ) : (
          <>
            <a href="/settings#backups" className={buttonClass('secondary')}>
              Device backups
            </a>
            <a href="/" className={buttonClass('secondary')}>
              Home
            </a>
          </>
        )}
      </p>
    </main>
  )
}
