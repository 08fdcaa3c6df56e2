import { isPhoneApp } from './phone-bridge.ts'

/** Has the browser keep the application itself, so that it opens without a connection. The phone app brings its files. */
export function keepApplicationOffline(): void {
  if (!import.meta.env.PROD || isPhoneApp()) return
  const keep = () => {
    const keeping = navigator.serviceWorker?.register('/notify-sw.js') ?? Promise.reject(new Error('No worker.'))
    keeping.catch(async () => (await import('./fetch-parts.ts')).fetchParts()).catch(() => {})
  }
  keep()
  // A connection that broke meanwhile ended it, and the page may stay open for days.
  window.addEventListener('online', keep)
}
