/*
 * Offers grid mode as a select with booleans for values, so a choice goes to `set` as it is; it is
 * disabled while `isBusy`.
 */
import { SelectField } from '#ui/controls/select.tsx'
import type { GridMode } from './use-grid-mode.tsx'

/** Grid mode as a field among others. */
export function GridModeSelect({ mode: { isOn, isBusy, set } }: { mode: GridMode }) {
  return (
    <SelectField
      label="Grid mode"
      options={[
        { value: true, label: 'On · snap to squares' },
        { value: false, label: 'Off · move freely' },
      ]}
      value={isOn}
      disabled={isBusy}
      onChange={set}
    />
  )
}
