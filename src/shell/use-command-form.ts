import { useEffect, useRef, useState } from 'react'
import { onWaitingOver } from '#ledger/guards.ts'
import { runCommands } from '#ledger/run.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { onePress } from '#platform/one-press.ts'
import { useAction } from './use-action.ts'

interface CommandFormTexts {
  done?: string
  /** For what fails without words. */
  failed?: string
}

/** One command, or several that only count together. */
export type Sent = DeviceCommand | readonly DeviceCommand[]

export interface CommandForm {
  isBusy: boolean
  error: string
  notice: string
  /**
   * Sends what `build` makes of the draft; `onDone` follows a success. True when it worked. While something is on its
   * way, nothing happens.
   */
  send: (build: () => Sent | Promise<Sent>, onDone?: (told: ToldOutcome) => void, doneText?: string) => Promise<boolean>
  /** The same for what takes more than one command. */
  run: (
    action: () => Promise<CommandOutcome>,
    onDone?: (told: ToldOutcome) => void,
    doneText?: string,
  ) => Promise<boolean>
  /** What was refused is being mended: the refusal goes. */
  hush: () => void
}

/** A form that sends one command at a time, and tells in place how it went. */
export function useCommandForm({
  done = 'Recorded.',
  failed = 'The action failed. Your draft is retained.',
}: CommandFormTexts = {}): CommandForm {
  // A second press can come before the form has been drawn again.
  const running = useRef(false)
  const { isBusy, fault: error, setFault: setError, carryOut } = useAction()
  useEffect(() => onWaitingOver(() => setError('')), [setError])
  const [lastTold, setTold] = useState<ToldOutcome>()
  const notice = useOutcomeText(lastTold)

  const run: CommandForm['run'] = async (action, onDone, doneText = done) => {
    if (running.current) return false
    running.current = true
    setTold(undefined)
    const isDone = await carryOut(async () => {
      // What the command is made of may have to be read first.
      const outcome = await onePress(action)
      const told = { ...outcome, text: doneText }
      setTold(told)
      onDone?.(told)
    }, failed)
    running.current = false
    return isDone
  }
  return {
    isBusy,
    error,
    notice,
    run,
    hush: () => setError(''),
    send: (build, ...rest) => run(async () => runCommands([await build()].flat()), ...rest),
  }
}
