/*
 * Opens the device's audio library and lays out the screen on which playlists are chosen, played
 * and edited. MusicScreen waits for the library and shows the loading or error text until it is
 * there; MusicLibrary then takes over. That one holds the chosen playlist and a single set of
 * change functions, which it hands to the panels, so that their edits share one busy state and one
 * status line.
 */
import { useEffect, useState } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { AudioLibrary, AudioTrack } from '../library/audio-library.ts'
import { localAudio, useLocalAudio } from '../local-audio.ts'
import { DeleteControl } from './delete-control.tsx'
import { ImportAudio } from './import-audio.tsx'
import './music.css'
import { CreatePlaylist, ManagePlaylist } from './playlist-forms.tsx'
import { AudioMixer, NowPlaying } from './playlist-player-panel.tsx'
import { countTracks, PlaylistTracks } from './playlist-tracks.tsx'
import { ScenePlaylists } from './scene-playlists.tsx'
import { TrackCredits } from './track-credits.tsx'
import { type AudioChanges, useAudioChanges } from './use-audio-changes.ts'

/** Where the DM keeps the table's music and plays it. */
export function MusicScreen() {
  const { library, loading, error } = useLocalAudio()
  // Following starts when the screen mounts, and what follow returns is handed to React as the
  // cleanup for when it goes.
  useEffect(() => localAudio.follow(), [])
  // A library that is there wins over an error, so a later storage error shows in the status line
  // and doesn't replace the screen. Without a library, a retry in progress shows the opening text
  // again in place of the last error.
  if (library) return <MusicLibrary stored={library} />
  return (
    <div className="grid justify-items-start gap-4">
      <p role="status">{(!loading && error) || 'Opening your device audio library…'}</p>
      {error && (
        <Button variant="secondary" onClick={() => void localAudio.load()}>
          Retry audio storage
        </Button>
      )}
    </div>
  )
}

/**
 * A component of its own, so that its hooks can count on a library that has been loaded.
 */
function MusicLibrary({ stored }: { stored: AudioLibrary }) {
  // Only a first wish: if no playlist has this id, the first in the list is shown.
  const [chosenId, setChosenId] = useState('exploration')
  const changes = useAudioChanges(stored)
  // The panels get the library from here and not the stored one, so they show changes as this hook
  // presents them.
  const { library, edit, once, isBusy, isRefused, status } = changes
  const { playlists } = library
  // The chosen id may name a playlist that has been deleted, or one just created that isn't in
  // this library yet; the first playlist stands in for it. With no playlists at all this is
  // undefined, and the track list and the manage form are left out.
  const playlist = playlists.find(({ id }) => id === chosenId) ?? playlists[0]
  // Shown last in the status line: a refusal, a save in progress and the status of a change come
  // before it.
  const { error } = useLocalAudio()
  return (
    <div className="music parts">
      <p className="music-about small hint">
        Your audio library, saved on this device. Play through your speakers or headphones; players on other devices do
        not receive audio.
      </p>
      <section className="music-playlists" aria-label="Playlists">
        <h2 className="read-aloud">Playlists</h2>
        {playlists.map((each) => (
          <button key={each.id} type="button" aria-pressed={each === playlist} onClick={() => setChosenId(each.id)}>
            <span>{each.name}</span> <small>{countTracks(each)}</small>
          </button>
        ))}
      </section>
      <div className="music-deck parts">
        <NowPlaying library={library} playlist={playlist} edit={edit} />
        <AudioMixer library={library} edit={edit} />
        <div className="music-column">
          <div className="music-list">
            {playlist && (
              <>
                <PlaylistTracks library={library} playlist={playlist} edit={edit} />
                <ManagePlaylist key={playlist.id} playlist={playlist} once={once} />
              </>
            )}
            <CreatePlaylist library={library} once={once} onCreated={setChosenId} />
          </div>
          <ScenePlaylists library={library} edit={edit} />
        </div>
        <ImportAudio library={library} playlist={playlist} changes={changes} />
      </div>
      <ImportedFiles library={library} once={once} />
      {isRefused ? (
        <div className="music-refusal">
          <ErrorLine>{status}</ErrorLine>
        </div>
      ) : (
        <p className="music-status small" role="status">
          {isBusy ? 'Saving audio library…' : status || error}
        </p>
      )}
    </div>
  )
}

/**
 * Takes only once from the changes, because a deletion is a single confirmed act and its result
 * decides whether the question closes.
 */
function ImportedFiles({ library, once }: { library: AudioLibrary; once: AudioChanges['once'] }) {
  // Bundled tracks aren't listed, so this section offers no way to delete them.
  const imported = library.tracks.filter(({ bundled }) => !bundled)
  // Returning null spares the page an empty section with a heading.
  if (imported.length === 0) return null
  return (
    <section className="music-files" aria-label="Imported audio files">
      <h2 className="subheading">Imported files</h2>
      <p className="small hint">Deleting a file removes it from every local playlist.</p>
      <ul>
        {imported.map((track) => (
          <li key={track.id}>
            <strong>{track.title}</strong>
            <TrackCredits track={track} />
            <DeleteControl
              label="Delete local file"
              variant="ghost"
              question={`Delete ${track.title} from this device?`}
              confirmLabel="Confirm delete file"
              onConfirm={() => once(() => deleteTrack(track))}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Changes the library and the stored files in the same save. The promise goes to once, which turns
 * it into the yes or no that the delete control waits for.
 */
function deleteTrack({ id }: AudioTrack): Promise<void> {
  return localAudio.save((library, files) => {
    library.tracks = library.tracks.filter((track) => track.id !== id)
    // Without this step, playlists would keep the id of a track that is no longer in the library.
    for (const playlist of library.playlists) playlist.tracks = playlist.tracks.filter((track) => track !== id)
    // The audio itself is stored under the track's id, apart from the library's record of it.
    files.delete(id)
  })
}
