/*
 * Runs the template workshop: a register of saved templates, or the one template in hand with its
 * form and its work. Everything derives from the ledger's property state and from `inHand`, which
 * holds a key and not a copy, so what is shown follows later saves. The forms report whether they
 * hold unsaved text, and `open` asks before that text is lost. Choosing, starting and cancelling
 * all go through `open`. Recording doesn't: it only gives `inHand` its key, and the form stays
 * mounted.
 */
import { Plus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { Button } from '#ui/controls/button.tsx'
import { SearchSelect, SearchSelectField } from '#ui/controls/search-select.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { takeOver } from '#ui/take-over.ts'
import { PropertyImport } from '../import/property-import.tsx'
import { PostalRulesForm } from '../letters/postal-rules-form.tsx'
import { DocksAndShipyardsPanel } from '../ships/yard/docks-and-shipyards-panel.tsx'
import { Materials } from './materials.tsx'
import { propertyPresets } from './property-presets.ts'
import { TemplateForm } from './template-form.tsx'
import { TemplateRegister } from './template-register.tsx'
import { TemplateWork } from './template-work.tsx'
import './workshop.css'

/** The template in hand: a saved one by its key, or a new one. */
interface InHand {
  /**
   * Absent while a new template is unsaved; `onRecorded` fills it in.
   */
  key?: string
  /**
   * Empty when a saved template is opened, which needs no preset to begin from.
   */
  preset: string
  /** Counts those that were opened: each has a form of its own. */
  opened: number
}

/**
 * Built once outside the component, since the presets don't depend on any state.
 */
const presets = propertyPresets.map(([key, label]) => ({ value: key, label }))

/** What is saved comes first; a form only once somebody asks for it. */
export function WorkshopTools() {
  const state = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations))
  const [inHand, setInHand] = useState<InHand>()
  // Two flags, because the template form and the work form report separately, and saving one must
  // not hide that the other still has text.
  const [typed, setTyped] = useState({ template: false, work: false })
  const title = useRef<HTMLHeadingElement>(null)
  const opened = inHand?.opened
  const lastOpened = useRef(opened)
  // Moves to the heading when another template is opened or the one in hand is closed.
  // `lastOpened` starts with the first value, so nothing happens on mount. Recording changes the
  // key but not the count, so it leaves focus where somebody is typing. Effects run after the
  // commit, so the ref already points to a heading that has only just appeared.
  useEffect(() => {
    if (lastOpened.current !== opened) takeOver(title.current)
    lastOpened.current = opened
  }, [opened])
  // Has to come after the hooks, which run even while the ledger has no value yet.
  if (!state) return null
  const { templates } = state
  // Undefined for a new template, and also for a key that the ledger doesn't list. The work form
  // and the materials wait for this, not merely for a key in hand.
  const stored = templates.find(({ key }) => key === inHand?.key)

  // Without `next` it closes what is in hand. `isTyped` says whether there is text to ask about:
  // by default that of either form, but a cancelled template form passes only the flag of the
  // work, so nobody is asked twice.
  const open = async (next?: Pick<InHand, 'key' | 'preset'>, isTyped = typed.template || typed.work) => {
    // A refusal returns before any state is set, so the form and its text stay as they are.
    if (isTyped && !(await askConfirm({ title: 'Discard your unsaved template changes?', tone: 'discard' }))) return
    setTyped({ template: false, work: false })
    // The count is the React key of the open form. Going straight from one template to the next
    // takes it from 1 to 2 and mounts fresh forms. After closing it starts at 1 again, which does
    // no harm because the old form has unmounted by then.
    setInHand(next && { ...next, opened: (opened ?? 0) + 1 })
  }
  // Used with a chosen preset, or without one by the button. The button wraps it in a function, or
  // its click event would arrive as the preset.
  const begin = (preset = 'warehouse') => void open({ preset })

  return (
    <>
      {!inHand && (
        <p className="small hint pb-3">
          Set campaign rules before activating properties. Presets provide capabilities and staff roles; costs, yields
          and work remain your decisions.
        </p>
      )}
      {templates.length === 0 && !inHand ? (
        <section className="empty templates-first">
          <NavigationEmblem icon="Work" size={56} />
          <h2 className="heading">What kinds of property are there?</h2>
          <SearchSelectField
            label="Property / building preset"
            placeholder="Choose a kind"
            value=""
            options={presets}
            onChange={begin}
          />
        </section>
      ) : (
        <section aria-labelledby="property-templates">
          <header className="section-head templates-head">
            <h2 ref={title} id="property-templates" tabIndex={-1} className="heading">
              Property templates {templates.length > 0 && <span className="templates-count">{templates.length}</span>}
            </h2>
            <div>
              <SearchSelect
                label="Edit a property template"
                placeholder="Choose a template"
                value={stored?.key ?? (inHand ? 'NEW' : '')}
                options={[
                  ...(inHand && !stored ? [{ value: 'NEW', label: 'New template' }] : []),
                  ...templates.map(({ key, name }) => ({ value: key, label: name })),
                ]}
                onChange={(key) => void open({ key, preset: '' })}
              />
              {(!inHand || stored) && (
                <Button variant={inHand ? 'secondary' : 'primary'} onClick={() => begin()}>
                  <Plus className="ico" aria-hidden />
                  New template
                </Button>
              )}
            </div>
          </header>
          {inHand ? (
            <div key={inHand.opened} className="work-body template-open">
              <TemplateForm
                state={state}
                stored={stored}
                initialPreset={inHand.preset}
                // It has asked itself whether its own text may go.
                onCancel={() => void open(undefined, typed.work)}
                onState={({ dirty }) => setTyped((last) => ({ ...last, template: dirty }))}
                // What is still being typed here belongs to the saved template from now on.
                onRecorded={({ key }) => setInHand({ ...inHand, key })}
              />
              {stored ? (
                <TemplateWork
                  template={stored}
                  state={state}
                  onState={({ dirty }) => setTyped((last) => ({ ...last, work: dirty }))}
                />
              ) : (
                <p className="small hint">
                  Save the template first. Then say here what can be built, gathered or produced at such a property.
                </p>
              )}
            </div>
          ) : (
            <TemplateRegister templates={templates} onOpen={(key) => void open({ key, preset: '' })} />
          )}
        </section>
      )}
      {(!inHand || stored) && <Materials state={state} template={stored ?? templates[0]} />}
      <div className="workshop-folds">
        <DocksAndShipyardsPanel />
        <PostalRulesForm state={state} />
        <PropertyImport />
      </div>
    </>
  )
}
