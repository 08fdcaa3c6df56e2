import { onTestFinished, vi } from 'vitest'

/**
 * What is imported from now on is as in a page that has just been loaded. Other tests run in the same process: they get
 * fresh modules too, or they would go on in whatever state this page was left.
 */
export function forgetModules(): void {
  vi.resetModules()
  onTestFinished(() => void vi.resetModules())
}
