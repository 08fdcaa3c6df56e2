import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import type { GridMode } from './use-grid-mode.tsx'

/** Grid mode as a field among others. */
export function GridModeSelect({ mode: { isOn, isBusy, set } }: { mode: GridMode }) {
  return (
    <FormField label="Grid mode">
      <Select
        value={isOn ? 'on' : 'off'}
        disabled={isBusy}
        onChange={({ currentTarget }) => set(currentTarget.value === 'on')}
      >
        <option value="on">On · snap to squares</option>
        <option value="off">Off · move freely</option>
      </Select>
    </FormField>
  )
}
