/*
 * Lets a new template be saved while another form waits. `purpose` picks the words about that
 * other form, and `TemplateForm` does the editing, here without a stored template. `onLeave` is
 * the one way out: without an argument after a confirmed return, with the template and its outcome
 * after a save. While the form reports that it is busy, `isBusy` disables both the fields and the
 * return button.
 */
import { useState } from 'react'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { Button } from '#ui/controls/button.tsx'
import { showTop } from '#ui/take-over.ts'
import { TemplateForm } from './template-form.tsx'
import './workshop.css'

/** The form that waits for the template. */
const waiting = {
  listing: {
    question: 'You return to your listing draft, which is retained.',
    hint: 'Your listing draft is retained. Review this preset and save the template to select it for the listing. Creating a template does not buy a property or configure an owned ship.',
    back: 'Return to listing without saving template',
    next: 'Review and save the property listing next.',
  },
  settings: {
    question: 'You return to the property’s settings, which are kept as you left them.',
    hint: 'Review this preset and save the template to run the property as it says. Other properties can use it, too.',
    back: 'Return to settings without saving template',
    next: 'Save the property’s settings next.',
  },
}

interface TemplateReviewProps {
  preset: string
  /**
   * One of the keys of `waiting`, so a new purpose needs its own words there.
   */
  purpose: keyof typeof waiting
  onBusy?: (isBusy: boolean) => void
  /** With the template once it is saved, and what to say of it. */
  onLeave: (saved?: { template: PropertyTemplate; told: ToldOutcome }) => void
}

/** A template is made for a property or its listing, whose own form waits meanwhile. */
export function TemplateReview({ preset, purpose, onBusy, onLeave }: TemplateReviewProps) {
  const state = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations))
  const [isBusy, setBusy] = useState(false)
  const { locked, reason } = useFinanceReadiness()
  const words = waiting[purpose]
  const leave = async () => {
    const question = {
      title: 'Discard this unsaved template?',
      body: words.question,
    }
    // Only a confirmed answer leaves. The question comes even when nothing was typed, as no dirty
    // state is read here.
    if (await askConfirm({ ...question, tone: 'discard' })) onLeave()
  }
  // `TemplateForm` needs the state for its templates and materials, so nothing is shown without
  // it. The exit stands below the hooks, which must run on each render.
  if (!state) return null
  return (
    <section className="template-review grid gap-4" aria-labelledby="template-review">
      <header className="grid gap-2">
        <h3 id="template-review" ref={beginHere} tabIndex={-1} className="subheading scroll-mt-24">
          Review operations template
        </h3>
        <p className="small">{words.hint}</p>
        <Button variant="outline" className="justify-self-start" disabled={isBusy} onClick={() => void leave()}>
          {words.back}
        </Button>
      </header>
      {reason && (
        <p role="status" className="small">
          {reason}
        </p>
      )}
      <fieldset disabled={isBusy || locked}>
        <TemplateForm
          state={state}
          initialPreset={preset}
          onState={({ busy }) => {
            // Kept here for the disabled controls and handed up to the parent as well.
            setBusy(busy)
            onBusy?.(busy)
          }}
          onRecorded={(template, told) =>
            onLeave({ template, told: { ...told, text: `${template.name} template saved. ${words.next}` } })
          }
        />
      </fieldset>
    </section>
  )
}

/** The dialog was scrolled to the field that led here. */
function beginHere(heading: HTMLElement | null): void {
  // The scroll container goes to its top first, then `showTop` gets the heading. React calls a ref
  // with null on unmount, and outside a `.modal-body` there is nothing to find; the optional
  // chaining covers both.
  heading?.closest('.modal-body')?.scrollTo(0, 0)
  showTop(heading)
}
