/*
 * Reads a statblock out of a picture and lets the DM correct the text before its creatures are
 * added. The chosen file goes through the text reader into a draft, and the review dialog parses
 * that draft again on every render, so the list shown is what the button will add. The draft's
 * `confidence` doubles as the sign that a picture was read: without it there is neither a review
 * button nor a dialog. Closing the dialog keeps the draft; adding the creatures discards it.
 */
import { Image } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { failureText } from '#platform/failure-text.ts'
import { withoutLineEnds } from '#platform/printed-lines.ts'
import { attempt, must } from '#model/base/refusal.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { creaturesIn, unreadableStatblock } from './parse-statblock.ts'

interface StatblockImportProps {
  disabled: boolean
  onImport: (creatures: readonly Combatant[]) => void
}

/** Makes an enemy out of a picture of its statblock, once the DM has compared both. */
export function StatblockImport({ disabled, onImport }: StatblockImportProps) {
  // Holds the present step of the reading. While it is set, it replaces the button's label and
  // blocks a second file.
  const [progress, setProgress] = useState<string>()
  const [error, setError] = useState('')
  // What was corrected by hand is more work than the picture, and a thumb beside the dialog closes it.
  const [isOpen, setOpen] = useState(false)
  // The blank draft leaves `confidence` out, which is how an empty draft differs from a picture in
  // which no text was found.
  const edit = useDraft<ReadStatblock>({ form: 'statblock', subject: 'statblock', blank: () => ({ text: '' }) })
  const { draft, change, discard } = edit
  const choose = async (file: File) => {
    setError('')
    setProgress('Reading statblock…')
    try {
      // Checked inside the `try`, so that the refusal is shown like a failed reading. The limit is
      // 20,971,520 bytes, and a file of just that size still passes.
      must(file.size <= 20 * 1024 * 1024, 'Use an image smaller than 20 MB.')
      // Loaded when a picture is chosen, so that opening the page doesn't fetch the reader.
      const { readImageText } = await import('#platform/reading/ocr-reader.ts')
      const { text, confidence } = await readImageText(file, setProgress)
      // The notice of an earlier page speaks of the last one.
      discard()
      // Runs after the reading has succeeded: a picture that fails leaves the former draft as it
      // was.
      change({ text: withoutLineEnds(text), confidence })
      setOpen(true)
    } catch (failure) {
      setError(failureText(failure, 'Could not read statblock'))
    }
    // Reached after a failure as well, because the `catch` doesn't throw again; otherwise the
    // button would stay disabled.
    setProgress(undefined)
  }
  return (
    <>
      <FileButton
        label="Import statblock picture"
        accept="image/png,image/jpeg,image/webp"
        variant="ghost"
        disabled={disabled || progress !== undefined}
        onChoose={(file) => void choose(file)}
      >
        <Image className="ico" aria-hidden />
        {progress ?? 'Import statblock picture'}
      </FileButton>
      <ErrorLine>{error}</ErrorLine>
      {draft.confidence !== undefined && (
        <Button variant="ghost" disabled={disabled} onClick={() => setOpen(true)}>
          Review statblock
        </Button>
      )}
      {isOpen && draft.confidence !== undefined && (
        <StatblockReview
          text={draft.text}
          confidence={draft.confidence}
          notice={<DraftNotice of={edit} />}
          write={(text) => change({ text })}
          disabled={disabled}
          close={() => setOpen(false)}
          onAdd={(creatures) => {
            // Discarding takes `confidence` away, and the dialog and the review button go with it.
            discard()
            onImport(creatures)
          }}
        />
      )}
    </>
  )
}

interface ReadStatblock {
  text: string
  /** In percent; none before a picture was read. */
  confidence?: number
}

/**
 * Both values of the draft are required here, as the dialog is rendered once a confidence is
 * known.
 */
interface StatblockReviewProps extends Required<ReadStatblock> {
  notice: ReactNode
  write: (text: string) => void
  disabled: boolean
  close: () => void
  onAdd: (creatures: readonly Combatant[]) => void
}

function StatblockReview({ text, confidence, notice, write, disabled, close, onAdd }: StatblockReviewProps) {
  // Made once per opened dialog, so that the creatures keep their ids and list keys while the text
  // is being typed.
  const [id] = useState(randomId)
  // The first creature gets the bare id, since place 0 counts as empty; the second gets the id
  // followed by 1, the third by 2. A refusal comes back as its sentence instead of being thrown.
  const creatures = attempt(() => creaturesIn(text, (place) => `${id}${place || ''}`))
  const isReadable = typeof creatures !== 'string'
  return (
    <ThemedDialog open onOpenChange={close} title="Review statblock">
      <div className="grid gap-4">
        <p className="small">
          OCR confidence: {Math.round(confidence)}%. Compare every number with the picture. Actions, abilities and
          traits are retained in the creature’s notes.
        </p>
        <LongTextField label="Extracted statblock" rows={12} value={text} onChange={write} />
        {notice}
        {isReadable ? (
          <ul role="status" className="font-semibold">
            {creatures.map((creature) => (
              <li key={creature.id}>
                {creature.name} · AC {creature.ac} · HP {creature.maxHp} · Initiative{' '}
                {signedNumber(creature.initiativeBonus)} · CR {creature.cr} · {creature.xp} XP
              </li>
            ))}
          </ul>
        ) : (
          <ErrorLine>
            {creatures === unreadableStatblock
              ? 'Correct the creature name, Armor Class and Hit Points above before continuing.'
              : creatures}
          </ErrorLine>
        )}
      </div>
      <DialogFoot>
        <Button disabled={disabled || !isReadable} onClick={() => isReadable && onAdd(creatures)}>
          {isReadable && creatures.length > 1 ? 'Add reviewed creatures' : 'Add reviewed creature'}
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
