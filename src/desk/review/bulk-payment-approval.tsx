import { useState } from 'react'
import { failureText } from '#ledger/run.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { paymentsUnder } from '#model/rules/review/review-queue.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

const limitKey = 'coinreckon.review.bulk-limit-gp.v1'
const usualLimit = 10

/** A whole number of gold pieces, or nothing while it isn't one. */
function limitIn(text: string): number | undefined {
  const limit = /^\d+$/.test(text.trim()) ? Number(text) : 0
  return limit >= 1 && limit <= 1_000_000 ? limit : undefined
}

/** Below how many gold pieces payments are approved together. */
export function readBulkLimit(): number {
  return limitIn(readValue(limitKey) ?? '') ?? usualLimit
}

interface BulkPaymentApprovalProps {
  rows: readonly ReviewRequest[]
  /** Approves one payment and marks its row; throws the sentence of a refusal. */
  onApprove: (row: ReviewRequest) => Promise<void>
}

interface Report {
  approved: number
  /** The payments that stay, each with the reason. */
  failures: readonly string[]
}

const amountOf = ({ who, what, copper = 0 }: ReviewRequest) => `${who} · ${what} · ${formatCopper(copper)}`

/** Approves all small payments at once. */
export function BulkPaymentApproval({ rows, onApprove }: BulkPaymentApprovalProps) {
  const [typed, setTyped] = useState(() => String(readBulkLimit()))
  const [isBusy, setBusy] = useState(false)
  const [report, setReport] = useState<Report>()
  const limit = limitIn(typed)
  const payments = limit === undefined ? [] : paymentsUnder(rows, limit * 100)
  const total = formatCopper(payments.reduce((sum, { copper = 0 }) => sum + copper, 0))

  async function approveAll(): Promise<void> {
    const isSure = await askConfirm({
      title: `Approve ${payments.length} ${payments.length === 1 ? 'payment' : 'payments'} under ${limit} gp?`,
      body: [
        `Total ${total}. Each payment is approved on its own and charged once; any that can't be recorded stay pending.`,
        ...payments.map(amountOf),
      ].join('\n'),
      confirmLabel: `Approve ${payments.length}`,
    })
    if (!isSure) return
    setBusy(true)
    setReport(undefined)
    // Another campaign may have the same requests: one restored from the same backup.
    const begun = captureSeatContext()
    const failures: string[] = []
    for (const payment of payments) {
      try {
        assertSeatContext(begun)
        await onApprove(payment)
      } catch (error) {
        failures.push(`${amountOf(payment)}: ${failureText(error, 'Not recorded.')}`)
      }
    }
    setReport({ approved: payments.length - failures.length, failures })
    setBusy(false)
  }

  // One payment is as quickly approved on its card; what became of the others is told all the same.
  if (rows.length < 2 && !isBusy) return report && <BulkReport {...report} />
  return (
    <>
      <div role="group" aria-label="Approve payments in bulk" className="review-bulk">
        <label>
          Approve all payments under
          <TextInput
            type="number"
            inputMode="numeric"
            min={1}
            max={1_000_000}
            step={1}
            className="input--count"
            aria-label="Payment limit in gold pieces"
            aria-invalid={limit === undefined}
            value={typed}
            onChange={({ currentTarget: { value } }) => {
              setTyped(value)
              const chosen = limitIn(value)
              if (chosen !== undefined) keepValue(limitKey, String(chosen))
            }}
          />
          gp
        </label>
        <Button variant="secondary" disabled={isBusy || payments.length === 0} onClick={() => void approveAll()}>
          {isBusy
            ? 'Approving…'
            : payments.length > 0
              ? `Approve ${payments.length} · ${total}…`
              : 'None under this amount'}
        </Button>
      </div>
      {report && <BulkReport {...report} />}
    </>
  )
}

function BulkReport({ approved, failures }: Report) {
  const told = `Approved ${approved} of ${approved + failures.length}.`
  if (failures.length === 0)
    return (
      <p role="status" className="small">
        {told}
      </p>
    )
  return (
    <ErrorLine>
      {told} These stay pending:
      {failures.map((failure) => (
        <span key={failure} className="block">
          {failure}
        </span>
      ))}
    </ErrorLine>
  )
}
