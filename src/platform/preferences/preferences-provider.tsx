import { createContext, type ReactNode, useContext, useEffect, useMemo, useSyncExternalStore } from 'react'
import { setSoundSettings } from '../sound.ts'
import { applyTheme } from './apply-theme.ts'
import { installPageTurnCue } from './page-turn-cue.ts'
import { defaultPreferences, type Preferences } from './preferences.ts'
import { readPreferences, resetPrefs, setPrefs, subscribePreferences } from './preferences-store.ts'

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
  useEffect(() => applyTheme({ appearance, accent, ground }), [appearance, accent, ground])
  useEffect(() => {
    setSoundSettings(soundEnabled, soundVolume)
    const stopCue = soundEnabled ? installPageTurnCue() : undefined
    return () => {
      stopCue?.()
      setSoundSettings(false, soundVolume)
    }
  }, [soundEnabled, soundVolume])
  const value = useMemo(() => ({ prefs, ready: typeof window !== 'undefined', setPrefs, resetPrefs }), [prefs])
  return <PreferencesContext value={value}>{children}</PreferencesContext>
}

export function usePreferences(): PreferencesValue {
  const value = useContext(PreferencesContext)
  if (!value) throw new Error('Preferences are unavailable.')
  return value
}
