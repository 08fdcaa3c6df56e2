import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'
import { accountChangedEvent } from '#rooms/account-service/account-request.ts'
import { sceneForPath } from '#shell/ambience/scenes.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { localAudio, useLocalAudio } from './local-audio.ts'
import { LocalAudioMiniPlayer } from './player/local-audio-mini-player.tsx'
import { playlistPlayer } from './player/device-player.ts'

/** Keeps the DM's music at hand while the DM is here, whatever screen is open, and lets it follow the scenes. */
export function MusicController() {
  const pathname = useLocation({ select: (location) => location.pathname })
  const { library } = useLocalAudio()
  const scene = sceneForPath(pathname) ?? ''
  // The campaign may have changed hands in another window.
  useEffect(() => localAudio.follow(), [pathname])
  useEffect(() => {
    if (library) playlistPlayer.configure(library, scene)
  }, [library, scene])
  useEffect(followPage, [])
  return <LocalAudioMiniPlayer />
}

function followPage(): () => void {
  const listening = new AbortController()
  const { signal } = listening
  document.addEventListener('visibilitychange', () => playlistPlayer.visibility(), { signal })
  window.addEventListener('pagehide', localAudio.clearMemory, { signal })
  window.addEventListener('pageshow', localAudio.follow, { signal })
  window.addEventListener(accountChangedEvent, localAudio.clearMemory, { signal })
  // Phones put pages to sleep, which then miss what other windows tell.
  window.addEventListener('focus', () => void localAudio.refresh(), { signal })
  const leaveWindows = subscribeWorkspaceEvents(({ kind }) => {
    if (kind === 'music') void localAudio.refresh()
    if (kind === 'playing') playlistPlayer.pause()
  })
  // Of the DM's windows, the one is heard in which they last pressed Play.
  const leavePlayer = playlistPlayer.subscribe(() => {
    if (playlistPlayer.getSnapshot().status === 'playing') broadcastWorkspaceEvent('playing')
  })
  // The music's own screen may have read it before anybody listened here.
  void localAudio.refresh()
  return () => {
    listening.abort()
    leaveWindows()
    leavePlayer()
    localAudio.clearMemory()
  }
}
