import { isPhoneApp } from './phone-bridge.ts'

const firstPause = 5000
const longestPause = 160_000

/** Has the browser keep the application itself, so that it opens without a connection. The phone app brings its files. */
export function keepApplicationOffline(): void {
  if (!import.meta.env.PROD || isPhoneApp()) return
  const keep = (pause = firstPause) => {
    const keeping = navigator.serviceWorker?.register('/notify-sw.js') ?? Promise.reject(new Error('No worker.'))
    // A busy browser ends a worker that takes long, and a weak signal its requests: it goes on from there.
    const watch = ({ installing }: ServiceWorkerRegistration) =>
      installing?.addEventListener('statechange', () => {
        if (installing.state === 'redundant' && pause <= longestPause) setTimeout(keep, pause, 2 * pause)
      })
    keeping.then(watch, async () => (await import('./fetch-parts.ts')).fetchParts()).catch(() => {})
  }
  keep()
  // A connection that broke meanwhile ended it, and the page may stay open for days.
  window.addEventListener('online', () => keep())
}
