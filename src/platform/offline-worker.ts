import { isPhoneApp } from './phone-bridge.ts'

/** Has the browser keep the application itself, so that it opens without a connection. The phone app brings its files. */
export function keepApplicationOffline(): void {
  if (!import.meta.env.PROD || isPhoneApp()) return
  // Where a browser refuses, as in private windows, the application needs a connection to open.
  navigator.serviceWorker?.register('/notify-sw.js').catch(() => {})
}
