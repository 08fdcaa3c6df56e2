import { useId, useState } from 'react'
import { ErrorLine } from '../messages/error-line.tsx'
import { asTyped } from './as-typed.ts'
import { selectOnArrival } from './select-on-arrival.ts'
import { TextInput } from './text-input.tsx'

interface InlineEditFieldProps<Value> {
  ariaLabel: string
  /** The stored value as it reads. */
  shown: string
  value: Value
  placeholder?: string
  /**
   * Gets what was typed and the value that the edit began with. A text says why it can't be saved; undefined that there
   * is nothing to save.
   */
  save: (text: string, before: Value) => Promise<boolean> | string | undefined
}

/** A stored value that is written over where it stands, and saved with Enter or when the field is left. */
export function InlineEditField<Value>({ ariaLabel, shown, value, placeholder, save }: InlineEditFieldProps<Value>) {
  const [edit, setEdit] = useState<{ text: string; before: Value; fault?: string }>()
  const [isSaving, setSaving] = useState(false)
  const faultId = useId()
  const finish = async () => {
    if (!edit || isSaving) return
    const saving = save(edit.text, edit.before)
    if (typeof saving === 'string') return setEdit({ ...edit, fault: saving })
    if (saving) {
      setSaving(true)
      await saving
      setSaving(false)
    }
    setEdit(undefined)
  }
  return (
    <>
      <TextInput
        className="input--blank"
        autoComplete="off"
        // A price or a count is written anew, a name mostly mended.
        {...(typeof value !== 'string' && { ...asTyped, ...selectOnArrival({}) })}
        aria-label={ariaLabel}
        aria-invalid={edit?.fault !== undefined}
        aria-describedby={edit?.fault && faultId}
        placeholder={placeholder}
        readOnly={isSaving}
        value={edit?.text ?? shown}
        onChange={(text) => setEdit({ before: value, ...edit, text })}
        onBlur={() => void finish()}
        onKeyDown={(event) => {
          if (event.key === 'Enter') void finish()
          if (event.key === 'Escape') setEdit(undefined)
        }}
      />
      <ErrorLine id={faultId}>{edit?.fault}</ErrorLine>
    </>
  )
}
