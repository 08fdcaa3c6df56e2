/*
 * Lets a DM edit six shortcuts as a draft. `PinEditor` holds the rows and `PinFields` reports each
 * change of a single pin back to it, so the caller's pins stay as they were until saving. Saving
 * and reloading both pass through `normalizeDeskPins`, which brings the rows back to six valid
 * pins.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { deskDestinations, pinIcons } from './desk-destinations.ts'
import { type DeskPin, longestPinLabel, normalizeDeskPins, pinEmblem, pinOf } from './desk-pins.ts'

interface PinEditorProps {
  pins: readonly DeskPin[]
  /**
   * Has to reject when saving fails, because the editor takes a fulfilled promise as saved and
   * closes.
   */
  onSave: (pins: readonly DeskPin[]) => Promise<void>
  /** Reads what the account has now. */
  onReload: () => Promise<{ items: readonly unknown[] }>
  onClose: () => void
}

/** Arranges six pins; nothing holds before it is saved. */
export function PinEditor({ pins, onSave, onReload, onClose }: PinEditorProps) {
  // The pins given are only the start of the draft; a later change of the property doesn't
  // overwrite what is being edited.
  const [rows, setRows] = useState(pins)
  const { isBusy, report } = useAction()
  const change = (place: number, pin: DeskPin) => setRows(rows.with(place, pin))
  // Trades two neighbours in a copy of the rows. Moving the third pin up calls this with 2 and 1.
  // A place outside the list finds no pin and changes nothing, which also keeps `with` from
  // counting -1 from the end.
  const swap = (place: number, other: number) => {
    const [a, b] = [rows[place], rows[other]]
    if (a && b) setRows(rows.with(place, b).with(other, a))
  }
  const save = async () => {
    // A label may be empty while it is typed; here it gets the name of its screen. If this fails,
    // the steps after it are skipped and the draft stays open.
    await onSave(normalizeDeskPins(rows, 'dm'))
    toast.success('Account shortcuts saved')
    onClose()
  }
  // Replaces unsaved changes, but only once the account has answered; a failed reload leaves the
  // rows alone.
  const reload = async () => setRows(normalizeDeskPins((await onReload()).items, 'dm'))

  // Rows are keyed by place because two pins may share a destination. Moving one therefore changes
  // what the fields show, not which row they belong to.
  return (
    <ThemedDialog open onOpenChange={onClose} title="Customize shortcuts">
      <p>Choose six destinations. Saved to your account for this role across devices.</p>
      <ol className="pin-editor">
        {rows.map((pin, place) => (
          <li key={place}>
            <NavigationEmblem icon={pinEmblem(pin)} size={28} />
            <PinFields pin={pin} number={place + 1} onChange={(next) => change(place, next)} />
            <div className="flex">
              <IconButton
                label={`Move button ${place + 1} up`}
                disabled={place === 0}
                onClick={() => swap(place, place - 1)}
              >
                <ArrowUp className="ico" aria-hidden />
              </IconButton>
              <IconButton
                label={`Move button ${place + 1} down`}
                disabled={place === rows.length - 1}
                onClick={() => swap(place, place + 1)}
              >
                <ArrowDown className="ico" aria-hidden />
              </IconButton>
            </div>
          </li>
        ))}
      </ol>
      <DialogFoot>
        <Button variant="secondary" onClick={() => setRows(normalizeDeskPins([], 'dm'))}>
          Restore defaults
        </Button>
        <Button variant="secondary" disabled={isBusy} onClick={() => void report(reload, 'Unable to reload.')}>
          Reload account shortcuts
        </Button>
        <Button disabled={isBusy} onClick={() => void report(save, 'Unable to save shortcuts.')}>
          Save shortcuts
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

interface PinFieldsProps {
  pin: DeskPin
  number: number
  onChange: (pin: DeskPin) => void
}

/**
 * Keeps no state: each field passes on a whole pin, with its own change put over the old one.
 */
function PinFields({ pin, number, onChange }: PinFieldsProps) {
  // Without a role this is the DM's list, which matches the role used for saving.
  const destinations = deskDestinations()
  return (
    <>
      <SelectField
        label={`Button ${number}`}
        options={destinations.map(({ id, label }) => ({ value: id, label }))}
        value={pin.destination}
        onChange={(value) => {
          const chosen = destinations.find(({ id }) => id === value)
          // Another screen brings its own label and icon, so those typed or chosen before are
          // lost.
          if (chosen) onChange(pinOf(chosen))
        }}
      />
      <TextField
        label="Label"
        value={pin.label}
        maxLength={longestPinLabel}
        onChange={(label) => onChange({ ...pin, label })}
      />
      <SelectField
        label={`Button ${number} icon`}
        options={pinIcons}
        value={pin.icon}
        onChange={(icon) => onChange({ ...pin, icon })}
      />
    </>
  )
}
