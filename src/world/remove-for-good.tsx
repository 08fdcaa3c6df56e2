import { askToRemove } from '#ledger/ask-to-remove.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'

interface RemoveForGoodProps {
  input: DeviceCommand
  label: string
  title: string
  /** What somebody wrote, and loses with it. */
  also: readonly string[]
}

/** Takes away what may have taken an evening to write, when the DM is sure. */
export function RemoveForGood({ input, label, title, also }: RemoveForGoodProps) {
  const { isBusy, error, notice, send } = useCommandForm({ done: 'Removed.', failed: 'Nothing was removed.' })
  const remove = async () => {
    if (await askToRemove(input, { title, named: {}, also, alwaysAsks: true })) await send(() => input)
  }
  return (
    <>
      <Button variant="remove" disabled={isBusy} onClick={() => void remove()}>
        {label}
      </Button>
      <FormMessages error={error} notice={notice} />
    </>
  )
}
