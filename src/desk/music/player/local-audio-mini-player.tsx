/*
 * Shows what the player is doing, with buttons for it, as long as it isn't stopped. Status and ids
 * come from the player's own store and the title from the library's. The buttons call the player
 * directly, and its next snapshot redraws the bar or takes it away.
 */
import { useLayoutEffect } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { useLocalAudio, usePlayer } from '../local-audio.ts'
import { playlistPlayer } from './device-player.ts'
import { TransportIcon } from './transport-icon.tsx'
import './local-audio-mini-player.css'

/** The playlist that plays, in reach on every screen. */
export function LocalAudioMiniPlayer() {
  const { status, playlistId, trackId } = usePlayer()
  // Without a library or a matching track, the link below falls back to a general title.
  const track = useLocalAudio().library?.tracks.find(({ id }) => id === trackId)
  const isShown = status !== 'stopped'
  const keepFocus = useKeptFocus(isShown)
  // Styles of the whole page that looked for the player by themselves would do so with everything that changes on it.
  useLayoutEffect(() => {
    document.documentElement.toggleAttribute('data-player', isShown)
    return () => document.documentElement.removeAttribute('data-player')
  }, [isShown])
  // Stands after the hooks, which React needs in the same order at each render.
  if (!isShown) return null
  return (
    <aside className="mini-player print:hidden" aria-label="Active local playlist">
      <AppLink href="/features/music" className="mini-player-track">
        <strong>{track?.title ?? 'Local playlist'}</strong>
        <small>{status}</small>
      </AppLink>
      {status === 'playing' ? (
        <IconButton label="Pause" onClick={() => playlistPlayer.pause()}>
          <TransportIcon name="pause" />
        </IconButton>
      ) : (
        <IconButton
          label="Play"
          onClick={() => playlistId !== undefined && void playlistPlayer.play(playlistId, trackId)}
        >
          <TransportIcon name="play" />
        </IconButton>
      )}
      <IconButton
        label="Stop"
        onClick={() => {
          // Comes before `stop`, which takes the bar away together with the pressed button.
          keepFocus()
          playlistPlayer.stop()
        }}
      >
        <TransportIcon name="stop" />
      </IconButton>
    </aside>
  )
}
