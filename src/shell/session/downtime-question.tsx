/*
 * Dialog that asks for a number of days and hands it to onAnswer. The field keeps raw text, from
 * which the number is read anew at each render; that number decides both whether the form can be
 * sent and what its button says. Planning the days, closing and error texts are left to the
 * parent.
 */
import { useState } from 'react'
import { countOf } from '#model/base/text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface DowntimeQuestionProps {
  /** The days of the last time. */
  usual: number
  /** The days that were approved since the last evening: the party may have rested enough. */
  passed: number
  isBusy: boolean
  error: string
  returnFocus: string
  onAnswer: (days: number) => void
  onClose: () => void
}

/** Asks how long the party rested, before an evening begins. */
export function DowntimeQuestion(props: DowntimeQuestionProps) {
  const { usual, passed, isBusy, error, returnFocus, onAnswer, onClose } = props
  // Only the first render sets this: 3 days passed give "0", none passed with a usual 7 give "7".
  // Later changes of the props don't overwrite what was typed.
  const [text, setText] = useState(passed > 0 ? '0' : `${usual}`)
  // Undefined stands for text that gives no usable number. Zero is a real answer, so the checks
  // below compare with undefined and don't test for truth.
  const days = readNumber(text, { max: 3650 }).number
  return (
    <ThemedDialog
      open
      onOpenChange={onClose}
      title="Set downtime before this session"
      returnFocus={returnFocus}
      data-themed-dialog="downtime"
    >
      <Form className="grid gap-4" noValidate onSend={() => days !== undefined && onAnswer(days)}>
        {passed > 0 ? (
          <p>
            <strong>Approved since the last session: {countOf(passed, 'in-game day')}.</strong> All that they brought
            and cost is settled. How many more passed? Choose 0 to continue without more downtime.
          </p>
        ) : (
          <p>
            How many in-game days passed? Choose 0 to continue without downtime and turn off future reminders. You can
            change this in Campaign finances &amp; downtime.
          </p>
        )}
        <NumberTextField label="Downtime days" data-autofocus max={3650} value={text} onChange={setText} />
        <ErrorLine>{error}</ErrorLine>
        <DialogFoot>
          <Button type="submit" disabled={isBusy || days === undefined}>
            {days === 0 ? 'Use 0 days & start session' : 'Preview downtime calculations'}
          </Button>
        </DialogFoot>
      </Form>
    </ThemedDialog>
  )
}
