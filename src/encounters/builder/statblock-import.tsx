import { Image } from 'lucide-react'
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { failureText } from '#ledger/run.ts'
import { attempt, must } from '#model/base/refusal.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { parseStatblock } from './parse-statblock.ts'

interface StatblockImportProps {
  disabled: boolean
  onImport: (creature: Combatant) => void
}

/** Makes an enemy out of a picture of its statblock, once the DM has compared both. */
export function StatblockImport({ disabled, onImport }: StatblockImportProps) {
  const [progress, setProgress] = useState<string>()
  const [error, setError] = useState('')
  const [read, setRead] = useState<{ text: string; confidence: number }>()
  const choose = async (file: File) => {
    setError('')
    setProgress('Reading statblock…')
    try {
      must(file.size <= 20 * 1024 * 1024, 'Use an image smaller than 20 MB.')
      const { readImageText } = await import('#platform/reading/ocr-reader.ts')
      setRead(await readImageText(file, setProgress))
    } catch (failure) {
      setError(failureText(failure, 'Could not read statblock'))
    }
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
      {read && (
        <StatblockReview
          {...read}
          disabled={disabled}
          close={() => setRead(undefined)}
          onAdd={(creature) => {
            setRead(undefined)
            onImport(creature)
          }}
        />
      )}
    </>
  )
}

interface StatblockReviewProps {
  text: string
  confidence: number
  disabled: boolean
  close: () => void
  onAdd: (creature: Combatant) => void
}

function StatblockReview({ text: readText, confidence, disabled, close, onAdd }: StatblockReviewProps) {
  const [text, setText] = useState(readText)
  const [id] = useState(randomId)
  const creature = attempt(() => parseStatblock(text, id))
  const isReadable = typeof creature !== 'string'
  return (
    <ThemedDialog open onOpenChange={close} title="Review statblock">
      <div className="grid gap-4">
        <p className="small">
          OCR confidence: {Math.round(confidence)}%. Compare every number with the picture. Actions, abilities and
          traits are retained in the creature’s notes.
        </p>
        <LongTextField label="Extracted statblock" rows={12} value={text} onChange={setText} />
        {isReadable ? (
          <p role="status" className="font-semibold">
            {creature.name} · AC {creature.ac} · HP {creature.maxHp} · Initiative{' '}
            {signedNumber(creature.initiativeBonus)} · CR {creature.cr} · {creature.xp} XP
          </p>
        ) : (
          <ErrorLine>Correct the creature name, Armor Class and Hit Points above before continuing.</ErrorLine>
        )}
      </div>
      <DialogFoot>
        <Button disabled={disabled || !isReadable} onClick={() => isReadable && onAdd(creature)}>
          Add reviewed creature
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
