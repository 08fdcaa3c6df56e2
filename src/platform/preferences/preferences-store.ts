import { anybodysKey, keepValue, parseValue, readValue } from '../device-values.ts'
import { createListeners } from '../listeners.ts'
import { defaultPreferences, mergePreferences, normalizePreferences, type Preferences } from './preferences.ts'

const key = anybodysKey('velto.prefs.v1')
const { subscribe, notify } = createListeners()
let current: Preferences | undefined

export const subscribePreferences = subscribe

// Whoever mutes the sound in one window means all of them.
globalThis.window?.addEventListener('storage', (event) => {
  if (event.key !== key) return
  current = undefined
  notify()
})

export function readPreferences(): Preferences {
  current ??= normalizePreferences(parseValue(readValue(key)))
  return current
}

/** Changes what is stored, not what this window last saw: another window may have changed something else since. */
export function setPrefs(patch: Partial<Preferences>): void {
  const stored = parseValue(readValue(key))
  write(mergePreferences(stored === undefined ? readPreferences() : normalizePreferences(stored), patch))
}

export function resetPrefs(): void {
  write({ ...defaultPreferences })
}

/** Where the device keeps nothing, the choice still holds for as long as the page is open. */
function write(preferences: Preferences): void {
  current = preferences
  keepValue(key, JSON.stringify(preferences))
  notify()
}
