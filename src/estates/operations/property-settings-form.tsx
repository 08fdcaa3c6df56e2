/*
 * Draws the form for a property's operating record and turns its draft into a ledger command. The
 * draft starts from the stored site or, where there is none, from defaults made here, and choosing
 * a template rewrites part of it. A property without a record that gets a ship template shows the
 * template field alone and is sent as a ship setup. Picking a preset puts a review in the form's
 * place; leaving it brings the form back, with the made template chosen if there is one.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { isShipTemplate } from '#model/rules/estates/properties-awaiting-setup.ts'
import { accessUnder } from '#model/rules/estates/storage-access.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { showTop } from '#ui/take-over.ts'
import { TemplateReview } from '../workshop/template-review.tsx'
import { TemplateSelect } from '../workshop/template-select.tsx'
import { PropertyCommandForm } from './property-command-form.tsx'
import type { PropertyPart } from './property-part.ts'

/**
 * Keyed by the type of `access`, so a new kind of access doesn't compile until it has a label
 * here.
 */
const accessLabels: Record<PropertySite['access'], string> = {
  owner: 'Owner only',
  'party-members': 'Assigned party characters (party property)',
  selected: 'Owner and selected characters',
}

/** The DM says what a property is run as, and who may use its store. */
export function PropertySettingsForm({ holding, state }: Omit<PropertyPart, 'site'>) {
  const { sites, templates } = state
  // An empty list stands in while the ledger gives no value, so the lookup and the filter below
  // need no check of their own.
  const purses = useLedgerValue((table) => pursesToChoose(table)) ?? []
  const stored = sites.find(({ propertyId }) => propertyId === holding.id)
  // The form's key holds the property's id, which keeps the drafts of two properties apart.
  // Without a stored site it starts switched off, with no template and no weight limit, and with
  // the access that follows from the purse holding the property.
  const edit = useDraft<PropertySite>({
    form: `site/${holding.id}`,
    subject: 'property operation',
    stored: stored ?? {
      propertyId: holding.id,
      templateKey: '',
      enabled: false,
      access: accessUnder(findById(purses, holding.purseId)),
      accessPurseIds: [],
      capacityWeight: null,
      completedTemplates: [],
      notes: '',
    },
  })
  const { draft, change } = edit
  // A `capacityWeight` of null means no limit, while 0 is a limit of nothing. Unticking "Unlimited
  // storage weight" therefore sets 0, which brings up the number field, and ticking it again drops
  // the number.
  const { templateKey, access, accessPurseIds, capacityWeight } = draft
  // Undefined when no listed template has the draft's key; `isNewShip` is then false and the
  // ordinary fields show.
  const template = templates.find(({ key }) => key === templateKey)
  // A ship has more to it than its store: its setup makes all of it, and the rest can be said afterwards.
  const isNewShip = !stored && template !== undefined && isShipTemplate(template)
  /** The preset of which a template is being made. */
  const [preset, setPreset] = useState('')
  // Set when a review is left and not reset afterwards. The review replaces the whole form, so the
  // template field is mounted anew on return and gets `showTop` as its ref then.
  const [hasReviewed, setReviewed] = useState(false)
  // What was told about a template just made. It goes once another template is chosen or the form
  // is recorded.
  const [saved, setSaved] = useState<ToldOutcome>()
  const savedText = useOutcomeText(saved)
  // The capacity is replaced even if it was typed by hand: a template that stores 500 puts 500 in
  // the draft, one without storage puts null. A stored site keeps its `enabled`, and access and
  // notes stay as they are.
  const chooseTemplate = (template: PropertyTemplate | undefined) =>
    change({
      templateKey: template?.key ?? '',
      capacityWeight: template?.storage?.capacityWeight ?? null,
      // Whoever says what a new property is run as wants it to run.
      ...(!stored && { enabled: template !== undefined }),
    })
  // Stands below all the hooks, because React needs them called in the same order on every render,
  // whether the form or the review is shown.
  if (preset)
    return (
      <TemplateReview
        preset={preset}
        purpose="settings"
        onLeave={(made) => {
          setPreset('')
          setReviewed(true)
          // Left without a template: the draft keeps what it had and nothing is told.
          if (!made) return
          // Hands over the template itself instead of its key, so its capacity reaches the draft
          // even if the `templates` of this render don't list it yet.
          chooseTemplate(made.template)
          setSaved(made.told)
        }}
      />
    )
  // Three cases end in a command. A new ship sends its id and template key, so the draft's access
  // and notes stay out of it. A stored site sends the draft with `edit.base` as `before`. Any
  // other new property sends the draft with null there, which says that no record is expected.
  return (
    <PropertyCommandForm
      title="Property settings"
      heading="Property settings & permissions"
      submitDisabled={!templateKey}
      edit={edit}
      onRecorded={() => setSaved(undefined)}
      command={() =>
        isNewShip
          ? { kind: 'estate-ship-setup', propertyId: holding.id, templateKey, attachments: [] }
          : { kind: 'estate-site', before: stored ? edit.base : null, site: draft }
      }
    >
      <div ref={hasReviewed ? showTop : undefined} tabIndex={-1} className="field scroll-mt-24">
        <span className="label" aria-hidden>
          Property template
        </span>
        <TemplateSelect
          label="Property template"
          value={templateKey}
          none="Choose a template"
          onChange={(key) => {
            setSaved(undefined)
            // A key that no template has gives undefined, which `chooseTemplate` takes as no
            // template: the limit goes, and a new property is switched off again.
            chooseTemplate(templates.find((one) => one.key === key))
          }}
          onPreset={setPreset}
        />
        {savedText && (
          <p role="status" className="small">
            {savedText}
          </p>
        )}
      </div>
      {!isNewShip && (
        <>
          <CheckboxRow label="Enable this property's operations" {...edit.tick('enabled')} />
          <SelectField label="Storage access" options={accessLabels} {...edit.field('access')} />
          {access === 'selected' && (
            <div className="work-ticks">
              <TickRows
                rows={purses.filter(({ kind }) => kind === 'character')}
                ticked={accessPurseIds}
                onTick={(ticked) => change({ accessPurseIds: ticked })}
              />
            </div>
          )}
          <CheckboxRow
            label="Require DM approval before player withdrawals"
            checked={draft.withdrawalApproval ?? false}
            onChange={(withdrawalApproval) => change({ withdrawalApproval })}
          />
          <CheckboxRow
            label="Unlimited storage weight"
            checked={capacityWeight === null}
            onChange={(isUnlimited) => change({ capacityWeight: isUnlimited ? null : 0 })}
          />
          {capacityWeight !== null && (
            <NumberField
              label="Storage weight capacity"
              max={1_000_000_000_000}
              step={0.01}
              value={capacityWeight}
              onChange={(weight) => change({ capacityWeight: weight })}
            />
          )}
          <div className="work-wide">
            <LongTextField label="Operating notes" maxLength={4000} {...edit.field('notes')} />
          </div>
        </>
      )}
    </PropertyCommandForm>
  )
}
