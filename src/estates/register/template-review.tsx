/*
 * Wraps the property template editor for somebody who is in the middle of a listing. The editor's
 * busy state is kept here and passed on to the caller, and there are two ways out: saving, which
 * hands over the new template's key and a message, and a confirmed discard, which hands over
 * nothing.
 */
import { useState } from 'react'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { Button } from '#ui/controls/button.tsx'
import { PropertyTemplateEditor } from '../workshop/property-template-editor.tsx'

interface TemplateReviewProps {
  preset: string
  onBusy: (isBusy: boolean) => void
  /** With the template's key once it is saved, and what to say of it. */
  onLeave: (saved?: { key: string; told: ToldOutcome }) => void
}

/** A template is made for a listing, whose own form waits meanwhile. */
export function TemplateReview({ preset, onBusy, onLeave }: TemplateReviewProps) {
  const state = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations))
  const [isBusy, setBusy] = useState(false)
  const { locked, reason } = useFinanceReadiness()
  // Calls `onLeave` without an argument, which tells the caller that no template was saved.
  // Declining the question changes nothing.
  const leave = async () => {
    const question = {
      title: 'Discard this unsaved template?',
      body: 'You return to your listing draft, which is retained.',
    }
    if (await askConfirm({ ...question, tone: 'discard' })) onLeave()
  }
  // Without readable property operations there is nothing for the editor to work on, so nothing is
  // rendered, not even the way back.
  if (!state) return null
  return (
    <section className="grid gap-4" aria-labelledby="template-review">
      <header className="grid gap-2">
        <h3 id="template-review" ref={beginHere} tabIndex={-1} className="subheading">
          Review operations template
        </h3>
        <p className="small">
          Your listing draft is retained. Review this preset and save the template to select it for the listing.
          Creating a template does not buy a property or configure an owned ship.
        </p>
        <Button variant="outline" className="justify-self-start" disabled={isBusy} onClick={() => void leave()}>
          Return to listing without saving template
        </Button>
      </header>
      {reason && (
        <p role="status" className="small">
          {reason}
        </p>
      )}
      <fieldset disabled={isBusy || locked}>
        <PropertyTemplateEditor
          state={state}
          initialPreset={preset}
          templateOnly
          onState={({ busy }) => {
            // The local copy disables the editor and the return button; the call after it lets the
            // caller's form wait as well.
            setBusy(busy)
            onBusy(busy)
          }}
          onRecorded={({ key, name }, outcome) =>
            onLeave({
              key,
              told: { ...outcome, text: `${name} template saved. Review and save the property listing next.` },
            })
          }
        />
      </fieldset>
    </section>
  )
}

/** The dialog was scrolled to the field that led here. */
function beginHere(heading: HTMLElement | null): void {
  // As a ref this runs with the heading on mounting and with null on unmounting. It has to stay
  // outside the component: a function made anew on each render would be called again each time,
  // pulling scroll and focus back to the top.
  heading?.closest('.modal-body')?.scrollTo(0, 0)
  // The heading takes focus through its `tabIndex` of -1. Scrolling is already done above, so
  // focusing must not move it again.
  heading?.focus({ preventScroll: true })
}
