import { anybodysKey, keepValue, parseValue, readValue } from './device-values.ts'

const key = anybodysKey('coinreckon.navigation.resume.v1')
const lifetime = 15_000

/**
 * Loads the application anew on its home screen, as after a change of campaign: nothing of the old one is left in
 * memory, and the opening screen doesn't show again.
 */
export function reloadHomeWithResume(): void {
  expectPage('/')
  window.dispatchEvent(new Event('coinreckon:context-loading'))
  window.location.assign('/')
}

/** Loads the page anew, which shows the same screen again and no opening. */
export function reloadWithResume(): void {
  expectPage(window.location.pathname)
  window.location.reload()
}

function expectPage(path: string): void {
  keepValue(key, JSON.stringify({ path, at: Date.now() }), 'sessionStorage')
}

/** Whether the application itself has just loaded this page; true once at most. */
export function consumeNavigationResume(path: string, now = Date.now()): boolean {
  const { path: expected, at } = (parseValue(readValue(key, 'sessionStorage')) ?? {}) as {
    path?: unknown
    at?: unknown
  }
  keepValue(key, null, 'sessionStorage')
  return expected === path && typeof at === 'number' && now >= at && now - at < lifetime
}
