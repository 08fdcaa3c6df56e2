/*
 * Lists the tracks that didn't come bundled, each with its credits and a delete control that asks
 * first. A confirmed deletion runs through once, whose answer tells the control whether the track
 * is gone.
 */
import type { AudioLibrary, AudioTrack } from '../library/audio-library.ts'
import { localAudio } from '../local-audio.ts'
import { DeleteControl } from './delete-control.tsx'
import { TrackCredits } from './track-credits.tsx'
import type { AudioChanges } from './use-audio-changes.ts'

export function ImportedFiles({ library, once }: { library: AudioLibrary; once: AudioChanges['once'] }) {
  const imported = library.tracks.filter(({ bundled }) => !bundled)
  // With nothing imported the whole section is left out, heading included.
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
 * Removes the track's record, its places in playlists and its stored file within one save, so that
 * no playlist is left naming a track the library lacks.
 */
function deleteTrack({ id }: AudioTrack): Promise<void> {
  return localAudio.save((library, files) => {
    library.tracks = library.tracks.filter((track) => track.id !== id)
    // Playlists hold track ids and not tracks, so the entries are compared with the id directly.
    for (const playlist of library.playlists) playlist.tracks = playlist.tracks.filter((track) => track !== id)
    files.delete(id)
  })
}
