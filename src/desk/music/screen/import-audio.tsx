/*
 * Shows a form that takes one audio file with its title, creator, source and license into the
 * device library and the chosen playlist. Choosing a file suggests a title and opens the other
 * fields, which write to a draft. Sending needs a file, a playlist and the permission tick, and
 * runs through the shared once, which reports whether the import was kept. Only then are file,
 * draft, tick and form cleared, so a refused import can be sent again as it stands.
 */
import { Music } from 'lucide-react'
import { useState } from 'react'
import { cutText } from '#model/base/text.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import {
  type AudioLibrary,
  audioLicenses,
  type AudioPlaylist,
  importedBytes,
  mostImported,
  normalizeAudioSource,
} from '../library/audio-library.ts'
import { type AudioDetails, audioFileEndings } from '../library/local-audio-store.ts'
import { localAudio } from '../local-audio.ts'
import type { AudioChanges } from './use-audio-changes.ts'

interface ImportAudioProps {
  library: AudioLibrary
  /**
   * Without a playlist the form can be filled in, but its submit button stays disabled.
   */
  playlist: AudioPlaylist | undefined
  changes: AudioChanges
}

/**
 * A new draft starts from these values, and a finished import returns to them.
 */
const blank: AudioDetails = { title: '', creator: '', source: '', license: 'CC0-1.0', notes: '' }

/** Takes in a file of the DM's, with what should be known of it later. */
export function ImportAudio({ library, playlist, changes: { isBusy, once } }: ImportAudioProps) {
  // The file and the permission tick live in plain state beside the draft, which holds only the
  // written details.
  const [file, setFile] = useState<File>()
  const edit = useDraft({ form: 'audio-import', subject: 'audio import', blank: () => blank })
  const [isPermitted, setPermitted] = useState(false)
  const { base } = edit
  const { title, creator, source, license, notes } = edit.draft
  const keepFocus = useKeptFocus(isBusy)

  // Imports the chosen file, then empties the form. The order matters: nothing is cleared until
  // the import is known to be kept.
  async function add(form: HTMLFormElement) {
    // This also narrows file and playlist to defined values for the calls below.
    if (!file || !playlist || !isPermitted) return
    // Asked for before the work starts, because the file input and the submit button are disabled
    // while it runs, and a disabled control can't hold the focus.
    keepFocus()
    const isKept = await once(async () => {
      // The source is left out here, because it goes through its own normalizing in the next step
      // instead of a plain trim.
      const trimmed = { title: title.trim(), creator: creator.trim(), notes: notes.trim(), license }
      await localAudio.import(file, { ...trimmed, source: normalizeAudioSource(source) }, playlist.id)
    }, 'Audio added to your device library.')
    // After a refusal all that was entered stays, the permission tick included.
    if (!isKept) return
    // The button goes with what it added.
    keepFocus(form.querySelector('[type=file]'))
    // With no file and a draft back at its blank values, the detail fields fold away, and the
    // submit button with them.
    setFile(undefined)
    edit.settle(blank)
    // The next import starts with the tick off, so permission is confirmed again.
    setPermitted(false)
    // React doesn't control the value of a file input, so clearing the state alone would leave the
    // old choice in it. Choosing the same file again would then bring no change event.
    form.reset()
  }

  // One byte total feeds both the text and the bar. For the text, 52,428,800 bytes divided twice
  // by 1024 gives "50.0 MB", while the bar takes its share of mostImported.
  const imported = importedBytes(library)
  return (
    <section className="music-import sheet" data-tone="paper" aria-label="Import licensed audio">
      <h2 className="subheading">Add your audio</h2>
      <p className="say hint">
        Choose audio you created or have permission to use. Record its creator, source and license for future reference.
      </p>
      <Form onSend={add}>
        <FormField label="Audio file · up to 50 MB">
          <span className="btn btn--quiet music-file">
            <Music className="ico" aria-hidden />
            <span>{file?.name ?? 'Choose a file'}</span>
            <input
              type="file"
              accept={['audio/*', ...audioFileEndings].join()}
              required
              aria-invalid={false}
              disabled={isBusy}
              onChange={({ currentTarget }) => {
                // The list can be empty, which leaves no file and an empty suggested title.
                // Otherwise the title is the file name without its last ending, so
                // "tavern.night.mp3" gives "tavern.night", cut to the 160 characters that the
                // title field takes.
                const [chosen] = currentTarget.files ?? []
                setFile(chosen)
                // A title that was typed stays.
                const named = { ...base, title: cutText(chosen?.name.replace(/\.[^.]*$/, '') ?? '', 160) }
                edit.settle(named, base)
              }}
            />
          </span>
        </FormField>
        {(file || edit.isDirty) && (
          <>
            <TextField label="Track title" required maxLength={160} {...edit.field('title')} />
            <TextField label="Creator" required maxLength={160} {...edit.field('creator')} />
            <TextField
              label="Source link (optional)"
              type="url"
              placeholder="https://"
              maxLength={1000}
              {...edit.field('source')}
            />
            <SelectField label="License" options={audioLicenses} {...edit.field('license')} />
            <LongTextField label="Attribution / permission notes" maxLength={2000} {...edit.field('notes')} />
            <CheckboxRow label="I have permission to use this file." checked={isPermitted} onChange={setPermitted} />
            <DraftNotice of={edit} />
            <Button type="submit" variant="primary" disabled={isBusy || !playlist || !isPermitted}>
              Add audio to {playlist?.name ?? 'playlist'}
            </Button>
          </>
        )}
      </Form>
      <p className="small hint">
        Imported files play locally without a network connection. This library is shared by DMs using this device, stays
        out of campaign backups and account sync, and may be removed if you clear browser storage. Keep your original
        files.
      </p>
      <p className="small">{(imported / 1024 / 1024).toFixed(1)} MB of 200 MB local import limit</p>
      <div className="meter" aria-hidden>
        <i style={{ width: `${(100 * imported) / mostImported}%` }} />
      </div>
    </section>
  )
}
