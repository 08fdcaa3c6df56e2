/*
 * Shows what the player is doing and offers its transport buttons, the playlist volume and the
 * settings for ambience, loop and shuffle. Transport presses go straight to the player, while
 * settings of the library go through edit to be stored. Ambience volume and its switch belong to
 * the user's preferences instead. The playlist volume takes both paths: the player hears each
 * step, and the library gets the level on release.
 */
import { type CSSProperties, type SyntheticEvent, useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { sceneAudio } from '#shell/ambience/device-scene-audio.ts'
import { Button } from '#ui/controls/button.tsx'
import { QuietButton } from '#ui/controls/quiet-button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { useScrolledPast } from '#ui/controls/use-scrolled-past.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { AudioLibrary, AudioPlaylist } from '../library/audio-library.ts'
import { localAudio, usePlayer } from '../local-audio.ts'
import { playlistPlayer } from '../player/device-player.ts'
import { TransportIcon } from '../player/transport-icon.tsx'
import { playFromScreen } from './play-from-screen.ts'
import { TrackCredits } from './track-credits.tsx'
import type { AudioChanges } from './use-audio-changes.ts'

interface PanelProps {
  library: AudioLibrary
  playlist: AudioPlaylist | undefined
  edit: AudioChanges['edit']
}

/**
 * The playlist on screen need not be the one in the player. Pause shows only if the shown playlist
 * is playing; otherwise the button plays the shown one.
 */
export function NowPlaying({ library, playlist, edit }: PanelProps) {
  const { status, playlistId, trackId, error } = usePlayer()
  // Found through the player's track id, so the title and credits stay with the current track
  // while another playlist is being looked at.
  const track = library.tracks.find(({ id }) => id === trackId)
  // When this holds, Play passes the current track along to go on with it. For another playlist it
  // passes none, since that track belongs elsewhere.
  const isHere = playlist !== undefined && playlistId === playlist.id
  return (
    <div className="music-now">
      <p className="small hint">NOW PLAYING · {status}</p>
      <h2 className="heading">{track?.title ?? playlist?.name ?? 'Choose a playlist'}</h2>
      {track ? <TrackCredits key={track.id} track={track} /> : <p className="small">Press Play when you are ready.</p>}
      <div className="music-acts">
        {isHere && status === 'playing' ? (
          <Button variant="primary" onClick={() => playlistPlayer.pause()}>
            <TransportIcon name="pause" />
            Pause
          </Button>
        ) : (
          <Button
            variant="primary"
            disabled={!playlist?.tracks.length}
            onClick={() => playlist && playFromScreen(playlist.id, isHere ? trackId : undefined)}
          >
            <TransportIcon name="play" />
            Play playlist
          </Button>
        )}
        <Button variant="secondary" disabled={!track} onClick={() => void playlistPlayer.next()}>
          <TransportIcon name="next" />
          Next
        </Button>
        <QuietButton variant="secondary" isOff={status === 'stopped'} onClick={() => playlistPlayer.stop()}>
          <TransportIcon name="stop" />
          Stop
        </QuietButton>
      </div>
      <ErrorLine>{error}</ErrorLine>
      <PlaylistVolume volume={library.volume} edit={edit} />
    </div>
  )
}

/** It sounds while the slider moves, and is kept when the user lets go. */
function PlaylistVolume({ volume, edit }: { volume: number; edit: AudioChanges['edit'] }) {
  // Set only while a moved level waits to be kept. When it is undefined, the slider shows the
  // library's volume.
  const [level, setLevel] = useState<number>()
  // Stores the level on which the user let go. If 0.4 is being stored while the slider moves on to
  // 0.6, the level is no longer 0.4 at the end, so 0.6 stays for the next release.
  async function keep(chosen: number) {
    // Leaving the slider or releasing a key settles it even if it never moved, and then there is
    // nothing to keep.
    if (level === undefined) return
    // A slider that came back to where it started counts as kept, without a write.
    const isKept = chosen === volume || (await edit((library) => void (library.volume = chosen)))
    // The player already sounds at the refused level, so it is put back. The volume is read anew
    // from the store because the prop dates from the render in which this call began.
    if (!isKept) playlistPlayer.setVolume(localAudio.getSnapshot().library?.volume ?? volume)
    // The slider may be on its way again.
    setLevel((now) => (now === chosen ? undefined : now))
  }
  return (
    <LevelField
      label="Playlist music"
      level={level ?? volume}
      onMove={(moved) => {
        // This moves the slider and the next line the sound; neither stores anything.
        setLevel(moved)
        playlistPlayer.setVolume(moved)
      }}
      onSettle={(chosen) => void keep(chosen)}
    />
  )
}

/**
 * The Record type asks for a label for each ambience the library allows, so a new kind without one
 * doesn't compile.
 */
const ambienceLabels: Record<AudioLibrary['ambience'], string> = {
  scene: 'Follow menu scene',
  fire: 'Fireplace',
  water: 'Water',
  crickets: 'Crickets',
  dungeon: 'Dungeon',
}

/**
 * The two ambience controls write preferences at each step, so that slider needs no onSettle. The
 * other fields change the shared library and go through edit.
 */
export function AudioMixer({ library, edit }: Omit<PanelProps, 'playlist'>) {
  const { prefs, setPrefs } = usePreferences()
  return (
    <div className="music-mixer">
      <p className="small hint">
        Pause holds your place. Stop returns to automatic menu audio. Background playback pauses; press Play to resume.
      </p>
      <LevelField
        label="Ambience"
        level={prefs.ambienceVolume}
        onMove={(ambienceVolume) => setPrefs({ ambienceVolume })}
      />
      <CheckboxRow
        label="Enable ambience"
        checked={prefs.ambienceEnabled}
        onChange={(ambienceEnabled) => {
          setPrefs({ ambienceEnabled })
          // Browsers let sound start on a user's press, so the unlocking happens in the handler of
          // that press. Switching off needs none.
          if (ambienceEnabled) void sceneAudio.unlock(true)
        }}
      />
      <SelectField
        label="Ambience while playlist is active"
        options={ambienceLabels}
        value={library.ambience}
        onChange={(ambience) => void edit((changed) => void (changed.ambience = ambience))}
      />
      <div className="flex flex-wrap gap-x-6">
        <CheckboxRow
          label="Loop playlist"
          checked={library.repeat}
          onChange={(repeat) => void edit((changed) => void (changed.repeat = repeat))}
        />
        <CheckboxRow
          label="Shuffle"
          checked={library.shuffle}
          onChange={(shuffle) => void edit((changed) => void (changed.shuffle = shuffle))}
        />
      </div>
    </div>
  )
}

/**
 * Levels are fractions on this side and whole percentages inside the input; LevelField converts
 * both ways.
 */
interface LevelFieldProps {
  label: string
  /** From 0 to 1. */
  level: number
  /** Hears every step. */
  onMove: (level: number) => void
  /** The user let go. It may come twice with the same level. */
  onSettle?: (level: number) => void
}

/** A volume in whole percentages, which stand in its name. */
function LevelField({ label, level, onMove, onSettle }: LevelFieldProps) {
  // Rounding hides the error of the multiplication: 0.29 * 100 comes out just under 29 and is
  // shown as 29.
  const percent = Math.round(level * 100)
  // Reads the input itself, so a position of 57 is reported as 0.57. Key releases, blur and
  // useScrolledPast share this function, which is why one level can be reported more than once.
  const settle = ({ currentTarget }: SyntheticEvent<HTMLInputElement>) => onSettle?.(Number(currentTarget.value) / 100)
  return (
    <label className="music-level" style={{ '--at': `${percent}%` } as CSSProperties}>
      {label} · {percent}%
      <input
        type="range"
        className="range"
        min={0}
        max={100}
        value={percent}
        onChange={({ currentTarget }) => onMove(Number(currentTarget.value) / 100)}
        {...useScrolledPast(level, onMove, settle).props}
        onKeyUp={settle}
        onBlur={settle}
      />
    </label>
  )
}
