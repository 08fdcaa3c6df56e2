import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { propertyPresets } from './property-presets.ts'

interface TemplateSelectProps {
  label: string
  value: string
  /** Stands for no template. */
  none: string
  onChange: (templateKey: string) => void
  /** A template is to be made of this preset first. */
  onPreset: (preset: string) => void
  disabled?: boolean
}

const presetMark = 'preset:'

/** What a property is run as: a saved template, or one that is made of a preset. */
export function TemplateSelect({ label, value, none, onChange, onPreset, disabled = false }: TemplateSelectProps) {
  const templates = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations).templates) ?? []
  return (
    <SearchSelect
      label={label}
      value={value}
      options={[
        { value: '', label: none },
        ...templates.map(({ key, name }) => ({ value: key, label: name, detail: 'Saved template' })),
        ...propertyPresets.map(([key, name]) => ({
          value: presetMark + key,
          label: name,
          detail: 'Create from preset',
        })),
      ]}
      disabled={disabled}
      onChange={(choice) =>
        choice.startsWith(presetMark) ? onPreset(choice.slice(presetMark.length)) : onChange(choice)
      }
    />
  )
}
