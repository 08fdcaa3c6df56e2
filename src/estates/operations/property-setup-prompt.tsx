/*
 * Offers the form that creates the missing operating record of a property. What is needed comes in
 * as a holding, perhaps a suggested template, and attachments; the choice starts at the
 * suggestion. On submitting, `setUp` looks the chosen template up and builds either a ship setup
 * or a new site from it.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import { isShipTemplate, type PropertyAwaitingSetup } from '#model/rules/estates/properties-awaiting-setup.ts'
import { newPropertySite } from '#model/rules/estates/setup-purchased-property.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { PropertyCommandForm } from './property-command-form.tsx'

interface PropertySetupPromptProps {
  need: PropertyAwaitingSetup
  state: PropertyOperationsState
}

/** Makes up for what the purchase of a property left out. */
export function PropertySetupPrompt({ need, state: { templates } }: PropertySetupPromptProps) {
  const { holding, template: suggested, attachments } = need
  const owner = useLedgerValue(({ purses }) => findById(purses, holding.purseId))
  // The suggestion counts for the first render; a later change of `need` leaves the choice alone
  // while the prompt stays mounted.
  const [templateKey, setTemplateKey] = useState(suggested?.key ?? '')
  const setUp = (): DeviceCommand => {
    const template = templates.find(({ key }) => key === templateKey)
    // Stops with these words if the chosen key is no longer among the templates, and lets the
    // lines below use `template` as defined.
    must(template, "Choose this property's operations template.")
    // Attachments go with the suggested template: with two attached, keeping the suggestion sends
    // both, and choosing another template sends none. The list is copied, so the command doesn't
    // share the one in `need`.
    const attached = template.key === suggested?.key ? [...attachments] : []
    return isShipTemplate(template)
      ? { kind: 'estate-ship-setup', propertyId: holding.id, templateKey, attachments: attached }
      : { kind: 'estate-site', before: null, site: newPropertySite(holding.id, template, attached, owner) }
  }
  return (
    <PropertyCommandForm
      title="Set up operations"
      label="Set up operations"
      edit={null}
      disabled={templates.length === 0}
      submitDisabled={!templateKey}
      command={setUp}
    >
      <p className="say">
        This property was bought from a market listing, but no operating record was created. Choose its template to
        create the record a purchase creates now. No coins are charged and the deed is unchanged. Only the DM sees this.
        {templates.length === 0 && ' Create or import a property template in the DM estate workshop first.'}
      </p>
      <SelectField
        label="Operations template for this property"
        none="Choose a template"
        options={templates.map(({ key, name }) => ({
          value: key,
          label: key === suggested?.key ? `${name} (suggested)` : name,
        }))}
        value={templateKey}
        onChange={setTemplateKey}
      />
    </PropertyCommandForm>
  )
}
