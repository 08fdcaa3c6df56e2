import { Form } from '#ui/controls/form.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { numberOrRefuse } from '#model/base/money/read-number.ts'
import { Fragment, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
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
  const form = useRef<HTMLFormElement>(null)
  const edit = useDraft<Partial<Record<string, string>>>({
    form: `monitor-${subject}`,
    subject,
    blank: () => ({}),
  })
  const { draft, isDirty: isTyped, isBroughtBack } = edit
  const writeAgain = useEffectEvent(() => form.current && write(form.current, draft))
  useEffect(() => {
    if (isBroughtBack) writeAgain()
  }, [isBroughtBack])
  const [begun, setBegun] = useState({ version, children })
  if (!isTyped && begun.version !== version) setBegun({ version, children })
  return (
    <Form
      ref={form}
      className="monitor-form"
      onInput={({ currentTarget }) => edit.setDraft(textsOf(currentTarget))}
      onSend={(sent) => {
        const fields = textsOf(sent)
        return journal.run(async () => {
          await onSend((name) => fields[name] ?? '')
          edit.discard()
        })
      }}
    >
      <fieldset disabled={journal.isBusy} className="contents">
        <Fragment key={begun.version}>{version === undefined ? children : begun.children}</Fragment>
        <DraftNotice of={edit} />
        <Button type="submit" variant="secondary">
          {submitLabel}
        </Button>
      </fieldset>
    </Form>
  )
}

function textsOf(form: HTMLFormElement): Partial<Record<string, string>> {
  return Object.fromEntries(
    [...new FormData(form)].flatMap(([name, value]) => (typeof value === 'string' ? [[name, value]] : [])),
  )
}

/** Puts what an earlier page left into its fields, as if it were typed. A tick attests something, and is set anew. */
function write(form: HTMLFormElement, texts: Partial<Record<string, string>>): void {
  for (const field of form.querySelectorAll<HTMLInputElement>('[name]:not([type=checkbox])')) {
    const text = texts[field.name]
    if (text === undefined || text === field.value) continue
    // React has a setter of its own on the field, and would take the event for an old one.
    Reflect.set(Object.getPrototypeOf(field) as object, 'value', text, field)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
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
