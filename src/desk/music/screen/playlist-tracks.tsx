/*
 * Lists a playlist's tracks with buttons to play, move and remove them, and a select that adds
 * others from the library. Rows don't change the list themselves: they hand editTracks a function
 * that works on the playlist's ids, and edit applies it to the library. These functions look
 * positions up again when they run, because the ids may differ from what was rendered. Much of the
 * rest keeps the keyboard focus in place when rows move or go.
 */
import { ArrowDown, ArrowUp, Volume2 } from 'lucide-react'
import { type MouseEvent, useLayoutEffect, useRef } from 'react'
import { countOf } from '#model/base/text.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import type { AudioLibrary, AudioPlaylist, AudioTrack } from '../library/audio-library.ts'
import { usePlayer } from '../local-audio.ts'
import { TransportIcon } from '../player/transport-icon.tsx'
import { playFromScreen } from './play-from-screen.ts'
import { TrackCredits } from './track-credits.tsx'
import type { AudioChanges } from './use-audio-changes.ts'

interface PlaylistTracksProps {
  library: AudioLibrary
  playlist: AudioPlaylist
  edit: AudioChanges['edit']
}

/** The tracks of a playlist, in the order in which they play. */
export function PlaylistTracks({ library, playlist, edit }: PlaylistTracksProps) {
  // Turns ids into tracks in playlist order. An id that the library doesn't know gives an empty
  // array, which flatMap drops, so no row has to deal with a missing track.
  const tracks = playlist.tracks.flatMap((id) => library.tracks.find((track) => track.id === id) ?? [])
  // The select offers only what isn't in the playlist yet, so that a track stands in it once.
  const others = library.tracks.filter(({ id }) => !playlist.tracks.includes(id))
  const editTracks = (change: (ids: string[]) => unknown) =>
    void edit(({ playlists }) => {
      // The change must reach the playlist inside the library handed to edit, so it is found there
      // by id. If it is gone, the change does nothing.
      const changed = playlists.find(({ id }) => id === playlist.id)
      if (changed) change(changed.tracks)
    })
  return (
    <>
      <h3 className="subheading">
        {playlist.name} · {countTracks(playlist)}
      </h3>
      {tracks.length > 0 ? (
        <ol className="music-tracks">
          {tracks.map((track, index) => (
            <TrackRow
              key={track.id}
              playlistId={playlist.id}
              track={track}
              above={tracks[index - 1]?.id}
              below={tracks[index + 1]?.id}
              editTracks={editTracks}
            />
          ))}
        </ol>
      ) : (
        <p className="hint">This playlist is empty. Add library tracks or import audio below.</p>
      )}
      <SelectField
        label="Add a library track"
        none="Choose track…"
        options={others.map(({ id, title }) => ({ value: id, label: title }))}
        value=""
        onChange={(value) => editTracks((ids) => ids.includes(value) || ids.push(value))}
      />
    </>
  )
}

export function countTracks({ tracks }: AudioPlaylist): string {
  return countOf(tracks.length, 'track')
}

interface TrackRowProps {
  playlistId: string
  track: AudioTrack
  /**
   * The ids of the neighbours as rendered. At either end one is undefined, which disables the
   * button for that direction.
   */
  above: string | undefined
  below: string | undefined
  editTracks: (change: (ids: string[]) => unknown) => void
}

function TrackRow({ playlistId, track, above, below, editTracks }: TrackRowProps) {
  // Compares the track alone and not the playlist, so a track that is in several playlists is
  // marked in each.
  const isNow = usePlayer().trackId === track.id
  // Remembers the move button from the press until the row has its new neighbours.
  const pressed = useRef<HTMLButtonElement>(null)
  // A row that moves loses the focus, and so does a button that ends there.
  useLayoutEffect(() => {
    const button = pressed.current
    // Cleared at once, so that a later change of neighbours that this row didn't ask for doesn't
    // pull the focus here.
    pressed.current = null
    // The other move button: "up" comes first and has only a next sibling, while "down" finds "up"
    // before it.
    const other = button?.previousElementSibling ?? button?.nextElementSibling
    // A row that reached the end has its pressed button disabled, so the focus goes to the one
    // that leads back.
    if (!button?.disabled) button?.focus()
    else if (other instanceof HTMLElement) other.focus()
  }, [above, below])
  /** It passes one certain track: where that is done already, as in what is shown ahead of storing, nothing moves. */
  const pass = (neighbour: string | undefined, by: 1 | -1, { currentTarget }: MouseEvent<HTMLButtonElement>) => {
    pressed.current = currentTarget
    editTracks((ids) => {
      // In a, b, c, moving b down past c gives from 1 and to 2. Taking b out leaves a, c, and
      // putting it in at 2 gives a, c, b.
      const [from, to] = [ids.indexOf(track.id), ids.indexOf(neighbour ?? '')]
      // If b already stands after c, to - from is negative and doesn't match a move down, so a
      // repeated change leaves the order alone. A missing track or neighbour ends here too.
      if (from < 0 || to < 0 || Math.sign(to - from) !== by) return
      ids.splice(from, 1)
      // The place found before the removal fits both ways: moving down, the neighbour has slipped
      // back by one and the track lands behind it; moving up, the track takes the neighbour's
      // place.
      ids.splice(to, 0, track.id)
    })
  }
  // The focus moves before the edit, while the row and its neighbours are still in the page.
  const remove = ({ currentTarget }: MouseEvent) => {
    const row = currentTarget.closest('li')
    // Takes the next row, else the previous one. For the last remaining track it is what follows
    // the list, the field for adding tracks.
    const next = row?.nextElementSibling ?? row?.previousElementSibling ?? row?.parentElement?.nextElementSibling
    // In a row this finds its Remove button, the last of the actions, so several tracks can be
    // removed in succession; in the field it finds the select.
    next?.querySelector<HTMLElement>('.music-track-acts > :last-child, select')?.focus()
    // The check comes first because indexOf gives -1 for a missing id, and splice at -1 would cut
    // the last track instead.
    editTracks((ids) => ids.includes(track.id) && ids.splice(ids.indexOf(track.id), 1))
  }
  return (
    <li aria-current={isNow || undefined}>
      <button type="button" className="music-track" onClick={() => playFromScreen(playlistId, track.id)}>
        {isNow ? <Volume2 className="ico" aria-hidden /> : <TransportIcon name="play" />}
        <strong>{track.title}</strong> <small>{track.creator}</small>
      </button>
      <TrackCredits track={track} />
      <div className="music-track-acts">
        <IconButton label={`Move ${track.title} up`} disabled={!above} onClick={(event) => pass(above, -1, event)}>
          <ArrowUp className="ico" aria-hidden />
        </IconButton>
        <IconButton label={`Move ${track.title} down`} disabled={!below} onClick={(event) => pass(below, 1, event)}>
          <ArrowDown className="ico" aria-hidden />
        </IconButton>
        <Button variant="remove" aria-label={`Remove ${track.title} from playlist`} onClick={remove}>
          Remove
        </Button>
      </div>
    </li>
  )
}
