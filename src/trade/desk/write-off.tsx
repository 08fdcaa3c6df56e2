import { formatCopper } from '#model/base/money/money-text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { deskTexts } from './desk-head.tsx'

interface WriteOffProps {
  agreementId: string
  /** What is still owed. */
  copper: number
  /** Nothing is on its way, and no days wait for the DM. */
  isIdle: boolean
}

/** Ends what nobody will pay any more: the debt of a player who left, say. */
export function WriteOff({ agreementId, copper, isIdle }: WriteOffProps) {
  const { isBusy, error, notice, send } = useCommandForm(deskTexts)
  const writeOff = async () => {
    const question = {
      title: `Write off ${formatCopper(copper)}?`,
      body: 'Nobody has to pay it any more, and nobody gets it.',
      tone: 'danger',
      copy: null,
      confirmLabel: 'Write off the rest',
    } as const
    if (await askConfirm(question)) await send(() => ({ kind: 'finance-write-off', agreementId }))
  }
  return (
    <div>
      <FormMessages error={error} notice={notice} />
      <Button variant="outline" disabled={!isIdle || isBusy} onClick={() => void writeOff()}>
        Write off the rest
      </Button>
    </div>
  )
}

/** What a schedule couldn't pay when it fell due: it is paid as far as there are coins by now, or written off. */
export function ScheduleArrears({ coins, ...owed }: WriteOffProps & { coins: number }) {
  const { isBusy, error, notice, send } = useCommandForm(deskTexts)
  const isIdle = owed.isIdle && !isBusy
  const copper = Math.min(owed.copper, coins)
  const pay = () => send(() => ({ kind: 'finance-arrears', ruleId: owed.agreementId, copper }))
  return (
    <div className="pb-3">
      <FormMessages error={error} notice={notice} />
      <div className="flex flex-wrap gap-2">
        {copper > 0 && (
          <Button variant="secondary" disabled={!isIdle} onClick={() => void pay()}>
            Pay {formatCopper(copper)} of it now
          </Button>
        )}
        <WriteOff {...owed} isIdle={isIdle} />
      </div>
    </div>
  )
}
