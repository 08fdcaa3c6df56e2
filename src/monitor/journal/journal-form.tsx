import { type ReactNode, useState } from 'react'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { Button } from '#ui/controls/button.tsx'
import type { Journal } from './use-journal.ts'

interface JournalFormProps {
  journal: Journal
  /** What would be lost: "development task". */
  subject: string
  submitLabel: string
  /** Gets what stands in a field, by its name. */
  onSend: (field: (name: string) => string) => Promise<void>
  children: ReactNode
}

/** A form of the journal. What is typed stays in it, also when it was refused. */
export function JournalForm({ journal, subject, submitLabel, onSend, children }: JournalFormProps) {
  const [isTyped, setTyped] = useState(false)
  useDraftGuard(isTyped, subject)
  return (
    <form
      className="monitor-form"
      onInput={() => setTyped(true)}
      onSubmit={(event) => {
        event.preventDefault()
        const fields = new FormData(event.currentTarget)
        void journal.run(async () => {
          await onSend((name) => {
            const value = fields.get(name)
            return typeof value === 'string' ? value : ''
          })
          setTyped(false)
        })
      }}
    >
      {children}
      <Button type="submit" variant="secondary" disabled={journal.isBusy}>
        {submitLabel}
      </Button>
    </form>
  )
}

export const minutesIn = (field: string) => Number(field) * 60_000
