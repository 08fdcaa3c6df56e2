import { isPhoneApp } from './phone-bridge.ts'

/** Has the browser keep the application itself, so that it opens without a connection. The phone app brings its files. */
export function keepApplicationOffline(): void {
  if (!import.meta.env.PROD || isPhoneApp()) return
  const keeping = navigator.serviceWorker?.register('/notify-sw.js') ?? Promise.reject(new Error('No worker.'))
  keeping.catch(async () => (await import('./fetch-parts.ts')).fetchParts()).catch(() => {})
}
