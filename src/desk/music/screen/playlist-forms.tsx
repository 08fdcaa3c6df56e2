/*
 * Holds the forms that create, rename and delete playlists. Creating and renaming share NameForm,
 * which trims the typed name and passes on only one with text in it. The changes are written as
 * functions that localAudio.save applies to the library, and they run through once, whose answer
 * decides whether a form is cleared or a delete question closes.
 */
import { ChevronDown } from 'lucide-react'
import { randomId } from '#contract/cryptography.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { type AudioLibrary, type AudioPlaylist, mostPlaylists } from '../library/audio-library.ts'
import { localAudio } from '../local-audio.ts'
import { DeleteControl } from './delete-control.tsx'
import type { AudioChanges } from './use-audio-changes.ts'

interface NameFormProps {
  label: string
  button: string
  /**
   * Only the starting text of the field: what the user types afterwards stays in the form until it
   * is sent.
   */
  name?: string
  disabled?: boolean
  onSend: (name: string, form: HTMLFormElement) => void
}

function NameForm({ label, button, name, disabled, onSend }: NameFormProps) {
  const send = (form: HTMLFormElement) => {
    // The key must match the name given to the text field below. A text field yields a string,
    // which is why the cast holds.
    const typed = (new FormData(form).get('name') as string).trim()
    // A name of spaces alone passes the browser's required check, so it is dropped here after
    // trimming.
    if (typed !== '') onSend(typed, form)
  }
  return (
    <Form className="music-name" onSend={send}>
      <TextField label={label} name="name" defaultValue={name} maxLength={80} required autoComplete="off" />
      <Button type="submit" variant="secondary" disabled={disabled}>
        {button}
      </Button>
    </Form>
  )
}

interface CreatePlaylistProps {
  library: AudioLibrary
  once: AudioChanges['once']
  onCreated: (id: string) => void
}

/**
 * Creation is disabled once the library holds mostPlaylists playlists.
 */
export function CreatePlaylist({ library, once, onCreated }: CreatePlaylistProps) {
  async function create(name: string, form: HTMLFormElement) {
    // Made before the save, so that the same id can be passed to onCreated afterwards.
    const id = randomId()
    const isKept = await once(() => localAudio.save(({ playlists }) => void playlists.push({ id, name, tracks: [] })))
    // The typed name stays in the field when the playlist wasn't kept.
    if (!isKept) return
    onCreated(id)
    form.reset()
  }
  return (
    <NameForm
      label="New playlist name"
      button="Create playlist"
      disabled={library.playlists.length >= mostPlaylists}
      onSend={(name, form) => void create(name, form)}
    />
  )
}

export function ManagePlaylist({ playlist, once }: { playlist: AudioPlaylist; once: AudioChanges['once'] }) {
  const { id, name } = playlist
  const rename = (chosen: string) =>
    localAudio.save(({ playlists }) => {
      // Looked up by id in the library being saved, not taken from the props. If the playlist is
      // no longer there, nothing is renamed.
      const changed = playlists.find((other) => other.id === id)
      if (changed) changed.name = chosen
    })
  // Removes the playlist and what points to it, but leaves the library's tracks alone, as the
  // question promises.
  const remove = () =>
    localAudio.save((library) => {
      library.playlists = library.playlists.filter((other) => other.id !== id)
      // Assignments that name this playlist go too. With "a" and "b" assigned to two keys,
      // removing "b" leaves only the entry for "a".
      library.assignments = Object.fromEntries(
        Object.entries(library.assignments).filter(([, assigned]) => assigned !== id),
      )
    })
  return (
    <details className="music-manage">
      <summary className="disclosure-summary">
        <span className="disclosure-title">Manage {name}</span>
        <ChevronDown className="ico disclosure-chevron" aria-hidden />
      </summary>
      <NameForm
        label="Playlist name"
        button="Rename playlist"
        name={name}
        onSend={(chosen) => void once(() => rename(chosen))}
      />
      <DeleteControl
        label="Delete playlist"
        variant="danger"
        question="Delete this playlist? Its audio files stay in your library."
        confirmLabel="Confirm delete playlist"
        onConfirm={() => once(remove)}
      />
    </details>
  )
}
