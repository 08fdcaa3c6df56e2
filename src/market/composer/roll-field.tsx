import { Dices } from 'lucide-react'
import { longestShopName } from '#model/records/shops/shop.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'

interface RollFieldProps {
  label: string
  value: string
  onChange: (value: string) => void
  onRoll: () => void
  rollLabel: string
  placeholder?: string
  /** Names of the DM's own list, and what choosing one is called. */
  saved: { label: string; prompt: string; names: readonly string[] }
}

/** A name to type, to roll for, or to take from the DM's own list. */
export function RollField({ label, value, onChange, onRoll, rollLabel, placeholder, saved }: RollFieldProps) {
  return (
    <div className="composer-roll">
      <TextField
        label={label}
        autoComplete="off"
        maxLength={longestShopName}
        placeholder={placeholder}
        value={value}
        onChange={onChange}
      />
      <IconButton label={rollLabel} title={rollLabel} onClick={onRoll}>
        <Dices className="ico" aria-hidden />
      </IconButton>
      {saved.names.length > 0 && (
        <Select aria-label={saved.label} none={saved.prompt} options={saved.names} value="" onChange={onChange} />
      )}
    </div>
  )
}
