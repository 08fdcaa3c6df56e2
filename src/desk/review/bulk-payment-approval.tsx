import { readNumber } from '#model/base/money/read-number.ts'
import { useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { paymentsUnder } from '#model/rules/review/review-queue.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'

const limitKey = anybodysKey('coinreckon.review.bulk-limit-gp.v1')
const usualLimit = 10
const limits = { min: 1, max: 1_000_000 }

/** A whole number of gold pieces, or nothing while it isn't one. */
function limitIn(text: string): number | undefined {
  return readNumber(text, limits).number
}

/** Below how many gold pieces payments are approved together. */
function readBulkLimit(): number {
  return limitIn(readValue(limitKey) ?? '') ?? usualLimit
}

interface BulkPaymentApprovalProps {
  rows: readonly ReviewRequest[]
  /** Approves one payment and marks its row; throws the sentence of a refusal. */
  onApprove: (row: ReviewRequest) => Promise<void>
  /** All were tried; the pressed button may be gone. */
  onDone: () => void
}

interface Report {
  approved: number
  all: number
  /** What was not recorded, each with the reason. */
  failures: readonly { key: string; told: string }[]
}

const amountOf = ({ who, what, copper = 0 }: ReviewRequest) => `${who} · ${what} · ${formatCopper(copper)}`

/** Approves all small payments at once. */
export function BulkPaymentApproval({ rows, onApprove, onDone }: BulkPaymentApprovalProps) {
  const [typed, setTyped] = useState(() => String(readBulkLimit()))
  const [isBusy, setBusy] = useState(false)
  const [report, setReport] = useState<Report>()
  const limit = limitIn(typed)
  const payments = limit === undefined ? [] : paymentsUnder(rows, limit * 100)
  const total = formatCopper(payments.reduce((sum, { copper = 0 }) => sum + copper, 0))

  async function approveAll(): Promise<void> {
    const isSure = await askConfirm({
      title: `Approve ${countOf(payments.length, 'payment')} under ${limit} gp?`,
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
    const failures: Report['failures'][number][] = []
    for (const payment of payments) {
      try {
        assertSeatContext(begun)
        await onApprove(payment)
      } catch (error) {
        failures.push({ key: payment.key, told: `${amountOf(payment)}: ${failureText(error, 'Not recorded.')}` })
      }
    }
    setReport({ approved: payments.length - failures.length, all: payments.length, failures })
    setBusy(false)
    onDone()
  }

  // One payment is as quickly approved on its card; what became of the others is told all the same.
  if (rows.length < 2 && !isBusy) return report && <BulkReport report={report} rows={rows} />
  return (
    <>
      <div role="group" aria-label="Approve payments in bulk" className="review-bulk">
        <label>
          Approve all payments under
          <NumberText
            className="input--count"
            aria-label="Payment limit in gold pieces"
            {...limits}
            value={typed}
            onChange={(value) => {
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
              : limit === undefined
                ? 'Choose whole gold pieces'
                : 'None under this amount'}
        </Button>
      </div>
      {report && <BulkReport report={report} rows={rows} />}
    </>
  )
}

/** Only what still waits is told as waiting: the DM may have decided it since, here or in another window. */
function BulkReport({ report: { approved, all, failures }, rows }: { report: Report; rows: readonly ReviewRequest[] }) {
  const told = `Approved ${approved} of ${all}.`
  const waiting = failures.filter(({ key }) => rows.some((row) => row.key === key))
  return (
    <div className="review-report">
      {waiting.length === 0 ? (
        <p role="status">{told}</p>
      ) : (
        <ErrorLine>
          {told} These stay pending:
          {waiting.map((failure) => (
            <span key={failure.key} className="block">
              {failure.told}
            </span>
          ))}
        </ErrorLine>
      )}
    </div>
  )
}
