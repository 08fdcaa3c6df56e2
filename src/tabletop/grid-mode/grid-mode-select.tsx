import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import type { GridMode } from './use-grid-mode.tsx'

/** Grid mode as a field among others. */
export function GridModeSelect({ mode: { isOn, isBusy, set } }: { mode: GridMode }) {
  return (
    <FormField label="Grid mode">
      <Select
        options={[
          { value: true, label: 'On · snap to squares' },
          { value: false, label: 'Off · move freely' },
        ]}
        value={isOn}
        disabled={isBusy}
        onChange={set}
      />
    </FormField>
  )
}
