import type { Ref } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { TemplateSelect } from '../workshop/template-select.tsx'

interface ListingTemplateFieldProps {
  ref: Ref<HTMLDivElement>
  templateKey: string
  onChange: (templateKey: string) => void
  /** A template is to be made of this preset first. */
  onPreset: (preset: string) => void
  /** What came of making one. */
  notice: string
  /** The listing came with one, which it may have lost since. */
  isMissed: boolean
  disabled: boolean
}

/** What a property is run as, once somebody buys it. */
export function ListingTemplateField(props: ListingTemplateFieldProps) {
  const { templateKey, onChange, onPreset, notice, isMissed, disabled } = props
  const templates = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations).templates)
  return (
    <div className="is-wide" ref={props.ref}>
      <FormField
        label="Property operations template"
        hint={`${templates?.length === 0 ? 'No saved operations templates yet. Choose a preset to review and save one. ' : ''}For a ship, choose “Owned ship”.`}
      >
        <TemplateSelect
          label="Property operations template"
          value={templateKey}
          none="No operations template"
          onChange={onChange}
          onPreset={onPreset}
          disabled={disabled}
        />
      </FormField>
      {notice && (
        <p role="status" className="small mt-1">
          {notice}
        </p>
      )}
      {isMissed && (
        <p className="small hint">
          This listing came from a property import. If an older save lost its operations template, choose it here again
          so a purchase creates the operating record.
        </p>
      )}
    </div>
  )
}
