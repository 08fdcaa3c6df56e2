import { NumberText } from '#ui/controls/number-input.tsx'
import { numberOrRefuse } from '#model/base/money/read-number.ts'
import { Fragment, type ReactNode, useState } from 'react'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { Button } from '#ui/controls/button.tsx'
import type { Journal } from './use-journal.ts'

interface JournalFormProps {
  journal: Journal
  /** What would be lost: "development task". */
  subject: string
  submitLabel: string
  /** Of what the fields start from. Another one starts them anew, but not while somebody is writing in them. */
  version?: string | undefined
  /** Gets what stands in a field, by its name. */
  onSend: (field: (name: string) => string) => Promise<void>
  children: ReactNode
}

/** A form of the journal. What is typed stays in it, also when it was refused. */
export function JournalForm({ journal, subject, submitLabel, version, onSend, children }: JournalFormProps) {
  const [isTyped, setTyped] = useState(false)
  useDraftGuard(isTyped, subject)
  const [begun, setBegun] = useState({ version, children })
  if (!isTyped && begun.version !== version) setBegun({ version, children })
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
      <fieldset disabled={journal.isBusy} className="contents">
        <Fragment key={begun.version}>{version === undefined ? children : begun.children}</Fragment>
        <Button type="submit" variant="secondary">
          {submitLabel}
        </Button>
      </fieldset>
    </form>
  )
}

/** Minutes, in a form that reads its fields when it is sent. */
export function MinutesInput({
  start = '',
  ...rest
}: {
  name: string
  min?: number
  required?: boolean
  start?: string
}) {
  const [text, setText] = useState(start)
  return <NumberText {...rest} max={10_080} value={text} onChange={setText} />
}

export const minutesIn = (field: string) => (field.trim() === '' ? 0 : numberOrRefuse(field, { max: 10_080 }) * 60_000)
