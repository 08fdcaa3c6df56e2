import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { Button } from '#ui/controls/button.tsx'
import { PropertyImport } from '../import/property-import.tsx'
import { PostalRulesForm } from '../letters/postal-rules-form.tsx'
import { DocksAndShipyardsPanel } from '../ships/yard/docks-and-shipyards-panel.tsx'
import { PropertyTemplateEditor } from './property-template-editor.tsx'
import './workshop.css'

export function WorkshopTools() {
  const state = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations))
  const [isBusy, setBusy] = useState(false)
  const keys = state?.templates.map(({ key }) => key).join() ?? ''
  /** The editor begins anew with other templates, but not while somebody writes in it. */
  const [begun, setBegun] = useState({ keys, initialKey: '' })
  if (!isBusy && begun.keys !== keys) setBegun({ keys, initialKey: '' })
  const [saved, setSaved] = useState<{ key: string; name: string; told: ToldOutcome; within: string }>()
  const notice = useOutcomeText(saved?.told)
  if (!state) return null
  return (
    <>
      <p className="work-wide">
        Set campaign rules before activating properties. Presets provide capabilities and staff roles; costs, yields and
        work remain your decisions.
      </p>
      <div className="work-wide workshop-folds">
        <DocksAndShipyardsPanel />
      </div>
      {saved && saved.within !== begun.keys && begun.initialKey === '' && (
        <div className="work-wide banner">
          <p role="status" tabIndex={-1} ref={focusOn}>
            {notice}
          </p>
          <Button variant="secondary" onClick={() => setBegun({ keys, initialKey: saved.key })}>
            Add work to {saved.name}
          </Button>
        </div>
      )}
      <PropertyTemplateEditor
        key={`${begun.keys} ${begun.initialKey}`}
        state={state}
        initialKey={begun.initialKey}
        onState={({ dirty, busy }) => setBusy(dirty || busy)}
        onRecorded={({ key, name }, outcome) =>
          setSaved({ key, name, told: { ...outcome, text: `“${name}” saved.` }, within: begun.keys })
        }
      />
      <div className="work-wide workshop-folds">
        <PostalRulesForm state={state} />
        <PropertyImport />
      </div>
    </>
  )
}

/** The form that was sent is gone: whoever uses the keyboard goes on from here. */
const focusOn = (notice: HTMLElement | null) => notice?.focus()
