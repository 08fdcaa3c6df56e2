import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { soundWakers } from '#platform/sound.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { sceneAudio } from './device-scene-audio.ts'
import { sceneForPath } from './scenes.ts'

/** Lets the open screen's scene be heard, as far as this device's user wants it. */
export function SceneAmbience() {
  const { appearance, musicEnabled, musicVolume, ambienceEnabled, ambienceVolume } = usePreferences().prefs
  const scene = useLocation({ select: ({ pathname }) => sceneForPath(pathname) })
  useEffect(
    () => sceneAudio.configure({ appearance, musicEnabled, musicVolume, ambienceEnabled, ambienceVolume, scene }),
    [appearance, musicEnabled, musicVolume, ambienceEnabled, ambienceVolume, scene],
  )
  useEffect(followPage, [])
  return null
}

function followPage(): () => void {
  const listening = new AbortController()
  const { signal } = listening
  const unlock = ({ isTrusted }: Event) => void (isTrusted && sceneAudio.unlock())
  // The first press may come before this has loaded.
  if (navigator.userActivation?.hasBeenActive) void sceneAudio.unlock()
  for (const waker of soundWakers) window.addEventListener(waker, unlock, { signal })
  document.addEventListener('visibilitychange', sceneAudio.refresh, { signal })
  window.addEventListener('pagehide', sceneAudio.dispose, { signal })
  // Two windows on two screens would play over each other.
  const leaveWindows = subscribeWorkspaceEvents(({ kind }) => {
    if (kind === 'playing' || kind === 'scene') sceneAudio.giveWay()
  })
  return () => {
    listening.abort()
    leaveWindows()
    sceneAudio.dispose()
  }
}
