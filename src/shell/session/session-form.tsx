import { type FormEvent, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useFormDraft } from '#ledger/use-form-draft.ts'
import { useLedgerActions } from '#ledger/use-ledger.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { SessionInfo } from './session-info.ts'

interface SessionFormProps {
  info: SessionInfo
  /** The next button lies where the last one was: after a start it must be gone, or a double press ends the session. */
  onStart: () => void
  onEnd: () => void
}

/** Starts and ends the evenings of play. */
export function SessionForm({ info: { running, number }, onStart, onEnd }: SessionFormProps) {
  const name = useFormDraft(`Session ${running ? number + 1 : number}`)
  const [isBusy, setBusy] = useState(false)
  const [fault, setFault] = useState<string | null>(null)
  const { startSession, endSession } = useLedgerActions()
  const { commandId } = useCommandId(`${running?.id} ${name.value}`)

  const record = async (action: () => Promise<string | null>, onDone: () => void) => {
    if (isBusy) return
    setBusy(true)
    const problem = await action()
    setFault(problem)
    setBusy(false)
    if (problem === null) onDone()
  }
  const start = (event: FormEvent) => {
    event.preventDefault()
    void record(() => startSession({ name: name.value, commandId }), onStart)
  }
  const end = ({ name: ended }: PlaySession) => {
    void record(() => endSession({ name: ended, commandId: `${commandId}-end` }), onEnd)
  }
  return (
    <form className="grid gap-3" onSubmit={start}>
      <FormField label="Name of the next session">
        <TextInput
          required
          maxLength={100}
          value={name.value}
          onChange={({ currentTarget }) => name.set(currentTarget.value)}
        />
      </FormField>
      {running && (
        <p className="small hint">Ending a session moves its messages and its ledger into the session’s archive.</p>
      )}
      <ErrorLine>{fault}</ErrorLine>
      <div className="flex flex-wrap gap-2">
        <Button type="submit" disabled={isBusy || !name.value.trim()}>
          {running ? 'End & start next' : 'Start session'}
        </Button>
        {running && (
          <Button variant="secondary" disabled={isBusy} onClick={() => end(running)}>
            End recorded session
          </Button>
        )}
      </div>
    </form>
  )
}
