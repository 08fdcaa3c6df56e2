import { useState } from 'react'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import type { ButtonVariant } from '#ui/controls/button.tsx'
import { PropertyCommandForm } from './operations/property-command-form.tsx'

export interface StatusAction<Status extends string> {
  status: Status
  /** What the button says, if it isn't the status. */
  label?: string
  /** Begins the action's name, if the status doesn't. */
  title?: string
  variant?: ButtonVariant
}

interface StatusActionsProps<Status extends string> {
  /** Whose status it is. */
  name: string
  actions: readonly StatusAction<Status>[]
  command: (status: Status) => DeviceCommand
}

/** What can become of a record next, in a row. Only the latest action tells how it went. */
export function StatusActions<Status extends string>({ name, actions, command }: StatusActionsProps<Status>) {
  /** A form that is made anew has nothing left to tell. */
  const [rounds, setRounds] = useState<ReadonlyMap<Status, number>>(new Map())
  const hushOthers = (latest: Status) =>
    setRounds(
      (last) => new Map(actions.map(({ status }) => [status, (last.get(status) ?? 0) + Number(status !== latest)])),
    )
  return (
    <div className="work-acts">
      {actions.map(({ status, label = status, title = status, variant = 'ghost' }) => (
        <PropertyCommandForm
          key={`${status} ${rounds.get(status) ?? 0}`}
          look="action"
          title={`${title} ${name}`}
          label={label}
          variant={variant}
          command={() => command(status)}
          onRecorded={() => hushOthers(status)}
        />
      ))}
    </div>
  )
}
