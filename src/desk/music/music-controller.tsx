import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'
import { accountChangedEvent } from '#rooms/account-service/account-request.ts'
import { inOneWindow } from '#platform/in-one-window.ts'
import { playlistTask, sceneAudio } from '#shell/ambience/device-scene-audio.ts'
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
  let playing: AbortController | undefined
  const leavePlayer = playlistPlayer.subscribe(() => {
    const { status } = playlistPlayer.getSnapshot()
    if (status === 'playing') broadcastWorkspaceEvent('playing')
    if (status === 'playing' || status === 'loading') {
      playing ??= beginPlaying()
    } else {
      playing?.abort()
      playing = undefined
    }
  })
  // The music's own screen may have read it before anybody listened here.
  void localAudio.refresh()
  return () => {
    listening.abort()
    leaveWindows()
    localAudio.clearMemory()
    leavePlayer()
  }
}

/** Until it is aborted, the scenes are silent in all windows; then this one's is heard again. */
function beginPlaying(): AbortController {
  const playing = new AbortController()
  const { signal } = playing
  const ended = () => new Promise<void>((done) => signal.addEventListener('abort', () => done()))
  const listen = () => sceneAudio.refresh()
  inOneWindow(playlistTask, signal, ended).then(listen, listen)
  return playing
}
