/*
 * Hands the preferences from a store outside React to the components below, and carries them over
 * to the page's look and sound. A change made through `setPrefs` comes back through the store's
 * subscription, renders the provider again and reruns just the effects whose values differ.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useSyncExternalStore } from 'react'
import { anybodysKey, keepValue } from '../device-values.ts'
import { setStatusBarStyle } from '../phone-bridge.ts'
import { setSoundSettings } from '../sound.ts'
import { installPageTurnCue } from './page-turn-cue.ts'
import { defaultPreferences, type Preferences } from './preferences.ts'
import { readPreferences, resetPrefs, setPrefs, subscribePreferences } from './preferences-store.ts'
import { type Look, matchFantasyTheme } from './theme-presets.ts'
import { themeVariables } from './theme-variables.ts'

interface PreferencesValue {
  prefs: Preferences
  /** The stored record has been read: before that, nothing may make a sound. */
  ready: boolean
  setPrefs: typeof setPrefs
  resetPrefs: typeof resetPrefs
}

const PreferencesContext = createContext<PreferencesValue | null>(null)

export function PreferencesProvider({ children }: { children: ReactNode }) {
  const prefs = useSyncExternalStore(subscribePreferences, readPreferences, () => defaultPreferences)
  const { appearance, accent, ground, soundEnabled, soundVolume } = prefs
  // Depends on the three fields and not on `prefs`, so that a change of volume doesn't paint the
  // page again.
  useEffect(() => applyTheme({ appearance, accent, ground }), [appearance, accent, ground])
  useEffect(() => {
    setSoundSettings(soundEnabled, soundVolume)
    const stopCue = soundEnabled ? installPageTurnCue() : undefined
    // Runs before each rerun as well as on unmount: a new volume first removes the old click
    // listeners and mutes, then the effect sets both up again.
    return () => {
      stopCue?.()
      setSoundSettings(false, soundVolume)
    }
  }, [soundEnabled, soundVolume])
  // Keeps its identity while `prefs` does, so a render of the provider alone doesn't render each
  // consumer again.
  const value = useMemo(() => ({ prefs, ready: typeof window !== 'undefined', setPrefs, resetPrefs }), [prefs])
  return <PreferencesContext value={value}>{children}</PreferencesContext>
}

export function usePreferences(): PreferencesValue {
  const value = useContext(PreferencesContext)
  if (!value) throw new Error('Preferences are unavailable.')
  return value
}

/** Paints a look onto the page, and keeps it for the script that paints the next page before anything shows. */
function applyTheme(look: Look): void {
  if (typeof document === 'undefined') return
  const root = document.documentElement
  for (const [name, value] of Object.entries(themeVariables(look))) root.style.setProperty(name, value)
  root.style.colorScheme = look.appearance
  root.dataset['appearance'] = look.appearance
  root.dataset['fantasyTheme'] = matchFantasyTheme(look)?.id ?? ''
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', look.ground)
  setStatusBarStyle(look.appearance)
  const { appearance, fantasyTheme } = root.dataset
  // Comes last because `cssText` has to hold the variables and colour scheme set above.
  // `fantasyTheme` is empty for a look that matches no preset.
  keepValue(anybodysKey('coinreckon.look.v1'), JSON.stringify({ style: root.style.cssText, appearance, fantasyTheme }))
}
